#include "tools/mkavatars/figure/surface.h"

#include "tools/mkavatars/kit/noise.h"
#include "tools/mkavatars/kit/shapes.h"

namespace {

Vec AreaOf(const Patch& patch) {
    const auto& [a, b, c] = patch.spots;
    return Cross(b.point - a.point, c.point - a.point);
}

Spot Weighted(const std::array<Spot, 3>& spots, const std::array<double, 3>& shares) {
    Spot sum;
    for (size_t i = 0; i < 3; ++i) {
        sum.point += spots[i].point * shares[i];
        sum.uv = {sum.uv.u + spots[i].uv.u * shares[i], sum.uv.v + spots[i].uv.v * shares[i]};
        sum.normal += spots[i].normal * shares[i];
        sum.home += spots[i].home * shares[i];
    }
    sum.normal = Normalized(sum.normal);
    return sum;
}

// Filtering and the coarse model reach a little beyond the triangles.
void Spread(Picture& picture, std::vector<bool> isPainted) {
    constexpr int kMargin = 6;
    for (int round = 0; round < kMargin; ++round) {
        const std::vector<bool> was = isPainted;
        for (int i = 0; i < int(was.size()); ++i) {
            for (const int step : {1, -1, picture.width, -picture.width}) {
                const int other = i + step;
                if (isPainted[size_t(i)] || other < 0 || other >= int(was.size()) || !was[size_t(other)]) continue;
                if (std::abs(other % picture.width - i % picture.width) > 1) continue;
                picture.texels[size_t(i)] = picture.texels[size_t(other)];
                isPainted[size_t(i)] = true;
            }
        }
    }
}

}  // namespace

Spot Between(const Spot& a, const Spot& b, double share) {
    return Weighted({a, b}, {1 - share, share, 0});
}

void AddPolygon(Surface& surface, const std::vector<Spot>& outline, const std::string& member,
                const std::string& material) {
    for (size_t i = 2; i < outline.size(); ++i) {
        const Patch patch = {{outline[0], outline[i - 1], outline[i]}, member, material};
        if (Length(AreaOf(patch)) > 1e-7) surface.push_back(patch);
    }
}

void AddSheet(Surface& surface, const std::string& member, const std::string& material, int columns, int rows,
              const std::function<Spot(int, int)>& spotAt) {
    std::vector<Spot> spots;
    for (int row = 0; row <= rows; ++row)
        for (int column = 0; column <= columns; ++column) spots.push_back(spotAt(column, row));
    const auto at = [&](int column, int row) { return spots[size_t(row * (columns + 1) + column)]; };
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            AddPolygon(surface, {at(column, row), at(column, row + 1), at(column + 1, row + 1), at(column + 1, row)},
                       member, material);
}

void AddTube(Surface& surface, const std::string& member, const std::string& material, const std::vector<Vec>& line,
             const std::vector<double>& radii, int sides) {
    const auto alongAt = [&](size_t i) {
        return Normalized(line[std::min(i + 1, line.size() - 1)] - line[i ? i - 1 : 0]);
    };
    std::vector<Vec> ups;  // carried from ring to ring, so that the tube does not twist
    Vec up = {0.01, 1, 0.1};
    for (size_t i = 0; i < line.size(); ++i) ups.push_back(up = Normalized(up - alongAt(i) * Dot(up, alongAt(i))));
    AddSheet(surface, member, material, sides, int(line.size()) - 1, [&](int column, int row) {
        const size_t i = size_t(row);
        const double angle = kFullTurn * (column % sides) / sides;
        const Vec out = ups[i] * std::cos(angle) + Cross(ups[i], alongAt(i)) * std::sin(angle);
        return Spot{.point = line[i] + out * radii[i], .normal = out};
    });
}

void AddMirrorImage(Surface& surface) {
    for (Patch patch : Surface(surface)) {
        for (Spot& spot : patch.spots)
            spot = {Mirrored(spot.point), {1 - spot.uv.u, spot.uv.v}, Mirrored(spot.normal), Mirrored(spot.home)};
        std::swap(patch.spots[1], patch.spots[2]);
        if (patch.member.ends_with("-g")) patch.member.back() = 'd';
        surface.push_back(std::move(patch));
    }
}

void SmoothNormals(Surface& surface) {
    std::map<PointKey, Vec> sums;
    for (const Patch& patch : surface)
        for (const Spot& spot : patch.spots) sums[KeyOf(spot.point)] += Normalized(AreaOf(patch));
    for (Patch& patch : surface)
        for (Spot& spot : patch.spots) spot.normal = Normalized(sums[KeyOf(spot.point)]);
}

void AddLining(Surface& surface) {
    for (Patch patch : Surface(surface)) {
        for (Spot& spot : patch.spots) spot.uv = {0.5, 0.99};
        std::swap(patch.spots[1], patch.spots[2]);
        surface.push_back(std::move(patch));
    }
}

void PaintLining(Picture& texture) {
    constexpr int kRows = 6;
    texture.Lay(Picture(texture.width, kRows, Texel{kWhite * 0.45}), 0, texture.height - kRows);
}

Picture Bake(const Surface& surface, const std::string& material, const std::function<Texel(const Spot&)>& paint,
             int size) {
    Picture picture(size, size, Texel{kWhite * 0.7, 0});
    std::vector<bool> isPainted(picture.texels.size());
    for (const Patch& patch : surface) {
        if (patch.material != material) continue;
        std::array<Vec, 3> corners;
        for (size_t i = 0; i < 3; ++i) corners[i] = Vec{patch.spots[i].uv.u, patch.spots[i].uv.v} * size;
        ForEachTexel(corners, size, size, [&](int x, int y, const std::array<double, 3>& shares) {
            const Texel texel = paint(Weighted(patch.spots, shares));
            picture.At(x, y) = {texel.colour + kWhite * (0.012 * Chance(x, y)),
                                texel.alpha};  // against steps of colour
            isPainted[size_t(y * size + x)] = true;
        });
    }
    Spread(picture, isPainted);
    return picture;
}
