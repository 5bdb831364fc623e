#include "tavex/ui/library/library_items.h"

#include <deque>
#include <optional>
#include <unordered_set>

#include "classlib/dialog.h"
#include "macshim/toolbox.h"
#include "platform/files.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/camera_light_blocks.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/fileformat/poses.h"
#include "tavex/fileformat/whole_reading.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/hierarchy_tree.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/passing_changes.h"
#include "tavex/scene/universe/same_thing.h"
#include "tavex/ui/dialogs/name_prompts.h"
#include "tavex/ui/library/figure_replacement.h"
#include "tavex/ui/library/hair.h"

namespace {

constexpr int16_t kNotAScene = 39, kReplaceEntry = 59, kNoProp = 73;

// Nothing is given up for a file that can't take its place. The reader says itself what it can't open.
bool CanBeRead(const LibraryEntry& entry) {
    SceneReader in(nullptr);
    if (!in.OpenSceneFile(entry.Path())) return false;
    if (in.StartsWithBlock()) return true;
    ShowWarningText("\"" + entry.name + "\": " + GetIndexedString(kMessageTexts, kNotAScene));
    return false;
}

// What a file adds to the scene: nothing when its mesh is missing.
std::vector<actor*> ReadNewActors(TUIDoc& document, const LibraryEntry& entry, uint32_t mode) {
    std::unordered_set<actor*> before;
    document.ForEachActor([&](actor* object) { before.insert(object); });
    const Restoring quiet(gBatchUpdate, true);
    Newcomers newcomers(document);
    document.ReadFile(entry.Path().c_str(), {mode | kAddedIO});
    if (newcomers.LackTheirShape()) newcomers.SendAway();
    std::vector<actor*> added;
    document.ForEachActor([&](actor* object) {
        if (!before.contains(object)) added.push_back(object);
    });
    return added;
}

// ---- Props

// Of the objects, those that an entry can keep as props, with the lights and cameras on them. The ground, the lights
// that each scene has and bodies with their hair and magnets stay where they are. Whoever has chosen a camera that
// hangs on no prop has chosen the whole scene, which keeps its lights, too.
std::vector<actor*> PropsAmong(const std::vector<actor*>& objects) {
    const std::unordered_set<const actor*> chosen(objects.begin(), objects.end());
    const auto isOfBody = [&](const actor& object) {
        const actor* carrier = object.parent;
        while (carrier && !IsPosed(*carrier)) carrier = carrier->parent;
        return !IsPosed(object) && carrier && carrier->IsKindOf(kBodyPartType) && chosen.contains(carrier);
    };
    const auto isProp = [&](const actor& object) {
        return object.IsKindOf(kAnyProp) && !object.HasBaseName("GROUND") && !isOfBody(object);
    };
    const auto hangsOnProp = [&](const actor* object) {
        for (const actor* above = object->parent; above; above = above->parent)
            if (chosen.contains(above) && isProp(*above)) return true;
        return false;
    };
    const auto isInEachScene = [](const actor& object) {
        const std::string name = StripNumberSuffix(object.internalName);  // one that an entry brings is counted on
        return name == "LIGHT1" || name == "LIGHT2" || name == "LIGHT3";
    };
    const bool isWholeScene = std::ranges::any_of(objects, [&](const actor* object) {
        const auto* view = dynamic_cast<const camera*>(object);
        return view && !view->ParentLight() && !hangsOnProp(object);
    });

    std::vector<actor*> props;
    std::ranges::copy_if(objects, std::back_inserter(props), [&](const actor* object) {
        const auto* view = dynamic_cast<const camera*>(object);
        if (view && view->ParentLight()) return false;  // for its shadows
        if (view || object->IsKindOf(kLightType))
            return hangsOnProp(object) || (!view && !isWholeScene && !isInEachScene(*object));
        return isProp(*object);
    });
    return props;
}

// Entries of older versions hold all that was chosen. What is left is added.
void RemoveOthers(TUIDoc& document, std::vector<actor*>& added) {
    const std::vector<actor*> props = PropsAmong(added);
    std::vector<ObjectRef<actor>> others;  // of which some go along with one another
    for (actor* object : added) {
        const auto* view = dynamic_cast<const camera*>(object);
        const bool goesWithLight = view && view->ParentLight();
        if (!goesWithLight && !std::ranges::count(props, object)) others.emplace_back(object);
    }
    for (const ObjectRef<actor>& object : others) {
        if (!object) continue;
        if (const auto* lamp = dynamic_cast<const light*>(object.Get()))
            if (lamp->depthCamera) document.Remove(lamp->depthCamera);
        document.Remove(object);
    }
    added = props;
}

bool AddProps(TUIDoc& document, const LibraryEntry& entry) {
    document.BeginUndoStep();
    actor* chosen = nullptr;  // one that carries the others, and no magnet of it
    std::vector<actor*> added = ReadNewActors(document, entry, kNewObjectsIO);
    RemoveOthers(document, added);
    if (added.empty()) return document.TakeBackUndoStep(), false;
    for (actor* object : added) {
        if (!object->IsKindOf(kAnyProp)) continue;
        if (!IsDeformerPart(*object)) {
            const std::string name = StripNumberSuffix(object->displayName);
            const std::string owner = object->figure ? ":" + std::to_string(object->figure->number) : "";
            object->SetInternalName(name.substr(0, name.find(':')) + "_1" + owner);  // the scene counts on
            object->SetDisplayName(name);
        }
        object->SetFlag(kActorCustomMaterial, true);
        static_cast<prop*>(object)->smartParent = false;  // from here on it has this parent
        document.UpdateActor(object);
        const bool isCarried = std::ranges::count(added, object->parent.Get());
        const bool isMagnetOfIt = chosen && !IsDeformerPart(*chosen) && IsDeformerPart(*object);
        if (!chosen || (!isCarried && !isMagnetOfIt)) chosen = object;
    }
    // What it deforms has got channels for it.
    if (std::ranges::any_of(added, [](const actor* object) { return IsDeformerPart(*object); })) document.ForgetUndo();
    document.RebuildActorMenu();
    if (chosen) document.SelectActor(chosen);
    return true;
}

// New hair takes the place of the figure's old one and moves with its head. False when it can't be had.
bool WearHair(TUIDoc& document, const LibraryEntry& entry) {
    figure& person = *WearerOf(document.currentFigure);
    actor* const head = person.PartNamed("head");
    if (!head) return SysBeep(3), false;
    document.BeginUndoStep();
    const std::vector<actor*> added = ReadNewActors(document, entry, kNewObjectsIO | kNoSmartParentIO);
    const auto hair = std::ranges::find_if(added, [](const actor* object) { return object->IsKindOf(kAnyProp); });
    if (hair == added.end()) return document.TakeBackUndoStep(), false;
    document.ForgetUndo();
    {
        const Restoring quiet(gBatchUpdate, true);
        document.SelectActor(nullptr);
        if (actor* old = FindHair(person)) document.Remove(old);
        (*hair)->SetInternalName("hair");
        (*hair)->SetParent(head, {.joinsFigure = true});
        (*hair)->SetDisplayName(DisplayPathFromInternal(kHairName));
        const Vector3 joint = (*hair)->origin;
        FitHair(**hair, *head);
        for (actor* object : (*hair)->children) ActorMoveAtAllKeys(object, (*hair)->origin - joint);  // its magnets
        document.InvalidateCaches();
        document.UpdateActor(*hair);
    }
    document.RebuildFigurePopup();
    document.SelectActor(*hair);
    return true;
}

}  // namespace

