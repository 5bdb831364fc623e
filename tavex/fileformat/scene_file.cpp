// A scene file as a whole. First come the names and meshes of all actors, then their settings, the figures that tie
// them together, and what belongs to the document.

#include "macshim/files/paths_and_volumes.h"
#include "macshim/resources/resource_manager.h"
#include "platform/files.h"
#include "platform/moved_files.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/fileformat/whole_reading.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/actor/pointing.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/worn_sizes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/geometry_store.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/services.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int kCutShort = -4, kNoScene = -3, kNoMemory = -2;  // what reading answers
constexpr float kFileVersion = 4, kVersionOfOldScenes = 2;
constexpr int16_t kResourceMissingMessage = 37, kNewerFileMessage = 41, kLongerAnimationMessage = 64;
constexpr int16_t kDefaultSceneItem = 44;

// ---- What changes how the rest is read ----

void ReadVersionBlock(SceneReader& in) {
    constexpr auto kKeywords = KeywordTable<SceneReader>({
        {"number",
         [](SceneReader& in, SceneReader&) {
             if (in.Read(gSceneFileVersion) && gSceneFileVersion > kFileVersion)
                 in.Warn(MessageText(kNewerFileMessage));
         }},
    });
    ReadBlock(in, in, kKeywords);
}

// Where the files of an old scene lie in the program's folders of today.
std::string PathOfToday(const std::string& path) {
    gResNameRemapped = false;
    if (gSceneFileVersion >= 3) return path;
    constexpr int16_t kOldPaths = 1032, kNewPaths = 1052, kFallback = 9;
    ListedTexts lists;
    std::string wanted = MacPathToWindows(path);
    int item = lists.FindListString(wanted, kOldPaths);
    if (item < 0) {
        if (wanted.starts_with('f')) wanted[0] = 'F';
        item = lists.FindListString("Runtime\\" + wanted, kOldPaths);
    }
    if (item < 0) return path;
    gResNameRemapped = true;
    const std::string today = GetListString(kNewPaths, int16_t(item));
    return today.size() < 3 ? GetListString(kNewPaths, kFallback) : today;
}

void ReadUseResFile(SceneReader& in, bool isFigure) {
    const std::string named = in.ReadFilePath();
    if (named.empty() || named == GetIndexedString(kScenePathTexts, kDefaultSceneItem) ||
        named == ":scripts:camerasAndLights")
        return;
    const auto open = [&](const std::string& place) {
        return isFigure ? OpenGeometryOfObj(place, in.FileName()) : OpenGeometryCompanion(place);
    };
    std::string path = PathOfToday(named), fullPath = ProgramFilePath(path);
    int file = open(fullPath);
    if (file == -1 && !host::FileExists(fullPath.c_str())) {
        const std::string besideScene = host::FindMovedFile(fullPath, {std::string(DirectoryIn(in.FileName()))});
        if (!besideScene.empty()) file = open(path = fullPath = besideScene);
    }
    gCurrentResFile = {int16_t(file), path};
    if (isFigure) gFigureResFile = gCurrentResFile;
    if (file == -1) return in.Warn(MessageText(kResourceMissingMessage, fullPath));
    UseResFile(int16_t(file));
}

void ReadFigureResFile(SceneReader& in) {
    ReadUseResFile(in, true);
}

// The keys of so many frames from the current one on give way to those of the file.
void ReadClearFigureKeys(SceneReader& in) {
    int32_t count = 0;
    if (!in.Read(count) || count < 1) return;
    CAnimController& animation = *in.scene->animController;
    const int first = int(animation.CurrentFrame());
    count = std::min(count, INT32_MAX - first);
    in.keyedFrames = {first, first + count - 1};
    gPose.frameCount = count;
    if (SceneIO(kSecondBlockIO) || first + count <= animation.FrameCount()) return;
    if (CallAlertHook(AlertKind::Question, kYesNoAlert, kMessageTexts, kLongerAnimationMessage) == 1)
        animation.SetFrameCount(first + count, true, false);
}

// ---- The keywords of a whole file ----

