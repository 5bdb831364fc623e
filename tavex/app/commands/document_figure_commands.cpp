// Commands for whole figures, and those that put poses back as they were.

#include "tavex/app/commands/document_commands.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/height_above_floor.h"
#include "tavex/scene/figure/restoring.h"
#include "tavex/scene/figure/switched_limbs.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/for_each_object.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/ui/dialogs/chooser_dialogs.h"
#include "tavex/ui/dialogs/name_prompts.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

using enum CommandRow::Needs;

// ---- Restoring ----

void RestoreActor(actor* object) {
    ActorHangWithoutStretch(object);
    ActorReapplyAndRefresh(object);
    object->RotationTrack();
}

void RestoreFigure(figure* object) {
    std::ranges::for_each(object->actors, ActorHangWithoutStretch);
    FigureResetOrigin(object);
    FigureRotationTrack(object);
}

void RestoreCurrentActor(TUIDoc& document, const DocumentCommand& command) {
    ChangePose(document, [&] { std::ranges::for_each(command.whom.elements, RestoreActor); });
}

void RestoreCurrentFigure(TUIDoc& document, const DocumentCommand& command) {
    ChangePose(document, [&] { std::ranges::for_each(command.whom.figures, RestoreFigure); });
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
        document.ForEachActor(ActorHangWithoutStretch);
        SceneResetOrigin(&document);
        document.ForEachActor([](actor* object) { object->RotationTrack(); });
    });
}

// ---- Values from the keys at the current frame ----

void RefreshActor(TUIDoc& document, const DocumentCommand& command) {
    ChangePose(document, [&] { std::ranges::for_each(command.whom.elements, ActorRefreshFromKeys); });
}

void RefreshFigure(TUIDoc& document, const DocumentCommand& command) {
    ChangePose(document, [&] { std::ranges::for_each(command.whom.figures, FigureRefreshFromKeys); });
}

void RefreshCamera(TUIDoc& document, const DocumentCommand&) {
    if (document.currentCamera) ChangePose(document, [&] { document.currentCamera->RefreshChannels(); });
}

void RefreshLights(TUIDoc& document, const DocumentCommand&) {
    ChangePose(document, [&] { document.actors.ForEach(LightRefreshChannels); });
}

