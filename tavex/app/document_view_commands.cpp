// Commands that change the view: cameras, styles, guides, rendering; and those that restore poses.

#include "classlib/application.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/main_view_pane.h"
#include "tavex/app/tui_app.h"
#include "tavex/app/tui_doc.h"
#include "tavex/app/view_settings.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/scene_editing.h"
#include "tavex/ui/mode_palette.h"

namespace {

struct CameraView {
    int32_t command;
    ObjectRef<camera> CUniverse::*slot;
    const char* name;      // where the scene has no slot for it, or the slot is empty
    const char* bodyPart;  // that it stays with
    Vector3 offset = {};
};
constexpr CameraView kCameraViews[] = {
    {cmdMainCamera, &CUniverse::mainCamera, "MAIN_CAMERA", nullptr},
    {cmdFrontCamera, &CUniverse::frontCamera, "FRONT_CAMERA", nullptr},
    {cmdTopCamera, &CUniverse::topCamera, "TOP_CAMERA", nullptr},
    {cmdRightCamera, &CUniverse::rightCamera, "SIDE_CAMERA", nullptr},
    {cmdLeftCamera, &CUniverse::leftCamera, "LEFT_CAMERA", nullptr},
    {cmdDollyCamera, &CUniverse::dollyCamera, "DOLLY_CAMERA", nullptr},
    {cmdPosingCamera, &CUniverse::posingCamera, "POSING_CAMERA", "hip", {0, -0.088f, 0}},
    {cmdLeftHandCamera, &CUniverse::lHandCamera, "LHAND_CAMERA", "lHand", {0.018f, -0.006f, 0}},
    {cmdRightHandCamera, &CUniverse::rHandCamera, "RHAND_CAMERA", "rHand", {-0.018f, -0.006f, 0}},
    {cmdFaceCamera, &CUniverse::faceCamera, "FACE_CAMERA", "head", {0, 0.028f, 0}},
    {cmdAuxCamera, &CUniverse::auxCamera, "AUX_CAMERA", nullptr},
    {cmdBackCamera, nullptr, "BACK_CAMERA", nullptr},
    {cmdBottomCamera, nullptr, "BOTTOM_CAMERA", nullptr},
};

camera* FindCamera(const CUniverse& scene, const CameraView& view) {
    if (view.slot && scene.*view.slot) return scene.*view.slot;
    actor* found = scene.FindActor(view.name);
    return found && found->IsKindOf(kCameraType) ? static_cast<camera*>(found) : nullptr;
}

void FollowBodyPart(CUniverse& scene, camera& follower, const CameraView& view) {
    actor* part = scene.currentFigure ? scene.currentFigure->PartNamed(view.bodyPart) : nullptr;
    follower.SetParent(part);
    follower.target = part;
    if (!part) return;
    constexpr const char* kOffsets[] = {"xOffset", "yOffset", "zOffset"};
    for (int axis = 0; axis < 3; ++axis) {
        if (CChannel* channel = follower.FindChannelByName(kOffsets[axis])) channel->SetForGood(view.offset[axis]);
    }
}

bool IsProp(const actor* object) {
    return object && object->IsKindOf(kAnyProp);
}

}  // namespace

// Through which camera the view looks. In camera mode it is also what the tools move.
void TUIDoc::ShowCamera(camera* chosen) {
    if (!chosen) return;
    HideAllCameras();
    chosen->SetVisible(true);
    currentCamera = chosen;
    chosen->SetViewport(0, 1, 1, 0);
    chosen->UpdateTransforms();
    if (gCurrentMode == kCameraMode) SelectActor(chosen, false);
    UpdateWindowTitle();
    DoCommand(cmdEvaluateRedraw);
}

void TUIDoc::SetDisplayStyle(int style) {
    gCustomRendered = display.customRendered = false;
    displayStyle = style;
    InvalidateAllForDisplay();
    UpdateAll(true, false, false);
    DoCommand(cmdRedraw);
}

void TUIDoc::SetTracking(bool fast, bool boxes) {
    gFastTracking = display.fastTracking = fast;
    gBoxesAlways = display.boxesAlways = boxes;
    DoCommand(cmdEvaluateRedraw);
}

