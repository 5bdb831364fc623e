#include "tools/mkcontent/garments.h"

#include <map>

#include "tools/mkcontent/body_field.h"
#include "tools/mkcontent/cutting.h"
#include "tools/mkcontent/proportions.h"

BodyMesh TakeOff(const BodyMesh& dressed, const std::vector<std::string>& materials) {
    BodyMesh garment;
    std::map<int, int> points;
    for (const BodyMesh::Face& face : dressed.faces) {
        const std::string& material = dressed.materials[size_t(face.material)];
        if (std::ranges::find(materials, material) == materials.end()) continue;
        BodyMesh::Face copy = {
            {}, garment.PartNumber(dressed.parts[size_t(face.part)]), garment.MaterialNumber(material)};
        for (const BodyMesh::Corner& corner : face.corners) {
            const auto [entry, isNew] = points.try_emplace(corner.point, int(garment.points.size()));
            if (isNew) garment.points.push_back(dressed.points[size_t(corner.point)]);
            copy.corners.push_back({entry->second, -1});
        }
        garment.faces.push_back(std::move(copy));
    }
    LayFlat(garment, materials);
    return garment;
}

BodyMesh SewSkirt(const BodyTable& body) {
    constexpr int kAround = 72, kRays = 40;
    constexpr double kRow = 2, kCloth = 0.25, kClosing = 0.1, kTurn = 2 * std::numbers::pi;
    const std::vector<double>& list = body.List("skirt");
    const double top = list.at(0), hem = list.at(1), waist = list.at(2), room = list.at(3), band = list.at(4),
                 flare = list.at(5), folds = list.at(6);
    const BodyField field(body);
    const auto direction = [](double share) { return Vec{std::sin(kTurn * share), 0, std::cos(kTurn * share)}; };

    std::vector<std::vector<Vec>> outside, inside;
    std::array<double, kAround> reach;  // of the body in each direction; below its widest place the cloth hangs
    reach.fill(0);
    const int rows = int((top - hem) / kRow);
    for (int row = 0; row <= rows; ++row) {
        const double y = Mix(top, hem, double(row) / rows), low = Smooth(top - 8, hem, y);
        for (double& way : reach) way -= kClosing * kRow;
        for (int ray = 0; ray < kRays; ++ray) {
            const Vec skin = field.Cast({9, y, 0}, direction(double(ray) / kRays), kArmMask);
            for (int i = 0; i < kAround; ++i) {
                const Vec way = direction(double(i) / kAround);
                reach[size_t(i)] = std::max({reach[size_t(i)], Dot(skin, way), Dot(Mirrored(skin), way)});
            }
        }
        std::vector<Vec>&outer = outside.emplace_back(), &inner = inside.emplace_back();
        for (int i = 0; i < kAround; ++i) {
            double distance = 1e9;  // it spans the hollows
            for (int aside = 1 - kAround / 4; aside < kAround / 4; ++aside)
                distance = std::min(distance,
                                    reach[size_t((i + aside + kAround) % kAround)] / std::cos(kTurn * aside / kAround));
            const Vec way = direction(double(i) / kAround);
            distance += Mix(waist, room, Smooth(top, top - 9, y)) + flare * low * std::abs(way.x) +
                        folds * low * (1 + std::cos(12 * kTurn * i / kAround));
            outer.push_back(Vec{0, y, 0} + way * (distance + (y > top - band ? kCloth : 0)));
            inner.push_back(Vec{0, y, 0} + way * (distance - kCloth));
        }
    }

    // Turned in at both edges. What closes it between the legs lies near the hem: there it covers a lap.
    constexpr int kTurnedAbove = 4, kTurnedBelow = 2;
    constexpr double kRings = 6;
    std::vector<std::vector<Vec>> cloth(inside.rend() - kTurnedAbove, inside.rend());
    cloth.insert(cloth.end(), outside.begin(), outside.end());
    cloth.insert(cloth.end(), inside.rbegin(), inside.rbegin() + kTurnedBelow);
    const std::vector<Vec> edge = cloth.back();
    const Vec middle = {0, edge[0].y, 0};
    for (int ring = 1; ring < kRings; ++ring)
        for (std::vector<Vec>& row = cloth.emplace_back(edge); Vec & place : row)
            place = Mix(place, middle, ring / kRings);

    double around = 0;  // a pattern lies on it as wide as high
    for (size_t i = 0; i < kAround; ++i) {
        const Vec way = edge[(i + 1) % kAround] - edge[i];
        around += std::sqrt(Dot(way, way));
    }

    BodyMesh skirt;
    const int part = skirt.PartNumber("hip"), material = skirt.MaterialNumber("skirt");
    const Proportions proportions(body);
    const auto add = [&](const Vec& place, double share) {
        return skirt.AddCorner(proportions(place), {share, (place.y - hem) / around});
    };
    std::vector<BodyMesh::Corner> above;
    for (const std::vector<Vec>& row : cloth) {
        // The picture ends at one side, with the front in the middle of its left half.
        std::vector<BodyMesh::Corner> ring;
        for (int i = 0; i < kAround; ++i)
            ring.push_back(add(row[size_t(i)], double((i + kAround / 4) % kAround) / kAround));
        std::ranges::rotate(ring, ring.end() - kAround / 4);
        skirt.textures.push_back({1, skirt.textures[size_t(ring[0].texture)][1]});
        ring.push_back({ring[0].point, int(skirt.textures.size()) - 1});
        if (!above.empty()) skirt.AddStrip(ring, above, part, material);
        above = ring;
    }
    const BodyMesh::Corner centre = add(middle, 0);
    for (size_t i = 0; i < kAround; ++i) skirt.faces.push_back({{above[i + 1], above[i], centre}, part, material});

    // Stout thighs cross the middle. When one is before the other, they would come through there: each has a lining on
    // its inner side, which goes with it.
    constexpr double kLiningTop = 84, kLiningEnd = 60, kLiningRow = 3, kLiningRoom = 0.4;
    constexpr int kLiningColumns = 12;
    for (const bool isRight : {false, true}) {
        std::vector<BodyMesh::Corner> upper;
        for (double y = kLiningTop; y >= kLiningEnd; y -= kLiningRow) {
            std::vector<BodyMesh::Corner> row;
            for (int i = 0; i <= kLiningColumns; ++i) {
                const double angle = Radians(Mix(-80, 80, double(i) / kLiningColumns));
                const Vec way = {-std::cos(angle), 0, std::sin(angle)};
                const Vec place = field.Cast({9, y, 0}, way, kArmMask) + way * kLiningRoom;
                row.push_back(add(isRight ? Mirrored(place) : place, double(i) / kLiningColumns));
            }
            if (isRight) std::ranges::reverse(row);
            if (!upper.empty()) skirt.AddStrip(row, upper, skirt.PartNumber(isRight ? "rThigh" : "lThigh"), material);
            upper = row;
        }
    }
    return skirt;
}
