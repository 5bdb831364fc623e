#include "tools/mkavatars/figure/hands_and_ears.h"

#include "tools/mkavatars/figure/rings.h"
#include "tools/mkavatars/kit/shapes.h"

namespace {

const std::string kHand = "main-g", kHandTexture = "arms";

void AddPalm(Surface& hand, const Figure& figure, const std::vector<Vec>& wrist, int step) {
    constexpr GroupMask kFingers = kArmMask & ~MaskOf(FormGroup::Arm);
    constexpr struct {
        double x, castAt, size;
    } kRings[] = {{72.5, 72.5, 1}, {75, 75, 1.04}, {78, 78, 1.06}, {80.6, 79, 1.04}, {82.2, 79, 0.7}, {82.4, 79, 0}};
    AddSheet(hand, kHand, kHandTexture, kArmColumns / step, std::size(kRings), [&](int column, int row) {
        if (row == 0) return Spot{wrist[size_t(column * step)]};
        const auto& ring = kRings[row - 1];
        const double angle = kFullTurn * (column * step % kArmColumns) / kArmColumns;
        const Vec centre = {ring.castAt, 148.25, -1.25};
        const Vec skin = figure.field.Cast(centre, {0, -0.6 * std::cos(angle), std::sin(angle)}, kFingers);
        const Vec p = Mix(centre, skin, ring.size);
        return Spot{{ring.x, p.y, p.z}};
    });
}

void AddDigit(Surface& hand, const std::vector<double>& joints, double rootRadius, double radius, Detail detail) {
    const auto joint = [&](size_t i) { return Vec{joints.at(3 * i), joints.at(3 * i + 1), joints.at(3 * i + 2)}; };
    const Vec onward = Normalized(joint(3) - joint(2)), root = Mix(joint(0), joint(1), -0.15);
    if (detail == kCoarse)
        return AddTube(hand, kHand, kHandTexture, {root, joint(1), joint(3), joint(3) + onward * 0.7},
                       {rootRadius, radius, radius * 0.85, 0}, 4);
    AddTube(hand, kHand, kHandTexture,
            {root, joint(1), joint(2), joint(3), joint(3) + onward * 0.55, joint(3) + onward * 0.75},
            {rootRadius, radius, radius * 0.9, radius * 0.78, radius * 0.5, 0}, 7);
}

}  // namespace

void AddHand(Surface& skin, const Figure& figure, const std::vector<Vec>& wrist, Detail detail) {
    Surface hand;
    AddPalm(hand, figure, wrist, detail == kFine ? 1 : 2);
    AddDigit(hand, figure.table.List("digit.thumb"), 1.6, 1.3, detail);
    for (const char* finger : {"digit.index", "digit.mid", "digit.ring"})
        AddDigit(hand, figure.table.List(finger), 1.15, 1.02, detail);
    AddDigit(hand, figure.table.List("digit.pinky"), 1, 0.88, detail);
    // The back and the palm lie side by side in the texture, as seen from above.
    for (Patch& patch : hand) {
        const auto& [a, b, c] = patch.spots;
        const double left = Cross(b.point - a.point, c.point - a.point).y > 0 ? 0.5 : 0.75;
        for (Spot& spot : patch.spots)
            spot.uv = {left + (spot.point.z + 8) / 19 / 4, Mix(kHandsRow, 1.0, (spot.point.x - 70) / 23)};
    }
    skin.insert(skin.end(), hand.begin(), hand.end());
}

void AddEar(Surface& skin, Detail detail) {
    constexpr Vec kMiddle = {6.9, 171.2, 0.6};
    // From the hollow over the rim to the root behind it.
    constexpr struct {
        double size, lift;
    } kRings[] = {{0, 0.3}, {0.45, 0.35}, {0.74, 0.85}, {0.92, 1}, {1, 0.6}, {0.7, -1.2}};
    const int columns = detail == kFine ? 14 : 7, rows = std::size(kRings) - 1;
    AddSheet(skin, "tete", "head", columns, rows, [&](int column, int row) {
        const double angle = kFullTurn * (column % columns) / columns, up = std::sin(angle), back = std::cos(angle);
        const auto& [size, lift] = kRings[row];
        const double behind = back * size * (1.55 + 0.35 * up), spread = 0.08 * row / rows;
        return Spot{kMiddle + Vec{lift * (0.85 + 0.35 * back * size) + 0.3 * behind - 0.1 * (1 - up) * size,
                                  2.75 * up * size, -behind - 0.4 * up * size},
                    {0.75 + spread * back, (1 + kEarsRow) / 2 - spread * up}};
    });
}
