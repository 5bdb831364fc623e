// Magnets, waves, zones and curves.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tavex/scene/deform/curve.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/deform/wave.h"
#include "tavex/scene/props/sphere_handles.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

class Deformers : public testing::Test {
  protected:
    template <typename Kind>
    Kind* Make(ObjectTypeCode type, const char* name, actor* parent) {
        auto* object = static_cast<Kind*>(test.NewActor(name, parent, type));
        object->CreateStandardChannels();
        return object;
    }
    void Set(actor* object, int id, float value) { object->FindChannelById(id)->KeyAllWithValue(value); }

    // It pulls the chest forwards by 0.1.
    magnetDeformerProp* PullingMagnet() {
        auto* base = Make<prop>(kPropType, "base", chest);
        auto* magnet = Make<magnetDeformerProp>(kMagnetPropType, "Mag 1", base);
        magnet->base = base;
        magnet->TargetChannel(chest);
        Set(magnet, kTranslateZId, 0.1f);
        return magnet;
    }

    // How far each vertex of the chest is moved.
    std::vector<Vector3> Moves() {
        test.scene.UpdateAll();
        std::vector<Vector3> moved(chest->geometry->verts, chest->geometry->verts + chest->geometry->numbVerts);
        chest->DeformByChannels(moved.data(), int(moved.size()));
        for (size_t i = 0; i < moved.size(); ++i) moved[i] -= chest->geometry->verts[i];
        return moved;
    }

    SmallFigure test;
    actor* chest = test.Part("chest");
};

}  // namespace

TEST_F(Deformers, MagnetsPullWhatTheirZonesCover) {
    auto* base = Make<prop>(kPropType, "base", chest);
    auto* magnet = Make<magnetDeformerProp>(kMagnetPropType, "Mag 1", base);
    magnet->base = base;
    deformerPropChan* channel = magnet->TargetChannel(chest);
    EXPECT_EQ(magnet->TargetChannel(chest), channel);
    EXPECT_EQ(chest->ChannelList()->GetFirst(), channel);
    Set(magnet, kTranslateZId, 0.1f);
    for (bool perVertex : {true, false}) {
        magnet->transformPerVertex = perVertex;
        for (const Vector3& move : Moves()) ASSERT_LT(Length(move - Vector3{0, 0, 0.1f}), 1e-5f);
    }

    magnet->transformPerVertex = true;
    channel->KeyAllWithValue(0.5f);
    EXPECT_NEAR(Moves()[0].z, 0.05f, 1e-6f);
    channel->KeyAllWithValue(1);

    // A ball around the lower end.
    auto* ball = Make<sphereZoneProp>(kSphereZonePropType, "ball", chest);
    Set(ball, kScaleId, 0.12f);
    Set(ball, kTranslateYId, 0.64f);
    magnet->AddZone(ball);
    std::vector<Vector3> moves = Moves();
    EXPECT_GT(moves.front().z, 0.03f);
    EXPECT_EQ(moves.back().z, 0);
    Set(ball, kTranslateYId, 0.8f);
    EXPECT_EQ(Moves().front().z, 0) << "the weights follow the zone";

    // Named groups that the mesh does not have: nothing is covered.
    Set(ball, kTranslateYId, 0.64f);
    ball->hasZoneGroups = true;
    ball->zoneGroups = {"shirt"};
    EXPECT_EQ(Moves().front().z, 0);

    test.scene.SelectActor(chest);
    EXPECT_TRUE(magnet->InvolvesActor());
    delete ball;
    EXPECT_NEAR(Moves().back().z, 0.1f, 1e-5f) << "without a zone the whole target takes part";
    delete magnet;
    EXPECT_EQ(Moves().front(), Vector3());
    EXPECT_FALSE(chest->FindChannelOfKind(kDeformerPropChannel));
}

