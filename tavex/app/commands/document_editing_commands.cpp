// Commands of the time line, and those that add, change and delete single objects.

#include "tavex/app/commands/document_commands.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/document/unknown_change.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/fileformat/whole_reading.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/pointing.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/free_memory.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/ui/animation/animation_dialogs.h"
#include "tavex/ui/animation/key_clipboard.h"
#include "tavex/ui/dialogs/chooser_dialogs.h"
#include "tavex/ui/dialogs/name_prompts.h"
#include "tavex/ui/editors/hierarchy_window.h"
#include "tavex/ui/editors/material_dialog.h"
#include "tavex/ui/editors/object_properties.h"
#include "tavex/ui/library/hierarchy_conversion.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

using enum CommandRow::Needs;

// ---- Time ----

CAnimController& TimeOf(TUIDoc& document) {
    return *document.animController;
}

// Goes to another frame and draws once. The scene keeps the frame, but Undo is not for it.
template <typename Move>
void MoveInTime(TUIDoc& document, Move move) {
    {
        const Restoring quiet(gBatchUpdate, true);
        move(TimeOf(document));
    }
    document.DoCommand(cmdEvaluateRedraw);
    document.dirty = true;
    if (gModes) gModes->RefreshDialValues();
}

void GoToFrame(TUIDoc& document, const DocumentCommand& command) {
    MoveInTime(document, [&](CAnimController& time) {
        const int frame = int(time.CurrentFrame()), last = time.LastFrame();
        switch (command.number) {
            case cmdStepForward: return time.GoToFrame(frame >= last ? 0 : frame + 1);
            case cmdStepBackward: return time.GoToFrame(frame <= 0 ? last : frame - 1);
            case cmdToFirstFrame: return time.GoToFrame(0);
            case cmdToLastFrame: return time.GoToFrame(last);
        }
    });
}

enum KeysOf : int32_t { kOfActor, kOfFigure };

void GoToNextKey(TUIDoc& document, const DocumentCommand& command) {
    MoveInTime(document, [&](CAnimController& time) { time.GoToNextKey(command.value == kOfFigure); });
}

void GoToPreviousKey(TUIDoc& document, const DocumentCommand& command) {
    MoveInTime(document, [&](CAnimController& time) { time.GoToPreviousKey(command.value == kOfFigure); });
}

// Keys the pose of the current frame, or that of the frame before or behind it.
void SetKeys(TUIDoc& document, const DocumentCommand& command) {
    document.BeginUndoStep();
    MoveInTime(document, [&](CAnimController& time) {
        if (command.number == cmdKeyNextFrame || command.number == cmdKeyElementNextFrame) time.StepForward();
        if (command.number == cmdKeyPreviousFrame || command.number == cmdKeyElementPreviousFrame) time.StepBackward();
        if (command.value == kOfFigure) {
            time.KeyCurrentFrame(nullptr, true);
            time.RefreshFigureTracks();
        } else {
            for (actor* part : command.whom.elements) time.KeyCurrentFrame(part, false);
            time.RefreshActorTracks();
        }
    });
}

void DeleteFigureKeys(TUIDoc& document, const DocumentCommand&) {
    document.BeginUndoStep();
    MoveInTime(document, [](CAnimController& time) { time.DeleteKeysAtCurrentFrame(true); });
}

// The current frame stays inside the animation.
void DropLastFrame(TUIDoc& document, const DocumentCommand&) {
    document.BeginUndoStep();
    MoveInTime(document, [](CAnimController& time) {
        if (int(time.CurrentFrame()) >= time.LastFrame()) time.GoToFrame(time.LastFrame() - 1);
        time.SetFrameCount(time.FrameCount() - 1, false, true);
    });
}

void Play(TUIDoc& document, const DocumentCommand&) {
    if (auto* time = dynamic_cast<TUIAnimController*>(document.animController.get())) time->Play();
}

