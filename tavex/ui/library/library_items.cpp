#include "tavex/ui/library/library_items.h"

#include <map>
#include <optional>
#include <set>

#include "classlib/dialog.h"
#include "macshim/toolbox.h"
#include "platform/files.h"
#include "platform/scratch_folder.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/camera_light_blocks.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/fileformat/poses.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/services.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/hierarchy_tree.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/passing_parents.h"
#include "tavex/scene/universe/scene_editing.h"
#include "tavex/ui/dialogs/geometry_choice_dialogs.h"
#include "tavex/ui/dialogs/name_prompts.h"

namespace {

constexpr int16_t kNotAScene = 39, kReplaceEntry = 59;
constexpr std::string_view kHairName = "figureHair";

// Nothing is given up for a file that can't take its place. The reader says itself what it can't open.
bool CanBeRead(const LibraryEntry& entry) {
    SceneReader in(nullptr);
    if (!in.OpenSceneFile(entry.Path())) return false;
    if (in.StartsWithBlock()) return true;
    ShowWarningText("\"" + entry.name + "\": " + GetIndexedString(kMessageTexts, kNotAScene));
    return false;
}

// Files on the way get no picture.
class WithoutPreviews {
    Restoring<decltype(gServices.savePreview)> restoring{gServices.savePreview, nullptr};
};

actor* FindHair(const figure& person) {
    return person.actors.Find([](const actor* part) { return IsHair(*part); });
}

// What a file adds to the scene.
std::vector<actor*> ReadNewActors(TUIDoc& document, const LibraryEntry& entry, uint32_t mode) {
    std::unordered_set<actor*> before;
    document.ForEachActor([&](actor* object) { before.insert(object); });
    const Restoring quiet(gBatchUpdate, true);
    document.ReadFile(entry.Path().c_str(), {mode});
    std::vector<actor*> added;
    document.ForEachActor([&](actor* object) {
        if (!before.contains(object)) added.push_back(object);
    });
    return added;
}

// ---- Props

void AddProps(TUIDoc& document, const LibraryEntry& entry) {
    document.ForgetUndo();
    const OnWearer body(document);
    actor* last = nullptr;
    for (actor* object : ReadNewActors(document, entry, kNewObjectsIO)) {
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
        last = object;
    }
    document.RebuildActorMenu();
    if (last) document.SelectActor(last, false);
}

// Like clothes, hair bends where the skin does: what hangs below the head stays on the back, wherever the head turns. A
// turn spreads over the whole neck, as the strands are long.
void BendWithNeck(actor& hair, actor& head) {
    const AxisOrder order = hair.RotationOrder().order;
    for (const int axis : {order[2], order[1], order[0]}) {
        for (const int kind : {kJointXId + axis, kTwistXId + axis}) {
            CZoneChannel* const source = head.FindJointChannel(kind);
            auto* const joint = source ? dynamic_cast<CJointChannel*>(source->Clone(&hair)) : nullptr;
            if (!joint) continue;
            hair.AddChannel(joint, true);
            if (joint->IsTwist() && joint->otherActor)
                joint->CalcTwistWeights(hair.geometry, joint->otherActor->origin[axis], joint->endPt);
        }
    }
}

// All hair of the library begins at the joint of its head. What somebody has modelled has a middle of its own, and
// moves to another head as other props do.
bool BeginsAt(const actor& hair, const Vector3& joint) {
    constexpr float kNear = 1e-3f;
    return Length(hair.origin - joint) < kNear;
}

// Hair reaches from the joint to the top of the head for which it was made. Another head may be smaller and lower: then
// its mesh changes, not its dials, which poses take to other figures. Other props are worn as they are.
void FitHair(actor& hair, actor& head) {
    while (CChannel* joint = hair.FindChannelOfKind(kAnyZoneChannel)) hair.ChannelRemoved(joint);  // of the old head
    constexpr float kNear = 1e-3f, kFarthest = 0.1f, kSame = 0.01f, kLeast = 0.8f, kMost = 1.25f;
    const Vector3 from = hair.origin, to = head.origin;
    const float size = Length(head.endPoint - to) / std::max(Length(hair.endPoint - from), kNear);
    if (!hair.geometry || Length(to - from) > kFarthest || size < kLeast || size > kMost) return;
    if (Length(to - from) > kNear || std::abs(size - 1) > kSame) {
        for (Vector3& vertex : hair.EditGeometry()->Vertices()) vertex = to + (vertex - from) * size;
        hair.SetEndPoint(head.endPoint);
        hair.SetOriginPoint(to, true);
    }
    if (!hair.FindChannelById(kXOffsetAId)) hair.CreateOffsetChannels(head.origin);
    for (const int id : {kScaleId, kScaleXId, kScaleYId, kScaleZId}) {
        CChannel *const own = hair.FindChannelById(id), *const source = head.FindChannelById(id);
        if (!own || !source) continue;
        while (!own->valueOps.empty()) own->RemoveValueOp(own->valueOps.back().get());  // of the head it was saved on
        std::unique_ptr<CValueOp> factor(NewObject<CValueOp>(kValueOpTimes, hair.scene, hair.listener));
        factor->SetSource(source);
        own->AddValueOp(std::move(factor));
    }
    BendWithNeck(hair, head);
}

// New hair takes the place of the figure's old one and moves with its head.
void WearHair(TUIDoc& document, const LibraryEntry& entry) {
    document.SetCurrentFigure(WearerOf(document.currentFigure));
    figure& person = *document.currentFigure;
    actor* const head = person.PartNamed("head");
    if (!head) return SysBeep(3);
    document.ForgetUndo();
    const std::vector<actor*> added = ReadNewActors(document, entry, kNewObjectsIO | kNoSmartParentIO);
    const auto hair = std::ranges::find_if(added, [](const actor* object) { return object->IsKindOf(kAnyProp); });
    if (hair == added.end()) return;
    {
        const Restoring quiet(gBatchUpdate, true);
        document.SelectActor(nullptr, false);
        if (actor* old = FindHair(person)) document.Remove(old);
        (*hair)->SetInternalName(StripNumberSuffix((*hair)->internalName));
        (*hair)->SetParent(head, false, false, true);
        (*hair)->SetDisplayName(DisplayPathFromInternal(kHairName));
        FitHair(**hair, *head);
        document.InvalidateCaches();
        document.UpdateActor(*hair);
    }
    document.RebuildFigurePopup();
    document.SelectActor(*hair, false);
}

// ---- Figures

// What the new figure takes over from the old one.
struct FigureState {
    std::string name, internalName;
    int32_t number = 0;
    std::vector<std::pair<std::string, bool>> chains;  // whether they are on
    struct Part {
        Vector3 joint;
        float size = 1;  // for what is worn there
        bool hasOwnShape = false;
    };
    std::map<std::string, Part, std::less<>> parts;
};

void TakeOver(figure& person, const FigureState& state) {
    person.number = state.number;
    person.SetName(state.name);
    person.SetInternalName(state.internalName);
}

// Where a limb hangs on something outside its figure, as a foot does on a pedal.
actor* HolderOf(const actor& part) {
    actor* const holder = part.IsChainGoal() ? part.inkyParent.Get() : part.parent.Get();
    return holder && holder->figure != part.figure ? holder : nullptr;
}

// What carries the body may have changed its size since the old one came there, and that with it.
void HangInSizeOf(actor& old, actor& made) {
    made.SetParent(old.parent);
    Vector3 size = SizeOfHolder(made);
    for (int axis = 0; axis < 3; ++axis)
        if (const CChannel* scale = old.FindChannelById(kScaleXId + axis)) size[axis] *= scale->initValue;
    ActorKeepSize(&made, size);
}

// It and its limbs hang where those of the old one hung, and it carries what hung on that without being part of it:
// lights, cameras, figures. It looks at what that looked at, and what pointed there points at it.
void HangInPlaceOf(const figure& old, figure& made) {
    const auto newPart = [&](const actor& part) { return made.PartNamed(BaseName(part.internalName)); };
    for (actor* part : old.actors) {
        actor *const holder = HolderOf(*part), *const own = newPart(*part);
        if (!holder || !own) continue;
        if (own->IsChainGoal()) {
            own->inkyParent = holder;  // once its chain is on
            continue;
        }
        part == old.root ? HangInSizeOf(*part, *own) : ActorHangOn(own, holder);
        own->SetParent(holder, false, false, true);  // it may belong to the figure of that now
    }
    std::vector<actor*> carried;
    made.scene->ForEachActor([&](actor* object) {
        const auto* view = dynamic_cast<const camera*>(object);
        const bool follows = view && view->target;
        if (object->parent && object->parent->figure == &old && object->figure != &old && !follows)
            carried.push_back(object);

        actor* const target = object->pointAtChannel ? object->pointAtChannel->target.Get() : nullptr;
        if (!target || (object->figure != &old && target->figure != &old)) return;
        actor* const pointer = object->figure == &old ? newPart(*object) : object;
        actor* const aim = target->figure == &old ? newPart(*target) : target;
        if (pointer && aim) pointer->SetPointAtTarget(aim);
    });
    for (actor* object : carried) {
        actor* const part = newPart(*object->parent);
        if (!part) continue;
        ActorMoveAtAllKeys(object, part->origin - object->parent->origin);
        object->SetParent(part, false, false, true);
    }
}

// The same for what came with the pose: props, deformers, and the shapes of parts that were made in the program. What
// is among the own stays.
void MoveToJoints(figure& made, const FigureState& state, const std::unordered_set<actor*>& own, bool hasShapes) {
    for (actor* object : made.actors) {
        if (own.contains(object) || !object->parent) continue;
        const auto old = state.parts.find(BaseName(object->parent->internalName));
        if (old == state.parts.end()) continue;
        ActorMoveAtAllKeys(object, object->parent->origin - old->second.joint);
        if (object->typeCode == kPropType) ActorGrow(object, SizeForWorn(*object->parent) / old->second.size);
    }
    for (const auto& [name, old] : state.parts) {
        actor* const part = hasShapes && old.hasOwnShape ? made.PartNamed(name) : nullptr;
        if (!part || !part->geometry) continue;
        for (Vector3& vertex : part->EditGeometry()->Vertices()) vertex += part->origin - old.joint;
        part->RefreshReferringZoneChannels();
    }
}

// Materials that only a part taken over brings along.
class MaterialsOfOldFigure {
  public:
    explicit MaterialsOfOldFigure(const figure& old) {
        for (const MaterialRecord* each = old.materials; each; each = each->next) records.push_back(*each);
    }
    void LeaveOutThoseOf(figure& made) {
        MaterialRecord *material = nullptr, *preset = nullptr;
        std::erase_if(records, [&](auto& each) { return made.FindMaterial(each.name, &material, &preset); });
    }
    void PutOn(figure& made) const {
        for (const MaterialRecord& each : records) {
            MaterialRecord *material = nullptr, *preset = nullptr;
            made.FindMaterial(each.name, &material, &preset);
            for (MaterialRecord* record : {material, preset})
                if (record) CopyMaterial(record, each);
        }
    }

