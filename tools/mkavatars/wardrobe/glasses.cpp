#include "tools/mkavatars/figure/shading.h"
#include "tools/mkavatars/kit/shapes.h"
#include "tools/mkavatars/wardrobe/headwear.h"

namespace {

constexpr int kSmallTexture = 64;  // four of them share a place in the exported texture
constexpr Vec kEye = {3.45, 172.2, 11.7};
constexpr double kHalfWidth = 2.55;
const std::string kMember = "lunettes";
const std::vector<Vec> kBridge = {{0, 173, 11.9}, {0.6, 172.9, 11.85}, {1.1, 172.7, 11.7}},
                       kTemple = {
                           {5.7, 173, 11.15}, {6.9, 173.1, 10.5}, {7.6, 173.4, 5}, {7.7, 173.7, 0.6}, {7.3, 172, -1.6}};

// Counter-clockwise from the temple, and back to it.
std::vector<Vec> RimOf(const Statement& style, Detail detail) {
    const int corners = detail == kFine ? 20 : 10;
    const double halfHeight = style.NumberOf("height", 4) / 2, roundness = style.NumberOf("round", 1);
    const auto squared = [&](double value) { return std::copysign(std::pow(std::abs(value), roundness), value); };
    std::vector<Vec> rim;
    for (int i = 0; i <= corners; ++i) {
        const double angle = kFullTurn * i / corners, y = squared(std::sin(angle));
        const double x = kHalfWidth * squared(std::cos(angle)) * (0.95 + 0.05 * y);
        rim.push_back(kEye + Vec{x, halfHeight * y * (y > 0 ? 0.85 : 1.1), -0.03 * (x + 2) * (x + 2)});
    }
    return rim;
}

}  // namespace

// The texture is the picture of a lit ball, and every point shows the place that faces its way.
Headwear MakeFrame(const Statement& style, const std::string& material) {
    Headwear made;
    for (const Detail detail : {kFine, kCoarse}) {
        Surface& frame = made.surface[detail];
        for (const std::vector<Vec>& line : {RimOf(style, detail), kBridge, kTemple})
            AddTube(frame, kMember, material, line, std::vector(line.size(), style.NumberOf("wire", 0.2)),
                    detail == kFine ? 5 : 3);
        AddMirrorImage(frame);
        for (Patch& patch : frame)
            for (Spot& spot : patch.spots) spot.uv = {0.5 + 0.48 * spot.normal.x, 0.5 - 0.48 * spot.normal.y};
    }
    made.texture = Picture(kSmallTexture, kSmallTexture, [](int x, int y) {
        const Vec normal = {2.0 * x / kSmallTexture - 1, 1 - 2.0 * y / kSmallTexture};
        return Texel{kWhite * LightOn({}, normal + Vec{0, 0, std::sqrt(std::max(0.0, 1 - Dot(normal, normal)))})};
    });
    return made;
}

Headwear MakeLenses(const Statement& style, const std::string& material) {
    Headwear made;
    for (const Detail detail : {kFine, kCoarse}) {
        std::vector<Spot> outline = {{kEye, {0.5, 0.5}}};
        for (const Vec& p : RimOf(style, detail))
            outline.push_back({p, {0.5 + (p.x - kEye.x) / 6, 0.5 - (p.y - kEye.y) / 6}});
        AddPolygon(made.surface[detail], outline, kMember, material);
        AddMirrorImage(made.surface[detail]);
    }
    made.texture = Picture(kSmallTexture, kSmallTexture, [&](int x, int y) {
        const double glint = 0.22 * Smooth(9, 2, std::abs(x + y - 44));
        return Texel{ColourOf(style.WordOf("lenses")) * (0.6 + 1.2 * y / kSmallTexture) + kWhite * glint};
    });
    return made;
}

Surface MakeGrip(const Statement& style) {
    constexpr double kRoundWire = 1.4, kLensGrowth = 1.4;
    Surface grip;
    std::vector<Spot> lens = {{kEye}};
    for (const Vec& p : RimOf(style, kCoarse)) lens.push_back({kEye + (p - kEye) * kLensGrowth});
    AddPolygon(grip, lens, kMember, kClear);
    for (const std::vector<Vec>& line : {kBridge, kTemple})
        AddTube(grip, kMember, kClear, line, std::vector(line.size(), kRoundWire), 4);
    AddMirrorImage(grip);
    return grip;
}
