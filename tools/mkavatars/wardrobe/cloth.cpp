#include "tools/mkavatars/wardrobe/cloth.h"

#include "tools/mkavatars/figure/rings.h"
#include "tools/mkavatars/kit/shapes.h"
#include "tools/mkcontent/drape.h"

namespace {

constexpr double kWaist = 105;

// How cloth falls from the widest places, and how far its hem is let down below the waist.
class Fall {
  public:
    Fall(const Statement& piece, const Figure& figure) : drop(piece.NumberOf("drop", 0)), isTop(piece.Has("drop")) {
        if (!piece.Has("hang")) return;
        const double x = isTop ? 0 : 9.7, closing = piece.NumberOf("hang", 0);
        drape.emplace(
            figure.field,
            [x](double y) {
                return Vec{x, y, 0};
            },
            isTop ? 92 : 9, isTop ? 136 : 80, closing, isTop);
    }

    Vec operator()(const Vec& onSkin) const {
        Vec p = {std::abs(onSkin.x), onSkin.y, onSkin.z};
        p.y -= isTop ? drop * Smooth(124, kWaist, p.y) : 3 * Smooth(22, 8.5, p.y) * drape.has_value();
        const double share = isTop ? Smooth(141, 134, p.y) : Smooth(90, 76, p.y);
        if (drape && share > 0) p = Mix(p, (*drape)(p), share);
        return onSkin.x < 0 ? Mirrored(p) : p;
    }

  private:
    double drop;
    bool isTop;
    std::optional<Drape> drape;
};

// Cloth spans the hollows of what is below it.
void Tighten(Surface& cloth, int rounds) {
    for (int round = 0; round < rounds; ++round) {
        SmoothNormals(cloth);
        std::map<PointKey, std::pair<double, int>> lifts;
        for (const Patch& patch : cloth) {
            for (size_t i = 0; i < 3; ++i) {
                const Spot& spot = patch.spots[i];
                auto& [sum, count] = lifts[KeyOf(spot.point)];
                sum += Dot(patch.spots[(i + 1) % 3].point - spot.point, spot.normal);
                ++count;
            }
        }
        for (Patch& patch : cloth) {
            for (Spot& spot : patch.spots) {
                const auto [sum, count] = lifts[KeyOf(spot.point)];
                spot.point += spot.normal * std::clamp(0.6 * sum / count, 0.0, 0.4);
            }
        }
    }
}

// For each point of the skin, the spot of cloth over it.
std::map<PointKey, Spot> Lifted(const Statement& piece, const Figure& figure, const std::vector<std::string>& members) {
    const Fall fall(piece, figure);
    const double gap = piece.NumberOf("gap", 0.5), overTrousers = piece.NumberOf("drop", 0) > 0 ? 0.8 : 0;
    Surface cloth;
    for (Patch patch : figure.skin[kFine]) {
        if (!std::ranges::count(members, patch.member)) continue;
        for (Spot& spot : patch.spots) spot.point = fall(spot.point);
        cloth.push_back(std::move(patch));
    }
    Tighten(cloth, int(piece.NumberOf("tighten", 3)));
    SmoothNormals(cloth);
    for (Patch& patch : cloth) {
        for (auto& [point, uv, normal, home] : patch.spots) {
            point += normal * (gap + overTrousers * Smooth(120, kWaist, home.y));
            point.x = home.x == 0 ? 0 : std::copysign(std::max(0.06, home.x > 0 ? point.x : -point.x), home.x);
            point.y = std::max(point.y, 0.0);
        }
    }
    SmoothNormals(cloth);
    std::map<PointKey, Spot> lifted;
    for (const Patch& patch : cloth)
        for (const Spot& spot : patch.spots) lifted[KeyOf(spot.home)] = spot;
    return lifted;
}

Spot EdgeBetween(const Cut& cut, const Spot& covered, const Spot& bare) {
    double in = 0, out = 1;
    for (int i = 0; i < 12; ++i)
        (cut.Cover(Mix(covered.home, bare.home, (in + out) / 2)) > 0 ? in : out) = (in + out) / 2;
    return Between(covered, bare, in);
}

// What lies within the cut, and a rim from its edge down to the skin.
void AddCovered(Surface& cloth, const Patch& patch, const Cut& cut) {
    std::vector<Spot> outline;
    Spot leaving, entering;
    bool isCut = false;
    for (size_t i = 0; i < 3; ++i) {
        const Spot &from = patch.spots[i], &to = patch.spots[(i + 1) % 3];
        const bool isIn = cut.Cover(from.home) > 0;
        if (isIn) outline.push_back(from);
        if (isIn == (cut.Cover(to.home) > 0)) continue;
        outline.push_back(isIn ? leaving = EdgeBetween(cut, from, to) : entering = EdgeBetween(cut, to, from));
        isCut = true;
    }
    AddPolygon(cloth, outline, patch.member, patch.material);
    if (isCut)
        AddPolygon(cloth, {leaving, {leaving.home, leaving.uv}, {entering.home, entering.uv}, entering}, patch.member,
                   patch.material);
}

}  // namespace

