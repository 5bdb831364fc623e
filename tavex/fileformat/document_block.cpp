// What belongs to the document: which actors stand in the scene itself, the cameras and their roles, and how the view
// shows all of it.

#include "tavex/fileformat/blocks.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

namespace {

struct DocBlock {
    CUniverse& scene;
    std::vector<actor*> placed;
};

// ---- Reading ----

void Place(SceneReader& in, DocBlock& block, actor* object) {
    if (!object || object->figure || std::ranges::count(block.placed, object)) return;
    block.placed.push_back(object);
    if (block.scene.actors.Contains(object)) return;
    if (object->IsKindOf(kLightType)) {
        block.scene.AddActorBeforeLightsAndCameras(object, true);
    } else if (object->IsKindOf(kCameraType)) {
        block.scene.AddActor(object, true, false);
        if (!object->parent) object->SetParentByName("UNIVERSE");
    } else {
        block.scene.AddActorFirst(object, false, false);
    }
    object->UpdateTransforms();
}

// A library entry changes the view, but not what is chosen.
void UseCamera(CUniverse& scene, camera& view) {
    scene.HideAllCameras();
    view.SetVisible(true);
    scene.currentCamera = &view;
    view.UpdateTransforms();
    if (!SceneIO(kPoseIO)) scene.SelectActor(&view);
}

// A scene that is added leaves its cameras behind: it means those of the same names that were there before.
camera* CameraNamed(const SceneReader& in, std::string_view name) {
    if (!gImportingScene) return dynamic_cast<camera*>(LookupNamed(in, "camera", name));
    actor* const present = in.scene->FindActor(name);
    return in.newActors.contains(present) ? nullptr : dynamic_cast<camera*>(present);
}

camera* ReadCameraName(SceneReader& in) {
    return CameraNamed(in, in.ReadValueLine());
}

template <ObjectRef<camera> CUniverse::*role>
void ReadRole(SceneReader& in, DocBlock& block) {
    if (camera* view = ReadCameraName(in)) block.scene.*role = view;
}

// Old scenes let one camera follow several parts.
template <ObjectRef<camera> CUniverse::*role>
void ReadFollower(SceneReader& in, DocBlock& block) {
    camera* view = ReadCameraName(in);
    if (!view) return;
    if (view == block.scene.posingCamera) {
        constexpr const char* kName = role == &CUniverse::faceCamera    ? "FACE_CAMERA"
                                      : role == &CUniverse::rHandCamera ? "RHAND_CAMERA"
                                                                        : "LHAND_CAMERA";
        view = dynamic_cast<camera*>(block.scene.FindActor(kName));
    }
    block.scene.*role = view;
}

void ReadStyle(SceneReader& in, DocBlock& block) {
    const std::string word(in.Word());
    if (gImportingScene) return;
    block.scene.EndCustomRendered();
    if (word == "CUSTOMRENDERED") {
        gCustomRendered = true;
        return;
    }
    const int mode = DisplayModeNamed(word);
    const bool isOldShading = word == "SHADED" && gSceneFileVersion < 3;
    block.scene.displayStyle = isOldShading ? int(kFlatShaded) : mode == kUseParent ? int(kWireframe) : mode;
}

void ReadDimensions(SceneReader& in, DocBlock& block) {
    int32_t width = 0, height = 0;
    if (in.Read(width, height) && !gImportingScene) block.scene.SetAspect(width, height);
}

// An imported scene has no say in the options.
template <bool SceneDisplaySettings::*option>
void ReadOption(SceneReader& in, DocBlock& block) {
    bool on = false;
    if (in.Read(on) && !gImportingScene) block.scene.display.*option = on;
}

template <bool* option>
void ReadGlobal(SceneReader& in, DocBlock&) {
    bool on = false;
    if (in.Read(on) && !gImportingScene) *option = on;
}

template <RGBColor* colour>
void ReadColour(SceneReader& in, DocBlock&) {
    Vector3 parts;
    if (!in.Read(parts)) return;
    const auto component = [](float part) { return uint16_t(std::lround(std::clamp(part, 0.0f, 1.0f) * 65535)); };
    *colour = {component(parts.x), component(parts.y), component(parts.z)};
}

constexpr auto kPlaces = KeywordTable<DocBlock>({
    {"addActor", [](SceneReader& in, DocBlock& block) { Place(in, block, LookupReadActor(in, in.ReadValueLine())); }},
    {"addCamera",
     [](SceneReader& in, DocBlock& block) { Place(in, block, LookupNamed(in, "camera", in.ReadValueLine())); }},
    {"addLight",
     [](SceneReader& in, DocBlock& block) { Place(in, block, LookupNamed(in, "light", in.ReadValueLine())); }},
    {"rootActor",
     [](SceneReader& in, DocBlock& block) {
         actor* root = LookupReadActor(in, in.ReadValueLine());
         if (!root) return;
         block.scene.rootActor = root;
         root->UpdateTransforms();
     }},
    {"useCamera",
     [](SceneReader& in, DocBlock& block) {
         if (camera* view = ReadCameraName(in)) UseCamera(block.scene, *view);
     }},
    {"pickActor",
     [](SceneReader& in, DocBlock& block) {
         const std::string name = in.ReadValueLine();
         actor* picked = LookupReadActor(in, name);
         if (gImportingScene && picked && !IsPlainActor(picked)) picked = CameraNamed(in, name);
         if (!picked) return;
         // A chosen camera that is off is not that of the view. The body of a figure is always off.
         const bool isCamera = picked->IsKindOf(kCameraType);
         if (isCamera && picked->HasFlag(kActorOff)) return;
         isCamera ? UseCamera(block.scene, static_cast<camera&>(*picked)) : block.scene.SelectActor(picked);
     }},

    {"rightCamera", ReadRole<&CUniverse::rightCamera>},
    {"leftCamera", ReadRole<&CUniverse::leftCamera>},
    {"posingCamera", ReadRole<&CUniverse::posingCamera>},
    {"faceCamera", ReadFollower<&CUniverse::faceCamera>},
    {"rHandCamera", ReadFollower<&CUniverse::rHandCamera>},
    {"lHandCamera", ReadFollower<&CUniverse::lHandCamera>},
    {"dollyCamera", ReadRole<&CUniverse::dollyCamera>},
    {"topCamera", ReadRole<&CUniverse::topCamera>},
    {"frontCamera", ReadRole<&CUniverse::frontCamera>},
    {"mainCamera", ReadRole<&CUniverse::mainCamera>},
    {"auxCamera", ReadRole<&CUniverse::auxCamera>},
});

constexpr auto kSettings = KeywordTable<DocBlock>({
    {"setlight1", [](SceneReader& in, DocBlock&) { in.RestOfLine(); }},
    {"setlight2", [](SceneReader& in, DocBlock&) { in.RestOfLine(); }},
    {"setlight3", [](SceneReader& in, DocBlock&) { in.RestOfLine(); }},
    {"displayMode", ReadStyle},
    {"dimensions", ReadDimensions},
    {"screenPlace", Ignore<2>},
    {"paperTexture",
     [](SceneReader& in, DocBlock& block) {
         int32_t index = 0;
         if (in.Read(index)) block.scene.SetPaperTexture(index);
     }},
    {"useLimits",
     [](SceneReader& in, DocBlock& block) {
         bool on = false;
         if (in.Read(on) && !gImportingScene) block.scene.SetUseLimits(on);
     }},
    {"groundDisplay",
     [](SceneReader& in, DocBlock& block) {
         ReadOption<&SceneDisplaySettings::groundDisplay>(in, block);
         actor* ground = block.scene.FindActor("GROUND");
         if (ground && !gImportingScene) ground->SetVisible(block.scene.display.groundDisplay);
     }},
    {"headGuides", ReadOption<&SceneDisplaySettings::headGuides>},
    {"horizon", ReadOption<&SceneDisplaySettings::horizon>},
    {"vanishingLines", ReadOption<&SceneDisplaySettings::vanishingLines>},
    {"hipShoulder", ReadOption<&SceneDisplaySettings::hipShoulder>},
    {"bgPicOn", ReadOption<&SceneDisplaySettings::bgPicOn>},
    {"depthCue", ReadGlobal<&gDepthCue>},
    {"boxesAlways", ReadGlobal<&gBoxesAlways>},
    {"fastTracking", ReadGlobal<&gFastTracking>},
    {"handLockOn",
     [](SceneReader& in, DocBlock& block) {
         bool on = false;
         if (in.Read(on) && !gImportingScene) block.scene.handLockOn = on;
     }},
    {"loopInterpolation", ReadGlobal<&gLoopInterpolation>},
    {"quatInterpolation", ReadGlobal<&gQuatInterpolation>},
    {"doBalance", ReadGlobal<&gDoBalance>},
    {"groundShadows", ReadGlobal<&gGroundShadows>},
    {"bendBodies", ReadGlobal<&gBendBodies>},

    {"bgColor", ReadColour<&gBackgroundColor>},
    {"fgColor", ReadColour<&gForegroundColor>},
    {"shadowColor", ReadColour<&gShadowColor>},
    {"backgroundFile",
     [](SceneReader& in, DocBlock& block) {
         const std::string name = in.ReadValueLine();
         if (!gImportingScene) block.scene.backgroundFile = name;
     }},
});

// ---- Writing ----

struct CameraRole {
    std::string_view keyword;
    ObjectRef<camera> CUniverse::*role;
};
constexpr CameraRole kRoles[] = {
    {"rightCamera", &CUniverse::rightCamera},   {"leftCamera", &CUniverse::leftCamera},
    {"posingCamera", &CUniverse::posingCamera}, {"faceCamera", &CUniverse::faceCamera},
    {"rHandCamera", &CUniverse::rHandCamera},   {"lHandCamera", &CUniverse::lHandCamera},
    {"dollyCamera", &CUniverse::dollyCamera},   {"topCamera", &CUniverse::topCamera},
    {"frontCamera", &CUniverse::frontCamera},   {"mainCamera", &CUniverse::mainCamera},
    {"auxCamera", &CUniverse::auxCamera},       {"useCamera", &CUniverse::currentCamera},
};

void WriteOptions(const CUniverse& scene, SceneWriter& out) {
    const SceneDisplaySettings& display = scene.display;
    const std::pair<std::string_view, bool> options[] = {
        {"\n\tuseLimits\t\t", gUseLimits},
        {"\theadGuides\t\t", display.headGuides},
        {"\thorizon\t\t", display.horizon},
        {"\tvanishingLines\t", display.vanishingLines},
        {"\thipShoulder\t\t", display.hipShoulder},
        {"\tgroundDisplay \t", display.groundDisplay},
        {"\tdepthCue\t\t", gDepthCue},
        {"\tboxesAlways\t\t", gBoxesAlways},
        {"\tbgPicOn\t\t", display.bgPicOn},
        {"\thandLockOn\t", scene.handLockOn},
        {"\tloopInterpolation\t\t", gLoopInterpolation},
        {"\tquatInterpolation\t\t", gQuatInterpolation},
        {"\tdoBalance\t\t", gDoBalance},
        {"\tfastTracking\t\t", gFastTracking},
        {"\tgroundShadows\t\t", gGroundShadows},
        {"\tbendBodies\t\t", gBendBodies},
    };
    for (const auto& [keyword, on] : options) out(keyword, on, " \n");
}

void WriteColour(SceneWriter& out, std::string_view keyword, const RGBColor& colour) {
    const auto part = [](uint16_t component) { return float(component) * (1 / 65535.0f); };
    out("\t", keyword, "\t\t", part(colour.red), " ", part(colour.green), " ", part(colour.blue), " \n");
}

}  // namespace

