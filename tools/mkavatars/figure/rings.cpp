#include "tools/mkavatars/figure/rings.h"

#include "tools/mkavatars/kit/shapes.h"

namespace {

constexpr int kCrotchColumns = (kLegColumns - kTrunkColumns) / 2;  // in front, and as many behind
constexpr double kLegX = 9.7, kFootX = 10.2, kArmY = 148.1, kArmZ = -1.5, kArmRadius = 5;

std::vector<Vec> PointsOf(int columns, const std::function<Vec(int)>& pointAt) {
    std::vector<Vec> points;
    for (int column = 0; column <= columns; ++column) points.push_back(pointAt(column));
    return points;
}

double LegAngle(int column) {
    return kFullTurn * (double(column % kLegColumns) / kLegColumns - 0.25);
}

Vec Aim(const BodyField& field, const Statement& line, double x, double angle) {
    const double front = line.Number(3), side = line.Number(4), back = line.Number(5), c = std::cos(angle);
    const double y = side + (front - back) / 2 * c + ((front + back) / 2 - side) * c * c;
    const double sideways = std::round(std::sin(angle) * 1e9) / 1e9;  // the middle behind is exactly the middle
    return field.Cast({x, line.Number(2), line.Number(8)},
                      {line.Number(6) * sideways, y - line.Number(2), line.Number(7) * c});
}

std::vector<Vec> TrunkRing(const BodyField& field, const Statement& line) {
    return PointsOf(kTrunkColumns,
                    [&](int column) { return Aim(field, line, 0, kFullTurn / 2 * column / kTrunkColumns); });
}

// Half a ring of the trunk as a ring of the leg, whose inner side is folded into the middle.
std::vector<Vec> AsLegRing(const std::vector<Vec>& half) {
    return PointsOf(kLegColumns,
                    [&](int column) { return half[size_t(std::clamp(column - kCrotchColumns, 0, kTrunkColumns))]; });
}

void UnfoldCrotch(const BodyField& field, std::vector<Vec>& ring) {
    const Vec centre = {0, ring[0].y, 0};
    for (int column = 0; column < kCrotchColumns; ++column) {
        const double angle = kFullTurn / 4 * column / kCrotchColumns;
        for (const int side : {1, -1})
            ring[size_t(side > 0 ? column : kLegColumns - column)] =
                field.Cast(centre, {0, -std::cos(angle), side * std::sin(angle)}, MaskOf(FormGroup::Leg));
    }
}

std::vector<Vec> ArmholeOf(const Tube& trunk) {
    const auto lowest = std::ranges::find_if(trunk, [](const Ring& ring) { return ring.line->Has("armhole"); });
    constexpr int kHalf = kArmholeSize / 2;
    return PointsOf(kArmColumns, [&](int column) {
        // Along the bottom to the front, up, and along the top to its middle; the same behind.
        const int steps = std::min(column, kArmColumns - column);
        const int up = std::clamp(steps - kHalf, 0, kArmholeSize),
                  out = std::min({steps, kHalf, kArmColumns / 2 - steps});
        return (lowest - up)->points[size_t(kArmholeColumn + kHalf + (column == steps ? -out : out))];
    });
}

std::vector<Vec> StraightRing(const BodyField& field, const Statement& line) {
    if (line.Is("leg"))
        return PointsOf(kLegColumns, [&](int column) {
            return field.Cast({kLegX, line.Number(2), 0}, Around(LegAngle(column)));
        });
    return PointsOf(kArmColumns, [&](int column) {
        const double angle = kFullTurn * (column % kArmColumns) / kArmColumns;
        return field.Cast({line.Number(2), kArmY, kArmZ}, {0, -std::cos(angle), std::sin(angle)});
    });
}

void GrowLimb(Tube& limb, const std::vector<Statement>& table, const char* kind, const BodyField& field) {
    constexpr double kApart = 0.1;  // the thighs from the middle
    const auto isStraight = [&](const Statement& line) { return line.Is(kind) && !line.Has("between"); };
    const std::vector<Vec> opening = limb.back().points,
                           first = StraightRing(field, *std::ranges::find_if(table, isStraight));
    for (const Statement& line : table) {
        if (!line.Is(kind)) continue;
        limb.push_back(
            {&line, isStraight(line) ? StraightRing(field, line) : PointsOf(int(first.size()) - 1, [&](int i) {
                 return field.OnSkin(Mix(opening[size_t(i)], first[size_t(i)], line.NumberOf("between", 0)), 10);
             })});
        for (Vec& point : limb.back().points) {
            point.x = std::max(point.x, kApart);
            point.y -= line.NumberOf("sink", 0) * std::max(0.0, point.y - kArmY) / kArmRadius;
        }
    }
}

constexpr Tube Rings::*kTubes[] = {&Rings::head, &Rings::trunk, &Rings::leg, &Rings::foot, &Rings::arm};

// Moves every point by a share of the way to its twin.
void MoveTowards(Rings& rings, const Rings& goal, const std::function<double(const Vec& twin)>& shareAt) {
    for (const auto tube : kTubes) {
        for (size_t row = 0; row < (rings.*tube).size(); ++row) {
            const Vec* twin = (goal.*tube)[row].points.data();
            for (Vec& point : (rings.*tube)[row].points) {
                point = Mix(point, *twin, shareAt(*twin));
                ++twin;
            }
        }
    }
}

}  // namespace

double HeadAngle(int column) {
    const double share = double(column) / kHeadColumns;
    return kFullTurn / 2 * share * Mix(0.32, 1.0, share);
}

Rings CastRings(const std::vector<Statement>& table, const BodyField& field) {
    Rings rings;
    for (const Statement& line : table) {
        if (line.Is("head"))
            rings.head.push_back(
                {&line, PointsOf(kHeadColumns, [&](int column) { return Aim(field, line, 0, HeadAngle(column)); })});
        if (line.Is("trunk")) rings.trunk.push_back({&line, TrunkRing(field, line)});
        if (line.Is("pelvis")) rings.leg.push_back({&line, AsLegRing(TrunkRing(field, line))});
        if (line.Is("foot"))
            rings.foot.push_back(
                {&line, PointsOf(kLegColumns, [&](int column) { return Aim(field, line, kFootX, LegAngle(column)); })});
    }
    UnfoldCrotch(field, rings.leg.back().points);
    rings.leg.insert(rings.leg.begin(), {nullptr, AsLegRing(rings.trunk.back().points)});
    GrowLimb(rings.leg, table, "leg", field);
    rings.foot.insert(rings.foot.begin(), {nullptr, rings.leg.back().points});
    rings.arm = {{nullptr, ArmholeOf(rings.trunk)}};
    GrowLimb(rings.arm, table, "arm", field);
    return rings;
}

Rings MeanOf(const Rings& a, const Rings& b) {
    Rings mean = a;
    MoveTowards(mean, b, [](const Vec&) { return 0.5; });
    return mean;
}

Rings SharingRings(Rings own, const Rings& mean) {
    constexpr double kReach = 7;
    std::vector<Vec> shared;
    for (const auto tube : kTubes)
        for (const Ring& ring : mean.*tube)
            if (ring.line && ring.line->Has("shared"))
                shared.insert(shared.end(), ring.points.begin(), ring.points.end());
    MoveTowards(own, mean, [&](const Vec& twin) {
        double nearest = kReach;
        for (const Vec& point : shared) nearest = std::min(nearest, Length(point - twin));
        return Smooth(kReach, 0, nearest);
    });
    return own;
}
