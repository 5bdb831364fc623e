// Joints, smooth scaling and morph targets on the standard figure.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/morph_target.h"
#include "tavex/scene/deform/smooth_scale.h"
#include "tavex/scene/deform/testing/standard_figure.h"

using testing::ElementsAre;

namespace {

class Joints : public testing::Test {
  protected:
    // The widest gap, in centimetres, between vertices that two parts share at rest.
    static float SeamGap(std::string_view a, std::string_view b) {
        actor *first = figure->Part(a), *second = figure->Part(b);
        const std::vector<Vector3> moved = figure->Deformed(first), otherMoved = figure->Deformed(second);
        float gap = 0;
        int shared = 0;
        for (size_t i = 0; i < moved.size(); ++i) {
            for (size_t j = 0; j < otherMoved.size(); ++j) {
                if (first->geometry->verts[i] != second->geometry->verts[j]) continue;
                gap = std::max(gap, Length(moved[i] - otherMoved[j]) / StandardFigure::kScale);
                ++shared;
            }
        }
        EXPECT_GT(shared, 20) << a << " " << b;
        return gap;
    }

    // The largest factor by which an edge of a part is longer than at rest.
    static float Stretch(std::string_view name) {
        actor* part = figure->Part(name);
        const std::vector<Vector3> moved = figure->Deformed(part);
        float stretch = 0;
        for (const DisplayEdge& edge : part->displayMesh->Edges()) {
            const float length =
                Length(part->geometry->verts[edge.startVertex] - part->geometry->verts[edge.endVertex]);
            if (length > 0.001f)
                stretch = std::max(stretch, Length(moved[edge.startVertex] - moved[edge.endVertex]) / length);
        }
        return stretch;
    }

    static void SetUpTestSuite() { figure = new StandardFigure; }
    static void TearDownTestSuite() {
        delete figure;
        figure = nullptr;
    }

    static StandardFigure* figure;
};
StandardFigure* Joints::figure = nullptr;

}  // namespace

TEST_F(Joints, BendWithoutTearingAtTheirLimitsAndBeyond) {
    struct {
        const char *parent, *part;
        int axis;
        float degrees;
    } cases[] = {
        {"lShldr", "lForeArm", 1, -90}, {"lShldr", "lForeArm", 1, -150}, {"lShldr", "lForeArm", 1, -200},
        {"rShldr", "rForeArm", 0, 80},  {"rThigh", "rShin", 0, 150},     {"neck", "head", 1, 50},
        {"neck", "head", 0, -60},       {"chest", "neck", 2, 30},        {"lCollar", "lShldr", 2, -70},
    };
    for (auto& c : cases) {
        figure->Turn(c.part, c.axis, c.degrees);
        EXPECT_LT(SeamGap(c.parent, c.part), 0.001f) << c.part << " " << c.degrees;
        EXPECT_LT(std::max(Stretch(c.parent), Stretch(c.part)), 4.5f) << c.part << " " << c.degrees;
        figure->Turn(c.part, c.axis, 0);
    }
    figure->Turn("lForeArm", 1, -90);
    EXPECT_GT(Stretch("lForeArm"), 1.3f);
    const Restoring stiff(gBendBodies, false);
    EXPECT_NEAR(Stretch("lForeArm"), 1, 1e-3f);
    figure->Turn("lForeArm", 1, 0);
}

// The skin moves as far as the joint does: never a jump, also where the angles turn over.
TEST_F(Joints, FollowTheDialSmoothly) {
    std::vector<Vector3> before;
    for (float angle = -400; angle <= 400; angle += 2) {
        figure->Turn("lForeArm", 1, angle);
        const std::vector<Vector3> now = figure->Deformed(figure->Part("lForeArm"));
        for (size_t i = 0; i < before.size(); ++i) ASSERT_LT(Length(now[i] - before[i]), 0.006f) << angle;
        before = now;
    }
    figure->Turn("lForeArm", 1, 0);
}