void ReadDocBlock(SceneReader& in) {
    DocBlock block = {*in.scene};
    ReadBlock(in, block, kPlaces, kSettings);
    // The scene takes new actors at its front or before others; the ground is drawn before the lines that lie on it.
    RestoreFileOrder(in.scene->actors, block.placed);
}

void ReadPlacesInDocBlock(SceneReader& in) {
    DocBlock block = {*in.scene};
    ReadBlock(in, block, kPlaces, [](SceneReader& in, std::string_view, DocBlock&) {
        in.RestOfLine();
        return true;
    });
}

void WriteDocBlock(CUniverse& scene, SceneWriter& out) {
    int left = 0, top = 0;
    scene.GetScreenPlace(&left, &top);
    ViewRect view;
    scene.GetViewRect(&view);
    out("\ndoc\n\t{\n\tdimensions ", view.right, " ", view.bottom, "\n");
    out("\tscreenPlace ", left, " ", top, "\n");
    WriteDisplayMode(out, scene.displayStyle);
    if (gCustomRendered) out("\tdisplayMode CUSTOMRENDERED\n");
    WriteOptions(scene, out);
    WriteColour(out, "fgColor", gForegroundColor);
    WriteColour(out, "bgColor", gBackgroundColor);
    WriteColour(out, "shadowColor", gShadowColor);
    out("\tpaperTexture ", scene.paperTexture, "\n");

    for (const actor* object : scene.actors) {
        if (object->IsKindOf(kMatSphereType) || object->HasFlag(kActorNeverWritten)) continue;
        if (SceneIO(kMarkedIO) && !object->HasFlag(kActorMarked)) continue;
        const bool isCamera = object->IsKindOf(kCameraType), isLight = object->IsKindOf(kLightType);
        out(isCamera ? "\taddCamera " : isLight ? "\taddLight " : "\taddActor ", Name{object->internalName}, "\n");
    }
    if (scene.rootActor) out("\trootActor ", Name{scene.rootActor->internalName}, "\n");
    for (const auto& [keyword, role] : kRoles)
        if (const camera* view = scene.*role) out("\t", keyword, " ", Name{view->internalName}, "\n");
    if (const actor* part = SceneIO(kMarkedIO) ? nullptr : scene.PartThatTellsFigure())
        out("\tpickActor ", Name{part->internalName}, "\n");
    if (scene.currentActor) out("\tpickActor ", Name{scene.currentActor->internalName}, "\n");
    if (!scene.backgroundFile.empty()) out("\tbackgroundFile ", Name{scene.backgroundFile}, "\n \n");
    out("\t}\n");
}
