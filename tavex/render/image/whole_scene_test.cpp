// Final images of whole scenes: actors hand their meshes over, lights make their depth maps, the camera asks for the
// image. The scene is the one that comes with the program, as far as it has been built.
#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/fileformat/testing/shipped_folder.h"
#include "tavex/render/context/testing/picture.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/services.h"

namespace {

// Redraws through the current camera, as the document does.
struct Redrawing : CSceneListener {
    int Notify(CUniverse* scene, int code) override {
        if (code == kRedrawCode) scene->currentCamera->RenderView();
        return 0;
    }
};

struct PictureOutside : ImageReceiver {
    explicit PictureOutside(Picture& picture) : picture(picture) {}
    bool Begin(int width, int height) override { return picture = Picture(width, height), true; }
    void StoreRow(int row, std::span<const uint32_t> pixels) override {
        std::copy(pixels.begin(), pixels.end(), &picture.At(0, row));
    }
    void End(bool) override {}
    Picture& picture;
};

}  // namespace

TEST(WholeScene, TheStandardFigureStandsInItsShadow) {
    const FolderPlace folder = ShippedFolder();
    if (folder.directory == 0) GTEST_SKIP() << "build the target dist first";
    const Restoring place(gProgramFolder, folder);
    Redrawing listener;
    LoadedScene loaded;
    CUniverse& scene = loaded.scene;
    scene.listener = &listener;
    ASSERT_EQ(loaded.ReadFile(":Runtime:scripts:camerasAndLights"), 0);
    ASSERT_EQ(loaded.ReadFile(":Runtime:scripts:newScene"), 0);
    scene.SetViewRect(0, 0, 768, 1024);
    scene.UpdateAll(true, true, true);

    CSceneRenderer renderer;
    renderer.scene = &scene;
    renderer.toNewWindow = renderer.antialiasing = true;
    const Restoring current(gSceneRenderer, &renderer);
    const Restoring<int32_t> width(newWinWidth, 512), height(newWinHeight, 384);
    const Restoring rendered(gCustomRendered, true);
    const EngineServices services = gServices;
    Picture picture(1, 1);
    gServices.openRenderWindow = [&] { return std::make_unique<PictureOutside>(picture); };
    gServices.cancelled = [] { return false; };

    for (light* source : scene.lights) source->SetDoShadow(true);
    for (light* source : scene.lights) source->RenderDepthMap();
    scene.currentCamera->RenderView();
    gServices = services;
    picture.Save("standard_scene");
    ASSERT_EQ(picture.width, 512);

    const auto brightness = [&](int x, int y) { return int(picture.At(x, y) >> 8 & 255); };
    EXPECT_GT(std::abs(brightness(300, 260) - brightness(300, 150)), 5) << "the ground stands out from what lies behind";
    const int lit = brightness(480, 240);
    int shaded = 0;
    for (int y = 240; y < 370; ++y)
        for (int x = 330; x < 500; ++x) shaded += brightness(x, y) < lit * 4 / 5;
    EXPECT_GT(shaded, 700) << "the shadow reaches from the feet to the head";
}