  private:
    std::vector<MaterialRecord> records;
};

// What the old figure wears follows it to the sizes of the new one.
void GrowLike(const figure& made, figure& old) {
    for (actor* part : old.actors) {
        actor* const other = made.PartNamed(BaseName(part->internalName));
        for (const int id : {kScaleId, kScaleXId, kScaleYId, kScaleZId, kTaperXId, kTaperYId, kTaperZId}) {
            CChannel *const own = part->FindChannelById(id), *const size = other ? other->FindChannelById(id) : nullptr;
            if (own && size) own->KeyAllWithValue(size->GetValue());
        }
    }
}

// Who wore the old figure wears the new one, which wears what the old one wore.
struct Dressing {
    explicit Dressing(figure& old) : wearer(WearerOf(&old) == &old ? nullptr : WearerOf(&old)) {
        const auto follows = [&](const actor* part) {
            return part->conformingTarget && part->conformingTarget->figure == &old;
        };
        for (figure* each : old.scene->figures)
            if (each != &old && each->actors.Find(follows)) clothes.push_back(each);
    }
    void PutOn(figure& made) const {
        if (wearer) Wear(*wearer, made);
        for (figure* worn : clothes) Wear(made, *worn);
    }
    static void Wear(figure& person, figure& worn) {
        if (worn.canonType != person.canonType) {
            FigureCentreBody(&worn);
            worn.ApplyCanonType(person.CanonTypeCommand());
        }
        worn.ConformTo(&person);
    }

