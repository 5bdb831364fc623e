// Aims a camera for the pictures of the library and those of its tests.
#pragma once

#include "tavex/scene/channels/channel.h"
#include "tavex/scene/props/camera.h"

struct CameraAim {
    float width = 1;  // of what it sees around its target
    float pitch = 0, yaw = 0;
    Vector3 target;
};

inline void AimCamera(camera& view, const CameraAim& aim) {
    constexpr float kLens = 50.8f, kEyeDistance = 1.1f;  // millimetres; in the camera's scale
    const float scale = 2 * aim.width / kEyeDistance;
    const Vector3 place = aim.target * (1 / scale);
    for (const auto& [id, value] : {std::pair{kFocalId, kLens},
                                    {kScaleId, scale},
                                    {kRotateXId, aim.pitch},
                                    {kRotateYId, aim.yaw},
                                    {kTranslateXId, place.x},
                                    {kTranslateYId, place.y},
                                    {kTranslateZId, place.z}})
        view.SetForGood(id, value);
    view.UpdateTransforms();
}