constexpr std::string_view kActorKeywords[] = {"actor",
                                               "prop",
                                               "curveProp",
                                               "baseProp",
                                               "magnetDeformerProp",
                                               "waveDeformerProp",
                                               "sphereZoneProp",
                                               "spheres2ZoneProp",
                                               "camera",
                                               "light"};

bool ReadActorOfScene(SceneReader& in, std::string_view word, CUniverse&) {
    const auto* keyword = std::ranges::find(kActorKeywords, word);
    if (keyword == std::end(kActorKeywords)) return false;
    ReadActorBlock(in, *keyword, in.ReadValueLine());
    return true;
}

template <void (*read)(SceneReader& in)>
void Block(SceneReader& in, CUniverse&) {
    read(in);
}

constexpr auto kSceneKeywords = KeywordTable<CUniverse>({
    {"version", Block<ReadVersionBlock>},
    {"figure", Block<ReadFigureBlock>},
    {"vertex", Block<ReadVertexBlock>},
    {"matrix", Block<ReadMatrixBlock>},
    {"doc", Block<ReadDocBlock>},
    {"movieInfo", Block<ReadMovieInfoBlock>},
    {"textureInfo", Block<ReadTextureInfoBlock>},
    {"renderDefaults", Block<ReadRenderDefaultsBlock>},
    {"illustrationParms",
     [](SceneReader& in, CUniverse& scene) {
         in.isWholeScene = true;
         gImportingScene ? in.SkipBlock() : ReadIllustrationParmsBlock(in, scene.illustrationParms);
     }},
    {"useResFile", [](SceneReader& in, CUniverse&) { ReadUseResFile(in, false); }},
    {"figureResFile", Block<ReadFigureResFile>},
    {"clearFigureKeys", Block<ReadClearFigureKeys>},
    {"setGeomHandlerOffset", [](SceneReader& in, CUniverse&) { in.Read(gGeomHandlerOffset); }},
    {"setChannelWarning", [](SceneReader& in, CUniverse&) { in.Read(gChannelWarning); }},
    {"thighLength", [](SceneReader& in, CUniverse&) { in.Read(gPose.thighLength); }},
    {"canonType", [](SceneReader& in, CUniverse&) { in.Read(gPose.heads); }},
    {"disableGenitals", Pass<bool, &CUniverse::SetGenitalsDisabled>},
});

// ---- After the last block ----

// The parts of a figure carry its number behind a colon. Another figure may have had that number in the file, so the
// names are compared when all have theirs.
void RenameFigureActors(figure& object) {
    constexpr size_t kLongestName = 31;
    const std::string number = ":" + std::to_string(object.number);
    for (actor* part : object.actors) {
        const std::string_view base = std::string_view(part->internalName).substr(0, part->internalName.find(':'));
        part->internalName = std::string(base.substr(0, kLongestName - number.size())) + number;
    }
}

bool CarriesMoreThanParts(const actor& object) {
    return std::ranges::any_of(object.children, [](const actor* child) {
        return child->typeCode != kBodyPartType || CarriesMoreThanParts(*child);
    });
}

// What the file describes but puts nowhere: lights, cameras and props come into the scene. Parts that no figure has
// taken go, unless something else hangs on them.
void DiscardUnplacedActors(SceneReader& in, bool keepsAny) {
    CUniverse& scene = *in.scene;
    for (auto& kind : in.actors) {
        for (auto& [name, named] : kind) {
            actor* object = named.object;
            if (!object || object->figure || scene.actors.Contains(object)) continue;
            const bool isKept =
                object == scene.rootActor || object->typeCode != kBodyPartType || CarriesMoreThanParts(*object);
            if (keepsAny && isKept) {
                PlaceInScene(in, *object);
            } else {
                delete object;
            }
        }
    }
}

// Where a block has a brace too many the scene ends there, and the rest of it stands behind its end.
void LookBehindEnd(SceneReader& in) {
    for (std::string_view word = in.WordBehindComments(); !word.empty(); word = in.WordBehindComments()) {
        if (word != "{") continue;
        in.Note("the scene ends before this block");
        in.isCutShort = true;
        return;
    }
}

