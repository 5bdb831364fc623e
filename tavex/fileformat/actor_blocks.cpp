// Body parts and props: two blocks for each of them in a scene file, first its name and geometry, so that others can
// refer to it, then everything else.

#include "macshim/files/paths_and_volumes.h"
#include "macshim/resources/resource_manager.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/channels/worn_sizes.h"
#include "tavex/scene/deform/curve.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/deform/wave.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/geometry_store.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/props/sphere_handles.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/same_thing.h"
#include "tavex/scene/universe/universe.h"

namespace {

// In the order in which a name is looked up.
struct ActorKind {
    std::string_view keyword;
    ObjectTypeCode type;
};
constexpr ActorKind kKinds[SceneReader::kActorKinds] = {
    {"actor", kBodyPartType},
    {"light", kLightType},
    {"prop", kPropType},
    {"curveProp", kCurvePropType},
    {"baseProp", kBasePropType},
    {"magnetDeformerProp", kMagnetPropType},
    {"waveDeformerProp", kWavePropType},
    {"sphereZoneProp", kSphereZonePropType},
    {"spheres2ZoneProp", kSpheres2ZonePropType},
    {"camera", kCameraType},
};

int KindIndex(std::string_view keyword) {
    return int(std::ranges::find(kKinds, keyword, &ActorKind::keyword) - kKinds);
}

}  // namespace

std::string_view KeywordOf(const actor& object) {
    const auto kind = std::ranges::find(kKinds, ObjectTypeCode(PlainKind(object.typeCode)), &ActorKind::type);
    if (kind != std::end(kKinds)) return kind->keyword;
    return object.IsKindOf(kAnyProp) ? "prop" : "actor";
}

// ---- Finding and making the object ----

// A part or thing of who is chosen, or what belongs to nobody.
actor* FindOutsider(const CUniverse& scene, const KnownThing& wanted) {
    if (wanted.kind == kBodyPartType) return CarrierInScene(scene, wanted.name);
    for (const figure* person : ForWhom(scene, Whom::Both).figures)
        if (actor* found = FindThing(person->actors, wanted)) return found;
    return FindThing(scene.actors, wanted);
}

actor* LookupReadActor(const SceneReader& in, std::string_view name) {
    for (const auto& named : in.actors) {
        const auto found = named.find(std::string(name));
        if (found != named.end() && found->second.object) return found->second.object;
    }
    return nullptr;
}

bool IsCarrier(const SceneReader& in, const actor& object, std::string_view name) {
    if (const actor* read = LookupReadActor(in, name)) return read == &object;
    return object.internalName == name && (!in.carrier || IsSameThing(object, *in.carrier));
}

actor* FindCarrier(const SceneReader& in, std::string_view name) {
    if (actor* read = LookupReadActor(in, name)) return read;
    return in.carrier ? FindOutsider(*in.scene, *in.carrier) : CarrierInScene(*in.scene, name);
}

actor* LookupNamed(const SceneReader& in, std::string_view kind, std::string_view name) {
    const auto& named = in.actors[KindIndex(kind)];
    const auto found = named.find(std::string(name));
    return found == named.end() ? nullptr : found->second.object.Get();
}