    figure* wearer;
    std::vector<figure*> clothes;
};

void SwitchChains(figure& person, const FigureState& state, bool onlyHeld = false) {
    for (size_t i = 0; i < person.chains.size(); ++i) {
        const actor* goal = person.chains[i]->Goal();
        if (onlyHeld && !(goal && HolderOf(*goal))) continue;
        const auto old =
            std::ranges::find(state.chains, person.chains[i]->internalName, &std::pair<std::string, bool>::first);
        if (old != state.chains.end() && old->second != person.chains[i]->IsOn()) person.BakeChainRange(int(i), -1, -1);
    }
}

// A limb that the new figure cannot hold goes over by the angles of its joints: the place where the old one held its
// hand or foot would tear it off.
bool FreeLimbsWithoutChain(figure& old, figure& made) {
    const size_t count = old.chains.size();
    for (size_t i = count; i-- > 0;)
        if (!made.FindInkyChain(old.chains[i]->internalName)) old.DeleteInkyChain(old.chains[i].get());
    return old.chains.size() < count;
}

// Limbs that only the new figure can hold take the angles of the pose, too, and are held afterwards as in any new
// figure.
class HeldAfterwards {
  public:
    HeldAfterwards(figure& made, const FigureState& state) : made(made) {
        const auto isKnown = [&](std::string_view name) {
            return std::ranges::count(state.chains, name, &std::pair<std::string, bool>::first) > 0;
        };
        hasNewLegs = !isKnown("leftLeg");
        for (const auto& chain : made.chains)
            if (chain->IsOn() && !isKnown(chain->internalName)) chains.push_back(chain.get());
        for (inkyChain* chain : chains) made.BakeChain(chain, false);
    }
    void SwitchOn() {
        for (inkyChain* chain : chains) made.BakeChainFromOff(chain, false);
        if (hasNewLegs) made.SwitchLegChainsOn();
    }

