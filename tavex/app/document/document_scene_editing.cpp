// Adding and deleting what the scene contains, and keeping mode, camera and selection in step with it.

#include <ranges>

#include "classlib/application.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/fileformat/whole_reading.h"
#include "tavex/scene/actor/pointing.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/geometry/geometry_store.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/free_memory.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/quick_slots.h"
#include "tavex/scene/universe/scene_state.h"
#include "tavex/ui/dialogs/geometry_choice_dialogs.h"
#include "tavex/ui/dialogs/name_prompts.h"
#include "tavex/ui/library/library_items.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

// What goes together with an actor: a light with the camera that makes its shadows, a deformer with its base and the
// zones that only it has.
std::vector<ObjectRef<actor>> WithDependants(const CUniverse& scene, actor* object) {
    std::vector<ObjectRef<actor>> all;
    const auto add = [&](actor* other) {
        if (other && std::ranges::find(all, other, &ObjectRef<actor>::Get) == all.end()) all.emplace_back(other);
    };
    const auto addDeformer = [&](CDeformerProp* deformer) {
        for (CZoneProp* zone : deformer->zones) add(zone);
        if (deformer->IsKindOf(kMagnetPropType)) add(static_cast<magnetDeformerProp*>(deformer)->base);
        add(deformer);
    };

    if (object->IsKindOf(kLightType)) add(static_cast<light*>(object)->depthCamera);
    if (object->IsKindOf(kAnyDeformerProp)) addDeformer(static_cast<CDeformerProp*>(object));
    if (object->IsKindOf(kBasePropType)) {
        if (CDeformerProp* deformer = static_cast<baseProp*>(object)->deformer) addDeformer(deformer);
    }
    if (object->IsKindOf(kAnyZoneProp)) {
        scene.ForEachActor([&](actor* other) {
            if (!other->IsKindOf(kAnyDeformerProp)) return;
            auto* deformer = static_cast<CDeformerProp*>(other);
            if (std::ranges::count(deformer->zones, object, &ObjectRef<CZoneProp>::Get)) addDeformer(deformer);
        });
    }
    add(object);
    return all;
}

// What is left without its parent stays in its place: a part with its own figure, everything else with the heir. A hand
// or foot that inverse kinematics doesn't hold is back on its limb.
void LeaveTo(actor* heir, actor& child) {
    const figure* owner = child.figure;
    const bool isPart = owner && !child.IsKindOf(kAnyProp) && owner->root != &child;
    if (isPart && heir->figure != owner) {
        const bool isFree = child.goalOfChain && !child.goalOfChain->IsOn() && child.nonInkyParent;
        heir = isFree ? child.nonInkyParent : owner->root;
    }
    child.SetParent(heir, {.keepsPlace = true, .joinsFigure = true});
}

// A face or hand camera goes on to the next figure, and shows it from where it has shown this one.
void StopFollowing(camera& view) {
    view.SetParent(view.scene->rootActor);
    view.target = nullptr;
    view.SetOriginPoint({}, false);
}

void StopPointingAt(CUniverse& scene, auto isLost) {
    scene.ForEachActor([&](actor* pointer) {
        const actor* target = pointer->pointAtChannel ? pointer->pointAtChannel->target.Get() : nullptr;
        if (target && isLost(target)) ActorStopPointing(pointer);
    });
}

// What hangs on a figure outlives it: props, lights and cameras, the clothes and hair of others. Its own hair and
// deformers go, and with keepsProps off everything that it would take to another figure.
void LeaveCarried(CUniverse& scene, const figure& carrier, bool keepsProps) {
    const auto isOwn = [&](const actor* object) {
        const bool isCarried = keepsProps && object->IsKindOf(kAnyProp) && !IsDeformerPart(*object) && !IsHair(*object);
        return object->figure == &carrier && !isCarried;
    };
    StopPointingAt(scene, isOwn);
    std::vector<actor*> carried;
    scene.ForEachActor([&](actor* object) {
        const actor* parent = object->parent;
        if (!parent || isOwn(object)) return;
        if (isOwn(parent) || (object->figure == &carrier && parent->figure != &carrier)) carried.push_back(object);
    });
    for (actor* object : carried) {
        auto* const view = dynamic_cast<camera*>(object);
        view && view->target ? StopFollowing(*view) : LeaveTo(scene.rootActor, *object);
    }
}

// Who takes a shirt off keeps the jacket over it.
void LeaveClothes(figure& object) {
    figure* const wearer = WearerOf(&object);
    if (wearer == &object) return;
    for (figure* worn : WornOver(object)) worn->ConformTo(wearer);
}

