// Commands for whole figures, and those that put poses back as they were.

#include <ranges>

#include "tavex/app/commands/document_commands.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/scene_editing.h"
#include "tavex/ui/dialogs/chooser_dialogs.h"
#include "tavex/ui/dialogs/name_prompts.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

using enum DocumentCommand::Needs;

// Clothing alone has no pose.
void ForFigureAndWearer(const TUIDoc& document, void (*change)(figure*)) {
    std::ranges::for_each(std::views::reverse(ChosenAndWearer(document)), change);
}

// ---- Restoring ----

void RestoreActor(actor* object) {
    ActorReapplyAndRefresh(object);
    object->RotationTrack();
}

void RestoreFigure(figure* object) {
    FigureResetOrigin(object);
    FigureRotationTrack(object);
}

void RestoreCurrentActor(TUIDoc& document, const DocumentCommand&) {
    ChangePose(document, [&] {
        for (actor* part : std::views::reverse(ActorsToKey(document, false))) RestoreActor(part);
    });
}

void RestoreCurrentFigure(TUIDoc& document, const DocumentCommand&) {
    ChangePose(document, [&] { ForFigureAndWearer(document, RestoreFigure); });
}

void RestoreCamera(TUIDoc& document, const DocumentCommand&) {
    if (document.currentCamera) ChangePose(document, [&] { RestoreActor(document.currentCamera); });
}

void RestoreLights(TUIDoc& document, const DocumentCommand&) {
    ChangePose(document, [&] {
        document.actors.ForEach(LightReapplyAndUpdate);
        document.actors.ForEach(LightRotationTrack);
    });
}

void RestoreFigures(TUIDoc& document, const DocumentCommand&) {
    ChangePose(document, [&] { document.figures.ForEach(RestoreFigure); });
}

void RestoreEverything(TUIDoc& document, const DocumentCommand&) {
    ChangePose(document, [&] {
        document.figures.ForEach(RestoreFigure);
        document.actors.ForEach(RestoreActor);
    });
}

// ---- Values from the keys at the current frame ----

void RefreshActor(TUIDoc& document, const DocumentCommand&) {
    ChangePose(document, [&] {
        for (actor* part : ActorsToKey(document, false)) part->RefreshChannels();
    });
}

void RefreshFigure(TUIDoc& document, const DocumentCommand&) {
    ChangePose(document, [&] { ForFigureAndWearer(document, FigureRefreshFromKeys); });
}

void RefreshCamera(TUIDoc& document, const DocumentCommand&) {
    if (document.currentCamera) ChangePose(document, [&] { document.currentCamera->RefreshChannels(); });
}

void RefreshLights(TUIDoc& document, const DocumentCommand&) {
    ChangePose(document, [&] { document.actors.ForEach(LightRefreshChannels); });
}

void RefreshEverything(TUIDoc& document, const DocumentCommand&) {
    ChangePose(document, [&] {
        document.actors.ForEach([](actor* object) { object->RefreshChannels(); });
        document.figures.ForEach(FigureRefreshFromKeys);
    });
}

// ---- Pose and build ----

// Scaled about the point that restoring the figure gives its body.
void ApplyHeight(figure& person, int height) {
    if (person.IsLocked()) return;
    FigureCentreBody(&person);
    person.ApplyCanonType(height);
}

// The feet stay where they are. What the figure wears grows with it.
void SetHeight(TUIDoc& document, const DocumentCommand& command) {
    figure& person = *WearerOf(document.currentFigure);
    if (document.currentFigure->IsLocked() || person.IsLocked()) return;
    ChangePose(document, [&] {
        const float ground = person.LowestPoint();
        // Longer legs would bend to reach the old places of the feet: these hang on the legs meanwhile. What something
        // else holds stays there.
        std::vector<inkyChain*> switchedOff;
        for (const auto& chain : person.chains) {
            const actor* const goal = chain->Goal();
            if (!chain->IsOn() || (goal && IsHeldFromOutside(*goal))) continue;
            person.BakeChain(chain.get(), false);
            switchedOff.push_back(chain.get());
        }
        const float floor = FigureLowestPointAtRest(&person), heads = person.canonType;
        ApplyHeight(person, command.number);
        actor* const body = person.PartNamed("BODY");
        const float missing = floor - FigureLowestPointAtRest(&person);
        const Vector3 up = body ? body->DialsForWay({0, missing, 0}) : Vector3{};
        for (int axis = 0; body && axis < 3; ++axis)
            if (CChannel* place = body->FindChannelById(kTranslateXId + axis))
                place->SetStoredValue(place->initValue + up[axis]);
        document.UpdateFigure(&person);
        // The next pose starts from where the body is: what this one needs is up to the trunk.
        FigureLiftLike(&person, heads);
        document.UpdateFigure(&person);
        for (inkyChain* chain : switchedOff) person.BakeChainFromOff(chain, false);
        FigureRaise(&person, ground - person.LowestPoint());
        document.UpdateFigure(&person);
        FigureRotationTrack(&person);
        for (figure* worn : document.figures) {
            if (worn == &person || WearerOf(worn) != &person) continue;
            ApplyHeight(*worn, command.number);
            document.UpdateFigure(worn);
            FigureRotationTrack(worn);
        }
    });
}

