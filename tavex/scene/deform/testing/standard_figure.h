// The standard figure with all its joints, for tests and benchmarks of deformation: the groups of its mesh become body
// parts, each with the channels that bend and twist it.
#pragma once

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/mesh_editing.h"
#include "tavex/scene/geometry/testing/test_meshes.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/universe/universe.h"

// A joint in centimetres. Its bend zone runs from the direction of the bone: full up to the first angle, none from the
// second; for the lower and the upper side.
struct TestJoint {
    const char *name, *parent;
    Vector3 centre, direction;
    float zone[4];
    const char* order;
};

// The left side; arms and legs are mirrored.
inline constexpr TestJoint kTestJoints[] = {
    {"hip", nullptr, {0, 98, -1}, {0, 1, 0}, {45, 135, 45, 135}, "yzx"},
    {"abdomen", "hip", {0, 105, -2.5f}, {0, 1, 0}, {40, 130, 40, 130}, "yzx"},
    {"chest", "abdomen", {0, 120.5f, -4}, {0, 1, 0}, {40, 130, 40, 130}, "yzx"},
    {"neck", "chest", {0, 153, -3.8f}, {0, 0.95f, 0.3f}, {45, 125, 45, 125}, "yzx"},
    {"head", "neck", {0, 163.5f, -0.5f}, {0, 0.95f, 0.3f}, {45, 120, 45, 120}, "yzx"},
    {"Collar", "chest", {3, 149, 0}, {1, 0, 0}, {15, 60, 30, 110}, "xyz"},
    {"Shldr", "Collar", {17.3f, 148.3f, -1.5f}, {1, -0.12f, 0}, {25, 88, 45, 140}, "xyz"},
    {"ForeArm", "Shldr", {46, 148.2f, -1.9f}, {1, 0, 0}, {40, 140, 40, 140}, "xyz"},
    {"Hand", "ForeArm", {71, 148.3f, -1.3f}, {1, 0, 0}, {40, 130, 40, 130}, "xyz"},
    {"Thigh", "hip", {9.2f, 94.5f, -0.8f}, {0.3f, -0.95f, 0.1f}, {42, 128, 42, 128}, "yzx"},
    {"Shin", "Thigh", {9.6f, 50, -0.8f}, {0, -1, 0}, {40, 140, 40, 140}, "yzx"},
    {"Foot", "Shin", {10, 8.5f, -0.3f}, {0, -0.9f, 0.4f}, {45, 125, 45, 125}, "zxy"},
};

class StandardFigure {
  public:
    static constexpr float kScale = 0.003763f;  // units for a centimetre

    StandardFigure() : scene(nullptr, nullptr), kept(gCurrentScene, &scene) {
        scene.animController->SetFrameCount(30, false, false);
        scene.rootActor = NewObject<actor>(kBodyPartType, &scene);
        scene.AddActor(scene.rootActor, false);
        scene.rootActor->SetInternalName("UNIVERSE");
        scene.NewFigure();
        mesh = MeshFromObj(StandardFigureObj());
        for (const TestJoint& joint : kTestJoints) {
            const bool isPaired = std::isupper(uint8_t(joint.name[0]));
            for (const char* side : {"l", "r"}) {
                if (!isPaired && *side == 'r') continue;
                const std::string_view parent = joint.parent ? joint.parent : "";
                const bool parentIsPaired = !parent.empty() && std::isupper(uint8_t(parent[0]));
                AddPart(joint, (isPaired ? side : "") + std::string(joint.name),
                        (parentIsPaired ? side : "") + std::string(parent), *side == 'r');
            }
        }
        for (actor* part : scene.currentFigure->actors) AddJointChannels(part);
        scene.UpdateAll();
    }

    actor* Part(std::string_view name) { return scene.FindActor(name); }

    void Turn(std::string_view part, int axis, float degrees) {
        Part(part)->FindChannelById(kRotateXId + axis)->SetValue(degrees);
        scene.UpdateActor(Part(part));
    }

    // The vertices of a part as its channels deform them, in the world.
    std::vector<Vector3> Deformed(actor* part) {
        std::vector<Vector3> vertices(part->geometry->verts, part->geometry->verts + part->geometry->numbVerts);
        for (CChannel* channel : part->channels) channel->Deform(vertices.data(), int(vertices.size()), part->origin);
        for (Vector3& vertex : vertices) vertex = MatrixTransformPoint(vertex, part->displayMatrix);
        return vertices;
    }