namespace {

actor* NewActor(SceneReader& in, const ActorKind& kind, std::string_view name) {
    CUniverse* scene = in.scene;
    auto* object = NewObject<actor>(kind.type, scene, scene->listener);
    if (!object) return nullptr;
    if (kind.type == kCameraType) {
        const int convention = gSceneFileVersion < 3.8f ? 1 : 2;
        static_cast<camera*>(object)->Init(convention, convention);
    } else if (kind.type != kBodyPartType) {
        object->Reset();
    }
    object->SetInternalName(name);
    object->SetDisplayName(name);
    in.newActors.insert(object);
    if (object->internalName == name || !object->IsKindOf(kAnyProp)) return object;
    // Somebody else has one of that name. It may have it, too, as soon as its figure has it.
    in.afterwards.push_back([made = ObjectRef<actor>(object), own = std::string(name)] {
        if (made && made->figure) made->SetInternalName(own);
    });
    return object;
}

// It comes with its light, not with the entry.
bool IsShadowCamera(const ActorKind& kind, std::string_view name) {
    return kind.type == kCameraType && name.starts_with("SHADOW_CAM");
}

// A set of lights or cameras tells little more than values: one that is not there begins like a new one.
actor* NewViewOfEntry(SceneReader& in, const ActorKind& kind, std::string_view name) {
    const bool isCamera = kind.type == kCameraType;
    if (IsShadowCamera(kind, name)) return nullptr;
    if (!in.scene->FindActor(name))
        if (actor* standard = ReadStandardView(*in.scene, kind.keyword, name)) return standard;
    if (isCamera) return NewActor(in, kind, name);
    in.scene->BuildDefaultLights();
    light* lamp = in.scene->lights.GetAt(in.scene->lights.GetCount());
    lamp->SetInternalName(name);
    in.newActors.insert(lamp);
    in.afterwards.push_back([made = ObjectRef<actor>(lamp)] {
        if (made) made->RefreshChannels();  // in place of the colour and place that it got by chance
    });
    return lamp;
}

// A set takes the place of the scene's lights. The standard ones have names of their own. The others are only counted,
// in each scene otherwise: they have to hang on the same thing, and to have the same number or be called the same by
// the user. Whoever has a name from him may have been hung elsewhere since, as a torch, but not what belongs to a prop.
// Older sets don't tell where theirs hung.
actor* FindLightOfScene(SceneReader& in, std::string_view name) {
    actor* const named = in.scene->FindActor(name);
    std::string carrier, shown;
    in.ReadAhead("parent", [&] { carrier = in.ReadValueLine(); });
    in.ReadAhead("name", [&] { shown = StripNumberSuffix(in.ReadShownName()); });
    const std::string stem = StripNumberSuffix(std::string(name));
    if (stem == name || carrier.empty()) return named;

    const actor* holder = FindCarrier(in, carrier);
    if (!holder) holder = in.scene->rootActor;
    const bool hasOwnName = shown != StripNumberSuffix(DisplayPartName("LIGHT1"));
    const auto isRead = [&](const actor* lamp) {
        return std::ranges::any_of(in.actors[KindIndex("light")],
                                   [&](const auto& each) { return each.second.object == lamp; });
    };
    const auto isIt = [&](const actor* lamp) {
        const actor* const parent = lamp->parent;
        if (!parent || isRead(lamp) || StripNumberSuffix(lamp->internalName) != stem) return false;
        const bool isCalledSo = StripNumberSuffix(lamp->displayName) == shown;
        if (parent == holder || IsCarrier(in, *parent, carrier)) return lamp == named || isCalledSo;
        return isCalledSo && hasOwnName && !parent->IsKindOf(kAnyProp);
    };
    return named && named->IsKindOf(kLightType) && isIt(named) ? named : in.scene->lights.Find(isIt);
}

// A pose ends where its figure ends, and a hand does without what it holds.
actor* FindForPose(SceneReader& in, ObjectTypeCode kind, std::string_view name) {
    const figure* const person = in.scene->currentFigure;
    if (!person || (SceneIO(kNoTranslationIO) && kind != kBodyPartType)) return nullptr;
    KnownThing wanted = {.kind = kind, .name = SceneIO(kOtherHandIO) ? RightToLeftHandName(name) : std::string(name)};
    in.ReadAhead("name", [&] { wanted.shownName = in.ReadShownName(); });
    in.ReadAhead("placedOn", [&] {
        Vector3 joint;
        if (in.Read(joint)) wanted.parent = in.ReadValueLine();
    });
    actor* const found = FindThing(person->actors, wanted);
    return found && IsPosed(*found) ? found : nullptr;
}

// Null when the mode leaves the object out.
actor* FindOrMakeActor(SceneReader& in, const ActorKind& kind, std::string_view name) {
    CUniverse* scene = in.scene;
    if (kind.type == kCameraType || kind.type == kLightType) {
        if (SceneIO(kAddedIO)) return IsShadowCamera(kind, name) ? nullptr : NewActor(in, kind, name);
        if (gImportingScene) return NewActor(in, kind, name);  // until the whole file is read
        const bool isLightOfSet = SceneIO(kPoseIO) && kind.type == kLightType;
        actor* found = isLightOfSet ? FindLightOfScene(in, name) : scene->FindActor(name);
        if (found && found->IsKindOf(kind.type)) return found;
        return SceneIO(kPoseIO) ? NewViewOfEntry(in, kind, name) : NewActor(in, kind, name);
    }

    const bool isProp = kind.type == kPropType;
    const bool isMadeAnew =
        (isProp && SceneIO(kMakePropsIO)) || (!isProp && kind.type != kBodyPartType && SceneIO(kMakeDeformersIO));
    if (!SceneIO(kMergeIO) || isMadeAnew) {
        actor* found = scene->FindActor(name);
        const bool isTheScenesOwn = found && (found->internalName == "UNIVERSE" || found->internalName == "GROUND");
        return isTheScenesOwn ? found : NewActor(in, kind, name);
    }

    if (SceneIO(kPoseIO)) return FindForPose(in, kind.type, name);
    actor* found = scene->FindActor(name);
    return found ? found : NewActor(in, kind, name);
}

}  // namespace