TEST_F(Joints, ScaleSmoothlyIntoTheirNeighbours) {
    constexpr float k = StandardFigure::kScale;
    actor *upper = figure->Part("lShldr"), *lower = figure->Part("lForeArm");
    auto add = [&](actor* part, actor* other, std::array<float, 4> limits) {
        auto* channel = NewObject<CSmoothScaleChannel>(kSmoothScaleChannel, &figure->scene);
        channel->Setup(other, "smooth", 1, kSmoothScaleId, part, 0, part->geometry, &part->origin, 0, limits[0],
                       limits[1], limits[2], limits[3]);
        part->AddChannel(channel);
    };
    add(upper, lower, {-100, -99, 37 * k, 55 * k});
    add(lower, upper, {37 * k, 55 * k, 99, 100});
    auto* scale = NewObject<CChannel>(kScaleChannel, &figure->scene);
    scale->Init("own", 1, 99, lower, 0);
    lower->channels.InsertAt(scale, 4);  // between the offsets

    for (float size : {0.3f, 1.5f}) {
        scale->SetValue(size);
        figure->scene.UpdateActor(lower);
        auto moved = [&](actor* part) {
            std::vector<Vector3> vertices(part->geometry->verts, part->geometry->verts + part->geometry->numbVerts);
            part->DeformByChannels(vertices.data(), int(vertices.size()));
            for (Vector3& vertex : vertices) vertex = MatrixTransformPoint(vertex, part->worldMatrix);
            return vertices;
        };
        const std::vector<Vector3> upperMoved = moved(upper), lowerMoved = moved(lower);
        float gap = 0, farEnd = 0;
        for (size_t i = 0; i < lowerMoved.size(); ++i) {
            const Vector3& rest = lower->geometry->verts[i];
            const auto shared = std::ranges::find(upper->geometry->Vertices(), rest);
            if (shared != upper->geometry->Vertices().end())
                gap = std::max(gap, Length(lowerMoved[i] - upperMoved[shared - upper->geometry->Vertices().begin()]));
            if (rest.x > 60 * k)
                farEnd = std::max(farEnd, Length(lowerMoved[i] - lower->origin - (rest - lower->origin) * size));
        }
        EXPECT_LT(gap, 1e-5f) << size;
        EXPECT_LT(farEnd, 1e-5f) << "beyond the zone the part has its own scale";
    }
    lower->ChannelRemoved(scale);
    figure->scene.UpdateActor(lower);
}

// The upper arm grows and takes the elbow along, whichever way the axes of the forearm lie.
TEST_F(Joints, ScaleIntoNeighboursWithOtherAxes) {
    StandardFigure own;
    actor *upper = own.Part("lShldr"), *lower = own.Part("lForeArm");
    lower->SetOrientation(0, 0, 30, true);
    auto* scale = NewObject<CChannel>(kScaleChannel, &own.scene);
    scale->Init("own", 1, 99, upper, 0);
    upper->channels.InsertAt(scale, 4);  // between the offsets
    scale->SetValue(1.5f);
    own.scene.UpdateAll();

    const std::unique_ptr<CSmoothScaleChannel> smooth(NewObject<CSmoothScaleChannel>(kSmoothScaleChannel));
    smooth->Setup(upper, "smooth", 1, kSmoothScaleId, lower, 0, lower->geometry, &lower->origin, 0, 9, 9, 10, 10);
    std::vector<Vector3> vertices(lower->geometry->numbVerts, lower->origin);
    smooth->Deform(vertices.data(), int(vertices.size()), lower->origin);
    EXPECT_LT(Length(vertices[0] - lower->origin), 1e-5f) << "the centre of the joint stays";
}

TEST_F(Joints, TurnTheSkinAsFarAsItsScaleAsksFor) {
    StandardFigure own;
    actor* part = own.Part("lForeArm");
    auto* scale = NewObject<CChannel>(kScaleXChannel, &own.scene);
    scale->Init("own", 1, 99, part, 0);
    part->channels.InsertAt(scale, 4);  // between the offsets
    scale->SetValue(2);
    own.Turn("lForeArm", 2, 45);

    // With a zone of no width, all vertices are turned back.
    auto turnOfNewJoint = [&] {
        auto* joint = NewObject<CJointChannel>(kJointChannel, &own.scene);
        const Vector3 centre = {};
        joint->Setup(part->parent, "joint", 1, kJointZId, part, 0, part->geometry, &centre, -89, -89, -89, -90, 0, 0);
        part->AddChannel(joint);
        std::vector<Vector3> vertices(part->geometry->numbVerts, Vector3{1, 0, 0});
        joint->Deform(vertices.data(), int(vertices.size()), {});
        return RadiansToDegrees(std::atan2(-vertices[0].y, vertices[0].x));
    };
    EXPECT_NEAR(turnOfNewJoint(), 63.43, 0.05) << "scaled after the bend";
    auto* smooth = NewObject<CSmoothScaleChannel>(kSmoothScaleChannel, &own.scene);
    smooth->Setup(part->parent, "smooth", 1, kSmoothScaleId, part, 0, part->geometry, nullptr, 0, 0, 0, 1, 1);
    part->AddChannel(smooth);
    EXPECT_NEAR(turnOfNewJoint(), 45, 0.05) << "scaled before it";
}

