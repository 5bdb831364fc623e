// Poses, faces, hands, figures and scale settings as library items: scene files that hold a part of a figure. The mode
// (scene_io.h) selects what the writers of the blocks take along and what the readers apply.

#include "macshim/files/paths_and_volumes.h"
#include "platform/files.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/turn_keys.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/worn_sizes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/height_above_floor.h"
#include "tavex/scene/figure/switched_limbs.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/services.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/for_each_object.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/passing_changes.h"
#include "tavex/scene/universe/universe.h"

std::string LibraryPath(int16_t folderItem, std::string_view subFolder, std::string_view name) {
    if (IsAbsolutePath(name)) return std::string(name);
    std::string path = GetIndexedString(kFileNameTexts, folderItem);
    if (!path.empty() && !path.ends_with(':') && !path.ends_with('\\')) path += ':';
    if (!subFolder.empty()) path.append(subFolder).append(":");
    return path.append(name);
}

bool AskForFrameRange(CUniverse& scene) {
    gWriteFrameRange = {};
    if (scene.animController->FrameCount() < 2) return true;
    return scene.GetFrameRange(&gWriteFrameRange.first, &gWriteFrameRange.last) == 0;
}

FrameRange FramesToWrite(const CUniverse& scene) {
    const int now = int(scene.animController->CurrentFrame());
    if (SceneIO(kOneKeyIO)) return {now, now};
    return SceneIO(kFrameRangeIO) ? gWriteFrameRange : FrameRange{0, scene.animController->LastFrame()};
}

void WriteClearKeys(SceneWriter& out) {
    if (!SceneIO(kOneKeyIO)) out("\nclearFigureKeys ", gWriteFrameRange.last - gWriteFrameRange.first + 1, "\n");
}

bool SaveLibraryItem(SceneWriter& out, std::string_view path) {
    out("}\n");
    const std::string fullPath = ProgramFilePath(path);
    if (!out.Save(fullPath)) return false;
    if (gServices.savePreview) gServices.savePreview(fullPath);
    return true;
}

namespace {

constexpr int16_t kPoseFolder = 47, kFigureFolder = 50, kHandFolder = 57, kFaceFolder = 58;
constexpr uint32_t kPoseNow = kNormalIO | kPoseIO | kOneKeyIO;       // one pose
constexpr uint32_t kPoseKeys = kNormalIO | kPoseIO | kFrameRangeIO;  // keys, from the current frame on

std::string WithExtension(std::string_view name, std::string_view extension) {
    if (name.empty()) name = "_TAVEX_TMP_";
    const bool hasIt =
        name.size() >= extension.size() && StrEqualNoCase(name.substr(name.size() - extension.size()), extension);
    return std::string(name).append(hasIt ? "" : extension);
}

std::string_view TextOf(const char* text) {
    return text ? text : "";
}

void WriteWholeFigure(figure& object, SceneWriter& out) {
    if (object.actors.GetCount() == 0) return;
    object.WriteFigureResFile(out);
    object.WriteFigureBlock(out);
}

// Applies a file to the figure, and lets the views see the result only when all of it is there.
void ApplyFile(figure& object, const std::string& path, uint32_t mode, bool warns) {
    constexpr int kTurnPalettes = 2;
    CUniverse& scene = *object.scene;
    const int stateBefore = scene.SetInterfaceState(kTurnPalettes, 0);
    {
        const Restoring batch(gBatchUpdate, true);
        const Selection::StandIn posed(scene, &object);
        scene.ReadFile(path.c_str(), {mode, warns});
        if (gUseLimits) FigureClampKeys(&object);
    }
    object.NotifyOwner(cmdBodyPartMoved);
    scene.SetInterfaceState(kTurnPalettes, stateBefore);
    object.NotifyOwner(cmdEvaluateRedraw);
}

// Whether the next block, that of a part, has a key that moves it.
bool TellsPlace(SceneReader& in, size_t depth = 0) {
    constexpr std::string_view kWayToKeys[] = {"channels", "translate", "keys", "k"};
    bool tells = false;
    if (!in.EnterBlock()) return false;
    for (std::string_view word = in.NextKeyword(); !word.empty(); word = in.NextKeyword()) {
        const bool leadsOn = word.starts_with(kWayToKeys[depth]), isDial = depth == 1;
        int32_t frame = 0;
        float value = 0;
        if (leadsOn && depth + 1 == std::size(kWayToKeys)) {
            tells |= in.Read(frame, value) && value != 0;
            continue;
        }
        if (!leadsOn || isDial) in.RestOfLine();
        if (leadsOn) tells |= TellsPlace(in, depth + 1);
    }
    return tells;
}

// Of the hands and feet that hang on something although their limb is free. A pose tells them as they hang on that,
// where they have no place of their own, unless they were away from it.
std::vector<actor*> EndsPosedByLimb(const figure& person, const std::string& path) {
    std::vector<actor*> posed;
    const std::vector<actor*> apart = EndsApart(person);
    if (apart.empty()) return posed;
    SceneReader in(nullptr);
    in.OpenText(host::ReadWholeFile(ProgramFilePath(path)).value_or("{}"), path);
    if (!in.EnterBlock()) return posed;
    for (std::string_view word = in.NextKeyword(); !word.empty(); word = in.NextKeyword()) {
        const bool isPart = word == "actor";
        const std::string name = in.ReadValueLine();
        const auto end = std::ranges::find_if(apart, [&](actor* part) { return isPart && part->HasBaseName(name); });
        if (end == apart.end()) continue;
        std::erase(posed, *end);  // the first block may only have its shape
        if (!TellsPlace(in)) posed.push_back(*end);
    }
    return posed;
}

Vector3 AnglesAt(actor& part, int frame) {
    Vector3 angles;
    const RotationChannels rotations = part.RotationOrder();
    for (int axis = 0; axis < 3; ++axis)
        if (const CChannel* dial = rotations.channels[axis]) angles[axis] = dial->track->ValueAt(float(frame));
    return angles;
}

}  // namespace