void ApplyLibraryEntry(TUIDoc& document, const LibraryEntry& entry, HandSide side) {
    if (NeedsFigure(entry.kind) && !document.currentFigure) return SysBeep(3);
    if (!CanBeRead(entry)) return;
    if (entry.kind != LibraryKind::Figure) document.DoCommand(cmdWatchCursor);
    const char *name = entry.name.c_str(), *library = entry.library.c_str();
    figure* const person = WearerOf(document.currentFigure);
    bool isApplied = true;
    switch (entry.kind) {
        case LibraryKind::Pose:
            document.BeginUndoStep();
            ApplyPose(*person, name, library, {});
            break;
        case LibraryKind::Hand:
            document.BeginUndoStep();
            person->ReadHandFile(name, library, side == HandSide::Left);
            break;
        case LibraryKind::Face:
            document.BeginUndoStep();
            person->ReadFaceFile(name, library);
            break;
        case LibraryKind::Light:
            document.BeginUndoStep();
            ReadLightFile(document, entry.Path());
            break;
        case LibraryKind::Camera:
            document.BeginUndoStep();
            ReadCameraFile(document, entry.Path());
            document.ShowCamera(document.currentCamera);
            break;
        case LibraryKind::Figure: isApplied = ReplaceFigure(document, entry.Path()); break;
        case LibraryKind::Hair: isApplied = WearHair(document, entry); break;
        case LibraryKind::Prop: isApplied = AddProps(document, entry); break;
    }
    document.DoCommand(cmdArrowCursor);
    if (!isApplied) return;
    document.RebuildActorMenu();  // a set of lights may bring new ones
    FinishChange(document);
}