void Stop(TUIDoc& document, const DocumentCommand& command) {
    if (auto* time = dynamic_cast<TUIAnimController*>(document.animController.get()))
        time->Stop(command.number == cmdStopAtStart);
}

void TakeNewLength(TUIDoc& document, const DocumentCommand&) {
    document.ForEachActor([](actor* object) { object->ForEachChannel32(); });
    FinishChange(document);
}

void RefreshTracks(TUIDoc& document, const DocumentCommand& command) {
    if (command.number == cmdBodyPartMoved) TimeOf(document).RefreshFigureTracks();
    TimeOf(document).RefreshActorTracks();
}

void RefreshTracksUndoably(TUIDoc& document, const DocumentCommand& command) {
    document.BeginUndoStep();
    document.DoCommand(command.value == kOfFigure ? int32_t(cmdBodyPartMoved) : cmdObjectMoved);
    document.DoCommand(cmdSceneChanged);
}

void ToggleLoopInterpolation(TUIDoc& document, const DocumentCommand&) {
    gLoopInterpolation = !gLoopInterpolation;
    TimeOf(document).InvalidateAllSplines();
    FinishChange(document);
}

void ToggleQuaternions(TUIDoc& document, const DocumentCommand&) {
    gQuatInterpolation = !gQuatInterpolation;
    document.ForEachActor([](actor* object) { object->SetQuaternionRotation(gQuatInterpolation); });
    TimeOf(document).InvalidateAllSplines();
    FinishChange(document);
}

void ToggleFrameSkipping(TUIDoc& document, const DocumentCommand&) {
    if (auto* time = dynamic_cast<TUIAnimController*>(document.animController.get()))
        time->followsClock = !time->followsClock;
}

bool SkipsFrames(const TUIDoc& document, const DocumentCommand&) {
    const auto* time = dynamic_cast<const TUIAnimController*>(document.animController.get());
    return time && time->followsClock;
}

void SetUpAnimation(TUIDoc& document, const DocumentCommand&) {
    CAnimSetup dialog;
    dialog.Init(&document);
    if (dialog.RunModal() == cmdCancel || !dialog.IsChanged()) return;
    FinishChange(document);
}

// The dialogs that change keys in a range of frames.
template <typename Dialog>
void EditKeys(TUIDoc& document, const DocumentCommand&) {
    document.BeginUndoStep();
    Dialog dialog;
    dialog.Init(&document, TimeOf(document));
    if (dialog.RunModal() != cmdCancel) FinishChange(document);
}

bool IsAnimated(const TUIDoc& document, const DocumentCommand&) {
    return document.animController->FrameCount() > 1;
}

// ---- Choosing ----

void SelectCamera(TUIDoc& document, const DocumentCommand&) {
    if (document.currentCamera) document.SelectActor(document.currentCamera);
}

void SelectLastBodyPart(TUIDoc& document, const DocumentCommand&) {
    if (actor* last = document.LastBodyPart()) document.SelectActor(last);
}

void SelectLight(TUIDoc& document, const DocumentCommand& command) {
    if (actor* chosen = document.FindActor("LIGHT" + std::to_string(command.value))) document.SelectActor(chosen);
}

// ---- Making objects ----

void AddProp(TUIDoc& document, const DocumentCommand& command) {
    if (document.AddBuiltinProp(command.number)) document.DoCommand(cmdSceneChanged);
}

// What was made is chosen, so that it can be placed at once.
void ShowNewObject(TUIDoc& document, actor* made) {
    document.RebuildActorMenu();
    if (made) document.SelectActor(made);
    FinishChange(document);
}

bool CanBeDeformed(const TUIDoc&, const DocumentCommand&) {
    return !gCurrentActor || gCurrentActor->IsKindOf(kBodyPartType) || gCurrentActor->IsKindOf(kPropType);
}