TEST_F(Deformers, HalfAMagnetsTurnIsStillATurn) {
    auto* base = Make<prop>(kPropType, "base", chest);
    auto* magnet = Make<magnetDeformerProp>(kMagnetPropType, "Mag 1", base);
    magnet->base = base;
    Set(magnet, kRotateYId, 180);
    test.scene.UpdateAll();
    Vector3 vertex = {1, 0, 0};
    const float weight = 0.5f;
    magnet->DeformVertices(&vertex, 1, 1, {}, &weight, chest, nullptr);
    EXPECT_LT(Length(vertex - Vector3{0, 0, -1}), 1e-4f);
}

TEST_F(Deformers, MagnetsFollowChangesOfTheMeshAndOfItsGroups) {
    magnetDeformerProp* magnet = PullingMagnet();
    auto* ball = Make<sphereZoneProp>(kSphereZonePropType, "ball", chest);
    Set(ball, kScaleId, 0.12f);
    Set(ball, kTranslateYId, 0.64f);
    magnet->AddZone(ball);
    ASSERT_GT(Moves().front().z, 0.03f);
    chest->SetGeometry(NewTube({0, 0.8f, 0}, {0, 0.64f, 0}, 0.07f));
    EXPECT_EQ(Moves().front().z, 0);
    EXPECT_GT(Moves().back().z, 0.03f);

    ball->hasZoneGroups = true;
    ball->zoneGroups = {"shirt"};
    ASSERT_EQ(Moves().back().z, 0);
    GeomAddElementToGroup(chest->geometry, "shirt", chest->geometry->numbElems - 1);
    EXPECT_GT(Moves().back().z, 0.03f);

    ball->falloffCurve.Reset();
    ball->falloffCurve.AddKey(0, -0.5f, false);
    ball->falloffCurve.AddKey(1, -0.5f);
    EXPECT_NEAR(Moves().back().z, -0.05f, 1e-5f) << "a falloff below 0 pushes";
}

TEST_F(Deformers, RigidMagnetsMoveAllTargetsAlike) {
    magnetDeformerProp* magnet = PullingMagnet();
    magnet->transformPerVertex = false;
    actor* arm = test.Part("lShldr");
    Set(arm, kRotateYId, 90);
    test.scene.UpdateAll();
    Vector3 vertex = {};
    const float weight = 1;
    magnet->DeformVertices(&vertex, 1, 1, {}, &weight, arm, nullptr);
    EXPECT_LT(Length(vertex - Vector3{0, 0, 0.1f}), 1e-5f);

    Set(magnet, kTranslateZId, 0);
    Set(chest, kScaleId, 2);
    EXPECT_LT(Length(Moves().front()), 1e-5f) << "at rest it does nothing, also to a scaled part";
}

// Scenes store the dials, so these heights must stay as they are.
TEST_F(Deformers, WavesHaveTheShapeOfTheirDials) {
    auto* wave = static_cast<waveDeformerProp*>(test.NewActor("Wave 1", chest, kWavePropType));
    wave->amplitude = wave->wavelength = wave->sinusoidalWeight = 1;
    wave->triangularWeight = 0.25f, wave->squareWeight = 0.5f, wave->phase = 3;
    constexpr float kPlaces[] = {0.515625f, 1.984375f, 2.3125f, 3.015625f};
    struct {
        const char* what;
        float waveDeformerProp::*dial;
        float value, heights[std::size(kPlaces)];
    } cases[] = {
        {"plain", &waveDeformerProp::stretch, 0, {-1.72864f, 1.72864f, -0.92969f, 1.72864f}},
        {"stretched", &waveDeformerProp::stretch, 0.5f, {-1.69855f, 1.74057f, 0.65872f, 1.74057f}},
        {"turbulence", &waveDeformerProp::turbulence, 0.5f, {0.59073f, 1.30760f, -0.88707f, -0.63924f}},
        {"amplitude noise", &waveDeformerProp::amplitudeNoise, 0.8f, {-1.43058f, 1.30386f, -0.17385f, 1.56036f}},
        {"frequency noise", &waveDeformerProp::frequencyNoise, 0.9f, {-1.60834f, 1.51486f, -1.04225f, 1.74265f}},
    };
    for (auto& c : cases) {
        const Restoring dial(wave->*c.dial, c.value);
        for (size_t i = 0; i < std::size(kPlaces); ++i) {
            Vector3 vertex = {kPlaces[i], 0, 0};
            const float weight = 1;
            wave->DeformVertices(&vertex, 1, 1, {}, &weight, chest, nullptr);
            EXPECT_NEAR(vertex.y, c.heights[i], 1e-4f) << c.what << " " << i;
        }
    }

    wave->CreateWaveChannels();
    wave->FitToParent();
    wave->TargetChannel(chest);
    wave->alongNormals = true;
    const std::vector<Vector3> moves = Moves();
    EXPECT_TRUE(std::ranges::all_of(moves, [](const Vector3& move) { return std::abs(move.y) < 1e-6f; }))
        << "a tube's own normals";

    const float size = wave->FindChannelById(kScaleId)->GetValue();
    wave->SetParent(nullptr, {.keepsPlace = true});
    EXPECT_NEAR(wave->FindChannelById(kScaleId)->GetValue(), size, 1e-4f) << "it has one dial for all axes";
}