void AddLibraryFigure(TUIDoc& document, const LibraryEntry& entry) {
    if (CanBeRead(entry)) AddFigureFile(document, entry.Path(), EntryTitle(entry.name));
}

// ---- New entries

namespace {

class PosedFilter : public CActorFilter {
  public:
    using CActorFilter::CActorFilter;
    bool AcceptsActor(const actor* object) const override {
        return IsPosed(*object) && CActorFilter::AcceptsActor(object);
    }
};

class HeadFilter : public CActorFilter {
  public:
    HeadFilter(uint32_t word, const figure& person) : CActorFilter(word), head(person.PartNamed("head")) {}
    bool AcceptsActor(const actor* object) const override {
        return object == head && CActorFilter::AcceptsActor(object);
    }

  private:
    const actor* const head;
};

// The user may choose the objects of some kinds. Poses and faces begin with all of them, the others with none.
struct ObjectChoice {
    std::unique_ptr<CActorFilter> filter;
    bool allAtFirst = false;
};

ObjectChoice ChoiceFor(LibraryKind kind, const figure* person) {
    constexpr uint32_t kAll = 0x10000E30;
    switch (kind) {
        case LibraryKind::Pose: return {std::make_unique<PosedFilter>(kAll | kAcceptProps), true};
        case LibraryKind::Light:
        case LibraryKind::Camera:
            return {std::make_unique<CActorFilter>(kAll | kAcceptCameras | kAcceptLights | kAcceptProps), false};
        case LibraryKind::Face: return {std::make_unique<HeadFilter>(kAll, *person), true};
        case LibraryKind::Prop: return {std::make_unique<CActorFilter>(kAll | 0xF), false};
        default: return {};
    }
}

bool Write(TUIDoc& document, const LibraryEntry& entry, HandSide side, bool markedOnly) {
    figure* const person = WearerOf(document.currentFigure);
    const char *name = entry.name.c_str(), *library = entry.library.c_str();
    switch (entry.kind) {
        case LibraryKind::Pose: return SavePose(*person, name, library, {.markedOnly = markedOnly});
        case LibraryKind::Figure: return document.currentFigure->WriteFigureFile(name, library);
        case LibraryKind::Light: return WriteLightFile(document, entry.Path(), "", markedOnly);
        case LibraryKind::Camera: return WriteCameraFile(document, entry.Path(), "", false, markedOnly);
        case LibraryKind::Hand: return person->WriteHandFile(name, library, side == HandSide::Left);
        case LibraryKind::Face: return person->WriteFaceFile(name, library, person->PartNamed("head"), markedOnly);
        case LibraryKind::Hair: return WriteLibrarySnippet(document, entry, false);
        case LibraryKind::Prop: return WriteLibrarySnippet(document, entry, markedOnly);
    }
    return false;
}

}  // namespace

bool SaveLibraryEntry(TUIDoc& document, LibraryEntry& entry, HandSide side) {
    const figure* const person = WearerOf(document.currentFigure);
    if (NeedsFigure(entry.kind) && !person) return SysBeep(3), false;
    const char* hand = side == HandSide::Left ? "lHand" : "rHand";
    if (entry.kind == LibraryKind::Hand && !person->PartNamed(hand)) return SysBeep(3), false;
    if (entry.kind == LibraryKind::Face && !person->PartNamed("head")) return SysBeep(3), false;
    if (entry.kind == LibraryKind::Hair) {
        if (actor* const hair = FindHair(*person)) document.SelectActor(hair);
        if (!gCurrentActor || !gCurrentActor->IsKindOf(kAnyProp)) return SysBeep(3), false;
    }

    const ObjectChoice choice = ChoiceFor(entry.kind, person);
    CSetName dialog;
    dialog.Init(&document, {&document, choice.filter.get(), choice.allAtFirst});
    if (dialog.RunModal() != cmdOK) return false;
    entry.name = SafeFileName(dialog.GetName());
    if (entry.name.empty()) return false;
    entry.name = SetPathExtension(entry.name + ".", InfoOf(entry.kind).extension);

    constexpr int16_t kYes = 1;
    if (host::FileExists(ProgramFilePath(entry.Path()).c_str()) &&
        CallAlertHook(AlertKind::Caution, kOkCancelAlert, kMessageTexts, kReplaceEntry) != kYes)
        return false;

    const PosedInPassing unchanged(document);
    document.DoCommand(cmdWatchCursor);
    const bool isWritten = Write(document, entry, side, dialog.HasChosenObjects());
    document.DoCommand(cmdArrowCursor);
    document.DoCommand(cmdEvaluateRedraw);
    return isWritten;
}