  private:
    figure& made;
    std::vector<inkyChain*> chains;
    bool hasNewLegs;
};

// With the pose came the height at which the body of another size stood.
void StandAt(figure& person, float ground) {
    person.scene->UpdateAndSolve();
    FigureRaise(&person, ground - person.LowestPoint());
}

// How deep each pose set somebody whom dials had made smaller or larger. Drop to Floor had moved the trunk there, which
// would leave a figure of the common size in the floor or above it.
class DepthOfScaled {
  public:
    explicit DepthOfScaled(figure& person) {
        const auto isScaled = [&](int id) {
            CChannel* const scale = person.root->FindChannelById(id);
            const auto differs = [&](float value) { return std::abs(value - scale->initValue) > 1e-4f; };
            return scale && (differs(scale->GetValue()) ||
                             std::ranges::any_of(scale->track->Keys(), differs, &KeyRecord::value));
        };
        const actor* const trunk = TrunkOf(person);
        if (!trunk || std::ranges::none_of(std::array{kScaleId, kScaleXId, kScaleYId, kScaleZId}, isScaled)) return;
        std::set<int> frames{0};
        ActorKeyFrames(trunk, frames);
        for (const int frame : frames) lowest[frame] = At(person, frame).LowestPoint();
        At(person, 0);
    }
    void PutOn(figure& made) const {
        for (const auto& [frame, height] : lowest) At(made, frame).DropToFloor(height);
    }

  private:
    static figure& At(figure& person, int frame) {
        person.scene->animController->SetCurrentFrame(float(frame), false, false);
        person.scene->UpdateAndSolve();
        return person;
    }