void PressButtonOfLight(const actor& lamp) {
    for (int i = 0; i < 3; ++i)
        if (lamp.HasBaseName("LIGHT" + std::to_string(i + 1))) gModes->DoCommand(cmdLight1Button + i);
}

// "Ball_1"; a second ball gets the next number, as files refer to objects by their names.
void GiveNumberedName(actor& prop) {
    constexpr int16_t kBeforeNumber = 12;
    const std::string stem = StripNumberSuffix(std::string(BaseName(prop.internalName)));
    prop.SetInternalName(stem + GetIndexedString(kObjectNameTexts, kBeforeNumber) + "1");
    prop.SetDisplayName(std::string(BaseName(prop.internalName)));
}

}  // namespace

int TUIDoc::SyncToCurrentActor() {
    static bool isTurning = false;  // the button of a light chooses it
    actor* object = currentActor;
    if (!object || isTurning) return 0;
    const Restoring turning(isTurning, true);

    int mode = object->HasBaseName("BODY") ? kBodyMode : kActorMode;
    if (object->IsKindOf(kLightType)) mode = kLightMode;
    if (object->IsKindOf(kCameraType)) mode = kCameraMode;
    if (mode != gCurrentMode && gModes) gModes->SetMode(mode);
    if (mode == kLightMode && gModes) PressButtonOfLight(*object);
    return mode;
}

// There has to be a camera to look through, and nothing brings the ground back.
bool TUIDoc::CanBeDeleted(const actor& object) const {
    if (&object == static_cast<actor*>(mainCamera) || object.HasBaseName("GROUND")) return false;
    return object.IsKindOf(kAnyProp) || object.IsKindOf(kLightType) || object.IsKindOf(kCameraType);
}

void TUIDoc::Remove(actor* object) {
    if (currentCamera == object) currentCamera = mainCamera;
    const std::vector<actor*> children(object->children.begin(), object->children.end());
    for (actor* child : children) LeaveTo(object->parent ? object->parent.Get() : rootActor.Get(), *child);
    StopPointingAt(*this, [&](const actor* target) { return target == object; });
    object->SetParent(nullptr);
    if (object->figure) object->figure->RemoveActor(object);
    delete object;
}

void TUIDoc::DeleteCurrentActor(bool ask) {
    actor* object = gCurrentActor;
    if (!object || !CanBeDeleted(*object)) return;
    if (ask && !AskToDelete(object->displayName, Deleted::Here)) return;

    ForgetUndo();
    {
        const Restoring quiet(gBatchUpdate, true);
        for (const ObjectRef<actor>& part : WithDependants(*this, object))
            if (part) Remove(part);
        InvalidateCaches();
        gTavex->CloseGraphWindowsOfActor();
    }
    RebuildActorMenu();
    ForgetLastBodyPart();
    actor* const next = gCurrentMode == kActorMode ? LastBodyPart() : nullptr;
    SelectActor(next ? next : static_cast<actor*>(currentCamera));
    DoCommand(cmdSceneChanged);
    DoCommand(cmdEvaluateRedraw);
}

void TUIDoc::DeleteCurrentFigure(FigureDeletion how) {
    if (!currentFigure) return;
    const bool isByUser = how == FigureDeletion::ByUser;
    const std::vector<figure*> leaving = isByUser ? WithClothes(*currentFigure) : std::vector{currentFigure.Get()};
    const ObjectRef<figure> wearer(WearerOf(currentFigure));
    const Deleted what = leaving.size() > 1 ? Deleted::Dressed : Deleted::Here;
    if (isByUser && !AskToDelete(currentFigure->displayName, what)) return;

    ForgetUndo();
    if (currentActor != LastBodyPart()) ForgetLastBodyPart();
    const bool followed = currentCamera && currentCamera->target;
    {
        const Restoring quiet(gBatchUpdate, true);
        InvalidateCaches();
        for (figure* object : std::views::reverse(leaving)) {  // clothes first: what hangs on them stays in its place
            gTavex->CloseGraphWindowsOfFigure(*object);
            LeaveCarried(*this, *object, isByUser);
            LeaveClothes(*object);
            if (object == currentFigure) SetCurrentFigure(nullptr);
            delete object;
        }
        figure* next = FigureNext(*this, wearer);
        if (!next && (next = WearerOf(figures.GetFirst()))) FigureShow(next, true);
        SetCurrentFigure(next);
    }
    followed && !currentFigure ? ShowCamera(mainCamera) : FollowCurrentFigure();
    RebuildFigurePopup();
    actor* const next = LastBodyPart();
    SelectActor(next ? next : static_cast<actor*>(currentCamera));
    DoCommand(cmdSceneChanged);
    DoCommand(cmdEvaluateRedraw);
}