bool AreChainsOn(const actor& object) {
    const inkyChain *link = object.linkOfChain, *goal = object.goalOfChain;
    return (link || goal) && (!link || link->IsOn()) && (!goal || goal->IsOn());
}

void PlaceInScene(SceneReader& in, actor& object) {
    if (object.figure) return;
    if (object.IsKindOf(kLightType)) {
        if (!in.scene->actors.Contains(&object)) in.scene->AddActorBeforeLightsAndCameras(&object, true);
    } else {
        in.scene->AddActor(&object, true, false);
    }
}

void PlaceInCurrentFigure(SceneReader& in, actor& object) {
    figure* owner = in.scene->currentFigure;
    if (object.IsKindOf(kCameraType) || object.IsKindOf(kLightType)) {  // older scenes counted what hangs on a figure
        object.SetInternalName(BaseName(object.internalName));
        return PlaceInScene(in, object);
    }
    if (!owner || object.figure == owner) return;
    if (object.figure) object.figure->RemoveActor(&object);
    in.scene->actors.Remove(&object);
    in.scene->AddActor(&object, true, true);
    object.SetFigure(owner);
}

// ---- Keywords ----

int DisplayModeNamed(std::string_view word) {
    constexpr std::pair<std::string_view, int> kWords[] = {
        {"WIREFRAME", kWireframe},         {"BACKFACE", kWireframe},          {"EDGESONLY", kEdgesOnly},
        {"SILHOUETTE", kSilhouette},       {"HIDLINE", kHiddenLine},          {"SKETCHSHADED", kSketchShaded},
        {"TEXTURESHADED", kTextureShaded}, {"FLATSHADED", kFlatShaded},       {"SHADED", kShaded},
        {"SHADEDOUTLINE", kShadedOutline}, {"SMOOTHSHADE", kShaded},          {"SMOOTHLINED", kSmoothLined},
        {"FLATLINED", kFlatLined},         {"CARTOONNOLINE", kCartoonNoLine}, {"USEPARENT", kUseParent},
    };
    for (const auto& [name, mode] : kWords)
        if (name == word) return mode;
    return kWireframe;
}

void WriteDisplayMode(SceneWriter& out, int mode) {
    constexpr std::string_view kWords[] = {"",
                                           "WIREFRAME",
                                           "EDGESONLY",
                                           "SILHOUETTE",
                                           "HIDLINE",
                                           "SHADED",
                                           "SHADEDOUTLINE",
                                           "SKETCHSHADED",
                                           "FLATSHADED",
                                           "USEPARENT",
                                           "TEXTURESHADED",
                                           "",
                                           "",
                                           "",
                                           "SMOOTHLINED",
                                           "FLATLINED",
                                           "CARTOONNOLINE"};
    if (mode >= 0 && mode < int(std::size(kWords)) && !kWords[mode].empty()) out("\tdisplayMode ", kWords[mode], "\n");
}

