#include "tools/mkavatars/figure/shading.h"
#include "tools/mkavatars/kit/drawing.h"
#include "tools/mkavatars/kit/noise.h"
#include "tools/mkavatars/wardrobe/cloth.h"

namespace {

// In centimetres; see wardrobe.par.
constexpr Area kUpright = {-32, -165, 64, 165}, kFromAbove = {0, -26, 20, 34};

}  // namespace

ClothPainter::ClothPainter(const Statement& piece, const std::string& style)
    : cut(piece),
      band(piece.NumberOf("band", 1.6)),
      folds(piece.NumberOf("folds", 1)),
      gloss(piece.NumberOf("gloss", 0)),
      isDrawnFromAbove(piece.Has("above")) {
    if (piece.drawing.empty()) return;
    const Area& area = isDrawnFromAbove ? kFromAbove : kUpright;
    const int width = int(area.width) * (isDrawnFromAbove ? 10 : 4), height = int(width * area.height / area.width);
    seams = Picture(width, height, Texel{kWhite});
    seams.Lay(Draw(style + piece.drawing, area, width, height));
}

// The slopes of creases: long ones that fall, and short ones across where cloth gathers.
double ClothPainter::Folds(const Vec& p) const {
    const auto slope = [&](const Vec& size, const Vec& towardsLight) {
        const Vec q = Over({p.x, p.y + 0.35 * std::abs(p.x), p.z}, size);
        return Noise(q + towardsLight) - Noise(q);
    };
    const auto near = [](double place, double middle, double reach) {
        return Smooth(reach, 0, std::abs(place - middle));
    };
    if (std::abs(p.x) > 21 && p.y > 136)
        return (0.03 + 0.09 * near(std::abs(p.x), 46, 14) + 0.07 * near(std::abs(p.x), 66, 9)) *
               slope({2.6, 7, 7}, {0.4, 0, 0});
    const double gathered =
        near(p.y, 50, 13) + 1.2 * near(p.y, 12, 16) + 0.7 * near(p.y, 84, 9) + 0.8 * near(p.y, 108, 12);
    return 0.05 * Smooth(146, 128, p.y) * slope({3.6, 22, 3.6}, {-0.4, 0, 0}) +
           0.075 * gathered * slope({9, 2.8, 9}, {0, 0.4, 0});
}

Colour ClothPainter::Seams(const Spot& spot) const {
    if (seams.texels.empty() || (isDrawnFromAbove && spot.normal.y < -0.3)) return kWhite;
    const Vec& p = spot.point;
    const Area& area = isDrawnFromAbove ? kFromAbove : kUpright;
    const double x = isDrawnFromAbove ? std::abs(p.x) : std::copysign(p.x, p.z), y = isDrawnFromAbove ? -p.z : -p.y;
    return seams.Sample((x - area.left) / area.width, (y - area.top) / area.height);
}

Texel ClothPainter::operator()(const Spot& spot) const {
    const double cover = cut.Cover(spot.home);
    double light = LightOn(spot.home, spot.normal);
    light *= 1 - 0.2 * Smooth(0.1, -0.6, spot.normal.y) * Smooth(140, 136, spot.home.y) - ShadeOfArms(spot.home);
    light = light * (1 - 0.2 * gloss) + 0.3 * gloss * std::pow(std::max(0.0, Dot(spot.normal, {-0.25, 0.8, 0.54})), 10);
    light *= 1 + folds * Folds(spot.point);
    if (band > 0)
        light *= 1 - 0.11 * Smooth(0.5, 0.1, std::abs(cover - band)) - 0.04 * Smooth(band, band - 0.3, cover) -
                 0.1 * Smooth(0.5, 0, cover);
    return {Seams(spot) * std::pow(std::min(light, 1.0), 1.35), Smooth(-0.22, 0.22, cover)};
}
