#include "tavex/app/view/figure_ring.h"

#include "tavex/base/vlcore/pixel_blend.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"

std::optional<FigureRing> FindFigureRing(const figure* person) {
    if (!person) return std::nullopt;
    constexpr float kFar = 1e6f;
    float left = kFar, right = -kFar, top = kFar, bottom = -kFar;
    for (const actor* part : person->actors) {
        if (!part->geometry) continue;
        left = std::min(left, part->screenBox[0]);
        right = std::max(right, part->screenBox[1]);
        top = std::min(top, part->screenBox[2]);
        bottom = std::max(bottom, part->screenBox[3]);
    }
    const FigureRing ring = {(left + right) / 2, (top + bottom) / 2, std::max(right - left, bottom - top) / 2};
    const bool isSound = right > left && std::abs(ring.x) + std::abs(ring.y) + ring.radius < kFar;
    return isSound ? std::optional(ring) : std::nullopt;
}

bool FigureRing::IsAt(Point where) const {
    constexpr float kReach = 5;
    return std::abs(std::hypot(x - where.h, y - where.v) - radius) < kReach;
}

// In each row only the two stretches that the line crosses.
void FigureRing::Draw(const TVLPixelMap& picture, uint32_t colour) const {
    constexpr float kHalfWidth = 1.25f;
    for (int row = 0; row < picture.height; ++row) {
        const float down = float(row) - y;
        const auto halfChord = [down](float r) { return std::sqrt(std::max(r * r - down * down, 0.0f)); };
        const float inner = halfChord(radius - kHalfWidth), outer = halfChord(radius + kHalfWidth);
        for (const auto& [from, to] : {std::pair{x - outer, x - inner}, {x + inner, x + outer}}) {
            for (int column = std::max(int(std::ceil(from)), 0); column < picture.width && float(column) < to;
                 ++column) {
                const float cover = kHalfWidth - std::abs(std::hypot(float(column) - x, down) - radius);
                uint32_t& pixel = *picture.At<uint32_t>(column, row);
                pixel = MixChannels(pixel, colour, uint32_t(std::clamp(cover, 0.0f, 1.0f) * 256), kColourChannels);
            }
        }
    }
}