    CUniverse scene;
    Restoring<CUniverse*> kept;
    GeomMeshPtr mesh;  // the whole figure

  private:
    struct Joint {
        const TestJoint* kind;
        bool isRight;

        Vector3 Side(const Vector3& v) const { return {isRight ? -v.x : v.x, v.y, v.z}; }
        Vector3 Centre() const { return Side(kind->centre) * kScale; }
        int Axis(int place) const { return kind->order[place] - 'x'; }
    };

    void AddPart(const TestJoint& kind, const std::string& name, const std::string& parent, bool isRight) {
        actor* part = NewObject<actor>(kBodyPartType, &scene);
        const Joint& joint = joints[part] = {&kind, isRight};
        scene.currentFigure->AddActor(part);
        part->SetInternalName(name);
        part->SetParent(parent.empty() ? scene.rootActor.Get() : Part(parent));
        part->CreateStandardChannels();
        part->CreateOffsetChannels(joint.Centre());
        part->SetRotationOrder({joint.Axis(0), joint.Axis(1), joint.Axis(2)});
        part->SetEndPoint(joint.Centre() + joint.Side(kind.direction) * 0.05f);
        if (GeomMesh* group = GeomExtractGroup(mesh.get(), name.c_str())) part->SetGeometry(group);
    }

    // The part's own channels turn it back towards its parent; those for the children turn it towards them.
    void AddJointChannels(actor* part) {
        for (actor* child : part->children)
            for (int place : {0, 1, 2}) AddJointChannel(part, child, place, true);
        if (part->parent == scene.rootActor) return;
        for (int place : {2, 1, 0}) AddJointChannel(part, part->parent, place, false);
    }

    void AddJointChannel(actor* part, actor* other, int place, bool flipped) {
        const Joint& joint = joints[flipped ? other : part];
        const int axis = joint.Axis(place);
        const Vector3 direction = Normalized(joint.Side(joint.kind->direction)), centre = joint.Centre();
        auto* channel = NewObject<CJointChannel>(kJointChannel, &scene);
        if (place == 0) {
            const float start = centre[axis] + direction[axis] * 0.02f, end = centre[axis] + direction[axis] * 0.07f;
            channel->Setup(other, "twist", 1, kTwistXId + axis, part, flipped ? kFlippedZone : 0, part->geometry,
                           &centre, 0, 0, 0, 0, start, end);
        } else {
            const float x = axis == 0 ? -direction.z : direction.x, y = axis == 1 ? direction.z : direction.y;
            const float middle = float(RadiansToDegrees(std::atan2(y, x)));
            const float* zone = joint.kind->zone;
            const int lower = axis == 2 ? 0 : 2;
            // On the right the zone is seen in a mirror.
            const bool mirrored = joint.isRight && axis == 2;
            const float lowFull = mirrored ? zone[2] : zone[lower], lowNone = mirrored ? zone[3] : zone[lower + 1];
            const float highFull = mirrored ? zone[0] : zone[2], highNone = mirrored ? zone[1] : zone[3];
            channel->Setup(other, "joint", 1, kJointXId + axis, part, flipped ? kFlippedZone : 0, part->geometry,
                           &centre, middle + highNone, middle + highFull, middle - lowFull, middle - lowNone, 0, 0);
        }
        // Without these the thigh would pull the other half of the pelvis along.
        if (flipped && place != 0 && std::string_view(joint.kind->name) == "Thigh") {
            auto ellipsoid = [&](const Vector3& middle, const Vector3& size) {
                Matrix4 matrix;
                MatrixScale(size.x * kScale, size.y * kScale, size.z * kScale, matrix);
                const Vector3 place = joint.Side(middle) * kScale;
                matrix[12] = place.x, matrix[13] = place.y, matrix[14] = place.z;
                return matrix;
            };
            channel->SetSphereMatrices(ellipsoid({13, 82, -1}, {8, 14, 16}), ellipsoid({12, 82, -1}, {12, 26, 24}),
                                       true);
            channel->RecalcWeights();
        }
        part->AddChannel(channel);
    }

    std::map<actor*, Joint> joints;
};