    std::map<int, float> lowest;
};

// The old figure only goes when the new one is there. False: the user cancelled.
bool ReplaceFigure(TUIDoc& document, const LibraryEntry& entry) {
    constexpr float kUnscaled = 8;  // heads
    const host::ScratchFolder scratch;
    const std::string pose = scratch.Path("pose.tv2"), scales = scratch.Path("scales");
    figure* const old = document.currentFigure;
    const std::optional<KeptGeometry> kept = document.AskFigureSaveOptions(*old);
    if (!kept) return false;
    const std::optional<bool> answer = AskKeepScales(&document);
    if (!answer) return false;
    const bool keepsScales = *answer || WearerOf(old) != old;  // what is worn has to fit

    document.DoCommand(cmdWatchCursor);
    document.ForgetUndo();
    const ObjectRef<actor> otherActor(gCurrentActor && gCurrentActor->figure != old ? gCurrentActor.Get() : nullptr);
    CAnimController& time = *document.animController;
    const float frame = time.CurrentFrame();
    FigureState state{old->displayName, old->internalName, old->number, {}, {}};
    for (const auto& chain : old->chains) state.chains.emplace_back(chain->internalName, chain->IsOn());
    for (actor* part : old->actors) {
        const bool hasOwnShape = part->IsKindOf(kBodyPartType) && part->geometrySourceKind == kGeomCustom;
        state.parts.emplace(BaseName(part->internalName),
                            FigureState::Part{part->origin, SizeForWorn(*part), hasOwnShape});
    }
    {
        const Restoring quiet(gBatchUpdate, true);
        const WithoutPreviews noPicture;
        time.SetCurrentFrame(0, false, false);
        document.UpdateAndSolve();
        const float ground = old->LowestPoint(), heads = old->canonType;
        const int height = old->CanonTypeCommand();
        std::optional<DepthOfScaled> depth;
        if (!keepsScales) depth.emplace(*old);
        const uint32_t taken = kMovedMorphsIO | (kept->customParts ? uint32_t(kCustomGeometryIO) : 0) |
                               (kept->props ? uint32_t(kFigurePropsIO) : 0) |
                               uint32_t(kept->deformers ? kFigureDeformersIO : kNoDeformersIO);
        const auto savePose = [&] {
            return old->WritePoseFile(pose.c_str(), nullptr, {.allFrames = true, .extraBits = taken, .keepBody = true});
        };
        const bool isSaved =
            savePose() && (!keepsScales || old->WriteScaleFile(scales.c_str(), nullptr, true, 0, false));

        const int32_t counter = document.figureCounter;
        const std::unordered_set<figure*> before(document.figures.begin(), document.figures.end());
        if (isSaved) {
            document.ReadFile(entry.Path().c_str(), {kNewObjectsIO | kAllKeysIO});
        }
        figure* const made = document.figures.Find([&](figure* each) { return !before.contains(each); });
        if (made) {
            if (FreeLimbsWithoutChain(*old, *made)) savePose();
            const bool hadHair = FindHair(*old);
            const Dressing dressing(*old);
            const CarriedOthers hands(*old);
            MaterialsOfOldFigure materials(*old);
            materials.LeaveOutThoseOf(*made);
            HangInPlaceOf(*old, *made);
            if (!keepsScales) GrowLike(*made, *old);
            document.SetCurrentFigure(old);
            document.DeleteCurrentFigure(true);
            document.figureCounter = counter;
            document.SetCurrentFigure(made);
            TakeOver(*made, state);
            if (kept->props && hadHair)
                if (actor* own = FindHair(*made)) document.Remove(own);
            HeldAfterwards ownLimbs(*made, state);
            // The goals of chains that are on fit a figure of the same size only, or what holds them.
            SwitchChains(*made, state, !keepsScales && heads != made->canonType);
            if (keepsScales) {
                made->ReadScaleFile(scales.c_str(), nullptr);
                made->NoteCanonType(height);
            }
            std::unordered_set<actor*> own(made->actors.begin(), made->actors.end());
            made->ReadPoseFile(pose.c_str(), nullptr,
                               {.extraBits = (kept->props ? uint32_t(kMakePropsIO) : 0) |
                                             (kept->deformers ? uint32_t(kMakeDeformersIO) : 0)});
            actor *const hair = FindHair(*made), *const head = made->PartNamed("head");
            const auto oldHead = state.parts.find("head");
            const bool isNew = own.contains(hair) || oldHead == state.parts.end();
            if (hair && head && (isNew || BeginsAt(*hair, oldHead->second.joint))) {
                FitHair(*hair, *head);
                own.insert(hair);
            }
            MoveToJoints(*made, state, own, kept->customParts);
            materials.PutOn(*made);
            FigureLiftLike(made, heads);
            SwitchChains(*made, state);
            ownLimbs.SwitchOn();
            if (heads != kUnscaled || made->canonType != kUnscaled) StandAt(*made, ground);
            if (depth) depth->PutOn(*made);
            document.UpdateAndSolve();
            hands.KeepSizeOn(*made);
            dressing.PutOn(*made);
            document.SetGenitalsOn(gPreferences.genitalsOn);
        }
        time.SetCurrentFrame(frame, false, false);
    }
    document.RebuildFigurePopup();
    figure* const person = document.currentFigure;
    actor* next = otherActor;
    if (!next && person) next = person->defaultPick ? person->defaultPick.Get() : person->PartNamed("chest");
    document.SelectActor(next, false);
    document.FollowCurrentFigure();
    return true;
}

// What only bodies have. Clothing that is chosen passes it on.
class OnBody {
  public:
    OnBody(TUIDoc& document, LibraryKind kind) {
        const bool isPose = kind == LibraryKind::Pose || kind == LibraryKind::Hand || kind == LibraryKind::Face;
        if (isPose) wearer.emplace(document);
    }

