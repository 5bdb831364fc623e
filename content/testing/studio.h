// The finished program folder for a test, and a figure of it in front of the default cameras and lights.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>

#include "macshim/files/paths_and_volumes.h"
#include "macshim/toolbox.h"
#include "platform/paths.h"
#include "platform/testing/picture.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/interchange/image_engine.h"
#include "tavex/render/context/render_context.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tools/mkpreviews/aim_camera.h"

constexpr uint32_t kPoseMode = 0x425;  // an entry changes what stands in the scene

inline std::filesystem::path ProgramFolder() {
    return std::filesystem::read_symlink("/proc/self/exe").parent_path() / "dist";
}

// The finished program folder is the program's own for the time of the test.
class Content : public testing::Test {
  protected:
    void SetUp() override {
        const std::string program = host::ProgramPath();
        const std::string folder = program.substr(0, program.find_last_of('\\') + 1) + "dist\\";
        int16_t workingDirectory = 0;
        place.directory = MSH_DirIDFromPath(folder.c_str(), &place.volume, &workingDirectory);
        ASSERT_NE(place.directory, 0) << "build the target dist_content first";
        kept.emplace(gProgramFolder, place);
        StartImageEngine();
        SetResLoad(true);
        AddFavoriteFolder(folder + "Runtime\\textures");
    }
    void TearDown() override { ShutDownImageEngine(); }
    FolderPlace place;
    std::optional<Restoring<FolderPlace>> kept;
};

struct Shot {
    Shot(int width, int height) : width(width), height(height), pixels(size_t(width * height)) {}

    void Insert(const Shot& part, int x, int y) {
        for (int row = 0; row < part.height; ++row)
            std::copy_n(&part.pixels[size_t(row * part.width)], part.width, &pixels[size_t((y + row) * width + x)]);
    }
    void Save(const std::string& name) const { host::testing::SavePicture(name, pixels.data(), width, height, width); }

    int width, height;
    std::vector<uint32_t> pixels;
};

// A figure in front of the default cameras and lights.
struct Studio : LoadedScene {
    explicit Studio(const std::string& figureName = "Standard Figure", const std::string& folder = "People") {
        ReadFile(":Runtime:scripts:camerasAndLights");
        ReadFile(":Runtime:libraries:figure:" + folder + ":" + figureName + ".cr2");
        scene.SetCurrentFigure(scene.figures.GetFirst());
    }

    void Apply(const std::string& entry) {
        for (actor* part : scene.currentFigure->actors) part->KeyChannelsAtCurrentFrame(false);
        std::string path = ":Runtime:libraries:" + entry;
        std::replace(path.begin(), path.end(), '/', ':');
        ReadFile(path, kPoseMode);
        scene.UpdateAll();
    }

    void Read(const std::string& entry) {
        std::string path = ":Runtime:libraries:" + entry;
        std::replace(path.begin(), path.end(), '/', ':');
        ReadFile(path);
        scene.UpdateAll();
    }

    // Of the named parts, or of the whole figure.
    float LowestPoint(const std::vector<std::string>& names = {}) const {
        BoundingBox box = {{1e9f, 1e9f, 1e9f}, {-1e9f, -1e9f, -1e9f}};
        for (actor* part : scene.currentFigure->actors)
            if (names.empty() || std::ranges::any_of(names, [&](auto& name) { return part->HasBaseName(name); }))
                part->ExtendBounds(&box);
        return box.minimum.y;
    }

    void Aim(float width, float pitch, float yaw, const Vector3& target) {
        AimCamera(*scene.mainCamera, {width, pitch, yaw, target});
    }

    Shot Draw(int width, int height) {
        CGWorldBuffer buffer;
        buffer.Create(width, height, CGWorldBuffer::kWithRenderContext);
        buffer.SetOrigin(0, 0);
        scene.viewRect = {0, 0, height, width};
        buffer.BeginDrawing();
        gCurrentRenderContext->SetClip(nullptr);
        gCurrentRenderContext->SetBackgroundColor({0.55f, 0.57f, 0.60f});
        gCurrentRenderContext->Clear(nullptr);
        gCurrentRenderContext->lights.clear();
        scene.UpdateAndSolve();
        for (light* lamp : scene.lights) lamp->AddToRenderContext();
        gImageMaps.LoadSceneImages(&scene, true, false);
        scene.currentCamera->RenderView();
        Shot picture(width, height);
        const TVLPixelMap& pixels = *buffer.LockPixelMap();
        for (int y = 0; y < height; ++y)
            std::copy_n(reinterpret_cast<const uint32_t*>(pixels.Row(y)), width, &picture.pixels[size_t(y * width)]);
        buffer.EndDrawing();
        return picture;
    }
};

class Sheet {
  public:
    Sheet(int count, int columns, int width, int height)
        : columns(columns),
          width(width),
          height(height),
          whole(columns * width, (count + columns - 1) / columns * height) {}
    void Add(const Shot& picture) {
        whole.Insert(picture, next % columns * width, next / columns * height);
        ++next;
    }
    void Save(const char* name) const { whole.Save(name); }

  private:
    int columns, width, height, next = 0;
    Shot whole;
};
