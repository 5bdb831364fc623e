#include "tavex/fileformat/camera_light_blocks.h"

#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/passing_changes.h"
#include "tavex/scene/universe/universe.h"

actor* CarrierInScene(const CUniverse& scene, std::string_view name) {
    if (name == "UNIVERSE") return scene.rootActor;
    actor* const part = FindForCurrentFigure(scene, name);
    return part && part->figure && part->IsKindOf(kBodyPartType) ? part : nullptr;
}

// ---- The blocks ----

namespace {

// ---- Where they hang ----

// A set of lights or cameras tells where each of them hangs. Cameras that stay with the current figure, and those for
// shadows, are with it or with their light anyway.
bool TellsWhereItHangs(const actor& object) {
    const auto* view = dynamic_cast<const camera*>(&object);
    return SceneIO(kPoseIO) && object.parent && !(view && (view->ParentLight() || view->target));
}

void WriteWhereItHangs(SceneWriter& out, const actor& object) {
    if (!TellsWhereItHangs(object)) return;
    out("\tname    ");
    out.AddListed(InternalPathFromDisplay(object.displayName), {1024, 1025, 1026, 1027, 1052});
    out("\n\tparent ", Name{object.parent->internalName}, "\n\trigid ", object.isRigid, "\n");
    if (!object.parent->IsKindOf(kBodyPartType)) WriteOutsider(out, "carriedBy", *object.parent);
}

// What a camera kept of its way elsewhere does not count from whom it follows by now.
void BeginAnew(SceneReader& in, actor& object) {
    in.afterwards.push_back([eye = ObjectRef<actor>(&object)] {
        if (!eye) return;
        for (CChannel* const dial : eye->channels) dial->SetValue(dial->initValue);
    });
}

// On whoever is chosen, unless it hangs there still. At other frames it stays in its place. A camera that follows
// somebody goes on with that.
void ReadCarrier(SceneReader& in, actor& object) {
    const std::string name = in.ReadValueLine();
    if (const auto* view = dynamic_cast<const camera*>(&object); view && view->target) return BeginAnew(in, object);
    if (object.parent && IsCarrier(in, *object.parent, name)) return;
    actor* carrier = FindCarrier(in, name);
    if (!carrier) {
        in.adrift.insert(&object);
        carrier = in.scene->rootActor;
    }
    if (carrier != object.parent) object.SetParent(carrier, {.keepsPlace = !in.newActors.contains(&object)});
}

bool ReadKeywordOfSet(SceneReader& in, std::string_view word, actor& object) {
    if (!SceneIO(kPoseIO)) return false;
    if (word == "parent") {
        ReadCarrier(in, object);
    } else if (word == "name" && !in.newActors.contains(&object)) {
        in.RestOfLine();
    } else {
        return false;
    }
    return true;
}

// ---- Their own settings ----

constexpr std::pair<std::string_view, CameraModel> kModels[] = {
    {"tavex", CameraModel::Perspective}, {"real", CameraModel::Lens}, {"depth", CameraModel::Depth}};

constexpr auto kCameraKeywords = KeywordTable<camera>({
    {"port",
     [](SceneReader& in, camera& object) {
         float left = 0, right = 0, bottom = 0, top = 0;
         if (in.Read(left, right, bottom, top)) object.SetViewport(left, right, bottom, top);
     }},
    {"cameraModel",
     [](SceneReader& in, camera& object) {
         const std::string_view word = in.Word();
         for (const auto& [name, model] : kModels)
             if (name == word) object.SetCameraModel(model);
     }},
});

void ReadDepthCamera(SceneReader& in, light& object) {
    const std::string name = in.ReadValueLine();
    actor* found = LookupNamed(in, "camera", name);
    if (!found) found = in.scene->FindActor(name);
    // The names of an entry are those of its scene.
    const bool isOfAnother = SceneIO(kPoseIO | kAddedIO) && found && found->parent != &object;
    if (found && found->IsKindOf(kCameraType) && !isOfAnother) object.SetDepthCamera(static_cast<camera*>(found));
}

constexpr auto kLightKeywords = KeywordTable<light>({
    {"depthMapSize", Pass<int32_t, &light::SetDepthMapSize>},
    {"depthCamera", ReadDepthCamera},
    {"doShadow", Pass<bool, &light::SetDoShadow>},
    {"lightOn", Pass<bool, &light::SetLightOn>},
    {"lightType", Pass<int32_t, &light::SetLightType>},
});

}  // namespace

void ReadCameraBlock(SceneReader& in, camera& object) {
    // One that was there before a library entry keeps the order of its transforms.
    const bool isPresent = SceneIO(kPoseIO) && !in.newActors.contains(&object);
    if (!isPresent) object.keyConvention = gSceneFileVersion < 3.8f ? 1 : 2;
    ReadBlock(in, object, ReadKeywordOfSet, kCameraKeywords, ReadActorKeyword);
    in.afterwards.push_back([eye = ObjectRef<camera>(&object)] {
        if (!eye) return;
        eye->target = PartToFollow(*eye, eye->parent);
        eye->UpdateTransforms();
    });
}