  private:
    std::optional<OnWearer> wearer;
};

}  // namespace

std::string StripNumberSuffix(std::string name) {
    const size_t separator = name.find_last_of("_ ");
    if (separator == std::string::npos || separator == 0 || separator + 1 == name.size()) return name;
    const bool isNumber = std::all_of(name.begin() + ptrdiff_t(separator) + 1, name.end(),
                                      [](unsigned char c) { return c >= '0' && c <= '9'; });
    if (isNumber) name.resize(separator);
    return name;
}

void ApplyLibraryEntry(TUIDoc& document, const LibraryEntry& entry, HandSide side) {
    if (NeedsFigure(entry.kind) && !document.currentFigure) return SysBeep(3);
    if (!CanBeRead(entry)) return;
    if (entry.kind != LibraryKind::Figure) document.DoCommand(cmdWatchCursor);
    const char *name = entry.name.c_str(), *library = entry.library.c_str();
    const OnBody body(document, entry.kind);
    switch (entry.kind) {
        case LibraryKind::Pose:
            document.BeginUndoStep();
            ApplyPose(*document.currentFigure, name, library, {});
            break;
        case LibraryKind::Hand:
            document.BeginUndoStep();
            document.currentFigure->ReadHandFile(name, library, side == HandSide::Left);
            break;
        case LibraryKind::Face:
            document.BeginUndoStep();
            document.currentFigure->ReadFaceFile(name, library);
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
        case LibraryKind::Figure:
            if (!ReplaceFigure(document, entry)) return;
            break;
        case LibraryKind::Hair: WearHair(document, entry); break;
        case LibraryKind::Prop: AddProps(document, entry); break;
    }
    document.SyncToCurrentActor();
    document.DoCommand(cmdArrowCursor);
    document.RebuildActorMenu();  // a set of lights may bring new ones
    FinishChange(document);
}

void AddLibraryFigure(TUIDoc& document, const LibraryEntry& entry) {
    if (CanBeRead(entry)) AddFigureFile(document, entry.Path(), EntryTitle(entry.name));
}

// ---- New entries