bool HasHeight(const TUIDoc& document, const DocumentCommand& command) {
    return WearerOf(document.currentFigure)->CanonTypeCommand() == command.number;
}

// A prop of its own stands on the floor by itself, anything else with its figure.
bool IsLooseProp(const actor* object) {
    return object && object->IsKindOf(kAnyProp) && !object->figure;
}

void DropToFloor(TUIDoc& document, const DocumentCommand&) {
    actor* const object = gCurrentActor;
    if (!IsLooseProp(object) && !document.currentFigure) return;
    ChangePose(document, [&] {
        if (IsLooseProp(object)) {
            object->DropToFloor(0);
            object->KeyThroughController();
        } else {
            const OnWearer body(document);
            document.currentFigure->DropToFloor(0);
            FigureRotationTrack(document.currentFigure);
        }
    });
}

bool CanDropToFloor(const TUIDoc& document, const DocumentCommand&) {
    return document.currentFigure || IsLooseProp(gCurrentActor);
}

void ToggleLimits(TUIDoc& document, const DocumentCommand&) {
    ChangePose(document, [&] { document.SetUseLimits(!gUseLimits); });
}

void ToggleBalance(TUIDoc& document, const DocumentCommand&) {
    gDoBalance = !gDoBalance;
    document.DoCommand(cmdSceneChanged);
}

void ToggleHandLock(TUIDoc& document, const DocumentCommand&) {
    document.handLockOn = !document.handLockOn;
    document.DoCommand(cmdSceneChanged);
}

void ToggleGenitalia(TUIDoc& document, const DocumentCommand&) {
    if (document.disableGenitals) return;
    gPreferences.genitalsOn = !gPreferences.genitalsOn;
    document.SetGenitalsOn(gPreferences.genitalsOn);
    FinishChange(document);
}

// Clothing moves with who wears it.
bool IsFigureLocked(const TUIDoc& document, const DocumentCommand&) {
    return document.currentFigure->IsLocked() || WearerOf(document.currentFigure)->IsLocked();
}

void ToggleFigureLock(TUIDoc& document, const DocumentCommand& command) {
    const bool locks = !IsFigureLocked(document, command);
    if (!locks) document.currentFigure->SetLocked(false);
    WearerOf(document.currentFigure)->SetLocked(locks);
    document.DoCommand(cmdSceneChanged);
}

// The parts of clothes take the pose of the body.
void Conform(TUIDoc& document, const DocumentCommand&) {
    CChooseFigure dialog;
    dialog.Init(&document, document);
    if (dialog.RunModal() == cmdCancel) return;
    if (!dialog.ChosenFigure() && !(document.currentFigure->flags & kFigureConforming)) return;
    document.ForgetUndo();
    document.currentFigure->ConformTo(dialog.ChosenFigure());

    // What comes next is meant for the wearer.
    document.SetCurrentFigure(WearerOf(document.currentFigure));
    FinishChange(document);
}

void SetFigureParent(TUIDoc& document, const DocumentCommand&) {
    const figure& child = *WearerOf(document.currentFigure);
    CFigParentDlog dialog;
    dialog.Init(&document, document, &child);
    if (dialog.RunModal() == cmdCancel) return;
    if (!dialog.Chosen() || !child.root) return;
    document.ChangeParent(*child.root, dialog.Chosen(), false);
    document.SelectActor(FirstChoice(child));
}

void CreateFullBodyMorph(TUIDoc& document, const DocumentCommand&) {
    constexpr int16_t kPrompt = 1, kProposed = 2;
    actor* const body = document.currentFigure->root;
    std::string name = GetIndexedString(kPromptTexts, kProposed);
    if (body) name = FreeChannelName(*body, name);
    if (!AskForName(&document, GetIndexedString(kPromptTexts, kPrompt), name)) return;
    document.ForgetUndo();
    document.CreateMorphDial(name);
    document.DoCommand(cmdShowParameters);
    document.DoCommand(cmdSceneChanged);
}

// ---- Which figures there are to see ----

int CountShownFigures(const TUIDoc& document) {
    int count = 0;
    document.ForEachShownFigure([&](figure*) { ++count; });
    return count;
}