namespace {

// "{flag}": the flag follows the number behind the keyword.
template <ActorFlag flag>
void ReadFlag(SceneReader& in, actor& object) {
    bool on = false;
    if (in.Read(on)) object.SetFlag(flag, on);
}

// What an actor refers to. UNIVERSE is always there.
actor* ReadActorName(SceneReader& in) {
    const std::string name = in.ReadValueLine();
    actor* found = LookupReadActor(in, name);
    if (!found && name == "UNIVERSE")
        found = in.scene->rootActor ? in.scene->rootActor.Get() : in.scene->FindActor(name);
    return found;
}

template <ObjectRef<actor> actor::*reference>
void ReadReference(SceneReader& in, actor& object) {
    if (actor* found = ReadActorName(in)) object.*reference = found;
}

// In poses these lines only tell which thing somebody holds, and where.
bool StaysAsItIs(const SceneReader& in, const actor& object) {
    return SceneIO(kPoseIO) && object.IsKindOf(kAnyProp) && !in.newActors.contains(&object);
}

void ReadParent(SceneReader& in, actor& object) {
    actor* parent = ReadActorName(in);
    // What comes on something that somebody holds is his, too.
    const bool joinsFigure = SceneIO(kAddedIO) && parent && parent->figure;
    if (parent && parent != object.parent) object.SetParent(parent, {.joinsFigure = joinsFigure});
}

// What the file names and doesn't hold. Entries of older versions tell its name alone. It is a block because those
// versions would take the words of a name for keywords.
KnownThing ReadOutsider(SceneReader& in) {
    constexpr auto kKeywords = KeywordTable<KnownThing>({
        {"kind",
         [](SceneReader& in, KnownThing& thing) {
             const auto kind = std::ranges::find(kKinds, in.Word(), &ActorKind::keyword);
             if (kind != std::end(kKinds)) thing.kind = kind->type;
         }},
        {"name", [](SceneReader& in, KnownThing& thing) { thing.shownName = in.ReadShownName(); }},
        {"internalName", [](SceneReader& in, KnownThing& thing) { thing.name = in.ReadValueLine(); }},
    });
    KnownThing thing;
    ReadBlock(in, thing, kKeywords);
    return thing;
}

// The prop hangs itself on the part of that name in whatever figure it comes to, or on the same thing.
void ReadSmartParent(SceneReader& in, actor& object) {
    const std::string name = in.ReadValueLine();
    if (SceneIO(kNoSmartParentIO)) return;
    actor* parent = LookupReadActor(in, name);
    if (!parent && in.carrier) {
        parent = FindOutsider(*in.scene, *in.carrier);
        if (!parent) in.adrift.insert(&object);
    } else if (!parent) {
        parent = FindForCurrentFigure(*in.scene, name);
        if (!parent) parent = in.scene->FindActorByDisplayName(name);
    }
    if (!parent) parent = in.scene->rootActor;
    if (auto* kind = dynamic_cast<prop*>(&object)) kind->smartParent = true;
    if (parent && parent != object.parent) object.SetParent(parent, {.joinsFigure = true});
}

// Where the joint was of the part that carried the prop. That of another figure is elsewhere, and the prop goes along.
void ReadPlacedOn(SceneReader& in, actor& object) {
    Vector3 joint;
    if (!in.Read(joint)) return;
    const std::string name = in.ReadValueLine();
    if (StaysAsItIs(in, object)) return;
    in.afterwards.push_back([&in, placed = ObjectRef<actor>(&object), joint, name] {
        if (!placed) return;
        const bool isToBeHung = SceneIO(kNoSmartParentIO);  // as hair is
        const actor* const part = isToBeHung ? FindForCurrentFigure(*in.scene, name) : placed->parent.Get();
        if (part && part->figure) ActorMoveAtAllKeys(placed, part->origin - joint);
    });
}

// Of cameras. Older versions told it of body parts, too.
void ReadRigid(SceneReader& in, actor& object) {
    if (!in.Read(object.isRigid) || !object.isRigid || object.IsKindOf(kCameraType)) return;
    in.afterwards.push_back([rider = ObjectRef<actor>(&object)] {
        if (rider && rider->parent) ActorCarryByMiddleAxis(rider->parent);
    });
}

// How large the part was that wore the prop.
void ReadFits(SceneReader& in, actor& object) {
    constexpr float kLeast = 0.01f, kMost = 100;
    float size = 0;
    if (!in.ReadWithin(size, kLeast, kMost)) return;
    in.afterwards.push_back([worn = ObjectRef<actor>(&object), size] {
        if (worn && worn->parent && worn->parent->figure) ActorGrow(worn, SizeForWorn(*worn->parent) / size);
    });
}

// A standard light that the file leaves out has its name until the whole file is read.
void ReadName(SceneReader& in, actor& object) {
    const std::string name = in.ReadShownName();
    if (StaysAsItIs(in, object)) return;
    object.SetDisplayName(name);
    if (object.displayName == name) return;
    in.afterwards.push_back([named = ObjectRef<actor>(&object), name] {
        if (named) named->SetDisplayName(name);
    });
}

void ReadCustomMaterial(SceneReader& in, actor& object) {
    bool on = false;
    if (in.Read(on) && (on || !object.IsKindOf(kAnyProp))) object.SetFlag(kActorCustomMaterial, on);
}

// The second ones are those of limbs that are held, and of what has lost its carrier.
template <bool areSecond>
void ReadDials(SceneReader& in, actor& object) {
    const bool takesSecond = SceneIO(kSecondBlockIO) || in.adrift.contains(&object);
    areSecond == takesSecond ? ReadChannelsBlock(in, object) : in.SkipBlock();
}

// Its dials have been read before. Where they hold the same place they also tell what it goes back to.
void ReadOrigin(SceneReader& in, actor& object) {
    Vector3 point;
    if (!in.Read(point)) return;
    std::vector<std::pair<CChannel*, float>> dials;
    for (int id = kXOffsetAId; id <= kZOffsetBId; ++id) {
        CChannel* dial = object.FindChannelById(id);
        const bool isPlace = dial && std::abs(dial->staticValue) == std::abs(point[(id - kXOffsetAId) / 2]);
        if (isPlace) dials.emplace_back(dial, dial->initValue);
    }
    object.SetOriginPoint(point, true);
    for (const auto& [dial, initValue] : dials) dial->SetStoredValue(initValue);
}

void ReadEndPoint(SceneReader& in, actor& object) {
    Vector3 point;
    if (in.Read(point)) object.SetEndPoint(point);
}

void ReadStorageOffset(SceneReader& in, actor& object) {
    Vector3 offset;
    if (in.Read(offset) && IsDefinitionKept(object)) object.storageOffset = gGeomHandlerOffset = offset;
}

void ReadNamedPoint(SceneReader& in, actor& object, bool isEnd) {
    const auto vertex = in.vertices.find(std::string(in.Word()));
    if (vertex == in.vertices.end()) return;
    isEnd ? object.SetEndPoint(vertex->second) : object.SetOriginPoint(vertex->second, true);
}

// ---- Geometry ----

// Numbers of a volume and a folder were good for one session on one machine.
FolderPlace ReadPlace(SceneReader& in) {
    int32_t volume = 0, directory = 0;
    in.Read(volume, directory);
    const CFolderContext context;  // finds the program's folder
    const bool isKnown = directory != 0 && !DirectoryPath(directory).empty();
    return isKnown ? FolderPlace{int16_t(volume), directory} : gProgramFolder;
}

void ReadObjFileGeometry(SceneReader& in, actor& object) {
    const FolderPlace place = ReadPlace(in);
    const std::string path = in.ReadFilePath();
    object.SetGeometry(LoadObjThroughResourceCache(path, place.volume, place.directory));
    object.SetGeometrySource(kObjFileGeom, 0, {}, place.volume, place.directory, path);
}

void ReadGeometryGroup(SceneReader& in, actor& object) {
    const FolderPlace place = ReadPlace(in);
    const std::string path = in.ReadFilePath(), group = in.ReadValueLine();
    if (gGeometryCache.LoadGeomFile(place.volume, place.directory, path, false)) {
        GeomMesh* mesh = gGeometryCache.Find(group, 0, 0, true, true, path, place.volume, place.directory);
        if (mesh) object.SetGeometry(mesh);
    }
    if (!object.geometry) in.Note("there is no geometry \"" + group + "\" in " + path);
    object.SetGeometrySource(kGeomGroupFromFile, 0, group, place.volume, place.directory, path);
}

constexpr int kObjResource = 13;

// When the user was told that the file is missing, its parts stay without a shape until it is back.
bool IsGeometryThere() {
    return gCurrentResFile.reference != -1;
}

void ReadBuiltInGeometry(SceneReader& in, actor& object) {
    int32_t id = 0;
    in.Read(id);
    const std::string name = in.ReadValueLine();
    if (gSceneFileVersion < 3 && gResNameRemapped && id == 19) id = kObjResource;

    const int file = gCurrentResFile.reference;
    if (IsGeometryThere() && gGeometryCache.LoadActorResource(id, file, false)) {
        if (GeomMesh* mesh = gGeometryCache.Find(name, id, file, true, true)) object.SetGeometry(mesh);
    }
    if (IsGeometryThere() && !object.geometry) {
        in.Note("there is no geometry \"" + name + "\" in " + gCurrentResFile.name);
        if (object.typeCode == kBodyPartType) in.strayParts.emplace_back(ObjectRef<actor>(&object), in.notes.back());
    }
    object.SetGeometrySource(kGeomHandlerGeom, id, name);
}

void ReadGeometryResource(SceneReader& in, actor& object) {
    int32_t id = 0;
    if (!in.Read(id)) return;
    if (object.IsKindOf(kAnyProp) && gSceneFileVersion < 3 && gResNameRemapped) {
        const std::string path = gCurrentResFile.name;
        object.SetGeometry(LoadObjThroughResourceCache(path, gProgramFolder.volume, gProgramFolder.directory));
        object.SetGeometrySource(kObjFileGeom, 0, {}, 0, 0, path);
        return;
    }
    if (!IsGeometryThere() || !object.ReadActorResource(id)) object.SetGeometrySource(kGeomResource, id);
}

void ReadCustomGeometry(SceneReader& in, actor& object) {
    GeomMesh* mesh = ReadInlineGeometry(in);
    if (!mesh) return;
    object.SetGeometry(mesh);
    object.SetGeometrySource(kGeomCustom);
}

struct AlternateBlock {
    actor& owner;
    AlternateGeomRecord& record;
};

// The OBJ file is read when it is first shown, unless the figure's resources have a mesh of that number.
void ReadAlternateFile(SceneReader& in, AlternateBlock& block) {
    int32_t id = 0;
    in.Read(id);
    const std::string path = in.ReadFilePath();
    block.record.resourceId = id;
    block.record.path = path;
}

constexpr auto kAlternateKeywords = KeywordTable<AlternateBlock>({
    {"name", [](SceneReader& in, AlternateBlock& block) { block.record.displayName = in.ReadValueLine(); }},
    {"actrResIndex", [](SceneReader& in, AlternateBlock& block) { in.Read(block.record.resourceId); }},
    {"objFile", ReadAlternateFile},
});

void ReadAlternateGeomBlock(SceneReader& in, actor& object) {
    std::string name = in.ReadValueLine();
    if (name.empty()) name = "altBlkWithNoName";
    AlternateGeomRecord* record = object.FindAlternateGeometry(name);
    if (!record) {
        auto added = std::make_unique<AlternateGeomRecord>();
        added->displayName = added->internalName = name;
        record = added.get();
        object.AddAlternateGeometry(std::move(added));
    }
    AlternateBlock block = {object, *record};
    ReadBlock(in, block, kAlternateKeywords);
}

// ---- Curves, deformers and their zones ----

void ReadControlPoint(SceneReader& in, curveProp& object) {
    Vector3 point;
    if (in.Read(point)) object.AddControlPoint(point);
}

void FinishCurve(SceneReader& in, curveProp& object) {
    int32_t unused = 0;
    in.Read(unused);
    object.BuildGeometry();
}

void ReadDeformerOfBase(SceneReader& in, baseProp& object) {
    if (auto* found = dynamic_cast<CDeformerProp*>(LookupReadActor(in, in.ReadValueLine()))) object.deformer = found;
}

void ReadBaseOfDeformer(SceneReader& in, CDeformerProp& object) {
    actor* found = LookupReadActor(in, in.ReadValueLine());
    if (!found) return;
    object.base = found;
    found->AddDependent(&object);
}

void ReadZone(SceneReader& in, CDeformerProp& object) {
    if (auto* zone = dynamic_cast<CZoneProp*>(LookupReadActor(in, in.ReadValueLine()))) object.AddZone(zone);
}

// At the end of the file the target has its own channel for the deformer, if it was saved with one.
void ReadDeformTarget(SceneReader& in, CDeformerProp& object) {
    const std::string name = in.ReadValueLine();
    in.afterwards.push_back([&in, deformer = ObjectRef<CDeformerProp>(&object), name] {
        if (!deformer) return;
        actor* target = LookupReadActor(in, name);
        if (!target) target = FindForCurrentFigure(*in.scene, name);
        if (!target) target = in.scene->FindActorByDisplayName(name);
        if (target) deformer->TargetChannel(target);
    });
}

void ReadOuterTarget(SceneReader& in, CDeformerProp& object) {
    in.afterwards.push_back([&in, deformer = ObjectRef<CDeformerProp>(&object), wanted = ReadOutsider(in)] {
        actor* const target = deformer ? FindOutsider(*in.scene, wanted) : nullptr;
        if (target) deformer->TargetChannel(target);
    });
}

void ClearFalloff(SceneReader&, CZoneProp& object) {
    while (object.falloffCurve.KeyCount() > 0) object.falloffCurve.DeleteKey(object.falloffCurve.KeyCount());
}

// In place of the ball that the declaration has named; what it said of its storage stays, and a shape of one's own.
void BuildSphere(SceneReader&, CZoneProp& object) {
    if (object.geometrySourceKind == kGeomCustom) return;
    const Restoring offset(gGeomHandlerOffset, object.storageOffset);
    object.BuildGeometry();
}

void ReadFalloffPoint(SceneReader& in, CZoneProp& object) {
    float x = 0, y = 0;
    if (in.Read(x, y)) object.falloffCurve.AddKey(x, y, false);
}

void ReadZoneGroups(SceneReader& in, CZoneProp& object) {
    const std::string line = in.ReadValueLine();
    for (size_t start = 0; (start = line.find_first_not_of(" \t", start)) != std::string::npos;) {
        const size_t end = std::min(line.find_first_of(" \t", start), line.size());
        object.zoneGroups.push_back(line.substr(start, end - start));
        start = end;
    }
    object.hasZoneGroups = true;
}

constexpr auto kActorKeywords = KeywordTable<actor>({
    {"off", [](SceneReader&, actor& object) { object.SetVisible(false); }},
    {"on", [](SceneReader&, actor& object) { object.SetVisible(true); }},
    {"name", ReadName},
    {"dynamicsLock", Store<&actor::dynamicsLock>},
    {"hidden", ReadFlag<kActorHidden>},
    {"castsShadow", ReadFlag<kActorCastsShadow>},
    {"bend", ReadFlag<kActorBend>},
    {"customMaterial", ReadCustomMaterial},
    {"locked", Pass<bool, &actor::SetLocked>},
    {"includeInDepthCue", Pass<bool, &actor::SetIncludeInDepthCue>},
    {"displayMode", [](SceneReader& in, actor& object) { object.displayMode = DisplayModeNamed(in.Word()); }},
    {"addToMenu",
     [](SceneReader& in, actor& object) {
         bool on = false;
         if (in.Read(on) && on) in.scene->AddActorMenuEntry(object.displayName, &object);
     }},
    {"displayOrigin",
     [](SceneReader& in, actor& object) {
         bool on = false;
         if (in.Read(on) && object.typeCode != kBodyPartType) object.SetDisplayOrigin(on, false);
     }},

    {"origin", ReadOrigin},
    {"endPoint", ReadEndPoint},
    {"orientation",
     [](SceneReader& in, actor& object) {
         Vector3 angles;
         if (in.Read(angles)) object.SetOrientation(angles.x, angles.y, angles.z, false);
     }},
    {"setOffsetVertex", [](SceneReader& in, actor& object) { ReadNamedPoint(in, object, false); }},
    {"endPointVertex", [](SceneReader& in, actor& object) { ReadNamedPoint(in, object, true); }},

    {"channels", ReadDials<false>},
    {"ikchannels", ReadDials<true>},

    {"parent", ReadParent},
    {"carriedBy", [](SceneReader& in, actor&) { in.SkipBlock(); }},  // has been read ahead
    {"smartparent", ReadSmartParent},
    {"rigid", ReadRigid},
    {"upright", Store<&actor::isRigid>},
    {"fits", ReadFits},
    {"placedOn", ReadPlacedOn},
    {"standsBeside",
     [](SceneReader& in, actor& object) {
         bool on = false;
         if (in.Read(on)) object.SetFlag(kActorBeside, on);
     }},
    {"inkyParent", ReadReference<&actor::inkyParent>},
    {"nonInkyParent", ReadReference<&actor::nonInkyParent>},
    {"conformingTarget",
     [](SceneReader& in, actor& object) {
         if (actor* target = ReadActorName(in)) object.SetConformTarget(target);
     }},

    {"storageOffset", ReadStorageOffset},
    {"geomResource", ReadGeometryResource},
    {"geomHandlerGeom", ReadBuiltInGeometry},
    {"geomGroupFromFile", ReadGeometryGroup},
    {"objFileGeom", ReadObjFileGeometry},
    {"geomCustom", ReadCustomGeometry},
    {"alternateGeom", ReadAlternateGeomBlock},
    {"defaultGeomName",
     [](SceneReader& in, actor& object) { object.defaultGeometryName = in.ReadValueLine().substr(0, 31); }},
    {"material", [](SceneReader& in, actor& object) { ReadMaterialBlock(in, object, false); }},
    {"presetMaterial", [](SceneReader& in, actor& object) { ReadMaterialBlock(in, object, true); }},

    {"numControlPts", Only<curveProp,
                           [](SceneReader& in, curveProp& object) {
                               Ignore<1>(in, object);
                               object.ClearCurve();
                           }>},
    {"pt", Only<curveProp, ReadControlPoint>},
    {"calcCurve", Only<curveProp, FinishCurve>},
    {"deformerProp", Only<baseProp, ReadDeformerOfBase>},
    {"baseProp", Only<CDeformerProp, ReadBaseOfDeformer>},
    {"addZone", Only<CDeformerProp, ReadZone>},
    {"deformTarget", Only<CDeformerProp, ReadDeformTarget>},
    {"outerTarget", Only<CDeformerProp, ReadOuterTarget>},
    {"waveType", Only<waveDeformerProp, Store<&waveDeformerProp::waveType>>},
    {"alongNormals", Only<waveDeformerProp, Store<&waveDeformerProp::alongNormals>>},
    {"transformPerVertex", Only<magnetDeformerProp, Store<&magnetDeformerProp::transformPerVertex>>},
    {"buildSphere", Only<CZoneProp, BuildSphere>},
    {"newFalloffCurve", Only<CZoneProp, ClearFalloff>},
    {"falloffCpt", Only<CZoneProp, ReadFalloffPoint>},
    {"endFalloffCurve", Only<CZoneProp, [](SceneReader&, CZoneProp& object) { object.falloffCurve.Solve(); }>},
    {"zoneGroups", Only<CZoneProp, ReadZoneGroups>},

    // Old files give every part colours that its figure has by now.
    {"color", Ignore<3>},
    {"KaColor", Ignore<4>},
    {"KdColor", Ignore<4>},
    {"KsColor", Ignore<4>},
    {"TextureColor", Ignore<4>},
    {"NsExponent", Ignore<1>},
    {"bumpStrength", Ignore<1>},
    {"textureIndex", Ignore<1>},
    {"bumpIndex", Ignore<1>},
    {"ksIgnoreTexture", Ignore<1>},
});

// What somebody holds in a pose is kept as it lay in the hand of another, whose joint is elsewhere.
void ReadHeldThing(SceneReader& in, actor& object) {
    Vector3 way = {}, joint;
    in.ReadAhead("placedOn", [&] {
        if (in.Read(joint) && IsFigureBodyPart(object.parent)) way = object.parent->origin - joint;
    });
    ActorMoveAtAllKeys(&object, -way);
    ReadBlock(in, object, kActorKeywords);
    ActorMoveAtAllKeys(&object, way);
}

}  // namespace

