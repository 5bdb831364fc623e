#include "tools/mkcontent/drape.h"

namespace {

constexpr double kHeight = 1.5;  // of a row

}  // namespace

Drape::Drape(const BodyField& field, std::function<Vec(double y)> axisAt, double low, double high, double closing,
             bool isTrunk)
    : axis(std::move(axisAt)), low(low), isTrunk(isTrunk), rows(size_t((high - low) / kHeight) + 2) {
    constexpr double kStep = 2 * std::numbers::pi / kAround;
    for (size_t row = rows.size(); row-- > 0;) {
        const Vec centre = axis(low + kHeight * double(row));
        Row skin;
        for (size_t i = 0; i < kAround; ++i) {
            Vec direction = {std::sin(kStep * double(i)), 0, std::cos(kStep * double(i))};
            if (isTrunk) direction.x = std::abs(direction.x);  // the field describes the left half
            skin[i] = Length(field.Cast(centre, direction, kArmMask) - centre);
        }
        rows[row] = Tightened(skin);
        for (size_t i = 0; i < kAround && row + 1 < rows.size(); ++i)
            rows[row][i] = std::max(rows[row][i], rows[row + 1][i] - closing * kHeight);
    }
    RoundCorners();
}

// Cloth runs straight from one place that it touches to the next.
Drape::Row Drape::Tightened(const Row& skin) const {
    constexpr int kSpan = 14;
    constexpr double kStep = 2 * std::numbers::pi / kAround;
    Row cloth = skin;
    for (int i = 0; i < kAround; ++i) {
        for (int before = 1; before < kSpan; ++before) {
            for (int after = 1; before + after <= kSpan; ++after) {
                const double a = skin[size_t((i - before + kAround) % kAround)],
                             b = skin[size_t((i + after) % kAround)];
                const double straight = a * b * std::sin(kStep * (before + after)) /
                                        (a * std::sin(kStep * before) + b * std::sin(kStep * after));
                cloth[size_t(i)] = std::max(cloth[size_t(i)], straight);
            }
        }
    }
    return cloth;
}

void Drape::RoundCorners() {
    for (int round = 0; round < 2; ++round) {
        const std::vector<Row> sharp = rows;
        for (size_t row = 1; row + 1 < rows.size(); ++row) {
            for (size_t i = 0; i < kAround; ++i) {
                const double beside = sharp[row][(i + 1) % kAround] + sharp[row][(i + kAround - 1) % kAround];
                rows[row][i] = (2 * sharp[row][i] + beside + sharp[row - 1][i] + sharp[row + 1][i]) / 6;
            }
        }
    }
}

Vec Drape::operator()(const Vec& p) const {
    const Vec centre = axis(p.y), out = {p.x - centre.x, 0, p.z - centre.z};
    const double turn = std::atan2(out.x, out.z), column = (turn / (2 * std::numbers::pi) + 1) * kAround,
                 height = std::clamp((p.y - low) / kHeight, 0.0, double(rows.size()) - 1.001);
    const size_t left = size_t(column), row = size_t(height);
    const auto at = [&](size_t r) {
        return Mix(rows[r][left % kAround], rows[r][(left + 1) % kAround], column - double(left));
    };
    const double distance = Mix(at(row), at(row + 1), height - double(row)), skin = Length(out);
    return centre + out * ((std::max(distance, skin) + Folds(turn, p.y)) / skin);
}

// Soft folds run down a shirt to its hem and round the ends of trousers. Both halves meet evenly in the middle.
double Drape::Folds(double turn, double y) const {
    if (isTrunk)
        return 0.2 * Smooth(126, 105, y) * (1 + std::cos(7 * turn + 1.8 * std::sin(0.12 * y) * (1 - std::cos(turn))));
    return 0.22 * Smooth(34, 10, y) * (1 + std::sin(0.85 * y + 1.4 * std::cos(turn) + std::sin(2 * turn)));
}
