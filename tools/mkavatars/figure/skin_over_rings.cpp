// Joins the rings of a body with faces and gives each its place in a texture.
#include "tools/mkavatars/figure/members.h"
#include "tools/mkavatars/figure/rings.h"
#include "tools/mkavatars/kit/shapes.h"

namespace {

struct Quad {
    size_t upper, lower;
    int left, right;
    std::string member;
};

int StepOf(Detail detail) {
    return detail == kFine ? 1 : 2;
}

std::string MemberOf(const Statement& line) {
    const std::string& name = line.Word(1);
    return std::ranges::count(Members(), name, &Member::name) ? name : name + "-g";
}

std::vector<Quad> QuadsOf(const Tube& tube, Detail detail) {
    std::vector<Quad> quads;
    const int step = StepOf(detail), columns = int(tube[0].points.size()) - 1;
    for (size_t upper = 0, lower = 1; lower < tube.size(); ++lower) {
        const Statement& line = *tube[lower].line;
        if (detail == kCoarse && !line.Has("coarse")) continue;
        for (int left = 0; left < columns; left += step)
            quads.push_back({upper, lower, left, left + step, MemberOf(line)});
        upper = lower;
    }
    return quads;
}

void AddQuad(Surface& skin, const Tube& tube, const Quad& quad, const std::string& texture,
             const std::function<Uv(size_t row, int column)>& uvAt) {
    const auto at = [&](size_t row, int column) { return Spot{tube[row].points[size_t(column)], uvAt(row, column)}; };
    const std::vector<Spot> outline = {at(quad.upper, quad.left), at(quad.lower, quad.left), at(quad.lower, quad.right),
                                       at(quad.upper, quad.right)};
    const bool isInsidePelvis = std::ranges::all_of(outline, [](const Spot& spot) { return spot.point.x == 0; });
    if (!isInsidePelvis) AddPolygon(skin, outline, quad.member, texture);
}

void AddHead(Surface& skin, const Rings& rings, Detail detail) {
    constexpr int kFaceColumns = 14;
    const int step = StepOf(detail);
    // The last ring is the neck's, which has fewer points.
    const Statement neckLine = {"", {"head", "tete", "coarse"}};
    Tube head = rings.head;
    Ring& neck = head.emplace_back(&neckLine);
    for (int column = 0; column <= kHeadColumns; ++column)
        neck.points.push_back(
            rings.trunk[0]
                .points[size_t(step * std::lround(HeadAngle(column) / kFullTurn * 2 * kTrunkColumns / step))]);

    for (const Quad& quad : QuadsOf(head, detail)) {
        const bool isFace = head[quad.lower].line->Has("face") && quad.right <= kFaceColumns;
        AddQuad(skin, head, quad, isFace ? "face" : "head", [&](size_t row, int column) {
            const Vec& p = head[row].points[size_t(column)];
            if (isFace) return Uv{0.5 + 10 * p.x / kTextureSize, 10 * (185 - p.y) / kTextureSize};
            return Uv{0.5 + 0.49 * column / kHeadColumns,
                      0.01 + (kEarsRow - 0.05) * double(row) / double(head.size() - 1)};
        });
    }
}

void AddTrunk(Surface& skin, const Tube& trunk, const Tube& mean, Detail detail) {
    constexpr double kTop = 168, kScale = kTrunkTexelsPerCentimetre / kTextureSize;
    const size_t armpit =
        size_t(std::ranges::find_if(trunk, [](const Ring& ring) { return ring.line->Has("armhole"); }) - trunk.begin());
    for (const Quad& quad : QuadsOf(trunk, detail)) {
        if (quad.lower <= armpit && quad.upper + kArmholeSize >= armpit && quad.left >= kArmholeColumn &&
            quad.right <= kArmholeColumn + kArmholeSize)
            continue;
        const bool isFront = quad.right <= kTrunkColumns / 2;
        AddQuad(skin, trunk, quad, isFront ? "front" : "back", [&](size_t row, int column) {
            const std::vector<Vec>& ring = mean[row].points;
            double fromMiddle = 0;
            for (int i = isFront ? 0 : column; i < (isFront ? column : kTrunkColumns); ++i)
                fromMiddle += Length(ring[size_t(i) + 1] - ring[size_t(i)]);
            // The tops of the shoulders are level, and get some height of their own.
            const Vec& p = ring[size_t(column)];
            const double crest =
                4 * Smooth(144, 154, p.y) * std::max(0.0, 1 - std::abs(column - kTrunkColumns / 2) / 3.0);
            return Uv{0.5 + fromMiddle * kScale, (kTop - p.y - crest) * kScale};
        });
    }
}

// A limb hangs down its half of the texture.
void AddLimb(Surface& skin, const Tube& limb, const Tube& mean, const std::string& texture, double texelsPerCentimetre,
             Detail detail) {
    constexpr double kMargin = 2.0 / kTextureSize;
    const size_t columns = limb[0].points.size() - 1;
    std::vector<double> downs = {kMargin};
    for (size_t row = 1; row < mean.size(); ++row) {
        double sum = 0;
        for (size_t column = columns / 4; column < columns * 3 / 4; ++column)
            sum += Length(mean[row].points[column] - mean[row - 1].points[column]);
        downs.push_back(downs.back() + sum / double(columns / 2) * texelsPerCentimetre / kTextureSize);
    }
    for (const Quad& quad : QuadsOf(limb, detail))
        AddQuad(skin, limb, quad, texture, [&](size_t row, int column) {
            return Uv{Mix(0.5 + kMargin, 1 - kMargin, column / double(columns)), downs[row]};
        });
}

}  // namespace

Surface SkinOver(const Rings& rings, const Rings& mean, Detail detail) {
    constexpr double kArmTexelsPerCentimetre = 3.2, kFootTexelsPerCentimetre = 9;
    Surface skin;
    AddHead(skin, rings, detail);
    AddTrunk(skin, rings.trunk, mean.trunk, detail);
    AddLimb(skin, rings.leg, mean.leg, "legs", kLegTexelsPerCentimetre, detail);
    AddLimb(skin, rings.foot, mean.foot, "feet", kFootTexelsPerCentimetre, detail);
    AddLimb(skin, rings.arm, mean.arm, "arms", kArmTexelsPerCentimetre, detail);
    return skin;
}