void TUIDoc::ChangeParent(actor& child, actor* parent, bool bends) {
    if (!parent) parent = rootActor;
    const bool losesJoints =
        child.IsKindOf(kAnyProp) && parent->IsKindOf(kBodyPartType) && child.FindChannelOfKind(kAnyZoneChannel);
    if (parent == child.parent && !bends && !losesJoints) return;
    bends || losesJoints ? ForgetUndo() : BeginUndoStep();
    child.SetParent(parent, {.keepsPlace = true,
                             .takesJoint = bends && parent != rootActor,
                             .joinsFigure = true,
                             .rename = AskUniqueActorName});
    if (child.figure && child.figure->root == &child) FigureTakeClothesAlong(child.figure);
    RebuildActorMenu();
    SelectActor(currentActor, Tools::Stay);  // it may belong to another figure now
    FinishChange(*this);
}

actor* TUIDoc::AddBuiltinProp(int kind) {
    constexpr int32_t kMemoryNeeded = 100000;
    constexpr struct {
        int command;
        int16_t file;
    } kProps[] = {{cmdCreateBall, 9},      {cmdCreateBox, 10},    {cmdCreateCane, 11},   {cmdCreateCone, 12},
                  {cmdCreateCylinder, 14}, {cmdCreateSquare, 15}, {cmdCreateStairs, 16}, {cmdCreateTorus, 17}};
    const auto* file = std::ranges::find(kProps, kind, [](const auto& prop) { return prop.command; });
    if (file == std::end(kProps) || !CheckFreeMemory(kMemoryNeeded)) return nullptr;

    BeginUndoStep();
    const int countBefore = actors.GetCount();
    Newcomers newcomers(*this);
    ReadFile(GetIndexedString(kBuiltInFileTexts, file->file).c_str(), {.flags = kNewObjectsIO, .warns = true});
    if (newcomers.LackTheirShape()) newcomers.SendAway();
    if (actors.GetCount() == countBefore) return TakeBackUndoStep(), nullptr;
    ForgetUndo();
    actor* made = actors.GetFirst();
    GiveNumberedName(*made);
    made->SetFlag(kActorCustomMaterial, true);
    UpdateActor(made);
    RebuildActorMenu();
    SelectActor(made);
    DoCommand(cmdSceneChanged);
    DoCommand(cmdEvaluateRedraw);
    return made;
}

std::optional<KeptGeometry> TUIDoc::AskFigureSaveOptions(const figure& object) {
    const bool hasAny = object.HasDeformerChannels() || object.actors.Find([](const actor* part) {
        return part->IsKindOf(kAnyProp) || (part->typeCode == kBodyPartType && part->geometrySourceKind == kGeomCustom);
    });
    if (!hasAny) return KeptGeometry();
    CKeepGeoms dialog;
    dialog.Init(this);
    if (dialog.RunModal() != cmdOK) return std::nullopt;
    return dialog.GetResults();
}

// ---- Quick slots

namespace {

QuickSlot KindOfSlot() {
    return gCurrentActor && gCurrentActor->IsKindOf(kCameraType) ? QuickSlot::Cameras : QuickSlot::Pose;
}

bool NeedsActor() {
    if (!gCurrentActor) SysBeep(3);
    return gCurrentActor;
}

}  // namespace

bool TUIDoc::SaveQuickSlot(int slot) {
    const Restoring quiet(gBatchUpdate, true);
    const PosedInPassing unchanged(*this);
    return NeedsActor() && CUniverse::SaveQuickSlot(slot, KindOfSlot());
}

bool TUIDoc::LoadQuickSlot(int slot) {
    if (!NeedsActor()) return false;
    BeginUndoStep();
    if (!CUniverse::LoadQuickSlot(slot, KindOfSlot())) return false;
    if (KindOfSlot() == QuickSlot::Cameras) ShowCamera(currentCamera);
    DoCommand(cmdSceneChanged);
    DoCommand(cmdEvaluateRedraw);
    return true;
}

bool TUIDoc::DeleteQuickSlot(int slot) {
    return NeedsActor() && ::DeleteQuickSlot(slot, KindOfSlot());
}

bool TUIDoc::QuickSlotExists(int slot) const {
    return gCurrentActor && ::QuickSlotExists(slot, KindOfSlot());
}

std::string TUIDoc::QuickSlotKindName() const {
    constexpr int16_t kPoseText = 22, kCameraText = 23;
    return GetIndexedString(kAnimationTexts, KindOfSlot() == QuickSlot::Cameras ? kCameraText : kPoseText);
}
