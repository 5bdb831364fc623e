// A scene with a small jointed figure, for tests and benchmarks: 17 tubes in T-pose, 1 unit high, that hang together as
// the parts of a person do and are welded where they meet. The channels are those of body parts.
//
// The parts die with the scene. Without the display-name tables the names come back as they are.
#pragma once

#include "tavex/base/arrays.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/universe/universe.h"

struct SmallFigurePart {
    const char *name, *parent;
    Vector3 start, end;
    float radius;
    AxisOrder order;  // the first is the axis of the bone
};

inline constexpr AxisOrder kAlongX = {0, 1, 2}, kAlongY = {1, 0, 2}, kAlongZ = {2, 0, 1};
inline const SmallFigurePart kSmallFigureParts[] = {
    {"BODY", nullptr, {0, 0, 0}, {0, 0.1f, 0}, 0, kAlongY},
    {"hip", "BODY", {0, 0.5f, 0}, {0, 0.56f, 0}, 0.07f, kAlongY},
    {"abdomen", "hip", {0, 0.56f, 0}, {0, 0.64f, 0}, 0.07f, kAlongY},
    {"chest", "abdomen", {0, 0.64f, 0}, {0, 0.8f, 0}, 0.07f, kAlongY},
    {"head", "chest", {0, 0.8f, 0}, {0, 1, 0}, 0.07f, kAlongY},
    {"lShldr", "chest", {0.08f, 0.77f, 0}, {0.24f, 0.77f, 0}, 0.03f, kAlongX},
    {"lForeArm", "lShldr", {0.24f, 0.77f, 0}, {0.4f, 0.77f, 0}, 0.03f, kAlongX},
    {"lHand", "lForeArm", {0.4f, 0.77f, 0}, {0.5f, 0.77f, 0}, 0.03f, kAlongX},
    {"rShldr", "chest", {-0.08f, 0.77f, 0}, {-0.24f, 0.77f, 0}, 0.03f, kAlongX},
    {"rForeArm", "rShldr", {-0.24f, 0.77f, 0}, {-0.4f, 0.77f, 0}, 0.03f, kAlongX},
    {"rHand", "rForeArm", {-0.4f, 0.77f, 0}, {-0.5f, 0.77f, 0}, 0.03f, kAlongX},
    {"lThigh", "hip", {0.05f, 0.5f, 0}, {0.05f, 0.27f, 0}, 0.04f, kAlongY},
    {"lShin", "lThigh", {0.05f, 0.27f, 0}, {0.05f, 0.04f, 0}, 0.04f, kAlongY},
    {"lFoot", "lShin", {0.05f, 0.04f, 0}, {0.05f, 0.02f, 0.12f}, 0.02f, kAlongZ},
    {"rThigh", "hip", {-0.05f, 0.5f, 0}, {-0.05f, 0.27f, 0}, 0.04f, kAlongY},
    {"rShin", "rThigh", {-0.05f, 0.27f, 0}, {-0.05f, 0.04f, 0}, 0.04f, kAlongY},
    {"rFoot", "rShin", {-0.05f, 0.04f, 0}, {-0.05f, 0.02f, 0.12f}, 0.02f, kAlongZ},
};

// Open at both ends, so that neighbours share their rings.
inline GeomMesh* NewTube(const Vector3& start, const Vector3& end, float radius, int rings = 5, int sides = 8) {
    GeomMesh* mesh = NewGeomMeshDefault();
    const Vector3 bone = Normalized(end - start);
    const Vector3 across = std::abs(bone.y) > 0.5f ? Vector3{1, 0, 0} : Vector3{0, 1, 0}, third = Cross(bone, across);
    std::vector<Vector3> points;
    for (int ring = 0; ring < rings; ++ring) {
        const Vector3 centre = start + (end - start) * (float(ring) / float(rings - 1));
        for (int side = 0; side < sides; ++side) {
            const double angle = 2 * kPi * side / sides;
            points.push_back(centre + (across * FastCos(angle) + third * FastSin(angle)) * radius);
        }
    }
    mesh->verts = ArrayAppend(mesh->verts, points.data(), int32_t(points.size()));
    mesh->numbVerts = int32_t(points.size());
    const int material = GeomAddMaterial(mesh, "skin");
    for (int ring = 0; ring + 1 < rings; ++ring) {
        for (int side = 0; side < sides; ++side) {
            const int a = ring * sides + side, b = ring * sides + (side + 1) % sides;
            const int32_t corners[] = {a, b, b + sides, a + sides};
            GeomAddElement(mesh, corners, 4, nullptr, 0, kFaceElement, nullptr, material);
        }
    }
    return mesh;
}

class SmallFigure {
  public:
    SmallFigure() : scene(nullptr, nullptr), kept(gCurrentScene, &scene) {
        scene.animController->SetFrameCount(30, false, false);
        root = NewActor("UNIVERSE", nullptr);
        scene.rootActor = root;
        AddFigure();
        scene.UpdateAll();
    }

    // Becomes the current one, whose parts are found first.
    void AddFigure() {
        scene.NewFigure();
        body = scene.currentFigure;
        for (const SmallFigurePart& kind : kSmallFigureParts) AddPart(kind);
        body->root = Part("BODY");
    }

    actor* Part(std::string_view name) { return scene.FindActor(name); }

    // Of the scene, not of the figure.
    actor* NewActor(const char* name, actor* parent, ObjectTypeCode type = kBodyPartType) {
        actor* object = NewObject<actor>(type, &scene);
        if (type != kBodyPartType) object->Reset();
        scene.AddActor(object, false);
        object->SetInternalName(name);
        object->SetDisplayName(name);
        object->SetParent(parent);
        return object;
    }

    void Turn(std::string_view part, int axis, float degrees) {
        actor* object = Part(part);
        object->FindChannelById(kRotateXId + axis)->SetValue(degrees);
        scene.UpdateActor(object);
    }

    CUniverse scene;
    Restoring<CUniverse*> kept;
    actor* root = nullptr;
    figure* body = nullptr;

  private:
    void AddPart(const SmallFigurePart& kind) {
        actor* part = NewObject<actor>(kBodyPartType, &scene);
        body->AddActor(part);
        part->SetInternalName(std::string(kind.name) + ":" + std::to_string(body->number));
        part->SetDisplayName(kind.name);
        actor* parent = kind.parent ? Part(kind.parent) : root;
        part->SetParent(parent);
        part->CreateStandardChannels();
        part->CreateOffsetChannels(kind.start);
        part->SetRotationOrder(kind.order);
        part->SetEndPoint(kind.end);
        if (kind.radius == 0) return;
        part->SetGeometry(NewTube(kind.start, kind.end, kind.radius));
        if (parent->geometry) part->WeldTo(parent);
    }
};
