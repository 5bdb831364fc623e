#include "tavex/ui/library/figure_replacement.h"

#include <climits>
#include <map>
#include <optional>
#include <set>
#include <unordered_set>

#include "platform/scratch_folder.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/fileformat/keyword_reader.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/fileformat/whole_reading.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/actor/unlocked.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/worn_sizes.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/height_above_floor.h"
#include "tavex/scene/figure/ik_chains.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_commands.h"
#include "tavex/scene/services.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/ui/dialogs/geometry_choice_dialogs.h"
#include "tavex/ui/library/figure_ties.h"
#include "tavex/ui/library/hair.h"
#include "tavex/ui/library/library_lists.h"

namespace {

// What the new figure takes over from the old one, beside the pose.
struct Heritage {
    KeptGeometry kept;  // with the pose
    bool keepsScales = false;

    std::string name, internalName;
    int32_t number = 0;
    float heads = 0;  // its height
    int heightCommand = 0;
    bool hasHair = false;
    std::map<std::string, bool, std::less<>> chains;  // whether they are on
    struct Part {
        Vector3 joint;
        float size = 1;  // for what is worn there
        bool hasOwnShape = false;
    };
    std::map<std::string, Part, std::less<>> parts;
};

// Whether the figure of a file can be worn: it has skin or cloth for parts of the person, but not from head to foot, as
// only bodies have.
bool CanWear(const figure& person, const std::string& path) {
    SceneReader in(nullptr);
    if (!in.OpenSceneFile(path) || !in.EnterBlock()) return false;
    const auto hasMesh = [](std::string_view block) {
        return std::ranges::any_of(std::array{"geomHandlerGeom", "geomCustom", "objFileGeom", "geomGroupFromFile"},
                                   [&](const char* word) { return block.find(word) != block.npos; });
    };
    std::set<std::string, std::less<>> covered;
    for (std::string_view word = in.NextKeyword(); !word.empty(); word = in.NextKeyword()) {
        if (word != "actor") {
            in.RestOfLine();
            continue;
        }
        const std::string name = in.ReadValueLine();
        if (hasMesh(in.SkippedBlock())) covered.emplace(BaseName(name));
    }
    const bool isBody = covered.contains("head") && (covered.contains("lFoot") || covered.contains("rFoot"));
    return !isBody && std::ranges::any_of(covered, [&](const std::string& part) { return person.PartNamed(part); });
}

// Clothes give way to clothes only, and else who wears them.
figure& FigureThatGivesWay(figure& chosen, const std::string& path) {
    figure& wearer = *WearerOf(&chosen);
    return &wearer == &chosen || CanWear(wearer, path) ? chosen : wearer;
}

// Asks what is kept, and notes it. Nothing: the user cancelled.
std::optional<Heritage> AskForHeritage(TUIDoc& document, figure& old) {
    const std::optional<KeptGeometry> kept = document.AskFigureSaveOptions(old);
    if (!kept) return {};
    const std::optional<bool> keepsScales = AskKeepScales(&document);
    if (!keepsScales) return {};
    const bool isWorn = WearerOf(&old) != &old;  // what is worn has to fit

    Heritage heritage{.kept = *kept,
                      .keepsScales = *keepsScales || isWorn,
                      .name = old.displayName,
                      .internalName = old.internalName,
                      .number = old.number,
                      .heads = old.canonType,
                      .heightCommand = old.CanonTypeCommand(),
                      .hasHair = FindHair(old) != nullptr};
    for (const auto& chain : old.chains) heritage.chains.emplace(chain->internalName, chain->IsOn());
    return heritage;
}

// As they are at the first frame, where the new ones are compared with them.
void NoteParts(Heritage& heritage, const figure& old) {
    for (actor* part : old.actors) {
        const bool hasOwnShape = part->IsKindOf(kBodyPartType) && part->geometrySourceKind == kGeomCustom;
        heritage.parts.emplace(BaseName(part->internalName),
                               Heritage::Part{part->origin, SizeForWorn(*part), hasOwnShape});
    }
}

// ---- The pose

// It goes over in a file, as poses of the library do, and the sizes in another.
class PoseOnFile {
  public:
    explicit PoseOnFile(const Heritage& heritage) : kept(heritage.kept), keepsScales(heritage.keepsScales) {}