void RefreshEverything(TUIDoc& document, const DocumentCommand&) {
    ChangePose(document, [&] {
        document.actors.ForEach(ActorRefreshFromKeys);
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
    figure& person = *command.whom.Figure();
    if (person.IsLocked()) return;
    ChangePose(document, [&] {
        const float ground = person.LowestPoint(), groundAtRest = FigureLowestPointAtRest(&person);
        const StoredEnds handsAndFeet(person);
        // Longer legs would bend to reach the old places of the feet: these hang on the legs meanwhile, as do the ends
        // of free limbs, whatever they hang on. Where inverse kinematics holds them on something else they stay.
        std::optional<SwitchedLimbs> freeLimbs(std::in_place, person, std::vector<inkyChain*>(), EndsApart(person));
        std::vector<inkyChain*> switchedOff;
        for (const auto& chain : person.chains) {
            const actor* const goal = chain->Goal();
            if (!chain->IsOn() || (goal && IsHeldFromOutside(*goal))) continue;
            person.BakeChain(chain.get(), false);
            switchedOff.push_back(chain.get());
        }
        const float heads = person.canonType;
        ApplyHeight(person, command.number);
        document.UpdateFigure(&person);
        // The next pose starts from where the body is: what this one needs is up to the trunk.
        FigureLiftLike(&person, heads);
        document.UpdateFigure(&person);
        for (inkyChain* chain : switchedOff) person.BakeChainFromOff(chain, false);
        handsAndFeet.GoWithLimbs();
        FigureRaiseAtRest(&person, groundAtRest - FigureLowestPointAtRest(&person));
        FigureRaise(&person, ground - person.LowestPoint());
        document.UpdateFigure(&person);
        freeLimbs.reset();
        FigureRotationTrack(&person);
        for (figure* worn : WithClothes(person)) {
            if (worn == &person) continue;
            ApplyHeight(*worn, command.number);
            document.UpdateFigure(worn);
            FigureRotationTrack(worn);
        }
    });
}

bool HasHeight(const TUIDoc&, const DocumentCommand& command) {
    return command.whom.Figure()->CanonTypeCommand() == command.number;
}

// A prop of its own stands on the floor by itself, anything else with its figure.
bool IsLooseProp(const actor* object) {
    return object && object->IsKindOf(kAnyProp) && !object->figure;
}

void DropToFloor(TUIDoc& document, const DocumentCommand& command) {
    actor* const object = command.whom.Element();
    ChangePose(document, [&] {
        if (IsLooseProp(object)) {
            object->DropToFloor(0);
            object->KeyThroughController();
        } else {
            command.whom.Figure()->DropToFloor(0);
            FigureRotationTrack(command.whom.Figure());
        }
    });
}

bool CanDropToFloor(const TUIDoc&, const DocumentCommand& command) {
    return command.whom.Figure() || IsLooseProp(command.whom.Element());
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
    gPreferences.genitalsOn = !gPreferences.genitalsOn;
    document.SetGenitalsOn(gPreferences.genitalsOn);
    FinishChange(document);
}

bool IsFigureLocked(const TUIDoc&, const DocumentCommand& command) {
    return std::ranges::any_of(command.whom.figures, &figure::IsLocked);
}

// Clothing moves with who wears it, and then fits whoever comes next. Older versions have locked it, too.
void ToggleFigureLock(TUIDoc& document, const DocumentCommand& command) {
    const bool locks = !IsFigureLocked(document, command);
    for (figure* object : command.whom.figures) object->SetLocked(locks && object == command.whom.Figure());
    document.DoCommand(cmdSceneChanged);
}

// The parts of clothes take the pose of the body.
void Conform(TUIDoc& document, const DocumentCommand& command) {
    figure& garment = *command.whom.Figure();
    CChooseFigure dialog;
    dialog.Init(&document, garment);
    if (dialog.RunModal() == cmdCancel) return;
    if (!dialog.ChosenFigure() && !(garment.flags & kFigureConforming)) return;
    garment.ConformTo(dialog.ChosenFigure());

    // What comes next is meant for the wearer.
    document.SetCurrentFigure(WearerOf(&garment));
    FinishChange(document);
}

void SetFigureParent(TUIDoc& document, const DocumentCommand& command) {
    const figure& child = *command.whom.Figure();
    CFigParentDlog dialog;
    dialog.Init(&document, document, &child);
    if (dialog.RunModal() == cmdCancel) return;
    if (!dialog.Chosen() || !child.root) return;
    document.ChangeParent(*child.root, dialog.Chosen(), false);
    document.SelectActor(FirstChoice(child));
}

void CreateFullBodyMorph(TUIDoc& document, const DocumentCommand& command) {
    constexpr int16_t kPrompt = 1, kProposed = 2;
    actor* const body = command.whom.Figure()->root;
    std::string name = GetIndexedString(kPromptTexts, kProposed);
    if (body) name = FreeChannelName(*body, name);
    if (!AskForName(&document, GetIndexedString(kPromptTexts, kPrompt), name)) return;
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

void HideFigure(TUIDoc& document, const DocumentCommand& command) {
    figure* const hidden = command.whom.Figure();
    FigureShow(hidden, false);
    document.SetCurrentFigure(FigureNext(document, WearerOf(hidden)));
    document.RebuildFigurePopup();
    FinishChange(document);
}

void ShowFigures(TUIDoc& document, const DocumentCommand&) {
    document.figures.ForEach([](figure* object) { object->SetDisplayOn(true); });
    if (!document.currentFigure) document.SetCurrentFigure(document.figures.GetFirst());
    document.RebuildFigurePopup();
    FinishChange(document);
}

bool CanHideFigure(const TUIDoc& document, const DocumentCommand& command) {
    figure& object = *command.whom.Figure();
    const auto hidden = std::ranges::count_if(WithClothes(object), &figure::displayOn);
    return object.displayOn && CountShownFigures(document) > hidden;
}

bool AreFiguresHidden(const TUIDoc& document, const DocumentCommand&) {
    return CountShownFigures(document) < document.figures.GetCount();
}

void DeleteFigure(TUIDoc& document, const DocumentCommand&) {
    gImageMaps.ReleaseImages();
    document.DeleteCurrentFigure(FigureDeletion::ByUser);
}

constexpr CommandRow kCommands[] = {
    {cmdRestoreActor, Still | Actor | ForBoth, RestoreCurrentActor},
    {cmdRestoreFigure, Still | Figure | ForBoth, RestoreCurrentFigure},
    {cmdRestoreLights, Still, RestoreLights},
    {cmdRestoreCamera, Still, RestoreCamera},
    {cmdRestoreFigures, Still, RestoreFigures},
    {cmdRestoreAll, Still, RestoreEverything},
    {cmdActorFromKeys, Still | Actor | ForBoth, RefreshActor},
    {cmdFigureFromKeys, Still | Figure | ForBoth, RefreshFigure},
    {cmdRefreshFigure, Still | Figure | ForBoth, RefreshFigure},
    {cmdCameraFromKeys, Still, RefreshCamera},
    {cmdLightsFromKeys, Still, RefreshLights},
    {cmdAllFromKeys, Still, RefreshEverything},

    {cmdHeight4, Still | Figure | ForWearer, SetHeight, 0, HasHeight},
    {cmdHeight5, Still | Figure | ForWearer, SetHeight, 0, HasHeight},
    {cmdHeight6, Still | Figure | ForWearer, SetHeight, 0, HasHeight},
    {cmdHeight7, Still | Figure | ForWearer, SetHeight, 0, HasHeight},
    {cmdHeight7AndAHalf, Still | Figure | ForWearer, SetHeight, 0, HasHeight},
    {cmdHeight8, Still | Figure | ForWearer, SetHeight, 0, HasHeight},
    {cmdHeight8AndAHalf, Still | Figure | ForWearer, SetHeight, 0, HasHeight},
    {cmdHeightOther, Still | Figure | ForWearer, SetHeight, 0, HasHeight},
    {cmdDropToFloor, Still | ForWearer, DropToFloor, 0, nullptr, CanDropToFloor},

    {cmdUseLimits, Still, ToggleLimits, 0, [](const TUIDoc&, auto&) { return gUseLimits; }},
    {cmdAutoBalance, Still, ToggleBalance, 0, [](const TUIDoc&, auto&) { return gDoBalance; }},
    {cmdHandLock, Still | Figure, ToggleHandLock, 0, [](const TUIDoc& document, auto&) { return document.handLockOn; }},
    {cmdLockFigure, Still | Figure | ForBoth, ToggleFigureLock, 0, IsFigureLocked},
    {cmdGenitalia, Still | Figure, ToggleGenitalia, 0, [](const TUIDoc&, auto&) { return gPreferences.genitalsOn; },
     [](const TUIDoc& document, auto&) { return !document.disableGenitals; }},

    {cmdConformTo, Still | Figure, Conform, 0, nullptr,
     [](const TUIDoc& document, auto&) { return CountShownFigures(document) > 1; }},
    {cmdFigureParent, Still | Figure | ForWearer, SetFigureParent, 0, nullptr, HasParentsForFigure},
    {cmdFullBodyMorph, Still | Figure, CreateFullBodyMorph},
    {cmdHideFigure, Still | Figure, HideFigure, 0, nullptr, CanHideFigure},
    {cmdShowFigures, Still, ShowFigures, 0, nullptr, AreFiguresHidden},
    {cmdDeleteFigure, Still | Figure, DeleteFigure},
};

}  // namespace

constinit const std::span<const CommandRow> kFigureCommands = kCommands;