// ---- Poses ----

bool figure::WritePoseFile(const char* name, const char* subFolder, const PoseFileOptions& options) {
    static FrameRange lastRange;  // a second block goes with the first
    const std::string file = WithExtension(TextOf(name), ".tv2");
    const std::string path = options.pathAsGiven ? file : LibraryPath(kPoseFolder, TextOf(subFolder), file);

    uint32_t mode = kPoseNow | options.extraBits;
    if (options.markedOnly) mode |= kMarkedIO;
    if (!options.keepBody) mode |= kWithoutBodyIO;
    // The pose of the current frame is one key, however many the animation has.
    const auto takeRange = [&] {
        const bool isThisFrame = gWriteFrameRange.first == gWriteFrameRange.last &&
                                 gWriteFrameRange.last == int(scene->animController->CurrentFrame());
        if (!isThisFrame) mode = (mode & ~kOneKeyIO) | kFrameRangeIO;
    };
    if (mode & kSecondBlockIO) {
        gWriteFrameRange = lastRange;
        takeRange();
    } else if (options.allFrames) {
        mode = (mode & ~kOneKeyIO) | kFrameRangeIO;
        gWriteFrameRange = lastRange = {0, scene->animController->LastFrame()};
    } else if (options.noRange) {
        lastRange = {};
    } else {
        if (!AskForFrameRange(*scene)) return false;
        lastRange = gWriteFrameRange;
        takeRange();
    }

    const Restoring restored(gSceneIOFlags, mode);
    const auto [first, last] = FramesToWrite(*scene);
    PassingChanges present(first, last);
    for (actor* part : actors)
        if (SceneIO(kAimsIO)) present.KeepAim(*part);
    if (!options.keepBody && !(mode & kSecondBlockIO))  // that is for limbs that are held
        for (actor* end : EndsApart(*this))
            if (StaysAtLimb(*end, first, last)) present.Hang(*end, end->nonInkyParent);
    SceneWriter out;
    if (mode & kSecondBlockIO)
        out(options.firstBlock ? *options.firstBlock : host::ReadWholeFile(ProgramFilePath(path)).value_or(""));
    BeginSceneText(out);
    WriteClearKeys(out);
    out("\nthighLength ", MeasureThighLength(), "\n");
    out("canonType ", canonType, "\n");
    if (options.bakeIK) {
        if (root) ActorKeyRange(root, first, first);  // held limbs get their angles where the figure has keys
        BakeAllChains(options.keepBody);
    }
    out.Try([&] { WriteWholeFigure(*this, out); });
    if (options.bakeIK) BakeAllChainsFromOff(options.keepBody);
    // A first block that is not whole is refused at once: the next one would know nothing of it.
    if (mode & kSecondBlockIO || !options.firstBlock || gSceneWriteError) return SaveLibraryItem(out, path);
    *options.firstBlock = out.Text() + "}\n";
    return true;
}