bool ReadActorKeyword(SceneReader& in, std::string_view word, actor& object) {
    return kActorKeywords.Read(in, word, object);
}

actor* ReadActorBlock(SceneReader& in, std::string_view keyword, std::string name) {
    const int kindIndex = KindIndex(keyword);
    const ActorKind& kind = kKinds[kindIndex];
    if (name.empty()) {
        const bool isView = kind.type == kCameraType || kind.type == kLightType;
        if (!isView) in.Warn("Warning; creating an actor with no name!");
        name = isView ? "camWithNoName" : "actorWithNoName";
    }

    // A second block of that name goes on with the same object. When the file brings a figure twice, by including it,
    // each gets parts of its own.
    SceneReader::NamedEntry& named = in.actors[kindIndex][name];
    actor* object = named.object;
    if (object && object->figure && named.source < in.SourceNumber() && !SceneIO(kMergeIO)) object = nullptr;
    in.carrier.reset();
    in.ReadAhead("carriedBy", [&] { in.carrier = ReadOutsider(in); });
    if (!object) {
        object = FindOrMakeActor(in, kind, name);
        named = {ObjectRef<actor>(object), in.SourceNumber()};
    }
    const bool isPresent = object && !in.newActors.contains(object);
    const bool isOtherGround = gImportingScene && name == "GROUND";  // the added scene stands on that of the open one
    const bool stays = isPresent && (SceneIO(kAddedIO) || isOtherGround || (SceneIO(kPoseIO) && object->IsLocked()));
    const bool isLeftOut = SceneIO(kSecondBlockIO) && object && !AreChainsOn(*object);
    if (!object || stays || isLeftOut) {
        in.SkipBlock();
        return nullptr;
    }

    if (kind.type == kCameraType) {
        ReadCameraBlock(in, static_cast<camera&>(*object));
    } else if (kind.type == kLightType) {
        ReadLightBlock(in, static_cast<light&>(*object));
    } else {
        StaysAsItIs(in, *object) ? ReadHeldThing(in, *object) : ReadBlock(in, *object, kActorKeywords);
    }
    object->RebuildKeySummaryNow();
    return object;
}