TEST_F(Deformers, FalloffCurvesAreClampedOnDemand) {
    auto* zone = Make<sphereZoneProp>(kSphereZonePropType, "zone", chest);
    struct {
        float distance, weight;
    } cases[] = {{-0.3f, 1}, {0, 1}, {0.2f, 0.93f}, {0.8f, 0.07f}, {1, 0}, {1.2f, 0}};
    for (auto& c : cases) EXPECT_NEAR(zone->FalloffAt(c.distance), c.weight, 1e-5f) << c.distance;
    zone->falloffCurve.AddKey(0.5f, 1.5f);
    EXPECT_GT(zone->FalloffAt(0.5f), 1.4f);
    zone->clampFalloff = true;
    EXPECT_EQ(zone->FalloffAt(0.5f), 1);
}

TEST_F(Deformers, CurvesBendAChainOfPartsAsOne) {
    std::vector<actor*> tail;
    for (int i = 0; i < 5; ++i) {
        const Vector3 start = {i * 0.1f, 0, 0}, end = {(i + 1) * 0.1f, 0, 0};
        auto* part = NewObject<actor>(kBodyPartType, &test.scene);
        test.body->AddActor(part);
        part->SetInternalName("tail" + std::to_string(i));
        part->SetParent(i > 0 ? tail.back() : test.root);
        part->CreateStandardChannels();
        part->CreateOffsetChannels(start);
        part->SetEndPoint(end);
        part->SetGeometry(NewTube(start, end, 0.03f, 21));
        tail.push_back(part);
        test.NewActor("ribbon", part, kPropType);  // it hangs there before the next part does, as after opening
    }
    for (actor* part : tail) {
        auto* curve = NewObject<CCurveChannel>(kCurveChannel, &test.scene);
        curve->Setup(nullptr, "curve", 1, kCurveId, part, 0, part->geometry);
        curve->KeyAllWithValue(1);
        part->AddChannel(curve);
        if (part != tail[0]) Set(part, kRotateZId, 40);
    }
    test.scene.UpdateAll();

    // The ring that two neighbours share stays closed, and the middle line has no corner from the first joint on.
    std::vector<Vector3> middle;
    std::vector<Vector3> ringBefore;
    for (actor* part : tail) {
        std::vector<Vector3> vertices(part->geometry->verts, part->geometry->verts + part->geometry->numbVerts);
        part->DeformByChannels(vertices.data(), int(vertices.size()));
        for (Vector3& vertex : vertices) vertex = MatrixTransformPoint(vertex, part->displayMatrix);
        for (size_t i = 0; i < ringBefore.size(); ++i) EXPECT_LT(Length(vertices[i] - ringBefore[i]), 1e-4f);
        ringBefore.assign(vertices.end() - 8, vertices.end());
        for (size_t ring = middle.empty() ? 0 : 1; ring < 21; ++ring)
            middle.push_back((vertices[8 * ring] + vertices[8 * ring + 4]) * 0.5f);
    }
    for (size_t i = 20; i < middle.size(); ++i) {
        const Vector3 a = Normalized(middle[i - 1] - middle[i - 2]), b = Normalized(middle[i] - middle[i - 1]);
        EXPECT_GT(Dot(a, b), 0.95f) << i;
    }

    // A vertex at a quarter of the bone is carried by the middle of the path, where that runs along the bone.
    const float rise = 0.1f * std::sin(float(DegreesToRadians(40))) / 8;
    const Vector3 quarter = MatrixTransformPoint(middle[2 * 20 + 5], tail[2]->inverseDisplayMatrix);
    EXPECT_LT(Length(quarter - Vector3{0.25f - 0.025f, -rise, 0}), 1e-4f);

    // One beyond the end of the next part goes on along the path: 1.21 bones away, it is carried by the point at 1.1.
    std::vector<Vector3d> joints;
    const auto addJoint = [&](const actor* part, const Vector3& point) {
        const Vector3 place = MatrixTransformPoint(point, part->displayMatrix);
        joints.push_back({place.x, place.y, place.z});
    };
    for (const actor* part : tail) addJoint(part, part->origin);
    addJoint(tail[4], tail[4]->endPoint);
    const CPathCurve path(joints, CPathCurve::kOpen);
    const Vector3d onPath = path.EvaluateSegment(3, 1.1), ahead = path.SegmentTangent(3, 1.1);
    const Vector3 direction = Normalized({float(ahead.x), float(ahead.y), float(ahead.z)});
    const Vector3 expected = Vector3{float(onPath.x), float(onPath.y), float(onPath.z)} + direction * 0.011f;
    const GeomMesh& mesh = *tail[2]->geometry;
    mesh.verts[0] = {0.3f + 0.121f, 0, 0};
    static_cast<CCurveChannel*>(tail[2]->FindChannelOfKind(kCurveChannel))->RecalcWeights();
    std::vector<Vector3> vertices(mesh.verts, mesh.verts + mesh.numbVerts);
    tail[2]->DeformByChannels(vertices.data(), int(vertices.size()));
    const Vector3 beyond = MatrixTransformPoint(vertices[0], tail[2]->displayMatrix);
    EXPECT_LT(Length(beyond - expected), 1e-4f);

    // When the next part leaves the limb, this one bends at once as it will after opening.
    tail[3]->SetParent(test.root);
    const auto bent = [&] {
        vertices.assign(mesh.verts, mesh.verts + mesh.numbVerts);
        tail[2]->DeformByChannels(vertices.data(), int(vertices.size()));
        return vertices;
    };
    const std::vector<Vector3> before = bent();
    static_cast<CCurveChannel*>(tail[2]->FindChannelOfKind(kCurveChannel))->RecalcWeights();
    EXPECT_TRUE(before == bent());
}

TEST_F(Deformers, CurvePropsDrawTheirPath) {
    auto* prop = static_cast<curveProp*>(test.NewActor("path", test.root, kCurvePropType));
    prop->BuildGeometry();
    ASSERT_TRUE(prop->geometry);
    EXPECT_EQ(prop->geometry->numbVerts, 300 + 6);
    EXPECT_EQ(prop->geometry->elems[1].kind, kPointElement);
    prop->SetControlPoint(1, {1, 2, 3});
    prop->SetControlPoint(6, {9, 9, 9});
    Vector3 point;
    EXPECT_TRUE(prop->GetControlPoint(1, &point));
    EXPECT_EQ(point, (Vector3{1, 2, 3}));
    EXPECT_EQ(prop->WorldPath()->Samples().size(), 300u);
    prop->ClearCurve();
    EXPECT_FALSE(prop->WorldPath());
    prop->AddControlPoint({0, 0, 0});
    EXPECT_EQ(prop->ControlPointCount(), 1);
    prop->BuildGeometry();
}