bool figure::ReadPoseFile(const char* name, const char* subFolder, const PoseFileOptions& options) {
    const std::string file = WithExtension(TextOf(name), ".tv2");
    const std::string path = options.pathAsGiven ? file : LibraryPath(kPoseFolder, TextOf(subFolder), file);
    KeyAllAtCurrentFrame();
    std::vector<std::pair<actor*, Vector3>> held;
    for (const inkyChain* chain : ChainsInUse(*this))
        if (actor* const end = chain->Goal())
            held.emplace_back(end, AnglesAt(*end, int(scene->animController->CurrentFrame())));
    {
        const bool setsGoals = options.extraBits & kSecondBlockIO;
        const SwitchedLimbs limbs(*this, options.bakeIK ? ChainsInUse(*this) : std::vector<inkyChain*>(),
                                  setsGoals ? std::vector<actor*>() : EndsPosedByLimb(*this, path));
        gPose = {.heads = canonType};  // the poses of older versions don't tell it, and come back as they are
        ApplyFile(*this, path, kPoseKeys | kByLegsIO | options.extraBits, options.warn);
        // It has the height of the hip for the figure that it was made on. A child would lie under the floor with it.
        const int first = int(scene->animController->CurrentFrame());
        if (options.bakeIK && gPose.placesTrunk) FigureLiftLike(this, gPose.heads, first, first + gPose.frameCount - 1);
    }
    if (gPose.frameCount == 1)
        for (const auto& [end, replaced] : held)
            if (AnglesAt(*end, int(scene->animController->CurrentFrame())) != replaced) TurnTheShorterWay(*end);
    scene->SetGenitalsOn(gPreferences.genitalsOn);
    return true;
}

// ---- Scales, which a figure keeps while another takes its place ----

bool figure::WriteScaleFile(const char* name, const char* subFolder, bool allFrames, uint32_t extraBits,
                            bool withClearKeys) {
    uint32_t mode = kPoseNow | kScalesIO | extraBits;
    if (allFrames) {
        mode = (mode & ~kOneKeyIO) | kFrameRangeIO;
        gWriteFrameRange = {0, scene->animController->LastFrame()};
    } else if (!AskForFrameRange(*scene)) {
        return false;
    }
    const Restoring restored(gSceneIOFlags, mode);
    SceneWriter out;
    BeginSceneText(out);
    if (withClearKeys) WriteClearKeys(out);
    WriteWholeFigure(*this, out);
    out("}\n");
    return out.Save(ProgramFilePath(LibraryPath(kPoseFolder, TextOf(subFolder), TextOf(name))));
}

bool figure::ReadScaleFile(const char* name, const char* subFolder) {
    KeyAllAtCurrentFrame();
    ApplyFile(*this, LibraryPath(kPoseFolder, TextOf(subFolder), TextOf(name)), kPoseKeys | kScalesIO, false);
    return true;
}

// ---- Faces: the morph targets of the head ----

bool figure::WriteFaceFile(const char* name, const char* subFolder, actor* head, bool markedOnly) {
    if (!head || !AskForFrameRange(*scene)) return false;
    const Restoring restored(gSceneIOFlags, kPoseKeys | kMorphsIO | (markedOnly ? uint32_t(kMarkedIO) : 0));
    SceneWriter out;
    BeginSceneText(out);
    WriteClearKeys(out);
    head->Write(out);
    return SaveLibraryItem(out, LibraryPath(kFaceFolder, TextOf(subFolder), WithExtension(TextOf(name), ".fc2")));
}