void MarkDependents(actor* object, bool mark) {
    const auto markAll = [mark](CDeformerProp* deformer) {
        if (!deformer) return;
        deformer->SetMarked(mark);
        if (deformer->base) deformer->base->SetMarked(mark);
        for (const ObjectRef<CZoneProp>& zone : deformer->zones)
            if (zone) zone->SetMarked(mark);
    };
    for (CChannel* channel : object->channels)
        if (channel->IsKindOf(kDeformerPropChannel)) markAll(static_cast<deformerPropChan*>(channel)->deformer);
    if (object->IsKindOf(kAnyDeformerProp)) markAll(static_cast<CDeformerProp*>(object));
}

bool WriteLibrarySnippet(TUIDoc& document, const LibraryEntry& entry, bool markedOnly) {
    constexpr int16_t kKeepParent = 4;
    actor* const current = gCurrentActor;
    bool keepsParent = false;
    if (!markedOnly) {
        if (!current || !current->IsKindOf(kAnyProp)) return SysBeep(3), false;
        if (entry.kind == LibraryKind::Prop && !IsDeformerPart(*current) && current->parent &&
            current->parent != document.rootActor)
            keepsParent = CallAlertHook(AlertKind::Question, kYesNoAlert, kPromptTexts, kKeepParent) == 1;
        document.MarkAllActors(false);
        current->SetMarked(true);
    }
    std::optional<Restoring<Vector3>> end;
    const actor* const head = entry.kind == LibraryKind::Hair && !markedOnly ? current->parent.Get() : nullptr;
    if (head && head->figure && !HairBeginsAt(*current, head->origin)) {
        keepsParent = true;
        end.emplace(current->endPoint, current->origin);  // no length that FitHair could fit to another head
    }
    document.SetAllChannelsChanged(true);

    const auto present = document.CollectAllActors();
    for (actor* object : *present)
        if (object->HasFlag(kActorMarked)) MarkDependents(object, true);
    std::vector<actor*> marked;
    for (actor* object : *present)
        if (object->HasFlag(kActorMarked)) marked.push_back(object);
    marked = PropsAmong(marked);
    if (marked.empty()) return ShowMessage(kNoProp), false;
    document.MarkAllActors(false);
    for (actor* object : marked) object->SetMarked(true);

    // A cup that is chosen with its table stays on it. What hung on something that stays behind keeps its place, but
    // for hair, which gets another head. A magnet alone was made for what it stands on.
    keepsParent |= std::ranges::all_of(marked, [](const actor* object) { return IsDeformerPart(*object); });
    const auto isChosenToo = [](const actor* parent) { return parent && parent->HasFlag(kActorMarked); };
    const auto keepsItsParent = [&](const actor& object) { return keepsParent || isChosenToo(object.parent); };
    std::deque<Restoring<bool>> findParents;  // in whatever figure they come to
    for (actor* object : marked)
        if (keepsParent && object->parent != document.rootActor && !isChosenToo(object->parent))
            findParents.emplace_back(static_cast<prop*>(object)->smartParent, true);
    const Restoring mode(gSceneIOFlags, uint32_t(kNormalIO | kOneKeyIO | kMarkedIO));
    const auto [first, last] = FramesToWrite(document);
    PassingChanges changes(first, last);
    for (actor* object : marked) {
        const bool moves = !keepsItsParent(*object) && object->parent != document.rootActor;
        if (moves && entry.kind != LibraryKind::Hair) changes.Hang(*object, document.rootActor);
        const actor* const target = object->pointAtChannel ? object->pointAtChannel->target.Get() : nullptr;
        if (target && !target->HasFlag(kActorMarked)) changes.KeepAim(*object);
        const auto staysBehind = [](const auto& followed) {
            return followed->source && !followed->source->owner->HasFlag(kActorMarked);
        };
        for (CChannel* channel : object->channels)  // but hair will grow with another head
            if (entry.kind != LibraryKind::Hair && std::ranges::any_of(channel->valueOps, staysBehind))
                changes.KeepValue(*channel);
    }

    SceneWriter out;
    BeginSceneText(out);
    for (actor* object : marked) WriteActorDeclaration(*object, out);
    for (actor* object : marked) {
        const Restoring parent(object->parent, keepsItsParent(*object) ? object->parent : document.rootActor);
        WriteActorBodyBlock(*object, out);
    }
    out("doc\n\t{\n");
    for (const actor* object : marked) out("\taddActor ", Name{object->internalName}, "\n");
    out("\t}\n");
    return SaveLibraryItem(out, entry.Path());
}