void ReadLightBlock(SceneReader& in, light& object) {
    ReadBlock(in, object, ReadKeywordOfSet, kLightKeywords, ReadActorKeyword);
    in.afterwards.push_back([lamp = ObjectRef<light>(&object)] {
        if (lamp && SceneIO(kAddedIO) && !lamp->depthCamera) {
            lamp->MakeDepthCamera();
            lamp->SetLightType(lamp->lightType);
        }
        // The shadow camera of a spot light needs a channel that a file by hand may lack.
        camera* view = lamp ? lamp->depthCamera.Get() : nullptr;
        if (view && lamp->lightType == kSpotLight && !view->FindChannelById(kCamAutoFocalId))
            lamp->SetLightType(kSpotLight);
    });
}

void camera::Write(SceneWriter& out) {
    if (SceneIO(kMarkedIO) && !HasFlag(kActorMarked)) return;
    out("\ncamera ", Name{internalName}, "\n\t{\n");
    WriteWhereItHangs(out, *this);
    WriteBody(out);
    if (TellsWhereItHangs(*this)) WriteFreeDials(out, *this);
    out("\t}\n");
}

void camera::WriteBody(SceneWriter& out) {
    actor::WriteBody(out);
    out("\tport ", viewportLeft, " ", viewportRight, " ", viewportBottom, " ", viewportTop, "\t\n");
    for (const auto& [name, model] : kModels)
        if (model == cameraModel) out("\tcameraModel ", name, "\n");
}

void light::Write(SceneWriter& out) {
    if (SceneIO(kMarkedIO) && !HasFlag(kActorMarked)) return;
    out("\nlight ", Name{internalName}, "\n\t{\n\t");
    WriteGeometrySource(out);
    out("\n\tlightType ", lightType, " \n");
    WriteWhereItHangs(out, *this);
    WriteBody(out);
    if (TellsWhereItHangs(*this)) WriteFreeDials(out, *this);
    out("\tdepthMapSize ", depthMapSize, " \n");
    if (depthCamera) out("\tdepthCamera ", Name{depthCamera->internalName}, " \n");
    out("\tdoShadow ", doShadow, " \n\tlightOn ", lightOn, " \n\t}\n");
}

// ---- Library items ----

namespace {

constexpr int16_t kCameraFolder = 48, kLightFolder = 49;

void ReadLibraryFile(CUniverse& scene, ObjectTypeCode kind, const std::string& path) {
    for (actor* object : scene.actors) {
        if (!object->IsKindOf(kind)) continue;
        for (CChannel* channel : object->channels) channel->KeyAtCurrentFrame();
    }
    scene.ReadFile(path.c_str(), {kNormalIO | kPoseIO | kFrameRangeIO});
}

bool WriteLibraryFile(CUniverse& scene, ObjectTypeCode kind, const std::string& path, bool currentOnly,
                      bool markedOnly) {
    uint32_t mode = kNormalIO | kPoseIO;
    if (markedOnly) mode |= kMarkedIO;
    if (!currentOnly && !AskForFrameRange(scene)) return false;
    mode |= currentOnly ? kCurrentCameraIO : kFrameRangeIO;
    const Restoring restored(gSceneIOFlags, mode);

    // What they point at stays in this scene: the entry keeps the direction.
    const auto [first, last] = FramesToWrite(scene);
    PassingChanges present(first, last);
    std::vector<actor*> kept;
    for (actor* object : scene.actors)
        if (object->IsKindOf(kind) && (!currentOnly || object == scene.currentCamera)) kept.push_back(object);
    for (actor* object : kept) present.KeepAim(*object);
    // After what they hang on.
    std::ranges::stable_partition(kept,
                                  [&](actor* object) { return !object->parent || !object->parent->IsKindOf(kind); });

    SceneWriter out;
    BeginSceneText(out);
    WriteClearKeys(out);
    for (actor* object : kept) object->Write(out);
    if (kind == kCameraType) {
        out("\ndoc\n\t{\n");
        if (scene.currentCamera) out("\tuseCamera ", Name{scene.currentCamera->internalName}, "\n");
        out("\t}\n");
    }
    return SaveLibraryItem(out, path);
}

// Without a folder the name is a path of its own.
std::string ItemPath(ObjectTypeCode kind, std::string_view name, std::string_view folder) {
    const int16_t item = kind == kCameraType ? kCameraFolder : kLightFolder;
    return folder.empty() ? std::string(name) : LibraryPath(item, folder, name);
}

}  // namespace

bool ReadCameraFile(CUniverse& scene, std::string_view name, std::string_view folder) {
    ReadLibraryFile(scene, kCameraType, ItemPath(kCameraType, name, folder));
    return true;
}

bool WriteCameraFile(CUniverse& scene, std::string_view name, std::string_view folder, bool currentOnly,
                     bool markedOnly) {
    return WriteLibraryFile(scene, kCameraType, ItemPath(kCameraType, name, folder), currentOnly, markedOnly);
}

bool ReadLightFile(CUniverse& scene, std::string_view name, std::string_view folder) {
    ReadLibraryFile(scene, kLightType, ItemPath(kLightType, name, folder));
    scene.Notify(cmdEvaluateRedraw);
    return true;
}

bool WriteLightFile(CUniverse& scene, std::string_view name, std::string_view folder, bool markedOnly) {
    return WriteLibraryFile(scene, kLightType, ItemPath(kLightType, name, folder), false, markedOnly);
}