bool figure::ReadFaceFile(const char* name, const char* subFolder) {
    ApplyFile(*this, LibraryPath(kFaceFolder, TextOf(subFolder), WithExtension(TextOf(name), ".fc2")), kPoseNow, true);
    return true;
}

// ---- Hands, for either side, as they look on their forearm ----

namespace {

actor* HandOf(const figure& object, bool left) {
    return object.actors.Find([&](const actor* part) { return part->HasBaseName(left ? "lHand" : "rHand"); });
}

// What it holds is no part of it, nor a figure that hangs on it.
template <typename Visit>
void ForEachPartOfHand(actor& part, Visit visit) {
    if (part.typeCode != kBodyPartType) return;
    visit(part);
    for (actor* child : part.children)
        if (!child->figure || child->figure == part.figure) ForEachPartOfHand(*child, visit);
}

}  // namespace

bool figure::WriteHandFile(const char* name, const char* subFolder, bool left) {
    actor* hand = HandOf(*this, left);
    if (!hand || !AskForFrameRange(*scene)) return false;
    const Restoring restored(gSceneIOFlags, kPoseKeys | kNoTranslationIO | (left ? uint32_t(kOtherHandIO) : 0));
    const auto [first, last] = FramesToWrite(*scene);
    SceneWriter out;
    BeginSceneText(out);
    WriteClearKeys(out);
    {
        PassingChanges present(first, last);
        ForEachPartOfHand(*hand, [&](actor& part) { present.KeepAim(part); });
        if (actor* const forearm = hand->AnatomicalParent(); forearm != hand->parent) present.Hang(*hand, forearm);
        ForEachPartOfHand(*hand, [&](actor& part) {
            if (!part.HasFlag(kActorNeverWritten)) part.Write(out);
        });
    }
    return SaveLibraryItem(out, LibraryPath(kHandFolder, TextOf(subFolder), WithExtension(TextOf(name), ".hd2")));
}

bool figure::ReadHandFile(const char* name, const char* subFolder, bool left) {
    actor* hand = HandOf(*this, left);
    if (!hand) return false;
    if (!hand->IsLocked()) ActorHangWithoutStretch(hand);
    ForEachPartOfHand(*hand, [](actor& part) { part.KeyChannelsAtCurrentFrame(false); });
    ApplyFile(*this, LibraryPath(kHandFolder, TextOf(subFolder), WithExtension(TextOf(name), ".hd2")),
              kPoseNow | kNoTranslationIO | (left ? uint32_t(kOtherHandIO) : 0), true);
    return true;
}

// ---- Whole figures ----

// A rider comes without the horse, and a foot without the pedal that it hangs on. Eyes look where they do, but after
// nothing that stays behind. Restored, it stands as it does now. The sizes that a garment has from its wearer stay with
// that one; whoever has a body from head to foot keeps them.
bool figure::WriteFigureFile(const char* name, const char* subFolder) {
    const auto hasMesh = [&](const char* part) { return PartNamed(part) && PartNamed(part)->geometry; };
    const bool isGarment = !hasMesh("head") || !hasMesh("lFoot");
    const Restoring restored(gSceneIOFlags, uint32_t(kNormalIO | kCurrentValuesIO | kOneKeyIO));
    SceneWriter out;
    {
        const auto [first, last] = FramesToWrite(*scene);
        PassingChanges passing(first, last);
        for (actor* part : actors) {
            actor* const own = part == root ? scene->rootActor : root;
            if (part->parent && part->parent->figure != this && part->parent != own) passing.Hang(*part, own);
            const actor* const target = part->pointAtChannel ? part->pointAtChannel->target.Get() : nullptr;
            if (target && target->figure != this) passing.KeepAim(*part);
        }
        for (actor* part : actors) passing.StoreAsItStands(*part);
        for (actor* part : actors)
            if (isGarment && part->conformingTarget) TakeOff(*part);
        BeginSceneText(out);
        WriteWholeFigure(*this, out);
    }
    out("\tsetGeomHandlerOffset 0 0.3487 0\n");
    return SaveLibraryItem(out, LibraryPath(kFigureFolder, TextOf(subFolder), TextOf(name)));
}