    bool Write(figure& old) const {
        return WritePose(old) && (!keepsScales || old.WriteScaleFile(scales.c_str(), nullptr, true, 0, false));
    }
    bool WritePose(figure& old) const {
        const uint32_t taken = kMovedMorphsIO | (kept.customParts ? uint32_t(kCustomGeometryIO) : 0) |
                               (kept.props ? uint32_t(kFigurePropsIO) : 0) |
                               uint32_t(kept.deformers ? kFigureDeformersIO : kNoDeformersIO);
        return old.WritePoseFile(pose.c_str(), nullptr, {.allFrames = true, .extraBits = taken, .keepBody = true});
    }
    void ReadScales(figure& made) const { made.ReadScaleFile(scales.c_str(), nullptr); }
    void ReadPose(figure& made) const {
        const uint32_t added =
            (kept.props ? uint32_t(kMakePropsIO) : 0) | (kept.deformers ? uint32_t(kMakeDeformersIO) : 0);
        made.ReadPoseFile(pose.c_str(), nullptr, {.extraBits = added});
    }

  private:
    const KeptGeometry kept;
    const bool keepsScales;
    const host::ScratchFolder scratch;
    const std::string pose = scratch.Path("pose.tv2"), scales = scratch.Path("scales");
};

// A limb that the new figure cannot hold goes over by the angles of its joints: the place where the old one held its
// hand or foot would tear it off.
bool FreeLimbsWithoutChain(figure& old, figure& made) {
    const size_t count = old.chains.size();
    for (size_t i = count; i-- > 0;)
        if (!made.FindInkyChain(old.chains[i]->internalName)) old.DeleteInkyChain(old.chains[i].get());
    return old.chains.size() < count;
}

// The limbs that inverse kinematics holds in the new figure, which are those of the old one.
class HeldLimbs {
  public:
    // Ready for the pose, whose goals fit a figure of the same size only, or what holds them. Limbs that only the new
    // figure can hold take the angles of the pose.
    HeldLimbs(figure& made, const Heritage& heritage)
        : made(made), old(heritage.chains), hasNewLegs(!old.contains("leftLeg")) {
        for (const auto& chain : made.chains)
            if (chain->IsOn() && !old.contains(chain->internalName)) ownChains.push_back(chain.get());
        for (inkyChain* chain : ownChains) made.BakeChain(chain, false);
        const bool hasSameSize = heritage.keepsScales || heritage.heads == made.canonType;
        SwitchLikeOld([&](const actor* goal) { return hasSameSize || (goal && HolderOf(*goal)); });
    }
    // When the pose is there. Limbs of its own are held as in any new figure.
    void Hold() {
        SwitchLikeOld([](const actor*) { return true; });
        for (inkyChain* chain : ownChains) made.BakeChainFromOff(chain, false);
        if (hasNewLegs) made.SwitchLegChainsOn();
    }

  private:
    template <typename Condition>
    void SwitchLikeOld(Condition isReady) {
        for (size_t i = 0; i < made.chains.size(); ++i) {
            const inkyChain& chain = *made.chains[i];
            const auto before = old.find(chain.internalName);
            if (before != old.end() && chain.IsOn() != (before->second && isReady(chain.Goal())))
                made.BakeChainRange(int(i), -1, -1);
        }
    }

