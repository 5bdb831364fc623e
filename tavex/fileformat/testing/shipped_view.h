// The scene that comes with the program, drawn as the main view draws it, into a picture in memory.
#pragma once

#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolbox_globals.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/fileformat/testing/shipped_folder.h"
#include "tavex/render/context/render_context.h"
#include "tavex/render/context/testing/picture.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/scene_listener.h"

// QuickDraw has to be running. One at a time: the open scene is known to the whole program.
class ShippedView : private CSceneListener {
  public:
    ShippedView(int width, int height) : place(gProgramFolder, ShippedFolder()) {
        buffer.Create(width, height, CGWorldBuffer::kWithRenderContext);
        loaded.scene.listener = this;
        loaded.scene.drawingBuffer = &buffer;
        loaded.ReadFile(":Runtime:scripts:camerasAndLights");
    }

    // The default scene, or a text in its place.
    void Open() { loaded.ReadFile(":Runtime:scripts:newScene"), Show(); }
    void Open(const std::string& text) { loaded.Read(text), Show(); }

    // Brings everything up to date and draws.
    void Redraw() {
        scene.UpdateAndSolve();
        Draw();
    }

    void Draw() {
        buffer.BeginDrawing();
        TVLRenderContext& context = *buffer.RenderContext();
        context.SetBackgroundColor(ColourFloats(gBackgroundColor));
        context.Clear(nullptr);
        context.lights.clear();
        for (light* source : scene.lights) source->AddToRenderContext();
        scene.currentCamera->RenderView();
        buffer.EndDrawing();
    }

    // The final image as the Render command makes it, antialiased, with the shadows of all lights.
    TestPicture FinalImage(int width, int height) {
        CSceneRenderer renderer;
        renderer.scene = &scene;
        renderer.toNewWindow = renderer.antialiasing = true;
        const Restoring current(gSceneRenderer, &renderer);
        const Restoring<int32_t> imageWidth(newWinWidth, width), imageHeight(newWinHeight, height);
        const Restoring ownShape(newWinHasOwnShape, true);
        const Restoring rendered(gCustomRendered, true);
        const EngineServices services = gServices;
        TestPicture picture(1, 1);
        gServices.openRenderWindow = [&] { return std::make_unique<PictureOutside>(picture); };
        gServices.cancelled = [] { return false; };
        for (light* source : scene.lights) source->SetDoShadow(true);
        for (light* source : scene.lights) source->RenderDepthMap();
        scene.currentCamera->RenderView();
        gServices = services;
        return picture;
    }

    TestPicture Shown() const {
        TestPicture picture(buffer.Width(), buffer.Height());
        const TVLPixelMap& pixels = *buffer.LockPixelMap();
        for (int y = 0; y < picture.height; ++y) {
            for (int x = 0; x < picture.width; ++x) picture.At(x, y) = *pixels.At<uint32_t>(x, y) & 0xFFFFFF;
        }
        return picture;
    }

    actor* Part(std::string_view name) const { return scene.currentFigure->PartNamed(name); }

  private:
    struct PictureOutside : ImageReceiver {
        explicit PictureOutside(TestPicture& picture) : picture(picture) {}
        bool Begin(int width, int height) override { return picture = TestPicture(width, height), true; }
        void StoreRow(int row, std::span<const uint32_t> pixels) override {
            std::copy(pixels.begin(), pixels.end(), &picture.At(0, row));
        }
        void End(bool) override {}
        TestPicture& picture;
    };

    void Show() {
        scene.SetViewRect(0, 0, buffer.Height(), buffer.Width());
        if (gServices.readImage) gImageMaps.LoadSceneImages(&scene, true, false);
        Redraw();
    }
    int Notify(CUniverse*, int code) override {
        if (code == cmdEvaluateRedraw) gCustomRendered || gShadowPass ? scene.currentCamera->RenderView() : Redraw();
        return 0;
    }

    Restoring<FolderPlace> place;
    CGWorldBuffer buffer;

  public:
    LoadedScene loaded;
    CUniverse& scene = loaded.scene;
};
