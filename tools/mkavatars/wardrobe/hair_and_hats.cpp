// Both are shells over the skull, from the crown down to an edge whose height changes round the head.
#include "tools/mkavatars/figure/shading.h"
#include "tools/mkavatars/kit/noise.h"
#include "tools/mkavatars/kit/shapes.h"
#include "tools/mkavatars/wardrobe/headwear.h"

namespace {

constexpr Vec kSkull = {0, 174, 0.7};
constexpr double kSkullRadius = 10, kEquator = kSkullRadius * kFullTurn / 4;  // from the crown

// The height of the edge by degrees from the front. A list that begins at 0 holds for both sides.
double EdgeAt(const std::vector<double>& pairs, double degrees) {
    if (pairs.at(0) == 0) degrees = std::abs(degrees);
    size_t i = 2;
    while (i + 2 < pairs.size() && pairs[i] < degrees) i += 2;
    return Mix(pairs.at(i - 1), pairs.at(i + 1), (degrees - pairs[i - 2]) / (pairs[i] - pairs[i - 2]));
}

double WayDownTo(double y) {
    return y > kSkull.y ? kSkullRadius * std::acos((y - kSkull.y) / kSkullRadius) : kEquator + kSkull.y - y;
}

// The point at a distance from the crown, with the direction away from the head as its normal.
Spot OnHead(const Figure& figure, double angle, double way, bool hangs) {
    const double tilt = std::min(way, kEquator) / kSkullRadius, below = std::max(0.0, way - kEquator);
    const Vec out = Around(angle) * std::sin(tilt) + Vec{0, std::cos(tilt), 0}, down = {0, -below, 0};
    return {.point = hangs ? figure.Cast(kSkull, out) + down : figure.Cast(kSkull + down, out), .normal = out};
}

// From behind over the figure's right to the front and on; closer together in front.
double AngleOf(int column, int columns) {
    const double share = 2.0 * column / columns - 1;
    return kFullTurn / 2 * share * Mix(0.6, 1.0, std::abs(share));
}

// A spot's home is its angle, its distance from the crown and that from the edge.
std::array<Surface, kDetails> ShellOf(const std::string& member, const std::string& material, int rows,
                                      const std::function<Spot(double angle, int row)>& spotAt) {
    constexpr int kColumns = 56;
    std::array<Surface, kDetails> shell;
    for (const Detail detail : {kFine, kCoarse}) {
        const int step = detail == kFine ? 1 : 2;
        AddSheet(shell[detail], member, material, kColumns / step, rows / step, [&](int column, int row) {
            Spot spot = spotAt(AngleOf(column * step, kColumns), row * step);
            if (column * step % kColumns == 0) spot.point = spotAt(kFullTurn / 2, row * step).point;
            spot.uv = {double(column * step) / kColumns, kAboveLining * row * step / rows};
            return spot;
        });
        SmoothNormals(shell[detail]);
    }
    return shell;
}

class Hair {
  public:
    Hair(const Statement& style, const Figure& figure)
        : figure(figure),
          edge(style.NumbersFrom(style.Find("edge") + 1)),
          thickness(style.NumberOf("thick", 1)),
          volume(style.NumberOf("top", 0)),
          parting(style.NumberOf("parting", 0)),
          ragged(style.NumberOf("ragged", 0)),
          flare(style.NumberOf("flare", 0)),
          hangs(style.Has("hangs")) {}

    static constexpr int kRows = 16;
    Spot SpotAt(double angle, int row) const;
    Texel Paint(const Spot& spot) const;

  private:
    Vec StrandAt(const Vec& p) const;