void AddDeformer(TUIDoc& document, const DocumentCommand& command) {
    actor* target = gCurrentActor;
    if (!target) target = FindForCurrentFigure(document, "head");
    if (!target) target = document.rootActor;
    const bool isMagnet = command.number == cmdCreateMagnet;
    document.AddDeformer(target, isMagnet ? "Mag" : "Wave", isMagnet ? kMagnetPropType : kWavePropType,
                         kSphereZonePropType);
    ShowNewObject(document, nullptr);
}

void AddCurve(TUIDoc& document, const DocumentCommand&) {
    if (actor* made = document.CreateCurveProp()) ShowNewObject(document, made);
}

void AddSpotLight(TUIDoc& document, const DocumentCommand&) {
    document.BuildDefaultLights();
    ShowNewObject(document, document.lights.GetAt(document.lights.GetCount()));
}

void AddScene(TUIDoc& document, const DocumentCommand&) {
    constexpr int32_t kMemoryNeeded = 2000000;
    if (!CheckFreeMemory(kMemoryNeeded)) return;
    const Restoring adding(gImportingScene, true);
    const auto countObjects = [&] { return document.actors.GetCount() + document.figures.GetCount(); };
    const int before = countObjects();
    document.BeginUndoStep();
    // Of a damaged file a part may have come. Without any, the ground has its own values again, too.
    if (!document.AskOpenFile() && countObjects() == before) return document.TakeBackUndoStep();
    document.ForgetUndo();
    document.SyncToCurrentActor();
    FinishChange(document);
}

// The figures that stand in the list of files, each with its command.
void AddFigure(TUIDoc& document, const DocumentCommand& command) {
    document.LoadBuiltinFigure(command.number);
}

// ---- The current object ----

bool CanDelete(const TUIDoc& document, const DocumentCommand& command) {
    return document.CanBeDeleted(*command.whom.Element());
}

bool IsProp(const TUIDoc&, const DocumentCommand& command) {
    return command.whom.Element()->IsKindOf(kAnyProp);
}

bool ShowsOrigin(const TUIDoc&, const DocumentCommand& command) {
    return command.whom.Element()->showOrigin;
}

void ToggleOrigin(TUIDoc& document, const DocumentCommand& command) {
    command.whom.Element()->SetDisplayOrigin(!ShowsOrigin(document, command), true);
    document.DoCommand(cmdShowParameters);
    document.DoCommand(cmdRedraw);
    document.DoCommand(cmdSceneChanged);
}

bool IsActorLocked(const TUIDoc&, const DocumentCommand& command) {
    return std::ranges::any_of(command.whom.elements, &actor::IsLocked);
}

// A sleeve moves with the arm that it follows, as a garment with who wears it.
void ToggleActorLock(TUIDoc& document, const DocumentCommand& command) {
    const bool locks = !IsActorLocked(document, command);
    for (actor* part : command.whom.elements) part->SetLocked(locks && part == command.whom.Element());
    document.DoCommand(cmdSceneChanged);
}

// The kind of the actor decides; only for the parts of a figure the mode does.
void ChooseProperties(TUIDoc& document, const DocumentCommand& command) {
    const actor& object = *command.whom.Element();
    const bool meansFigure = gCurrentMode != kActorMode && !object.IsKindOf(kAnyProp) && object.figure &&
                             object.figure == document.currentFigure;
    document.DoCommand(object.IsKindOf(kLightType)         ? cmdLightProperties
                       : object.IsKindOf(kCameraType)      ? cmdCameraProperties
                       : object.IsKindOf(kAnyDeformerProp) ? cmdDeformerProperties
                       : object.IsKindOf(kAnyZoneProp)     ? cmdZoneProperties
                       : meansFigure                       ? cmdFigureProperties
                                                           : cmdObjectProperties);
}

template <typename Dialog, typename Object>
void AskForPropertiesOf(TUIDoc& document, const DocumentCommand& command) {
    if (auto* object = dynamic_cast<Object*>(command.whom.Element())) AskForProperties<Dialog>(document, *object);
}