    figure& made;
    const std::map<std::string, bool, std::less<>>& old;
    const bool hasNewLegs;
    std::vector<inkyChain*> ownChains;
};

// What came with the pose goes to the joints of the new figure: props, deformers, and the shapes of parts that were
// made in the program. What is among the own stays.
void MoveToJoints(figure& made, const Heritage& heritage, const std::unordered_set<actor*>& own) {
    for (actor* object : made.actors) {
        if (own.contains(object) || !object->parent) continue;
        const auto old = heritage.parts.find(BaseName(object->parent->internalName));
        if (old == heritage.parts.end()) continue;
        ActorMoveAtAllKeys(object, object->parent->origin - old->second.joint);
        if (object->typeCode == kPropType && !object->HasFlag(kActorBeside))
            ActorGrow(object, SizeForWorn(*object->parent) / old->second.size);
    }
    for (const auto& [name, old] : heritage.parts) {
        actor* const part = heritage.kept.customParts && old.hasOwnShape ? made.PartNamed(name) : nullptr;
        if (!part || !part->geometry) continue;
        for (Vector3& vertex : part->EditGeometry()->Vertices()) vertex += part->origin - old.joint;
        part->RefreshReferringZoneChannels();
    }
}

// What a hand or a foot hangs on is where it was, and the dials count from the joint.
void StayOnHolders(const figure& made, const Heritage& heritage) {
    for (const auto& chain : made.chains) {
        actor* const end = chain->Goal();
        if (!end || !end->parent || HolderOf(*end) != end->parent) continue;
        const auto old = heritage.parts.find(BaseName(end->internalName));
        if (old != heritage.parts.end()) ActorMoveAtAllKeys(end, old->second.joint - end->origin);
    }
}

// The pose brings the hair of the old figure, where that had some.
void TakeOffOwnHair(TUIDoc& document, figure& made, const Heritage& heritage) {
    actor* const own = heritage.kept.props && heritage.hasHair ? FindHair(made) : nullptr;
    if (own) document.Remove(own);
}

void TakePose(figure& made, const Heritage& heritage, const PoseOnFile& pose) {
    if (heritage.keepsScales) {
        pose.ReadScales(made);
        made.NoteCanonType(heritage.heightCommand);
    }
    std::unordered_set<actor*> own(made.actors.begin(), made.actors.end());
    pose.ReadPose(made);

    actor *const hair = FindHair(made), *const head = made.PartNamed("head");
    const auto oldHead = heritage.parts.find("head");
    const bool isOwn = own.contains(hair) || oldHead == heritage.parts.end();
    if (hair && head && (isOwn || HairBeginsAt(*hair, oldHead->second.joint))) {
        FitHair(*hair, *head);
        own.insert(hair);
    }
    MoveToJoints(made, heritage, own);
    StayOnHolders(made, heritage);
}

// ---- Size, height and colours

// What the old figure wears follows it to the sizes of the new one.
void GrowLike(const figure& made, figure& old) {
    Unlocked parts;
    for (actor* part : old.actors) {
        parts.Add(*part);
        actor* const other = made.PartNamed(BaseName(part->internalName));
        for (const int id : {kScaleId, kScaleXId, kScaleYId, kScaleZId, kTaperXId, kTaperYId, kTaperZId}) {
            CChannel *const own = part->FindChannelById(id), *const size = other ? other->FindChannelById(id) : nullptr;
            if (own && size) own->SetForGood(size->GetValue());
        }
    }
}

// What restoring the old figure would bring back, but for its joints: restoring the new one does.
class StoredValues {
  public:
    explicit StoredValues(const figure& old) {
        ForEachDial(old, [&](const Name& name, const CChannel& dial) { values.emplace(name, dial.initValue); });
    }
    void PutOn(const figure& made, bool placeAlone) const {
        ForEachDial(made, [&](const Name& name, CChannel& dial) {
            const bool isPlace = dial.owner == made.root && dial.channelId <= kTranslateZId;
            if (placeAlone && !isPlace) return;
            if (const auto stored = values.find(name); stored != values.end()) dial.SetStoredValue(stored->second);
        });
    }
    // Those at rest take the size of the wearer later, with what is stored there.
    void PutSizesOn(const figure& garment) const {
        ForEachDial(garment, [&](const Name& name, CChannel& dial) {
            const auto* const size = dynamic_cast<CFittedChannel*>(&dial);
            const auto stored = values.find(name);
            if (!size || stored == values.end() || dial.GetValue() == (size->IsTaper() ? 0 : 1)) return;
            dial.SetStoredValue(stored->second);
        });
    }

