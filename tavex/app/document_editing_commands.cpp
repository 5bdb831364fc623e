// Commands of the time line, of objects and deformers, and the choices that hold for the whole scene.

#include "classlib/application.h"
#include "macshim/quickdraw/quickdraw.h"
#include "tavex/app/command_numbers.h"
#include "tavex/app/tui_app.h"
#include "tavex/app/tui_doc.h"
#include "tavex/base/dual_strings.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"

namespace {

enum FrameCommand : int32_t {
    kStepForward = 1166,
    kStepBackward = 1167,
    kNextKey = 1168,
    kPreviousKey = 1169,
    kFirstFrame = 1170,
    kLastFrame = 1171,
    kRangeStart = 1172,
    kRangeEnd = 1173,
    kNextKeyOfFigure = 1289,
    kPreviousKeyOfFigure = 1290,
};

// True when the command was one that goes to another frame.
bool GoToFrame(CAnimController& time, int32_t command) {
    const Restoring quiet(gBatchUpdate, true);
    const int frame = int(time.CurrentFrame());
    switch (command) {
        case kStepForward: time.GoToFrame(frame >= time.LastFrame() ? 0 : frame + 1); return true;
        case kStepBackward: time.GoToFrame(frame <= 0 ? time.LastFrame() : frame - 1); return true;
        case kNextKey:
        case kNextKeyOfFigure: time.GoToNextKey(command == kNextKeyOfFigure); return true;
        case kPreviousKey:
        case kPreviousKeyOfFigure: time.GoToPreviousKey(command == kPreviousKeyOfFigure); return true;
        case kFirstFrame: time.GoToFrame(0); return true;
        case kLastFrame: time.GoToFrame(time.LastFrame()); return true;
        default: return false;
    }
}

bool AskForColour(RGBColor& colour) {
    constexpr int16_t kPrompt = 20;
    const CDualString prompt(GetIndexedString(1031, kPrompt).c_str());
    RGBColor chosen = colour;
    if (!GetColor({}, prompt.PString(), &colour, &chosen)) return false;
    colour = chosen;
    return true;
}

}  // namespace

void TUIDoc::AddDeformerToCurrent(std::string_view word, ObjectTypeCode kind) {
    actor* target = gCurrentActor;
    if (!target || target->IsKindOf(kCameraType) || target->IsKindOf(kLightType)) target = FindActor("head");
    if (!target) target = rootActor;
    ForgetUndo();
    AddDeformer(target, word, kind, kSphereZonePropType);
    RebuildActorMenu();
    SyncToCurrentActor();
    DoCommand(cmdEvaluateRedraw);
}