// The ground is one of the props.
bool HasParentsForFigure(const TUIDoc& document, const DocumentCommand&) {
    int props = 0;
    document.ForEachActor([&](const actor* object) { props += object->IsKindOf(kAnyProp); });
    return CountShownFigures(document) > 1 || props > 1;
}

void HideFigure(TUIDoc& document, const DocumentCommand&) {
    FigureShow(document.currentFigure, false);
    document.SetCurrentFigure(FigureNext(document, WearerOf(document.currentFigure)));
    document.RebuildFigurePopup();
    FinishChange(document);
}

void ShowFigures(TUIDoc& document, const DocumentCommand&) {
    document.figures.ForEach([](figure* object) { object->SetDisplayOn(true); });
    if (!document.currentFigure) document.SetCurrentFigure(document.figures.GetFirst());
    document.RebuildFigurePopup();
    FinishChange(document);
}

bool CanHideFigure(const TUIDoc& document, const DocumentCommand&) {
    const auto hidden = std::ranges::count_if(WithClothes(*document.currentFigure), &figure::displayOn);
    return document.currentFigure->displayOn && CountShownFigures(document) > hidden;
}

bool AreFiguresHidden(const TUIDoc& document, const DocumentCommand&) {
    return CountShownFigures(document) < document.figures.GetCount();
}

void DeleteFigure(TUIDoc& document, const DocumentCommand&) {
    gImageMaps.ReleaseImages();
    document.DeleteCurrentFigure(FigureDeletion::ByUser);
}

constexpr DocumentCommand kCommands[] = {
    {cmdRestoreActor, Still | Actor, RestoreCurrentActor},
    {cmdRestoreFigure, Still | Figure, RestoreCurrentFigure},
    {cmdRestoreLights, Still, RestoreLights},
    {cmdRestoreCamera, Still, RestoreCamera},
    {cmdRestoreFigures, Still, RestoreFigures},
    {cmdRestoreAll, Still, RestoreEverything},
    {cmdActorFromKeys, Still | Actor, RefreshActor},
    {cmdFigureFromKeys, Still | Figure, RefreshFigure},
    {cmdRefreshFigure, Still | Figure, RefreshFigure},
    {cmdCameraFromKeys, Still, RefreshCamera},
    {cmdLightsFromKeys, Still, RefreshLights},
    {cmdAllFromKeys, Still, RefreshEverything},

    {cmdHeight4, Still | Figure, SetHeight, 0, HasHeight},
    {cmdHeight5, Still | Figure, SetHeight, 0, HasHeight},
    {cmdHeight6, Still | Figure, SetHeight, 0, HasHeight},
    {cmdHeight7, Still | Figure, SetHeight, 0, HasHeight},
    {cmdHeight7AndAHalf, Still | Figure, SetHeight, 0, HasHeight},
    {cmdHeight8, Still | Figure, SetHeight, 0, HasHeight},
    {cmdHeight8AndAHalf, Still | Figure, SetHeight, 0, HasHeight},
    {cmdHeightOther, Still | Figure, SetHeight, 0, HasHeight},
    {cmdDropToFloor, Still, DropToFloor, 0, nullptr, CanDropToFloor},

    {cmdUseLimits, Still, ToggleLimits, 0, [](const TUIDoc&, auto&) { return gUseLimits; }},
    {cmdAutoBalance, Still, ToggleBalance, 0, [](const TUIDoc&, auto&) { return gDoBalance; }},
    {cmdHandLock, Still | Figure, ToggleHandLock, 0, [](const TUIDoc& document, auto&) { return document.handLockOn; }},
    {cmdLockFigure, Still | Figure, ToggleFigureLock, 0, IsFigureLocked},
    {cmdGenitalia, Still | Figure, ToggleGenitalia, 0, [](const TUIDoc&, auto&) { return gPreferences.genitalsOn; },
     [](const TUIDoc& document, auto&) { return !document.disableGenitals; }},

    {cmdConformTo, Still | Figure, Conform, 0, nullptr,
     [](const TUIDoc& document, auto&) { return CountShownFigures(document) > 1; }},
    {cmdFigureParent, Still | Figure, SetFigureParent, 0, nullptr, HasParentsForFigure},
    {cmdFullBodyMorph, Still | Figure, CreateFullBodyMorph},
    {cmdHideFigure, Still | Figure, HideFigure, 0, nullptr, CanHideFigure},
    {cmdShowFigures, Still, ShowFigures, 0, nullptr, AreFiguresHidden},
    {cmdDeleteFigure, Still | Figure, DeleteFigure},
};

}  // namespace

constinit const std::span<const DocumentCommand> kFigureCommands = kCommands;
