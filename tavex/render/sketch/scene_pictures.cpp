#include "tavex/render/sketch/scene_pictures.h"

#include "tavex/base/offscreen_image.h"
#include "tavex/render/sketch/sketch_renderer.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int32_t kMostLights = 3;

using Polyline = std::vector<Vector3>;

Vector3 WayAcross(const Vector3& from, const Vector3& to) {
    return {to.x - from.x, to.y - from.y, 0};
}

// Longer lines make better strokes: what goes on in another piece, of the same or the next body part, becomes one.
std::vector<Polyline> Joined(std::vector<Polyline> pieces) {
    constexpr float kReach = 1.5f;
    std::erase_if(pieces, [](const Polyline& piece) { return piece.size() < 2; });
    // What continues the line most straight ahead goes to its end.
    const auto extend = [&](Polyline& line) {
        size_t next = pieces.size();
        float straightest = 0;
        for (size_t i = 0; i < pieces.size(); ++i) {
            for (const bool fromBack : {false, true}) {
                const Polyline& piece = pieces[i];
                const Vector3& start = fromBack ? piece.back() : piece.front();
                if (Length(WayAcross(line.back(), start)) > kReach) continue;
                const Vector3& second = fromBack ? piece[piece.size() - 2] : piece[1];
                const float bend = Dot(Normalized(WayAcross(line[line.size() - 2], line.back())),
                                       Normalized(WayAcross(start, second)));
                if (bend <= straightest) continue;
                straightest = bend;
                next = i;
            }
        }
        if (next == pieces.size()) return false;
        Polyline piece = std::move(pieces[next]);
        pieces.erase(pieces.begin() + ptrdiff_t(next));
        if (Length(WayAcross(line.back(), piece.front())) > Length(WayAcross(line.back(), piece.back())))
            std::ranges::reverse(piece);
        line.insert(line.end(), piece.begin() + 1, piece.end());
        return true;
    };

    std::vector<Polyline> lines;
    while (!pieces.empty()) {
        Polyline line = std::move(pieces.back());
        pieces.pop_back();
        for (int end = 0; end < 2; ++end) {
            while (extend(line)) {
            }
            std::ranges::reverse(line);
        }
        lines.push_back(std::move(line));
    }
    return lines;
}

}  // namespace

bool TakeSketchPictures(CUniverse& scene, int32_t width, int32_t height, CSketchRenderer& sketch) {
    CGWorldBuffer buffer;
    if (!buffer.Create(width, height, CGWorldBuffer::kWithRenderContext)) return false;
    const TVLPixelMap& picture = *buffer.LockPixelMap();
    const Restoring size(scene.pictureSize, PictureSize{width, height, true});
    const Restoring output(gOffscreenOutput, true);
    const Restoring pass(scene.sketchPass, true);
    const auto draw = [&](int style) {
        const Restoring shown(scene.displayStyle, style);
        scene.InvalidateAllForDisplay();
        buffer.BeginDrawing();
        scene.Notify(cmdEvaluateRedraw);
        buffer.EndDrawing();
    };
    draw(scene.displayStyle);
    sketch.SetSourceImage(picture);

    constexpr RGBColor kBlack = {}, kWhite = {0xFFFF, 0xFFFF, 0xFFFF};
    const Restoring shadows(gGroundShadows, false);
    const Restoring backdrop(scene.display.bgPicOn, false);
    const Restoring movie(scene.animController->backgroundMovie.shown, false);
    const Restoring paper(scene.paperTexture, -1);
    const Restoring background(gBackgroundColor, kBlack);
    {
        // White that fades with the distance: an arm stands out against the body behind it.
        const Restoring foreground(gForegroundColor, kWhite);
        const Restoring fading(gDepthCue, true);
        draw(kSilhouette);
        sketch.SetEdgeSourceImage(picture);
    }

    sketch.ClearLightImages();
    const int32_t count = std::min(scene.lights.GetCount(), kMostLights);
    for (int32_t i = 0; i < std::max(count, 1); ++i) {
        scene.sketchLight = i < count ? scene.lights.GetAt(i + 1) : nullptr;  // none: by how surfaces face the eye
        draw(kSketchLightPass);
        sketch.AddLightImage(picture);
    }
    scene.sketchLight = nullptr;

    const Restoring collecting(scene.collectOutlines, true);
    scene.outlines.clear();
    draw(kShaded);
    sketch.outlines = Joined(std::exchange(scene.outlines, {}));
    sketch.ComputeEdgeImage();
    scene.InvalidateAllForDisplay();
    return true;
}