    const Figure& figure;
    std::vector<double> edge;
    double thickness, volume, parting, ragged, flare;
    bool hangs;
};

// The same all along a strand, which runs from the parting outwards and down.
Vec Hair::StrandAt(const Vec& p) const {
    const double root = std::clamp(p.z, -3.0, 4.0), side = p.x - parting * Smooth(-6, 0, p.z) * Smooth(168, 180, p.y);
    const double sweep = 0.55 * Smooth(3, 9, p.z) * (184 - std::max(p.y, 172.0));
    return {root + 7 * std::atan2(p.z - root, std::abs(side) + sweep), side < 0 && p.z > -3 ? 40.0 : 0.0,
            std::abs(side)};
}

Spot Hair::SpotAt(double angle, int row) const {
    const double endHeight = EdgeAt(edge, Degrees(angle)),
                 end = WayDownTo(endHeight) +
                       ragged * Noise({9 * std::sin(angle), 9 * std::cos(angle)}) * (endHeight < 170 ? 1 : 0.3);
    const double way = end * std::min(1.0, row / (kRows - 1.0));
    auto [p, uv, out, home] = OnHead(figure, angle, way, hangs);
    const Vec strand = StrandAt(p);
    const double hanging = hangs ? Smooth(176, 170, endHeight) : 0;
    double lift =
        thickness * (hangs ? 1 : Mix(0.45, 1.0, Smooth(168, 180, p.y))) + volume * out.y * (0.75 + 0.25 * out.z);
    lift += 0.14 * Noise({strand.x * 0.7, strand.y}) * Smooth(0, 5, way) -
            0.25 * Smooth(1.6, 0, strand.z) * Smooth(-4, 0, p.z) * hangs;
    lift *= Mix(Mix(0.4, 1.0, Smooth(0, 2.5, end - way)), 1.0, hanging);
    lift += hanging * (flare * Smooth(177, 163, p.y) - 1.5 * Smooth(5, 0, end - way) * Smooth(171, 165, p.y));
    p += out * (row == kRows ? Mix(-0.2, lift - 0.6, hanging) : lift);
    p.z -= 2.6 * Smooth(164, 150, p.y) * Smooth(0, -7, p.z);  // over the back
    return {.point = p, .home = {angle, way, end - way}};
}

Texel Hair::Paint(const Spot& spot) const {
    const Vec& p = spot.point;
    const Vec strand = StrandAt(p);
    const auto streaks = [&](double density) {
        return Noise({strand.x * density, strand.y + density, spot.home.y * 0.09});
    };
    const double locks = streaks(0.9), fibres = 0.6 * streaks(2.6) + 0.4 * streaks(5.5);
    const double sheen = Smooth(2.6, 0, std::abs(p.y - 179.8 + 1.1 * locks + 0.8 * fibres)) +
                         0.5 * hangs * Smooth(5, 0, std::abs(p.y - 167 + 2 * locks));
    double light =
        LightOn({0, 180, 0}, spot.normal) * (0.8 + 0.08 * locks + 0.13 * fibres + sheen * (0.24 + 0.1 * fibres));
    light *= 1 - 0.4 * Smooth(0.7, 0, strand.z) * Smooth(-4, -1, p.z) * hangs - 0.2 * Smooth(1, 0, spot.home.z);
    return {{std::pow(light, 0.9), light, std::pow(light, 1.05)}};
}

}  // namespace

Headwear MakeHair(const Statement& style, const Figure& figure, const std::string& material) {
    const Hair hair(style, figure);
    Headwear made = {
        ShellOf("cheveux", material, Hair::kRows, [&](double angle, int row) { return hair.SpotAt(angle, row); })};
    made.texture = Bake(made.surface[kFine], material, [&](const Spot& spot) { return hair.Paint(spot); });
    if (!style.Has("hangs")) return made;
    for (Surface& surface : made.surface) AddLining(surface);
    PaintLining(made.texture);
    return made;
}

Headwear MakeHat(const Statement& style, const Figure& figure, const std::string& material) {
    constexpr int kCrownRows = 10, kBrimRows = 4;
    constexpr double kOverHair = 1.5;
    const std::vector<double> edge = style.NumbersFrom(style.Find("edge") + 1);
    const double tall = style.NumberOf("tall", 0), brim = style.NumberOf("brim", 0), peak = style.NumberOf("peak", 0);
    Headwear made = {ShellOf("chapeau", material, kCrownRows + kBrimRows, [&](double angle, int row) {
        const double end = WayDownTo(EdgeAt(edge, Degrees(angle))), way = end * std::min(row, kCrownRows) / kCrownRows;
        const Spot head = OnHead(figure, angle, way, true);
        Vec p = head.point + head.normal * (kOverHair + 0.5 * head.normal.y);
        p.y += tall * (Smooth(end, end * 0.5, way) - 0.75 * Smooth(end * 0.55, 0, way));
        const double share = std::max(0, row - kCrownRows) / double(kBrimRows),
                     front = Smooth(1.25, 0.2, std::abs(angle));
        p += Around(angle) * (share * (brim + 0.15)) + Vec{0, 0, share * peak * std::sqrt(front)};
        p.y -= share * (0.5 + 0.12 * brim * (1 - 1.6 * share * std::abs(std::sin(angle))) +
                        peak * front * (0.003 * p.x * p.x - 0.04));
        return Spot{.point = p, .home = {angle, way, end - way - share}};
    })};
    made.texture = Bake(made.surface[kFine], material, [&](const Spot& spot) {
        const double aboveEdge = spot.home.z, panel = std::abs(std::sin(3 * spot.home.x)) * std::min(spot.home.y, 9.0);
        const double ribbon = brim > 0 ? 0.6 * Smooth(1.7, 1.5, aboveEdge) * Smooth(-0.08, 0, aboveEdge) : 0;
        const double seams = peak > 0 && aboveEdge > 0 ? 0.16 * Smooth(0.9, 0.2, panel) : 0;
        return Texel{kWhite * (LightOn(spot.point, spot.normal) * (1 - ribbon - seams) *
                               (1 - 0.2 * Smooth(0.25, 0, std::abs(aboveEdge))))};
    });
    for (Surface& surface : made.surface) AddLining(surface);
    PaintLining(made.texture);
    return made;
}