  private:
    using Name = std::pair<std::string, std::string>;  // of the part and its dial
    template <typename Visit>
    static void ForEachDial(const figure& person, Visit visit) {
        for (const actor* part : person.actors) {
            if (part->typeCode != kBodyPartType) continue;
            for (CChannel* dial : part->channels)
                if (dial->channelId < kXOffsetAId || dial->channelId > kZOffsetBId)
                    visit(Name(BaseName(part->internalName), dial->internalName), *dial);
        }
    }
    std::map<Name, float> values;
};

// How high the old figure stood. The pose brings that, which fits no body of another size.
class Footing {
  public:
    Footing(figure& old, const Heritage& heritage) : heads(heritage.heads), ground(old.LowestPoint()) {
        if (!heritage.keepsScales) NoteDepths(old);
    }
    void PutOn(figure& made) const {
        constexpr float kUnscaled = 8;  // heads
        if (heads != kUnscaled || made.canonType != kUnscaled) {
            made.scene->UpdateAndSolve();
            FigureRaise(&made, ground - made.LowestPoint());
        }
        for (const auto& [frame, height] : depths) At(made, frame).DropToFloor(height);
    }

  private:
    // How deep each pose set somebody whom dials had made smaller or larger. Drop to Floor had moved the trunk there,
    // which would leave a figure of the common size in the floor or above it. Who grows while the pose lasts tells it
    // when his size is nearest to that.
    void NoteDepths(figure& person) {
        std::set<int> frames{0}, resized;
        ActorKeyFrames(person.root, resized);
        const auto differsAt = [&](int frame) { return DifferenceOfSize(*person.root, frame) > 1e-4f; };
        const actor* const trunk = TrunkOf(person);
        if (!trunk || (!differsAt(0) && std::ranges::none_of(resized, differsAt))) return;
        ActorKeyFrames(trunk, frames);
        const auto centre = [&] { return MatrixTransformPoint(person.root->origin, person.root->GetWorldMatrix()).y; };
        for (auto pose = frames.begin(); pose != frames.end(); ++pose) {
            const int end = std::next(pose) == frames.end() ? INT_MAX : *std::next(pose);
            std::vector<int> during{*pose};
            std::ranges::copy_if(resized, std::back_inserter(during),
                                 [&](int frame) { return frame > *pose && frame < end; });
            const int nearest =
                *std::ranges::min_element(during, {}, [&](int frame) { return DifferenceOfSize(*person.root, frame); });
            const float below = At(person, nearest).LowestPoint() - centre();
            At(person, *pose);
            depths[*pose] = centre() + below;
        }
        At(person, 0);
    }
    // From the one that restoring it brings back.
    static float DifferenceOfSize(actor& body, int frame) {
        float difference = 0;
        for (const int id : {kScaleId, kScaleXId, kScaleYId, kScaleZId})
            if (CChannel* const scale = body.FindChannelById(id))
                difference = std::max(difference, std::abs(scale->ValueAtFrame(float(frame)) - scale->initValue));
        return difference;
    }
    static figure& At(figure& person, int frame) {
        person.scene->animController->SetCurrentFrame(float(frame), false, false);
        person.scene->UpdateAndSolve();
        return person;
    }