void LoadMorph(TUIDoc& document, const DocumentCommand&) {
    CAddTargetDlog dialog;
    dialog.Init(&document);
    if (dialog.RunModal() != cmdOK) return;
    document.ForgetUndo();  // properties may have begun a step
    document.DoCommand(cmdShowParameters);
    FinishChange(document);
}

bool CanBeMorphed(const TUIDoc&, const DocumentCommand& command) {
    const actor& object = *command.whom.Element();
    return object.geometry && (object.IsKindOf(kBodyPartType) || object.IsKindOf(kPropType));
}

bool CanBeReplaced(const TUIDoc&, const DocumentCommand& command) {
    const actor& object = *command.whom.Element();
    return object.geometry && !object.HasBaseName("BODY") && !MakesItsShape(object);
}

void ChangeParent(TUIDoc& document, const DocumentCommand& command) {
    actor* const child = command.whom.Element();
    CChooseParent dialog;
    dialog.Init(&document, document, child);
    if (dialog.RunModal() == cmdCancel) return;
    document.ChangeParent(*child, dialog.Chosen(), dialog.BendsWithParent());
}

// Rigid parts of a figure stay where its maker has put them.
bool CanChangeParent(const TUIDoc& document, const DocumentCommand& command) {
    const actor& child = *command.whom.Element();
    const bool isRigidPart = IsFigureBodyPart(&child) && !child.IsBendable();
    return !isRigidPart && &child != document.rootActor && !child.HasBaseName("GROUND");
}

void PointAt(TUIDoc& document, const DocumentCommand& command) {
    actor* const pointer = command.whom.Element();
    CChooseActor dialog;
    dialog.Init(&document, document, pointer, {.lights = true, .cameras = true, .offersNone = true});
    dialog.Window()->SetTitle(ToolboxText("Point At"));
    if (dialog.RunModal() == cmdCancel) return;
    const actor* const before = pointer->pointAtChannel ? pointer->pointAtChannel->target.Get() : nullptr;
    if (dialog.ChosenActor() == before) return;
    dialog.ChosenActor() ? pointer->SetPointAtTarget(dialog.ChosenActor()) : ActorStopPointing(pointer);
    document.SelectActor(pointer);  // which has the dial for it
    document.DoCommand(cmdShowParameters);
    FinishChange(document);
}

void ShowHierarchyWindow(TUIDoc& document, const DocumentCommand&) {
    if (document.hierarchyWindow) return document.hierarchyWindow->Window()->Select();
    auto made = std::make_unique<CHierarchyWindow>();
    made->Init(&document);
    const Rect limits = made->Window()->GetSizeLimits();
    const Point size = gPreferences.hierEditorSize;
    made->Window()->ChangeSize(std::max(size.h, limits.left), std::max(size.v, limits.top));
    made->SelectObject(gCurrentActor);
    made->OpenFirst(gPreferences.hierEditorLoc, GetPalettePosition(0));
    made->Window()->Select();
    document.hierarchyWindow = made.release();  // the document deletes its directors
}

// The shape that deformers and morphs give the object now gets a dial of its own.
void CreateMorph(TUIDoc& document, const DocumentCommand& command) {
    constexpr int16_t kPrompt = 1, kProposed = 2;
    actor& object = *command.whom.Element();
    std::string name = FreeChannelName(object, GetIndexedString(kPromptTexts, kProposed));
    if (!AskForName(&document, GetIndexedString(kPromptTexts, kPrompt), name)) return;
    object.CreateMorphFromDeformers(name.c_str());
    document.DoCommand(cmdShowParameters);
    document.DoCommand(cmdSceneChanged);
}

bool IsDeformed(const TUIDoc&, const DocumentCommand& command) {
    actor& object = *command.whom.Element();
    return object.FindChannelOfKind(kDeformerPropChannel) || object.FindChannelOfKind(kTargetGeomChannel);
}

