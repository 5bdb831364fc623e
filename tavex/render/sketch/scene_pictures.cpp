#include "tavex/render/sketch/scene_pictures.h"

#include "tavex/base/offscreen_image.h"
#include "tavex/render/sketch/sketch_renderer.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int32_t kMostLights = 3;

}  // namespace

bool TakeSketchPictures(CUniverse& scene, int32_t width, int32_t height, CSketchRenderer& sketch) {
    CGWorldBuffer buffer;
    if (!buffer.Create(width, height, CGWorldBuffer::kWithRenderContext)) return false;
    const TVLPixelMap& picture = *buffer.LockPixelMap();
    const Restoring size(scene.pictureSize, PictureSize{width, height, true});
    const Restoring output(gOffscreenOutput, true);
    const Restoring pass(scene.sketchPass, true);
    const auto draw = [&] {
        scene.InvalidateAllForDisplay();
        buffer.BeginDrawing();
        scene.Notify(cmdEvaluateRedraw);
        buffer.EndDrawing();
    };
    const Restoring paper(scene.paperTexture, -1);  // it lies under the strokes, which would trace its grain
    draw();
    sketch.SetSourceImage(picture);

    const auto drawAllAs = [&](int style) {
        const Restoring shown(scene.displayStyle, style);
        const Restoring all(gHasOneStyle, true);
        draw();
    };
    constexpr RGBColor kBlack = {}, kWhite = {0xFFFF, 0xFFFF, 0xFFFF};
    const Restoring shadows(gGroundShadows, false);
    const Restoring backdrop(scene.display.bgPicOn, false);
    const Restoring movie(scene.animController->backgroundMovie.shown, false);
    const Restoring background(gBackgroundColor, kBlack);
    {
        // White that fades with the distance: an arm stands out against the body behind it.
        const Restoring foreground(gForegroundColor, kWhite);
        const Restoring fading(gDepthCue, true);
        drawAllAs(kSilhouette);
        sketch.SetEdgeSourceImage(picture);
    }

    sketch.ClearLightImages();
    const int32_t count = std::min(scene.lights.GetCount(), kMostLights);
    for (int32_t i = 0; i < std::max(count, 1); ++i) {
        scene.sketchLight = i < count ? scene.lights.GetAt(i + 1) : nullptr;  // none: by how surfaces face the eye
        drawAllAs(kSketchLightPass);
        sketch.AddLightImage(picture);
    }
    scene.sketchLight = nullptr;

    const Restoring collecting(scene.collectOutlines, true);
    scene.outlines.clear();
    drawAllAs(kShaded);
    sketch.outlines = std::exchange(scene.outlines, {});
    scene.InvalidateAllForDisplay();
    return true;
}