namespace {

bool IsFigureHead(const actor* object) {
    return object->HasBaseName("head");
}

class HeadFilter : public CActorFilter {
  public:
    using CActorFilter::CActorFilter;
    bool AcceptsActor(const actor* object) const override {
        return IsFigureHead(object) && CActorFilter::AcceptsActor(object);
    }
};

// The user may choose the objects of some kinds. Poses and faces begin with all of them, the others with none.
struct ObjectChoice {
    std::unique_ptr<CActorFilter> filter;
    bool allAtFirst = false;
};

ObjectChoice ChoiceFor(LibraryKind kind) {
    constexpr uint32_t kAll = 0x10000E30;
    switch (kind) {
        case LibraryKind::Pose: return {std::make_unique<CActorFilter>(kAll | kAcceptProps | kAcceptDeformers), true};
        case LibraryKind::Light:
        case LibraryKind::Camera:
            return {std::make_unique<CActorFilter>(kAll | kAcceptCameras | kAcceptLights | kAcceptProps), false};
        case LibraryKind::Face: return {std::make_unique<HeadFilter>(kAll), true};
        case LibraryKind::Prop: return {std::make_unique<CActorFilter>(kAll | 0xF), false};
        default: return {};
    }
}

bool Write(TUIDoc& document, const LibraryEntry& entry, HandSide side, bool markedOnly) {
    figure* const person = document.currentFigure;
    const char *name = entry.name.c_str(), *library = entry.library.c_str();
    switch (entry.kind) {
        case LibraryKind::Pose: return SavePose(*person, name, library, {.markedOnly = markedOnly});
        case LibraryKind::Figure: return person->WriteFigureFile(name, library);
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
    const OnBody body(document, entry.kind);
    figure* const person = document.currentFigure;
    if (NeedsFigure(entry.kind) && !person) return SysBeep(3), false;
    const char* hand = side == HandSide::Left ? "lHand" : "rHand";
    if (entry.kind == LibraryKind::Hand && !person->PartNamed(hand)) return SysBeep(3), false;
    if (entry.kind == LibraryKind::Face && !person->PartNamed("head")) return SysBeep(3), false;
    if (entry.kind == LibraryKind::Hair) {
        actor* const hair = FindHair(*person);
        if (!hair) return SysBeep(3), false;
        document.SelectActor(hair, false);
    }

    const ObjectChoice choice = ChoiceFor(entry.kind);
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

    const Restoring unchanged(document.dirty, document.dirty);
    document.DoCommand(cmdWatchCursor);
    const bool isWritten = Write(document, entry, side, dialog.HasChosenObjects());
    document.DoCommand(cmdArrowCursor);
    document.DoCommand(cmdEvaluateRedraw);
    return isWritten;
}

// Scenes of older versions show the hair of a second figure by its name in files, "figureHair 1".
bool IsHair(const actor& object) {
    const std::string name = StripNumberSuffix(object.displayName);
    return object.IsKindOf(kAnyProp) && DisplayPathFromInternal(name) == DisplayPathFromInternal(kHairName);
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
    std::optional<Restoring<bool>> findsParent;  // in whatever figure it comes to
    std::optional<Restoring<Vector3>> end;
    const actor* const head = entry.kind == LibraryKind::Hair && !markedOnly ? current->parent.Get() : nullptr;
    if (head && head->figure && !BeginsAt(*current, head->origin)) {
        keepsParent = true;
        end.emplace(current->endPoint, current->origin);  // no length that FitHair could fit to another head
    }
    if (keepsParent) findsParent.emplace(static_cast<prop*>(current)->smartParent, true);
    document.SetAllChannelsChanged(true);

    const auto present = document.CollectCurrentActors();
    for (actor* object : *present)
        if (object->HasFlag(kActorMarked)) MarkDependents(object, true);
    std::vector<actor*> marked;
    for (actor* object : *present)
        if (object->HasFlag(kActorMarked)) marked.push_back(object);

    // A cup that is chosen with its table stays on it. What hung on something that stays behind keeps its place, but
    // for hair, which gets another head.
    const auto keepsItsParent = [&](const actor& object) {
        const actor* const parent = object.parent;
        const bool isChosenToo = parent && parent->IsKindOf(kAnyProp) && parent->HasFlag(kActorMarked);
        return isChosenToo || IsDeformerPart(object) || (keepsParent && &object == current);
    };
    PassingParents parents;
    for (actor* object : marked) {
        const bool moves = !keepsItsParent(*object) && object->parent != document.rootActor;
        if (moves && entry.kind != LibraryKind::Hair) parents.Hang(*object, document.rootActor);
    }

    const Restoring mode(gSceneIOFlags, uint32_t(kNormalIO | kOneKeyIO | kMarkedIO));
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
