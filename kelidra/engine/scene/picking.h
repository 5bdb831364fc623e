// What lies under the pointer. The view finds it while it draws.
#pragma once

#include <optional>

#include "kelidra/engine/scene/scene_object.h"

namespace kelidra {

class CView3D;

enum ClipCode : int { kClipTop = 1, kClipBottom = 2, kClipLeft = 4, kClipRight = 8, kClipFar = 16, kClipNear = 32 };

struct ScreenVertex {
    float cameraX = 0, cameraY = 0, cameraZ = 0;  // x / z and y / z run from -1 to 1 across the view
    float x = 0, y = 0;                           // pixels
    float inverseZ = 0;
    int clipCode = 0;
};

struct PickInfo {
    static constexpr float kNothing = 999999;

    float x = 0, y = 0;      // the pointer, in the view's pixels
    float depth = kNothing;  // camera z of the hit
    ObjectRef object;
    std::optional<MeshFace> face;
    int part = 0;
    std::array<ScreenVertex, 3> corners;

    TexCoord GetTexCoord() const;  // at the pointer; (0, 0) without a face

    void Clear();  // but for the pointer
    // Becomes this face if the pointer lies in it and it is nearer than the hit so far.
    void TestFace(CSceneObject& owner, const MeshFace& tested, const ScreenVertex& a, const ScreenVertex& b,
                  const ScreenVertex& c);
};

// The pointer gadget sets gPick.x and y and names the view; every drawing of that view leaves its result in gPick.
inline CView3D* gPickView = nullptr;
inline PickInfo gPick;

}  // namespace kelidra
