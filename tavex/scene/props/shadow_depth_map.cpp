// The depth map of a light: what the light sees, as distances. A point of the image that lies behind what the map shows
// is in shadow.

#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/random_numbers.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

void light::AllocateDepthMap() {
    FreeDepthMap();
    const int64_t entries = (int64_t(depthMapSize) + 1) * (depthMapSize + 1);
    if (depthMapSize > 0 && MemoryAvailable(entries * int64_t(sizeof(float)))) {
        depthMap.assign(size_t(entries), 0);
    } else if (!gMakingMovie) {
        constexpr int32_t kNoMemoryForShadows = 32;
        ShowMessage(kNoMemoryForShadows);
    }
}

void light::RenderDepthMap() {
    if (!depthCamera || !CastsShadow()) return;
    AllocateDepthMap();
    if (depthMap.empty()) return;

    const ObjectRef<camera> viewCamera = scene->currentCamera;
    {
        const Restoring pass(gShadowPass, true);
        if (viewCamera) viewCamera->SetVisible(false);
        depthCamera->SetVisible(true);
        if (lightType == kInfiniteLight) depthCamera->SetForGood(kFocalId, 0);
        depthCamera->SetForGood(kTranslateZId, lightType == kInfiniteLight ? -100 : 0);

        // The redraw goes through the depth camera, which leaves its view matrix here; the image renderer fills the
        // map.
        scene->currentCamera = depthCamera;
        SetChangedForDisplay(true);
        UpdateTransforms();
        depthCamera->UpdateTransforms();
        scene->Notify(cmdEvaluateRedraw);

        scene->currentCamera = viewCamera;
        depthCamera->SetVisible(false);
    }
    if (!viewCamera) return;
    viewCamera->SetVisible(true);
    viewCamera->SetChangedForDisplay(true);
    viewCamera->UpdateTransforms();
}

void light::MeasureDepthMap() {
    const auto growth = [this](int column) {
        return Vector3{depthMatrix[column], depthMatrix[4 + column], depthMatrix[8 + column]};
    };
    const Vector3 perspective = growth(3);
    mapScale = {.pixel = 1 / Length(growth(0) - perspective * (float(depthMapSize) / 2)),
                .deepening = Length(growth(2)),
                .narrowing = Length(perspective)};
    Matrix4 fromMap;
    if (!MatrixInvert(depthMatrix, fromMap)) return;
    MatrixMultiply(fromMap, renderSpace, fromMap);
    for (int i = 0; i < 16; ++i) planesToMap[i] = fromMap[4 * (i % 4) + i / 4];
}

// What is closer together than a pixel of the map is wide cannot be told apart: far from a lamp and in a wide cone that
// is more. Hair and clothes cast no shadow on the skin that they lie on. All of that are lengths, which take the more
// depth the nearer they are to the lamp.
float light::DepthTolerance(float depth) const {
    constexpr float kPixels = 0.75f, kLayers = 0.0018f;
    const auto [pixel, deepening, narrowing] = mapScale;
    if (narrowing == 0) return std::max(kPixels * pixel, kLayers) * deepening;
    const float nearness = std::max(depth - deepening / narrowing, 1e-6f);  // 1 / w
    return std::max(kPixels * pixel / nearness, kLayers) * narrowing * nearness * nearness;
}

float light::ShadowFactorAt(const Vector3& point, const Vector3& normal, const Vector3& inRenderSpace) const {
    Vector3 place;
    float w = 1;
    MatrixTransformPointsW(&point, &place, &w, 1, depthMatrix);
    if (w >= -0.01f && w < 1) return 1;  // behind the depth camera
    place *= 1 / w;

    // The surface goes on beside the point. In the map, too, it is a plane.
    const float away = lightType == kSpotLight ? -Dot(normal, inRenderSpace) : 0;
    const Vector3 plane = MatrixTransformDirection(normal, planesToMap) + planesToMap.Translation() * away;
    return plane.z == 0 ? ShadowFactor(place) : ShadowFactor(place, -plane.x / plane.z, -plane.y / plane.z);
}

// Nine samples around the point, each compared with a little noise: the edges of shadows become soft instead of
// stepped.
float light::ShadowFactor(const Vector3& point, float slopeX, float slopeY) const {
    const int size = depthMapSize;
    if (depthMap.empty() || !(point.x >= 0 && point.x < float(size) && point.y >= 0 && point.y < float(size))) return 1;

    const int x = int(point.x), y = int(point.y);
    const int columns[] = {std::max(x - 1, 0), x, std::min(x + 1, std::max(size - 2, 0))};
    const int rows[] = {std::max(y - 1, 0), y, std::min(y + 1, std::max(size - 2, 0))};
    RandomTableWalk noise;
    const auto withNoise = [&noise](float fraction) {
        return std::clamp(fraction + float(noise.Next(-0.025, 0.025)), 0.0f, 1.0f);
    };
    const float fx = withNoise(point.x - float(x)), fy = withNoise(point.y - float(y));
    const float columnWeights[] = {1 - fx, 1, fx}, rowWeights[] = {1 - fy, 1, fy};

    constexpr float kSteepest = 4;
    const float tolerance = DepthTolerance(point.z), most = kSteepest * tolerance;
    slopeX = std::clamp(slopeX, -most, most), slopeY = std::clamp(slopeY, -most, most);
    float lit = 0;
    for (int row = 0; row < 3; ++row) {
        const float inRow = point.z + slopeY * (float(rows[row]) + 0.5f - point.y);
        for (int column = 0; column < 3; ++column) {
            const float depth = depthMap[size_t(rows[row]) * size + columns[column]];
            const float surface = inRow + slopeX * (float(columns[column]) + 0.5f - point.x);
            if (depth == 0 || depth <= surface + tolerance * float(noise.Next(1, 1.5))) {
                lit += rowWeights[row] * columnWeights[column];
            }
        }
    }
    return 1 - std::min(depthMapStrength, 1.0f) * (1 - std::clamp(lit, 0.0f, 4.0f) / 4);
}
