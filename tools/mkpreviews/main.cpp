// mkpreviews DIST
// Gives every entry of the library in a finished program folder its picture: each is put before the camera and lights
// of the default scene and drawn by the program's own view.
#include <filesystem>
#include <functional>
#include <iostream>
#include <set>

#include "macshim/files/paths_and_volumes.h"
#include "macshim/toolbox.h"
#include "platform/paths.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/fileformat/camera_light_blocks.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/interchange/image_engine.h"
#include "tavex/interchange/preview_picture.h"
#include "tavex/render/context/render_context.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"
#include "tools/mkpreviews/aim_camera.h"

namespace {

namespace fs = std::filesystem;

constexpr uint32_t kOntoFigure = kNormalIO | kPoseIO | kFrameRangeIO;
constexpr const char* kFigure = ":Runtime:libraries:figure:People:Standard Figure.cr2";
constexpr const char* kHorse = ":Runtime:libraries:figure:Animals:Horse.cr2";
constexpr const char* kAtEase = ":Runtime:libraries:pose:Everyday:Relaxed.tv2";

class Studio : private CSceneListener {
  public:
    Studio() : scene(nullptr, this), current(gCurrentScene, &scene) {
        Read(":Runtime:scripts:camerasAndLights");
        ShowGround(false);
        scene.SetViewRect(0, 0, kPreviewSize, kPreviewSize);
    }

    void Read(const std::string& path, uint32_t mode = kNewObjectsIO) {
        if (scene.ReadFile(path.c_str(), {mode}) != 0) throw std::runtime_error("cannot read " + path);
        if (!scene.currentFigure) scene.SetCurrentFigure(scene.figures.GetFirst());
        scene.UpdateAll();
    }
    void Wear(const char* figurePath = kFigure) {
        Read(figurePath);
        Read(kAtEase, kOntoFigure);
    }

    void ShowGround(bool on) {
        gGroundShadows = on;
        scene.FindActor("GROUND")->SetVisible(on);
    }

    // The camera looks at the middle of the box, from so far that all of it is in the picture.
    void Frame(const BoundingBox& box, float pitch, float yaw) {
        constexpr float kMargin = 1.06f;
        const double turn = DegreesToRadians(yaw), tilt = DegreesToRadians(pitch);
        const Vector3 size = box.maximum - box.minimum, middle = (box.minimum + box.maximum) * 0.5f;
        const double across = std::abs(size.x * std::cos(turn)) + std::abs(size.z * std::sin(turn));
        const double along = std::abs(size.x * std::sin(turn)) + std::abs(size.z * std::cos(turn));
        const double up = size.y * std::cos(tilt) + along * std::abs(std::sin(tilt));
        AimCamera(*scene.mainCamera, {kMargin * float(std::max(across, up)), pitch, yaw, middle});
    }

    template <typename Choice>
    BoundingBox BoundsOf(const Choice& isChosen) {
        BoundingBox box = {{1e9f, 1e9f, 1e9f}, {-1e9f, -1e9f, -1e9f}};
        scene.ForEachActor([&](actor* object) {
            if (object->geometry && !object->IsKindOf(kLightType) && !object->IsKindOf(kCameraType) &&
                isChosen(*object))
                object->ExtendBounds(&box);
        });
        return box;
    }

    CUniverse scene;

  private:
    int Notify(CUniverse*, int code) override {
        if (code != cmdEvaluateRedraw || !gCurrentRenderContext) return 0;
        gCurrentRenderContext->SetBackgroundColor(
            Vector3{float(gBackgroundColor.red), float(gBackgroundColor.green), float(gBackgroundColor.blue)} *
            (1 / 65535.0f));
        gCurrentRenderContext->SetClip(nullptr);
        gCurrentRenderContext->Clear(nullptr);
        gCurrentRenderContext->lights.clear();
        gImageMaps.LoadSceneImages(&scene, true, false);
        scene.UpdateAndSolve();
        for (light* lamp : scene.lights) lamp->AddToRenderContext();
        scene.currentCamera->RenderView();
        return 0;
    }

