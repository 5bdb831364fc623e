#include "classlib/application.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/waiting_requests.h"
#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/geometry/mesh_measures.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/scene_state.h"
#include "tavex/ui/support/command_numbers.h"

// A look at everything from all sides, until the mouse is pressed. The mouse steers; Control brings nearer, the space
// bar holds still.
void TUIDoc::OrbitCamera() {
    BoundingBox box;
    InitBounds(&box);
    const auto extend = [&](actor* object) {
        if (!object->HasBaseName("GROUND") && !object->HasFlag(kActorOff)) object->ExtendBounds(&box);
    };
    actors.ForEach(extend);
    ForEachShownFigure([&](figure* object) { object->actors.ForEach(extend); });
    if (!mainCamera || box.IsEmpty()) return;

    DoCommand(cmdMainCamera);
    SceneState whole(*this);
    mainCamera->SetStatic(true);
    const auto set = [this](int id, float value) {
        if (CChannel* channel = mainCamera->FindChannelById(id)) channel->SetValue(value);
    };
    set(kFocalId, 25.4f);  // changes the scale, too
    for (int id : {kScaleId, kScaleXId, kScaleYId, kScaleZId}) set(id, 1);
    mainCamera->UpdateTransforms();

    // All of it stays in the picture from every side, with room around it.
    const Vector3 middle = {0, (box.minimum.y + box.maximum.y) / 2, 0};
    Vector3 reach;
    for (int axis : {0, 1, 2}) reach[axis] = std::max(std::abs(box.minimum[axis]), std::abs(box.maximum[axis]));
    constexpr float kRoom = 1.2f * 1.2f, kFartherBack = 0.2f;
    const float eyeDistance = Length(mainCamera->EyePoint() - mainCamera->WorldMatrix().Translation());
    const float width = 2 * float(std::tan(DegreesToRadians(mainCamera->FieldOfView() / 2)));  // one step away
    const float side = std::min(width, width / mainCamera->aspectFactor);
    const float fitting = kRoom * std::max({reach.x, reach.y, reach.z}) / side + kFartherBack;
    // What stands away from the middle comes near the eye on its way round: the ball about everything has to fit in.
    const float fittingBall = Length({reach.x, box.maximum.y - middle.y, reach.z}) * std::hypot(1.0f, 2 / side);
    float distance = std::max(fitting, fittingBall), turn = 0, height = 30;

    constexpr float kDegreesPerTick = 1.5f;  // by the clock, however fast the scene is drawn
    Point before;
    GetMouse(&before);
    EventRecord event;
    constexpr int16_t kInputEvents = 62;
    const Restoring fast(gAnimationPlaying, true), onlyCamera(onlyViewMoves, true);
    uint32_t lastTick = TickCount();
    while (!EventAvail(mDownMask, &event) && !AreRequestsWaiting()) {
        WaitNextEvent(0, &event, 1, nullptr);
        const uint32_t ticks = TickCount() - std::exchange(lastTick, TickCount());
        Point now;
        GetMouse(&now);
        const float across = float(now.h - before.h), down = float(now.v - before.v);
        before = now;
        if (IsKeyHeld(kKeyControl)) {
            distance = std::max(0.05f, distance + 0.02f * (std::abs(across) > std::abs(down) ? across : down));
        } else {
            turn += across / 2;
            height = std::clamp(height - down / 2, -89.0f, 89.0f);
        }
        FlushEvents(keyDownMask | keyUpMask | autoKeyMask, 0);
        if (!IsKeyHeld(kKeySpace)) turn -= kDegreesPerTick * float(ticks);

        // Upright, whatever the order of the camera's own rotations.
        Matrix4 rotation;
        MatrixFromAngles(DegreesToRadians(-height), DegreesToRadians(-turn), 0, {0, 1, 2}, rotation);
        Vector3 angles;
        MatrixToAngles(rotation, angles, mainCamera->RotationOrder().order, mainCamera->rotationAngles);
        for (int axis = 0; axis < 3; ++axis) set(kRotateXId + axis, angles[axis]);
        mainCamera->UpdateTransforms();
        const Vector3 away = MatrixTransformDirection({0, 0, 1}, mainCamera->WorldMatrix());
        const Vector3 place = middle + away * (distance - eyeDistance);
        for (int axis = 0; axis < 3; ++axis) set(kTranslateXId + axis, place[axis]);
        mainCamera->UpdateTransforms();
        DoCommand(cmdRedraw);
    }
    FlushEvents(kInputEvents, 0);
    whole.PutBack();
    mainCamera->UpdateTransforms();
}