Cut::Cut(const Statement& piece)
    : low(piece.NumberOf("low", -9)),
      rise(piece.NumberOf("rise", 0)),
      high(piece.NumberOf("high", 160)),
      reach(piece.NumberOf("reach", 69)),
      neckWidth(piece.NumberOf("neck", 0)),
      neckDepth(neckWidth > 0 ? piece.Number(piece.Find("neck") + 2) : 0),
      armhole(piece.NumberOf("armhole", 0)),
      opening(piece.NumberOf("open", 0)),
      isFrontOnly(piece.Has("front")) {}

double Cut::Cover(const Vec& p) const {
    constexpr double kNeckTop = 161, kNapeDepth = 5, kTopButton = 120;
    const double x = std::abs(p.x);
    double cover = std::min({p.y - low - rise * x / 17, high - p.y, reach - x});
    if (neckWidth > 0) {
        const double depth = Mix(std::max(kNapeDepth, neckDepth * 0.45), neckDepth, Smooth(-5, 1, p.z));
        cover = std::min(
            cover, (std::hypot(x / neckWidth, std::max(0.0, kNeckTop - p.y) / depth) - 1) * (neckWidth + depth) / 2);
    }
    if (armhole > 0)
        cover = std::min(cover,
                         (std::hypot(std::max(0.0, 21 - x) / (21 - armhole), std::max(0.0, 150 - p.y) / 14) - 1) * 9);
    if (opening > 0 && p.z > 0) cover = std::min(cover, x - opening * (p.y - kTopButton) / (152 - kTopButton));
    return isFrontOnly ? std::min(cover, p.z) : cover;
}

std::array<Surface, kDetails> ClothOf(const Statement& piece, const Figure& figure,
                                      const std::vector<std::string>& members) {
    const Cut cut(piece);
    const std::map<PointKey, Spot> lifted = Lifted(piece, figure, members);
    std::array<Surface, kDetails> cloth;
    for (const Detail detail : {kFine, kCoarse}) {
        for (Patch patch : figure.skin[detail]) {
            if (!std::ranges::count(members, patch.member)) continue;
            for (Spot& spot : patch.spots) {
                Uv uv = spot.uv;
                spot = lifted.at(KeyOf(spot.home));
                // Stripes keep their width where the hem is let down.
                if (piece.Has("drop") && spot.home.y < 130)
                    uv.v += (spot.home.y - spot.point.y) * kTrunkTexelsPerCentimetre / kTextureSize *
                            Smooth(130, 122, spot.home.y);
                spot.uv = uv;
                // The long edges of a coarse hem would cut into the trousers.
                if (detail == kCoarse && piece.NumberOf("drop", 0) > 0)
                    spot.point += spot.normal * (0.6 * Smooth(118, kWaist, spot.home.y));
            }
            AddCovered(cloth[detail], patch, cut);
        }
    }
    return cloth;
}

// Below the hips each half goes with its thigh.
Surface SkirtOf(const Statement& piece, const Figure& figure, Detail detail) {
    constexpr double kHips = 90, kPleats = 12, kGore = 0.13;  // half the angle between the halves
    constexpr int kUpperRows = 4, kLowerRows = 2;
    const double top = piece.NumberOf("high", 0), hem = piece.NumberOf("low", 0), flare = piece.NumberOf("flare", 0);
    const double heights[] = {top, top, 100.5, 96, kHips, Mix(kHips, hem, 0.4), hem};
    const int columns = detail == kFine ? 22 : 11;
    const auto spotAt = [&](int column, int row) {
        const double angle = Mix(kGore, kFullTurn / 2 - kGore, double(column) / columns), y = heights[row];
        double radius = 0;
        for (double at = std::max(y, kHips); at <= top; at += 1.5)
            radius = std::max(radius, Length(figure.Cast({0, at, 0}, Around(angle)) - Vec{0, at, 0}));
        radius += row == 0 ? -0.4 : 0.45 + std::max(0.0, 98 - y) * (flare + 0.02 * std::cos(kPleats * angle));
        const Vec p = Around(angle) * radius + Vec{0, y, 0};
        return Spot{p, {0.5 + angle / kFullTurn, 0.02 + (top - y) * 3 / kTextureSize}, {}, p};
    };
    Surface skirt;
    AddSheet(skirt, "bassin", "legs", columns, kUpperRows, spotAt);
    AddSheet(skirt, "cuisse-g", "legs", columns, kLowerRows,
             [&](int column, int row) { return spotAt(column, row + kUpperRows); });
    AddMirrorImage(skirt);
    // The gores stretch between the halves. Points that both thighs had would be given to the pelvis, and stay behind.
    for (const int edge : {0, columns}) {
        const auto goreAt = [&](int column, int row) {
            Spot spot = spotAt(edge, row);
            if ((column == 0) == (edge == 0))
                spot = {Mirrored(spot.point), {edge == 0 ? 1 - spot.uv.u : 1, spot.uv.v}, {}, Mirrored(spot.home)};
            return spot;
        };
        AddSheet(skirt, "bassin", "legs", 1, kUpperRows, goreAt);
        AddSheet(skirt, "fesse-d", "legs", 1, kLowerRows,
                 [&](int column, int row) { return goreAt(column, row + kUpperRows); });
    }
    SmoothNormals(skirt);
    AddLining(skirt);
    return skirt;
}