// A scene is read on top of the standard cameras and lights. One that the program has saved names all of them but for
// those that were deleted; others may count on them.
void DropViewsNotInFile(const SceneReader& in) {
    CUniverse& scene = *in.scene;
    std::unordered_set<const actor*> inFile;
    for (const auto& kind : in.actors)
        for (const auto& [name, named] : kind) inFile.insert(named.object);
    if (!in.isWholeScene || gSceneFileVersion < kFileVersion || !inFile.contains(scene.mainCamera)) return;

    std::vector<ObjectRef<actor>> missing;
    for (actor* object : scene.actors)
        if ((object->IsKindOf(kCameraType) || object->IsKindOf(kLightType)) && !inFile.contains(object))
            missing.emplace_back(object);
    for (const ObjectRef<actor>& object : missing) delete object.Get();
}

// Files by hand may leave out what everything hangs on. (SetParent would take the joints of props for old ones.)
void HangUnderRoot(CUniverse& scene) {
    actor* root = scene.rootActor;
    if (!root) return;
    while (root->parent) root = root->parent;  // whatever the file calls its root
    scene.rootActor = root;
    scene.ForEachActor([&](actor* object) {
        if (object->parent || object == root) return;
        object->parent = root;
        root->children.Append(object);
    });
}

// While one of them moves, so does what hangs on another or points at it.
void KeyMotion(actor& object, const actor& other) {
    std::set<int> frames;
    for (const actor* part : {static_cast<const actor*>(&object), &other})
        for (; part; part = part->parent) ActorKeyFrames(part, frames);
    if (frames.size() > 1) ActorKeyRange(&object, *frames.begin(), *frames.rbegin());
}

// The lights and cameras of a scene that is added stay behind. What hangs on them keeps its place, what points at them
// its direction.
void LeaveViews(const SceneReader& in) {
    CUniverse& scene = *in.scene;
    const Restoring whole(scene.isBeingRead, false);
    const auto isLeft = [&](const actor* object) {
        return object && !IsPlainActor(object) && in.newActors.contains(object);
    };
    std::vector<ObjectRef<actor>> views;
    scene.ForEachActor([&](actor* object) {
        if (isLeft(object)) {
            views.emplace_back(object);
            return;
        }
        actor* const target = object->pointAtChannel ? object->pointAtChannel->target.Get() : nullptr;
        if (isLeft(target)) {
            KeyMotion(*object, *target);
            ActorKeepAim(object);
            object->SetPointAtTarget(nullptr);
        }
        if (!isLeft(object->parent)) return;
        const bool isLimb = object->figure && object->figure->root != object;
        KeyMotion(*object, *object->parent);
        object->SetParent(isLimb ? object->figure->root : scene.rootActor, {.keepsPlace = true});
    });
    for (const ObjectRef<actor>& view : views) delete view.Get();
}

}  // namespace

int CUniverse::Read(SceneReader& in) {
    const Restoring batch(gBatchUpdate, true);
    const Restoring reading(isBeingRead, true);
    const Restoring offset(gGeomHandlerOffset, gGeomHandlerOffset);
    const ObjectRef<figure> figureBefore(currentFigure.Get());
    gAskForMissingImages = true;
    const bool isScene = in.StartsWithBlock(), isOpened = gOpeningDocument && !SceneIO(kMergeIO) && !gImportingScene;
    if (!SceneIO(kMergeIO)) gSceneFileVersion = kVersionOfOldScenes;  // which don't tell it
    try {
        ReadBlock(in, *this, kSceneKeywords, ReadActorOfScene);
        if (isScene && SceneIO(kSecondBlockIO) && in.StartsWithBlock())
            ReadBlock(in, *this, kSceneKeywords, ReadActorOfScene);
        if (isScene && isOpened) LookBehindEnd(in);
    } catch (const std::bad_alloc&) {
        gMemoryFailed = true;
    }
    if (gMemoryFailed) {
        FreeMemoryReserve();
        DiscardUnplacedActors(in, false);
        return kNoMemory;
    }

    if (!rootActor) rootActor = LookupReadActor(in, "UNIVERSE");
    DiscardUnplacedActors(in, true);
    if (isOpened && !in.isCutShort) DropViewsNotInFile(in);
    HangUnderRoot(*this);
    if (!SceneIO(kMergeIO)) animController->DropKeysBehindEnd();
    for (const auto& task : in.afterwards) task();
    // The current one was a block without parts.
    if (!currentFigure && !in.figures.empty()) SetCurrentFigure(figureBefore ? figureBefore : figures.GetFirst());
    for (figure* object : figures) RenameFigureActors(*object);
    ForEachActor([](actor* object) { object->SetQuaternionRotation(gQuatInterpolation); });
    gGeometryCache.PurgeUnused();
    animController->InvalidateAllSplines();
    if (gImportingScene) LeaveViews(in);
    MakeActorNamesUnique();
    Notify(cmdActorsChanged);
    ShowWarningList("Not all of the file could be used.", in.notes);
    return !isScene ? kNoScene : in.isCutShort ? kCutShort : 0;
}