void TUIDoc::DoMoreCommands(int32_t command, intptr_t extra) {
    if (GoToFrame(*animController, command)) return DoCommand(cmdEvaluateRedraw);
    if (command >= cmdNoPaper && command <= cmdLastPaper && (command == cmdNoPaper || command >= cmdFirstPaper)) {
        SetPaperTexture(command == cmdNoPaper ? -1 : command - cmdFirstPaper);
        DoCommand(cmdSceneChanged);
        return DoCommand(cmdRedraw);
    }
    if (const int chain = -command - kChainMenu * 65536; chain >= 1 && chain <= 0xFFFF) {
        if (!currentFigure || !currentFigure->ChainAt(chain - 1)) return;
        BeginUndoStep();
        currentFigure->BakeChainRange(chain - 1, -1, -1);
        return FinishChange();
    }

    switch (command) {
        // ---- Time line
        case kRangeStart: animController->SetLoopStart(int(animController->CurrentFrame())); return;
        case kRangeEnd: animController->SetLoopEnd(int(animController->CurrentFrame())); return;
        case cmdFrameCountChanged:
            ForEachActor([](actor* object) { object->ForEachChannel32(); });
            DoCommand(cmdSceneChanged);
            return DoCommand(cmdEvaluateRedraw);
        case cmdObjectMoved: animController->RefreshActorTracks(); return;
        case cmdBodyPartMoved:
            animController->RefreshFigureTracks();
            animController->RefreshActorTracks();
            return;
        case cmdLoopInterpolation:
            gLoopInterpolation = loopInterpolation = !loopInterpolation;
            animController->InvalidateAllSplines();
            DoCommand(cmdSceneChanged);
            return DoCommand(cmdEvaluateRedraw);
        case cmdQuaternionInterpolation:
            gQuatInterpolation = !gQuatInterpolation;
            for (figure* object : figures) object->SetQuaternionRotation(gQuatInterpolation);
            for (actor* object : actors) object->SetQuaternionRotation(gQuatInterpolation);
            animController->InvalidateAllSplines();
            DoCommand(cmdSceneChanged);
            return DoCommand(cmdEvaluateRedraw);

        // ---- Choices for the scene
        case cmdBendBodies:
            gBendBodies = !gBendBodies;
            InvalidateAllForDisplay();
            return DoCommand(cmdEvaluateRedraw);
        case cmdGroundShadows: gGroundShadows = !gGroundShadows; return DoCommand(cmdEvaluateRedraw);
        case cmdDrawNames: display.cameraLabels = !display.cameraLabels; return DoCommand(cmdRedraw);
        case cmdAutoBalance: gDoBalance = !gDoBalance; return;
        case cmdHandLock: handLockOn = !handLockOn; return;
        case cmdGenitalia:
            disableGenitals = !disableGenitals;
            SetGenitalsOn(!disableGenitals);
            DoCommand(cmdSceneChanged);
            return;
        case cmdBackgroundColour:
        case cmdForegroundColour:
            if (!AskForColour(command == cmdBackgroundColour ? gBackgroundColor : gForegroundColor)) return;
            DoCommand(cmdSceneChanged);
            return DoCommand(cmdEvaluateRedraw);

        // ---- Objects
        case cmdDeleteObject: return DeleteCurrentActor(true);
        case cmdShowOrigin:
            if (!gCurrentActor) return;
            gCurrentActor->SetDisplayOrigin(!gCurrentActor->showOrigin, true);
            DoCommand(cmdShowParameters);
            DoCommand(cmdSceneChanged);
            return DoCommand(cmdRedraw);
        case cmdLockActor:
            if (gCurrentActor) gCurrentActor->SetLocked(!gCurrentActor->IsLocked());
            return DoCommand(cmdSceneChanged);
        case cmdLockFigure:
            if (currentFigure) currentFigure->SetLocked(!currentFigure->IsLocked());
            return DoCommand(cmdSceneChanged);
        case cmdCreateMagnet: return AddDeformerToCurrent("Mag", kMagnetPropType);
        case cmdCreateWave: return AddDeformerToCurrent("Wave", kWavePropType);
        case cmdCreateCurve:
            if (actor* made = CreateCurveProp()) {
                ForgetUndo();
                RebuildActorMenu();
                SelectActor(made, true);
                DoCommand(cmdSceneChanged);
                DoCommand(cmdEvaluateRedraw);
            }
            return;
        case cmdCreateSpotLight:
            ForgetUndo();
            BuildDefaultLights();
            RebuildActorMenu();
            SelectActor(lights.GetAt(lights.GetCount()), true);
            SyncToCurrentActor();
            DoCommand(cmdSceneChanged);
            return DoCommand(cmdEvaluateRedraw);
        case cmdShowDeformers: ShowDeformers(DeformerDisplay::Shown); return DoCommand(cmdEvaluateRedraw);
        case cmdHideDeformers: ShowDeformers(DeformerDisplay::Hidden); return DoCommand(cmdEvaluateRedraw);
        case cmdCurrentDeformer: ShowDeformers(DeformerDisplay::CurrentOnly); return DoCommand(cmdEvaluateRedraw);
        default: CDocument::DoCommand(command, extra);
    }
}