void TUIDoc::FinishChange() {
    DoCommand(cmdEvaluateRedraw);
    DoCommand(cmdSceneChanged);
    if (gModes) gModes->RefreshDialValues();
}

// One step of undo around a change of many actors, with one redraw at its end.
template <typename Change>
void TUIDoc::ChangePose(Change change) {
    BeginUndoStep();
    {
        const Restoring quiet(gBatchUpdate, true);
        change();
    }
    FinishChange();
}

void TUIDoc::ShowLightIndicators(bool on) {
    display.lightDisplay = on;
    for (light* object : lights) {
        object->SetVisible(on || object == gCurrentActor);
        object->SetChangedForDisplay(true);
    }
    DoCommand(cmdRedraw);
}

void TUIDoc::HideCurrentFigure() {
    if (!currentFigure) return;
    currentFigure->SetDisplayOn(false);
    figure* next = figures.Find([](const figure* object) { return object->displayOn; });
    SetCurrentFigure(next);
    RebuildFigurePopup();
    SelectActor(next ? next->defaultPick.Get() : static_cast<actor*>(mainCamera), false);
    SyncToCurrentActor();
    DoCommand(cmdRedraw);
}

// The final image appears in the view and stays until the next change.
void TUIDoc::RenderImage() {
    if (!gSceneRenderer || !currentCamera) return;
    gSceneRenderer->scene = this;
    SetWatchCursor();
    {
        const Restoring custom(gCustomRendered, true);
        const Restoring shown(display.customRendered, true);
        InvalidateAllForDisplay();
        UpdateAll(true, true, true);
        if (gSceneRenderer->castShadows)
            for (light* object : lights) object->RenderDepthMap();
        InvalidateAllForDisplay();
        Redraw();
    }
    for (light* object : lights) object->FreeDepthMap();
    InvalidateAllForDisplay();
    renderShown = !gRenderIncomplete;
    if (gRenderIncomplete) DoCommand(cmdEvaluateRedraw);
    DoCommand(cmdArrowCursor);
}

void TUIDoc::RenderWith(int32_t command, bool antialiasing, bool maps) {
    if (!gSceneRenderer) return;
    lastRenderCommand = command;
    const Restoring smooth(gSceneRenderer->antialiasing, antialiasing);
    const Restoring texture(gSceneRenderer->useTexture, maps);
    const Restoring bump(gSceneRenderer->useBump, maps);
    RenderImage();
}