    Restoring<CUniverse*> current;
};

bool IsIn(const std::string& entry, const std::string& folder) {
    return entry.substr(0, entry.rfind('\\')).ends_with(folder);
}
bool IsPart(const actor& object, std::initializer_list<const char*> names) {
    return std::ranges::any_of(names, [&](const char* name) { return object.HasBaseName(name); });
}
bool IsInFigure(const actor& object) {
    return object.figure != nullptr;
}
bool IsHead(const actor& object) {
    return IsPart(object, {"head", "neck"});
}
bool IsRightHand(const actor& object) {
    return object.internalName.starts_with("rThumb") || object.internalName.starts_with("rIndex") ||
           object.internalName.starts_with("rMid") || object.internalName.starts_with("rRing") ||
           object.internalName.starts_with("rPinky") || IsPart(object, {"rHand"});
}

// How the entries of a folder come before the camera.
struct Kind {
    const char* folder;
    std::function<void(Studio&, const std::string& entry)> show;
};
const Kind kKinds[] = {
    {"figure",
     [](Studio& studio, const std::string& entry) {
         const bool isAnimal = IsIn(entry, "Animals");
         isAnimal ? studio.Read(entry) : studio.Wear(entry.c_str());
         if (isAnimal || IsIn(entry, "Clothes"))
             return studio.Frame(studio.BoundsOf(IsInFigure), -4, isAnimal ? 70 : 20);
         studio.Frame({{-0.15f, 0, -0.05f}, {0.15f, 0.72f, 0.05f}}, -4, 28);  // tall ones look taller
     }},
    {"pose",
     [](Studio& studio, const std::string& entry) {
         const bool isHorse = IsIn(entry, "Horse");
         studio.Read(isHorse ? kHorse : kFigure);
         studio.scene.animController->SetFrameCount(30, false, false);
         studio.Read(entry, kOntoFigure);
         studio.Frame(studio.BoundsOf(IsInFigure), -4,
                      isHorse                                   ? 75
                      : entry.find("Walk") == std::string::npos ? 28
                                                                : 60);
     }},
    {"hand",
     [](Studio& studio, const std::string& entry) {
         studio.Read(kFigure);
         studio.scene.currentFigure->PartNamed("rShldr")->SetForGood(kRotateXId, -70);  // the thumb above
         studio.Read(entry, kOntoFigure);
         studio.Frame(studio.BoundsOf(IsRightHand), -8, -12);
     }},
    {"face",
     [](Studio& studio, const std::string& entry) {
         studio.Wear();
         studio.Read(entry, kOntoFigure);
         studio.Frame(studio.BoundsOf([](const actor& part) { return IsPart(part, {"head"}); }), 0, 12);
     }},
    {"hair",
     [](Studio& studio, const std::string& entry) {
         studio.Wear();
         actor* own = studio.scene.currentFigure->PartNamed("hair");
         studio.scene.currentFigure->RemoveActor(own);
         delete own;
         studio.Read(entry);
         studio.Frame(studio.BoundsOf([](const actor& part) { return IsHead(part) || part.IsKindOf(kAnyProp); }), -2,
                      35);
     }},
    {"prop",
     [](Studio& studio, const std::string& entry) {
         studio.Read(entry);
         studio.Frame(studio.BoundsOf([](const actor& part) { return part.internalName != "GROUND"; }), -18, 30);
     }},
    {"light",
     [](Studio& studio, const std::string& entry) {
         studio.Wear();
         ReadLightFile(studio.scene, entry);
         studio.Frame(studio.BoundsOf(IsHead), -2, 20);
     }},
    {"camera",
     [](Studio& studio, const std::string& entry) {
         studio.Wear();
         studio.ShowGround(true);
         ReadCameraFile(studio.scene, entry);
         camera* view = studio.scene.currentCamera;  // the middle of its picture, which is wider than high
         view->Zoom(view->FindChannelById(kScaleId)->GetValue() * 0.75f);
         view->UpdateTransforms();
     }},
};

void MakePreviews(const fs::path& libraries) {
    for (const Kind& kind : kKinds) {
        std::set<fs::path> entries;  // in the same order everywhere
        for (const fs::directory_entry& file : fs::recursive_directory_iterator(libraries / kind.folder))
            if (file.is_regular_file() && file.path().extension() != ".rsr") entries.insert(file.path());
        for (const fs::path& path : entries) {
            const std::string entry = host::WindowsPath(path.string());
            Studio studio;
            kind.show(studio, entry);
            WritePreviewPicture(entry);
        }
    }
}

}  // namespace

int main(int count, char** arguments) try {
    if (count != 2) throw std::runtime_error("usage: mkpreviews DIST");
    const fs::path dist = fs::absolute(arguments[1]);
    InitGraf(nullptr);
    InitFonts();
    StartImageEngine();
    int16_t workingDirectory = 0;
    const std::string folder = host::WindowsPath(dist.string()) + "\\";
    gProgramFolder.directory = MSH_DirIDFromPath(folder.c_str(), &gProgramFolder.volume, &workingDirectory);
    AddFavoriteFolder(folder + "Runtime\\textures");
    MakePreviews(dist / "Runtime/libraries");
    ShutDownImageEngine();
    return 0;
} catch (const std::exception& error) {
    std::cerr << "mkpreviews: " << error.what() << '\n';
    return 1;
}