int CUniverse::ReadFile(const char* path, ReadMode mode, const char* name) {
    const Restoring flags(gSceneIOFlags, mode.flags);
    gFigureResFile = {};
    if (mode.warns) gChannelWarning = false;
    int status = kNoMemory;
    ReadWhollyOrNot(*this, name ? name : path, [&] {
        SceneReader in(this);
        status = in.OpenSceneFile(name ? name : path) ? Read(in) : -1;
    });
    KeepAllInStep(*this);
    if (mode.warns && gChannelWarning) CallAlertHook(AlertKind::Notice, kSettingsLeftOutAlert);
    return status;
}

actor* ReadStandardView(CUniverse& scene, std::string_view keyword, std::string_view wanted) {
    const std::string path = ProgramFilePath(GetIndexedString(kScenePathTexts, kDefaultSceneItem));
    std::optional<std::string> text = host::ReadWholeFile(path);
    if (!text) return nullptr;

    const Restoring flags(gSceneIOFlags, uint32_t(kNormalIO));
    const Restoring version(gSceneFileVersion, kFileVersion);
    SceneReader in(&scene);
    in.OpenText(std::move(*text), path);
    const std::string shadowCamera = "SHADOW_CAM_" + std::string(wanted);
    ReadBlock(in, scene, [&](SceneReader& in, std::string_view word, CUniverse&) {
        if (word == "doc") {
            ReadPlacesInDocBlock(in);
            return true;
        }
        const std::string name = in.ReadValueLine();
        const bool isWanted = (word == keyword && name == wanted) || (word == "camera" && name == shadowCamera);
        isWanted ? void(ReadActorBlock(in, word, name)) : in.SkipBlock();
        return true;
    });
    for (const auto& task : in.afterwards) task();
    return LookupNamed(in, keyword, wanted);
}

// ---- Writing ----

static void WriteVersionBlock(SceneWriter& out) {
    out("version\n\t{\n\tnumber ", kFileVersion, "\n\t}\n");
}

void BeginSceneText(SceneWriter& out) {
    out("{\n\n");
    WriteVersionBlock(out);
}

void CUniverse::Write(SceneWriter& out, bool currentPoseOnly) {
    const Restoring mode(gSceneIOFlags, currentPoseOnly ? gSceneIOFlags | kOneKeyIO : gSceneIOFlags);
    const auto forEachFigure = [&](auto write) {
        for (figure* object : figures)
            if (object->actors.GetCount() > 0) (object->*write)(out);
    };
    BeginSceneText(out);
    WriteMovieInfo(*animController, out);
    for (actor* object : actors) WriteActorDeclaration(*object, out);
    forEachFigure(&figure::WriteFigureResFile);
    for (actor* object : actors) WriteActorBodyBlock(*object, out);
    forEachFigure(&figure::WriteFigureBlock);
    WriteDocBlock(*this, out);
    WriteIllustrationParms(illustrationParms, out);
    if (gSceneRenderer) WriteRenderDefaults(*gSceneRenderer, out);
    out("setGeomHandlerOffset 0 0.3487 0\n}\n");
}

bool CUniverse::WriteFile(const char* path, bool currentPoseOnly) {
    SceneWriter out;
    Write(out, currentPoseOnly);
    return out.Save(ProgramFilePath(path));
}