void TUIDoc::DoCommand(int32_t command, intptr_t extra) {
    for (const CameraView& view : kCameraViews) {
        if (view.command != command) continue;
        camera* chosen = FindCamera(*this, view);
        if (chosen && view.bodyPart) FollowBodyPart(*this, *chosen, view);
        return ShowCamera(chosen);
    }
    for (const StyleCommands& style : kStyleCommands) {
        if (style.document && command == style.document) return SetDisplayStyle(style.style);
        if (command == style.ofActor && gCurrentActor) gCurrentActor->displayMode = style.style;
        if (command == style.ofFigure && currentFigure) currentFigure->displayMode = style.style;
        if (command != style.ofActor && command != style.ofFigure) continue;
        InvalidateAllForDisplay();
        DoCommand(cmdSceneChanged);
        return DoCommand(cmdEvaluateRedraw);
    }
    for (const GuideCommand& guide : kGuideCommands) {
        if (command != guide.command) continue;
        bool& on = display.*guide.setting;
        on = !on;
        return DoCommand(cmdRedraw);
    }
    if (std::ranges::count(kHeightCommands, command, &HeightCommand::command)) {
        if (currentFigure) ChangePose([&] { currentFigure->ApplyCanonType(command); });
        return;
    }

    switch (command) {
        // ---- Drawing
        case cmdRedraw: Redraw(); return;
        case cmdEvaluateRedraw:
            if (gBatchUpdate || !currentCamera || !rootActor) return;
            UpdateAll(true, true, true);
            Redraw();
            return;
        case cmdSceneChanged: dirty = true; return;
        case 1070: {  // the end of a body part was dragged
            const Restoring hold(gHoldJointPoints, true);
            SolveDragChain();
            return;
        }
        case 1071:
            DoCommand(cmdSceneChanged);
            DoCommand(cmdEvaluateRedraw);
            return;
        case cmdFastTracking: return SetTracking(true, false);
        case cmdBoxTracking: return SetTracking(false, true);
        case cmdFullTracking: return SetTracking(false, false);
        case cmdDepthCue:
            gDepthCue = display.depthCue = !display.depthCue;
            InvalidateAllForDisplay();
            DoCommand(cmdEvaluateRedraw);
            return;
        case cmdGroundDisplay:
            display.groundDisplay = !display.groundDisplay;
            if (actor* ground = FindActor("GROUND")) ground->SetVisible(display.groundDisplay);
            DoCommand(cmdEvaluateRedraw);
            return;
        case cmdLightIndicators: return ShowLightIndicators(!display.lightDisplay);
        case cmdGreenOnBlack:
        case cmdBlueOnWhite: {
            const bool onBlack = command == cmdGreenOnBlack;
            gForegroundColor = onBlack ? RGBColor{0, 0xFFFF, 0} : RGBColor{0, 0, 0xFFFF};
            gBackgroundColor = onBlack ? RGBColor{} : RGBColor{0xFFFF, 0xFFFF, 0xFFFF};
            DoCommand(cmdSceneChanged);
            DoCommand(cmdRedraw);
            return;
        }

        // ---- Background
        case cmdShowBackground:
            display.bgPicOn = !display.bgPicOn;
            if (display.bgPicOn) animController->backgroundMovie.shown = false;
            DoCommand(cmdRedraw);
            return;
        case cmdBackgroundFromView:
            BackgroundFromView();
            display.bgPicOn = backgroundBuffer != nullptr;
            DoCommand(cmdSceneChanged);
            DoCommand(cmdRedraw);
            return;
        case cmdClearBackground:
            DisposeBackground();
            display.bgPicOn = false;
            DoCommand(cmdSceneChanged);
            DoCommand(cmdRedraw);
            return;
        case cmdBackgroundPicture:
            if (ChooseBackgroundImage() != 0) return;
            display.bgPicOn = true;
            DoCommand(cmdSceneChanged);
            DoCommand(cmdEvaluateRedraw);
            return;
        case cmdShowFootage:
            if (animController->backgroundMovie.file.empty()) return;
            animController->backgroundMovie.shown = !animController->backgroundMovie.shown;
            if (animController->backgroundMovie.shown) display.bgPicOn = false;
            DoCommand(cmdRedraw);
            return;
        case cmdClearFootage:
            animController->backgroundMovie = {};
            DoCommand(cmdSceneChanged);
            DoCommand(cmdRedraw);
            return;
        case 1486:
        case cmdCopyPicture: return CopyViewToClipboard();

        // ---- Choosing
        case cmdActorChosen: return SelectActorFromPopup(true);
        case cmdSelectCamera:
            if (currentCamera) SelectActor(currentCamera, gCurrentActor && gCurrentActor->IsKindOf(kLightType));
            return;
        case cmdLastBodyPart:
            if (!gLastBodyPart && currentFigure)
                gLastBodyPart =
                    currentFigure->defaultPick ? currentFigure->defaultPick.Get() : currentFigure->PartNamed("chest");
            if (gLastBodyPart) SelectActor(gLastBodyPart, true);
            return;
        case cmdLight1:
        case cmdLight2:
        case cmdLight3:
            if (actor* chosen = FindActor("LIGHT" + std::to_string(command - cmdLight1 + 1))) SelectActor(chosen, true);
            return;

        // ---- Restoring
        case cmdRestoreActor:
            if (actor* object = gCurrentActor) {
                ChangePose([&] {
                    ActorReapplyAndRefresh(object);
                    object->RotationTrack();
                });
            }
            return;
        case cmdRestoreCamera:
            if (currentCamera) ChangePose([&] { ActorReapplyAndRefresh(currentCamera); });
            return;
        case cmdRestoreLights:
            ChangePose([&] {
                actors.ForEach(LightReapplyAndUpdate);
                actors.ForEach(LightRotationTrack);
            });
            return;
        case cmdRestoreFigure:
            if (!currentFigure) return;
            ChangePose([&] {
                FigureResetOrigin(currentFigure);
                FigureRotationTrack(currentFigure);
            });
            return;
        case cmdRestoreFigures:
        case cmdRestoreAll:
            ChangePose([&] {
                figures.ForEach(FigureResetOrigin);
                figures.ForEach(FigureRotationTrack);
                if (command == cmdRestoreAll) actors.ForEach(ActorReapplyAndRefresh);
            });
            return;
        case cmdActorFromKeys:
            if (gCurrentActor) gCurrentActor->RefreshChannels();
            return DoCommand(cmdSceneChanged);
        case cmdFigureFromKeys:
            if (currentFigure) currentFigure->RefreshFromKeys();
            return DoCommand(cmdSceneChanged);
        case cmdCameraFromKeys:
            if (currentCamera) currentCamera->RefreshChannels();
            return DoCommand(cmdSceneChanged);
        case cmdLightsFromKeys: actors.ForEach(LightRefreshChannels); return DoCommand(cmdSceneChanged);
        case cmdAllFromKeys:
            figures.ForEach(FigureRefreshFromKeys);
            for (actor* object : actors) object->RefreshChannels();
            return DoCommand(cmdSceneChanged);

        // ---- Figures
        case cmdUseLimits:
            SetUseLimits(!gUseLimits);
            if (gUseLimits) DoCommand(cmdEvaluateRedraw);
            return;
        case cmdDropToFloor:
            ChangePose([&] {
                if (IsProp(gCurrentActor) && !gCurrentActor->figure) {
                    gCurrentActor->DropToFloor(0);
                    gCurrentActor->KeyThroughController();
                } else if (currentFigure) {
                    currentFigure->DropToFloor(0);
                    FigureRotationTrack(currentFigure);
                }
            });
            return;
        case cmdHideFigure: return HideCurrentFigure();
        case cmdShowFigures:
            for (figure* object : figures) object->SetDisplayOn(true);
            if (!currentFigure) SetCurrentFigure(figures.GetFirst());
            RebuildFigurePopup();
            DoCommand(cmdRedraw);
            return;
        case cmdDeleteFigure: return DeleteCurrentFigure(false);
        case cmdLeftToRight: return MirrorPose(&TUIDoc::MirrorLeftToRight);
        case cmdRightToLeft: return MirrorPose(&TUIDoc::MirrorRightToLeft);
        case cmdRightArmToLeft: return MirrorPose(&TUIDoc::MirrorRightArmToLeft);
        case cmdRightLegToLeft: return MirrorPose(&TUIDoc::MirrorRightLegToLeft);
        case cmdLeftArmToRight: return MirrorPose(&TUIDoc::MirrorLeftArmToRight);
        case cmdLeftLegToRight: return MirrorPose(&TUIDoc::MirrorLeftLegToRight);
        case cmdStraightenTorso: return ChangeSymmetry(&TUIDoc::StraightenTorso);
        case cmdSwapArms: return ChangeSymmetry(&TUIDoc::SwapArms);
        case cmdSwapLegs: return ChangeSymmetry(&TUIDoc::SwapLegs);
        case cmdSwapSides: return ChangeSymmetry(&TUIDoc::SwapSides);

        // ---- Objects
        case cmdCreateBall:
        case cmdCreateCone:
        case cmdCreateBox:
        case cmdCreateCane:
        case cmdCreateTorus:
        case cmdCreateCylinder:
        case cmdCreateSquare:
        case cmdCreateStairs:
            if (AddBuiltinProp(command)) DoCommand(cmdSceneChanged);
            return;

        // ---- Images
        case cmdRender: return RenderImage();
        case cmdRenderBest: return RenderWith(command, true, true);
        case cmdRenderTextured: return RenderWith(command, false, true);
        case cmdRenderAntialiased: return RenderWith(command, true, false);
        case cmdRenderPlain: return RenderWith(command, false, false);
        case cmdFlyAround: {
            const int32_t before = CurrentCameraCommand();
            OrbitCamera();
            return DoCommand(before);
        }
        default: DoMoreCommands(command, extra);
    }
}
