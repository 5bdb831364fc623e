#include "tavex/render/sketch/scene_pictures.h"

#include "tavex/base/offscreen_image.h"
#include "tavex/render/sketch/sketch_renderer.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr RGBColor kBlack = {}, kWhite = {0xFFFF, 0xFFFF, 0xFFFF};
constexpr int32_t kMostLights = 3;

}  // namespace

bool TakeSketchPictures(CUniverse& scene, int32_t width, int32_t height, CSketchRenderer& sketch) {
    const Restoring pass(scene.sketchPass, true);
    const auto draw = [&](int style) {
        const Restoring shown(scene.displayStyle, style);
        scene.InvalidateAllForDisplay();
        return scene.RenderOffscreen(width, height, CGWorldBuffer::kWithRenderContext);
    };

    const std::unique_ptr<CGWorldBuffer> colours = draw(scene.displayStyle);
    if (!colours) return false;
    sketch.SetSourceImage(*colours->LockPixelMap());

    const Restoring shadows(gGroundShadows, false);
    const Restoring picture(scene.display.bgPicOn, false);
    const Restoring movie(scene.animController->backgroundMovie.shown, false);
    const Restoring ground(gBackgroundColor, kBlack);
    {
        // White fades with the distance: an arm stands out against the body behind it.
        const Restoring figure(gForegroundColor, kWhite);
        const Restoring fading(gDepthCue, true);
        const std::unique_ptr<CGWorldBuffer> silhouette = draw(kSilhouette);
        if (!silhouette) return false;
        sketch.SetEdgeSourceImage(*silhouette->LockPixelMap());
    }

    // Without lights the surfaces turn towards the eye.
    sketch.ClearLightImages();
    for (int32_t i = 1; i <= std::clamp(scene.lights.GetCount(), 1, kMostLights); ++i) {
        scene.sketchLight = scene.lights.GetCount() ? scene.lights.GetAt(i) : nullptr;
        const std::unique_ptr<CGWorldBuffer> directions = draw(kSketchLightPass);
        if (!directions) return false;
        sketch.AddLightImage(*directions->LockPixelMap());
    }
    scene.sketchLight = nullptr;

    const Restoring collecting(scene.collectOutlines, true);
    scene.outlines.clear();
    draw(kShaded);
    sketch.outlines = std::move(scene.outlines);
    scene.outlines.clear();
    sketch.ComputeEdgeImage();
    return true;
}