// The polygons of the selected group get texture coordinates that fit the view.
void ProjectTexture(TUIDoc& document, const DocumentCommand& command) {
    if (!document.currentCamera) return;
    if (command.whom.Element()->ProjectTextureFromCamera(document.currentCamera, document.group.name) != 0) return;
    document.DoCommand(cmdSceneChanged);
    document.DoCommand(cmdRedraw);
}

void EditMaterials(TUIDoc& document, const DocumentCommand&) {
    TUISmoothParmsDLOGDirector dialog;
    dialog.Init(&document);
    dialog.RunModal();
}

bool ShowsGroup(const TUIDoc& document, const DocumentCommand& command) {
    return document.group.picked && document.group.name[0] && document.group.owner == command.whom.Element() &&
           CanBeMorphed(document, command);
}

constexpr CommandRow kCommands[] = {
    {cmdStepForward, Still, GoToFrame},
    {cmdStepBackward, Still, GoToFrame},
    {cmdToFirstFrame, Still, GoToFrame},
    {cmdToLastFrame, Still, GoToFrame},
    {cmdToNextKey, Still, GoToNextKey, kOfActor},
    {cmdToNextFigureKey, Still, GoToNextKey, kOfFigure},
    {cmdToPreviousKey, Still, GoToPreviousKey, kOfActor},
    {cmdToPreviousFigureKey, Still, GoToPreviousKey, kOfFigure},
    {cmdKeyElement, Still | Actor | ForBoth, SetKeys, kOfActor},
    {cmdKeyElementNextFrame, Still | Actor | ForBoth, SetKeys, kOfActor},
    {cmdKeyElementPreviousFrame, Still | Actor | ForBoth, SetKeys, kOfActor},
    {cmdKeyFigure, Still | Figure | ForBoth, SetKeys, kOfFigure},
    {cmdKeyNextFrame, Still | Figure | ForBoth, SetKeys, kOfFigure},
    {cmdKeyPreviousFrame, Still | Figure | ForBoth, SetKeys, kOfFigure},
    {cmdUnkeyFigure, Still | Figure | ForBoth, DeleteFigureKeys},
    {cmdRefreshKeys, Still, [](TUIDoc& document, auto&) { document.DoCommand(cmdEvaluateRedraw); }},
    {cmdSceneChanged, Nothing, [](TUIDoc& document, auto&) { document.dirty = gHasUnknownChange = true; }},
    {cmdLoopFromHere, Nothing,
     [](TUIDoc& document, auto&) {
         TimeOf(document).SetLoopStart(int(TimeOf(document).CurrentFrame()));
         document.DoCommand(cmdSceneChanged);
     }},
    {cmdLoopToHere, Nothing,
     [](TUIDoc& document, auto&) {
         TimeOf(document).SetLoopEnd(int(TimeOf(document).CurrentFrame()));
         document.DoCommand(cmdSceneChanged);
     }},
    {cmdDropLastFrame, Still, DropLastFrame, 0, nullptr, IsAnimated},
    {cmdAnimationSetup, Still, SetUpAnimation},
    {cmdInterpolation, Still, EditKeys<CInterpParms>, 0, nullptr, IsAnimated},
    {cmdRetime, Still, EditKeys<CRetimeDlog>, 0, nullptr, IsAnimated},
    {cmdResampleKeys, Still, EditKeys<CResampleKeysDlog>, 0, nullptr, IsAnimated},
    {cmdPlayAnimation, Still, Play},
    {cmdStopAnimation, Nothing, Stop},
    {cmdStopAtStart, Nothing, Stop},
    {cmdFrameCountChanged, Nothing, TakeNewLength},
    {cmdObjectMoved, Nothing, RefreshTracks},
    {cmdBodyPartMoved, Nothing, RefreshTracks},
    {cmdActorKeysAdded, Still | Actor, RefreshTracksUndoably, kOfActor},
    {cmdActorKeysChanged, Still | Actor, RefreshTracksUndoably, kOfActor},
    {cmdFigureKeysAdded, Still, RefreshTracksUndoably, kOfFigure},
    {cmdFigureKeysChanged, Still, RefreshTracksUndoably, kOfFigure},
    {cmdLoopInterpolation, Still, ToggleLoopInterpolation, 0, [](const TUIDoc&, auto&) { return gLoopInterpolation; }},
    {cmdQuaternionInterpolation, Still, ToggleQuaternions, 0, [](const TUIDoc&, auto&) { return gQuatInterpolation; }},
    {cmdSkipFrames, Still, ToggleFrameSkipping, 0, SkipsFrames},

    {cmdActorChosen, Nothing, [](TUIDoc& document, auto&) { document.SelectActorFromPopup(); }},
    {cmdSelectCamera, Nothing, SelectCamera},
    {cmdLastBodyPart, Nothing, SelectLastBodyPart},
    {cmdLight1, Nothing, SelectLight, 1},
    {cmdLight2, Nothing, SelectLight, 2},
    {cmdLight3, Nothing, SelectLight, 3},

    {cmdCreateBall, Still, AddProp},
    {cmdCreateBox, Still, AddProp},
    {cmdCreateCane, Still, AddProp},
    {cmdCreateCone, Still, AddProp},
    {cmdCreateCylinder, Still, AddProp},
    {cmdCreateSquare, Still, AddProp},
    {cmdCreateStairs, Still, AddProp},
    {cmdCreateTorus, Still, AddProp},
    {cmdCreateMagnet, Still, AddDeformer, 0, nullptr, CanBeDeformed},
    {cmdCreateWave, Still, AddDeformer, 0, nullptr, CanBeDeformed},
    {cmdCreateCurve, Still, AddCurve},
    {cmdCreateSpotLight, Still, AddSpotLight},
    {cmdAddScene, Still, AddScene},
    {cmdMaterials, Still, EditMaterials},
    {cmdAddFigure18, Still, AddFigure, 18},
    {cmdAddFigure25, Still, AddFigure, 25},
    {cmdAddFigure26, Still, AddFigure, 26},
    {cmdAddFigure27, Still, AddFigure, 27},
    {cmdAddFigure34, Still, AddFigure, 34},
    {cmdAddFigure35, Still, AddFigure, 35},
    {cmdAddFigure40, Still, AddFigure, 40},
    {cmdAddFigure42, Still, AddFigure, 42},
    {cmdAddFigure19, Still, AddFigure, 19},
    {cmdAddFigure20, Still, AddFigure, 20},
    {cmdAddFigure21, Still, AddFigure, 21},
    {cmdAddFigure22, Still, AddFigure, 22},
    {cmdAddFigure23, Still, AddFigure, 23},
    {cmdAddFigure24, Still, AddFigure, 24},
    {cmdAddFigure28, Still, AddFigure, 28},
    {cmdAddFigure29, Still, AddFigure, 29},
    {cmdAddFigure30, Still, AddFigure, 30},
    {cmdAddFigure31, Still, AddFigure, 31},
    {cmdAddFigure32, Still, AddFigure, 32},
    {cmdAddFigure33, Still, AddFigure, 33},
    {cmdAddFigure36, Still, AddFigure, 36},
    {cmdAddFigure37, Still, AddFigure, 37},
    {cmdAddFigure38, Still, AddFigure, 38},
    {cmdAddFigure39, Still, AddFigure, 39},

    {cmdDeleteObject, Still | Actor, [](TUIDoc& document, auto&) { document.DeleteCurrentActor(true); }, 0, nullptr,
     CanDelete},
    {cmdCopy, Still | Actor | ForBoth, [](TUIDoc& document, auto&) { document.CopyCurrentValues(); }},
    {cmdPaste, Still | Actor | ForBoth, [](TUIDoc& document, auto&) { document.PasteCurrentValues(); }, 0, nullptr,
     [](const TUIDoc&, auto&) { return CKeyClipboard::HasText(); }},
    {cmdProperties, Still | Actor, ChooseProperties},
    {cmdObjectProperties, Still | Actor,
     [](TUIDoc&, auto& command) { gModes->OpenObjectOptions(command.whom.Element()); }},
    {cmdFigureProperties, Still | Figure, [](TUIDoc&, auto&) { gModes->OpenFigureOptions(); }},
    {cmdCameraProperties, Still, [](TUIDoc&, auto&) { gModes->OpenCameraOptions(); }},
    {cmdLightProperties, Still | Actor, [](TUIDoc&, auto&) { gModes->OpenLightOptions(); }},
    {cmdDeformerProperties, Still | Actor, AskForPropertiesOf<CDeformerProperties, CDeformerProp>},
    {cmdZoneProperties, Still | Actor, AskForPropertiesOf<CSphereZoneProperties, CZoneProp>},
    {cmdLoadMorph, Still | Actor, LoadMorph, 0, nullptr, CanBeMorphed},
    {cmdProjectTexture, Still | Actor, ProjectTexture, 0, nullptr, ShowsGroup},
    {cmdReplacePart, Still | Actor, [](TUIDoc& document, auto&) { document.ReplacePart(); }, 0, nullptr, CanBeReplaced},
    {cmdChangeParent, Still | Actor | ForWearer, ChangeParent, 0, nullptr, CanChangeParent},
    {cmdPointAt, Still | Actor | ForWearer, PointAt},
    {cmdConvertHierarchy, Still, [](TUIDoc& document, auto&) { ConvertHierarchyFile(document); }},
    {cmdHierarchyEditor, Still, ShowHierarchyWindow},
    {cmdCreateMorph, Still | Actor, CreateMorph, 0, nullptr, IsDeformed},
    {cmdShowOrigin, Still | Actor, ToggleOrigin, 0, ShowsOrigin, IsProp},
    {cmdLockActor, Still | Actor | ForBoth, ToggleActorLock, 0, IsActorLocked},
};

}  // namespace