TEST_F(Joints, MorphTargetsMix) {
    actor* head = figure->Part("head");
    const int count = head->geometry->numbVerts;
    const GeomMeshPtr wide(CopyGeomMesh(head->geometry)), wrong(CopyGeomMesh(figure->Part("neck")->geometry));
    wide->verts[3].x += 1;
    wide->verts[7].y += 1e-7f;

    std::unique_ptr<targetGeom> first(NewObject<targetGeom>(kTargetGeomChannel)),
        second(NewObject<targetGeom>(kTargetGeomChannel));
    first->Setup("Wide", 1, kTargetGeomId, head, 0, wide.get());
    second->Setup("Wide 2", 1, kTargetGeomId, head, 0, wide.get());
    EXPECT_EQ(first->deltas.size(), 1u);
    EXPECT_FALSE(first->SetTargetGeometry(wrong.get()));
    EXPECT_EQ(first->deltas.size(), 1u);

    std::vector<Vector3> vertices(count);
    first->SetValue(1);
    second->SetValue(-0.25f);
    first->Deform(vertices.data(), count, {});
    second->Deform(vertices.data(), count, {});
    first->Deform(vertices.data(), count - 1, {});
    EXPECT_EQ(vertices[3], (Vector3{0.75f, 0, 0}));

    first->SetValue(2);
    first->max = 1;
    first->flags &= ~kForceLimits;  // as a file may say
    first->Deform(vertices.data(), count, {});
    EXPECT_EQ(vertices[3].x, 1.75f);

    first->SetZoneGeometry(wrong.get());
    EXPECT_TRUE(first->IsHidden());
}

TEST(JointZones, WeightsFollowTheAngles) {
    CJointChannel joint;
    joint.channelId = kJointZId;
    joint.SetAngles(140, 40, -40, -140);
    EXPECT_THAT(joint.GetAngles(), ElementsAre(140, 40, 320, 220));
    struct {
        float angle, weight;  // from the last angle on
    } cases[] = {{0, 1}, {50, 0.5f}, {100, 0}, {180, 0}, {230, 0.5f}, {280, 1}, {350, 1}};
    for (auto& c : cases) EXPECT_NEAR(joint.ZoneWeight(c.angle, {}), c.weight, 1e-6f) << c.angle;

    joint.SetAngles(10, 20, 30, 40);
    EXPECT_THAT(joint.FileAngles(), ElementsAre(10, 20, 30, 40));
    joint.SetAngles(350, 20, 30, 40);
    EXPECT_THAT(joint.FileAngles(), ElementsAre(-10, 20, 30, 40));
}

TEST(JointZones, SpheresNarrowTheEffect) {
    CJointChannel joint;
    joint.flags = kFlippedZone;
    joint.startPt = -1;
    joint.endPt = -0.9f;  // everything would turn
    Matrix4 inner, outer;
    MatrixScale(1, 1, 1, inner);
    MatrixScale(2, 4, 2, outer);
    joint.SetSphereMatrices(inner, outer, true);
    struct {
        Vector3 vertex;
        float weight;
    } cases[] = {
        {{0.5f, 0, 0}, 1}, {{1.5f, 0, 0}, 0.5f}, {{0, 1.75f, 0}, 0.75f}, {{0, 0, 1.25f}, 0.75f}, {{3, 0, 0}, 0}};
    for (auto& c : cases) EXPECT_NEAR(joint.TwistWeight(5, c.vertex), c.weight, 1e-5f) << c.vertex.x;
    joint.SetNullZoneSphere(inner, true);
    EXPECT_EQ(joint.TwistWeight(5, {0.5f, 0, 0}), 0);
    EXPECT_FALSE(RayUnitSphereExit({0.5f, 0, 0}, {0.5f, 0, 0}));
}

TEST(JointZones, AnglesStayInOrderWhileOneIsEdited) {
    for (int changed = 1; changed <= 4; ++changed) {
        for (float edited = 0; edited < 360; edited += 7) {
            float angles[] = {140, 40, 320, 220};
            angles[changed - 1] = edited;
            ComputeZoneAngles(&angles[0], &angles[1], &angles[2], &angles[3], changed);
            auto fromLast = [&](int i) { return NormalizeAngle360(angles[i] - angles[3]); };
            EXPECT_GE(angles[0] == angles[3] ? 360 : fromLast(0), fromLast(1)) << changed << " " << edited;
            EXPECT_GE(fromLast(1), fromLast(2)) << changed << " " << edited;
            EXPECT_NEAR(angles[changed - 1], edited, 1e-3f) << changed;
        }
    }
}