    const float heads, ground;
    std::map<int, float> depths;  // lowest points, by frame
};

// Materials that only a part taken over brings along.
class MaterialsOfOldFigure {
  public:
    MaterialsOfOldFigure(const figure& old, figure& made) {
        MaterialRecord *material = nullptr, *preset = nullptr;
        for (const MaterialRecord* each = old.materials; each; each = each->next)
            if (!made.FindMaterial(each->name, &material, &preset)) records.push_back(*each);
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

// ---- The steps

// Null, and nothing has come into the scene, when the file has none or its mesh is missing. It gets the number of the
// old one and uses up no other.
figure* ReadFigure(TUIDoc& document, const std::string& path) {
    const Restoring counter(document.figureCounter, document.figureCounter);
    const std::unordered_set<figure*> present(document.figures.begin(), document.figures.end());
    Newcomers added(document);
    document.ReadFile(path.c_str(), {kNewObjectsIO | kAllKeysIO});
    figure* const made = document.figures.Find([&](figure* each) { return !present.contains(each); });
    if (made && !added.LackTheirShape()) return made;
    added.SendAway();
    return nullptr;
}

// The old figure goes, and the new one is called as that was.
void TakeOver(TUIDoc& document, figure& old, figure& made, const Heritage& heritage) {
    document.SetCurrentFigure(&old);
    document.DeleteCurrentFigure(FigureDeletion::AsItCame);
    document.SetCurrentFigure(&made);
    made.number = heritage.number;
    made.SetName(heritage.name);
    made.SetInternalName(heritage.internalName);
}

// At the first frame. False when the new one can't be had: the old figure stays.
bool Replace(TUIDoc& document, figure& old, const std::string& path, const Heritage& heritage) {
    const Footing footing(old, heritage);
    const bool restsLikeOld = WearerOf(&old) == &old;
    const float groundAtRest = restsLikeOld ? FigureLowestPointAtRest(&old) : 0;
    const PoseOnFile pose(heritage);
    const HungEnds hung(old, heritage.kept);
    if (!pose.Write(old)) return false;
    figure* const made = ReadFigure(document, path);
    if (!made) return false;
    document.ForgetUndo();

    // While both are there: what ties the old one to others goes with it.
    FreeLimbsWithoutChain(old, *made);
    const StoredValues stored(old);
    const Dressing dressing(old);
    const CarriedOthers riders(old);
    const MaterialsOfOldFigure materials(old, *made);
    const TiesToScene ties(old, *made, heritage.kept);
    Pulls pulls(old, heritage.kept);
    pose.WritePose(old);  // without what the new one cannot have
    if (!heritage.keepsScales) GrowLike(*made, old);
    TakeOver(document, old, *made, heritage);

    // The pose is that of a body of the old size. The trunk can only be lifted while the limbs are free, and the lowest
    // point is known when they are held again.
    TakeOffOwnHair(document, *made, heritage);
    HeldLimbs limbs(*made, heritage);
    TakePose(*made, heritage, pose);
    ties.TieThingsOfPose(*made);
    pulls.TieAgain(*made);
    materials.PutOn(*made);
    FigureLiftLike(made, heritage.heads);
    limbs.Hold();
    footing.PutOn(*made);
    document.UpdateAndSolve();
    if (restsLikeOld) {
        stored.PutOn(*made, !heritage.keepsScales);
        FigureRaiseAtRest(made, groundAtRest - FigureLowestPointAtRest(made));
    } else {
        stored.PutSizesOn(*made);
    }

    // Others follow it when it has its size and its place.
    riders.KeepSizeOn(*made);
    dressing.PutOn(*made);
    hung.HangAgain(*made);  // maybe on what he wears
    document.SetGenitalsOn(gPreferences.genitalsOn);
    return true;
}

}  // namespace

bool ReplaceFigure(TUIDoc& document, const std::string& path) {
    figure* const chosen = document.currentFigure;
    figure& old = FigureThatGivesWay(*document.currentFigure, path);
    std::optional<Heritage> heritage = AskForHeritage(document, old);
    if (!heritage) return false;
    if (WearerOf(&old) != &old) heritage->name = EntryTitle(path);  // clothes are called what they are

    document.DoCommand(cmdWatchCursor);
    document.BeginUndoStep();
    const ObjectRef<actor> chosenActor(gCurrentActor.Get());
    const ObjectRef<actor> otherActor(chosenActor && chosenActor->figure != chosen ? chosenActor.Get() : nullptr);
    document.SetCurrentFigure(&old);
    bool isReplaced = false;
    {
        const Restoring quiet(gBatchUpdate, true);
        const Restoring<decltype(gServices.savePreview)> noPicture(gServices.savePreview, nullptr);
        CAnimController& time = *document.animController;
        const float frame = time.CurrentFrame();
        time.SetCurrentFrame(0, false, false);
        document.UpdateAndSolve();
        for (figure* worn : WithClothes(old)) std::ranges::for_each(worn->actors, ActorHangWithoutStretch);
        NoteParts(*heritage, old);
        isReplaced = Replace(document, old, path, *heritage);
        time.SetCurrentFrame(frame, false, false);
    }
    document.RebuildFigurePopup();
    if (!isReplaced) {
        document.TakeBackUndoStep();
        document.SetCurrentFigure(chosen);
        document.SelectActor(chosenActor);
        return false;
    }
    const figure* const person = document.currentFigure;
    actor* next = otherActor;
    if (!next && person) next = FirstChoice(*person);
    document.SelectActor(next);
    document.FollowCurrentFigure();
    return true;
}