void TUIDoc::LoadBuiltinFigure(int32_t number) {
    const CommandRow* row = FindDocumentCommand(number);
    if (!row || row->run != ::AddFigure || !CheckFreeMemory(BuiltInFigureMemory(number))) return;
    AddFigureFile(*this, GetIndexedString(kBuiltInFileTexts, int16_t(row->value)));
}

void AddFigureFile(TUIDoc& document, const std::string& path, const std::string& name) {
    document.BeginUndoStep();
    document.DoCommand(cmdWatchCursor);
    const int countBefore = document.figures.GetCount();
    Newcomers newcomers(document);
    {
        const Restoring quiet(gBatchUpdate, true);
        document.ReadFile(path.c_str(), {kNewObjectsIO | kAllKeysIO});
    }
    if (newcomers.LackTheirShape()) {
        newcomers.SendAway();
        document.TakeBackUndoStep();
        return document.DoCommand(cmdArrowCursor);
    }
    document.ForgetUndo();
    {
        const Restoring quiet(gBatchUpdate, true);
        figure* const made = document.currentFigure;
        const bool isAdded = made && document.figures.GetCount() > countBefore;
        if (isAdded) {
            if (!name.empty()) made->SetName(name);
            made->SwitchLegChainsOn();
            document.SetGenitalsOn(gPreferences.genitalsOn);
            document.SelectActor(FirstChoice(*made));
        }
    }
    document.RebuildFigurePopup();
    document.SyncToCurrentActor();
    document.FollowCurrentFigure();
    document.DoCommand(cmdArrowCursor);
    FinishChange(document);
}

constinit const std::span<const CommandRow> kEditingCommands = kCommands;
