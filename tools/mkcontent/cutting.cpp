#include "tools/mkcontent/cutting.h"

#include <map>
#include <tuple>

namespace {

enum Piece { kFront, kBack, kLeftTube, kRightTube, kPieces };  // left and right by turns, in two rows
enum class Limb { None, Leg, Arm, Foot };

struct Spot {
    int piece = 0;
    double across = 0, up = 0;  // centimetres
};
struct Patch {  // a face as it is, seen from outside
    struct Corner {
        int spot = 0;
        double across = 0, up = 0;  // from its middle
    };
    std::vector<Corner> corners;
};
struct Span {
    double low = 1e9, high = -1e9;

    void Add(double x) { low = std::min(low, x), high = std::max(high, x); }
    double Length() const { return std::max(0.0, high - low); }
};

Limb LimbOf(const std::string& part) {
    const auto isOneOf = [&](std::initializer_list<const char*> names) {
        return std::ranges::any_of(names, [&](const char* name) { return part.ends_with(name); });
    };
    return isOneOf({"Shldr", "ForeArm", "Hand"}) ? Limb::Arm
           : isOneOf({"Thigh", "Shin"})          ? Limb::Leg
           : isOneOf({"Foot", "Toe"})            ? Limb::Foot
                                                 : Limb::None;
}

class Cloth {
  public:
    Cloth(BodyMesh& mesh, const std::vector<std::string>& materials) : mesh(mesh) {
        std::map<Limb, int> counts;
        for (BodyMesh::Face& face : mesh.faces) {
            if (std::ranges::find(materials, mesh.materials[size_t(face.material)]) == materials.end()) continue;
            faces.push_back(&face);
            const Vec& p = FirstPoint(face);
            middles[LimbOf(face)] += Vec{std::abs(p.x), p.y, p.z};
            ++counts[LimbOf(face)];
        }
        for (auto& [limb, middle] : middles) middle = middle / counts[limb];
    }

    void Cut() {
        std::map<std::tuple<int, int, int>, int> known;  // by point, piece and side of a tube's seam
        for (BodyMesh::Face* face : faces) {
            for (BodyMesh::Corner& corner : face->corners) {
                int turns = 0;
                const Spot spot = Outlined(*face, mesh.points[size_t(corner.point)], turns);
                const auto [entry, isNew] = known.try_emplace({corner.point, spot.piece, turns}, int(spots.size()));
                if (isNew) spots.push_back(spot);
                corner.texture = entry->second;
            }
            patches.push_back(PatchOf(*face));
        }
        const std::pair<const std::tuple<int, int, int>, int>* last = nullptr;
        for (const auto& entry : known) {
            const auto& [point, piece, turns] = entry.first;
            if (last && std::get<0>(last->first) == point && std::get<1>(last->first) / 2 == piece / 2)
                seams.push_back({last->second, entry.second});
            last = &entry;
        }
    }

    // Turns and moves each patch to where its corners are, and these to the patch, until all fit together. So no part
    // of a piece comes to lie face down. Both sides of a seam stay at the same height, so that stripes meet there.
    void Settle() {
        constexpr int kRounds = 400;
        for (int round = 0; round < kRounds; ++round) {
            for (const Patch& patch : patches) {
                double across = 0, up = 0, along = 0, aside = 0;
                for (const Patch::Corner& corner : patch.corners) {
                    const Spot& spot = spots[size_t(corner.spot)];
                    across += spot.across / double(patch.corners.size());
                    up += spot.up / double(patch.corners.size());
                    along += corner.across * spot.across + corner.up * spot.up;
                    aside += corner.across * spot.up - corner.up * spot.across;
                }
                const double length = std::hypot(along, aside);
                if (length == 0) continue;
                along /= length, aside /= length;
                for (const Patch::Corner& corner : patch.corners) {
                    Spot& spot = spots[size_t(corner.spot)];
                    spot.across = across + along * corner.across - aside * corner.up;
                    spot.up = up + aside * corner.across + along * corner.up;
                }
            }
            for (const auto& [one, other] : seams) {
                Spot &a = spots[size_t(one)], &b = spots[size_t(other)];
                a.up = b.up = (a.up + b.up) / 2;
            }
        }
    }

    // Each piece in the middle of its half of the picture, all in the same scale.
    void Spread() {
        Span across[kPieces], up[2];
        for (const Spot& spot : spots) {
            across[spot.piece].Add(spot.across);
            up[spot.piece / 2].Add(spot.up);
        }
        double size = up[0].Length() + up[1].Length();
        for (const Span& span : across) size = std::max(size, 2 * span.Length());

        const int before = int(mesh.textures.size());
        for (const Spot& spot : spots) {
            const Span &wide = across[spot.piece], &high = up[spot.piece / 2];
            const double below = spot.piece < kLeftTube ? up[1].Length() : 0;
            mesh.textures.push_back({(spot.piece % 2 ? 0.75 : 0.25) + (spot.across - (wide.low + wide.high) / 2) / size,
                                     (below + spot.up - high.low) / size});
        }
        for (BodyMesh::Face* face : faces)
            for (BodyMesh::Corner& corner : face->corners) corner.texture += before;
    }

  private:
    const Vec& FirstPoint(const BodyMesh::Face& face) const { return mesh.points[size_t(face.corners[0].point)]; }
    Limb LimbOf(const BodyMesh::Face& face) const { return ::LimbOf(mesh.parts[size_t(face.part)]); }

    Patch PatchOf(const BodyMesh::Face& face) const {
        const auto point = [&](size_t i) { return mesh.points[size_t(face.corners[i % face.corners.size()].point)]; };
        Vec middle, normal;
        for (size_t i = 0; i < face.corners.size(); ++i) {
            middle += point(i) / double(face.corners.size());
            normal += Cross(point(i), point(i + 1));
        }
        const Vec up = Normalized(Cross(normal, point(1) - point(0))), across = Normalized(Cross(up, normal));
        Patch patch;
        for (size_t i = 0; i < face.corners.size(); ++i) {
            const Vec way = point(i) - middle;
            patch.corners.push_back({face.corners[i].texture, Dot(way, across), Dot(way, up)});
        }
        return patch;
    }

    // Roughly where a point of the face comes to lie. Sleeves and shoes are tubes, open below.
    Spot Outlined(const BodyMesh::Face& face, const Vec& p, int& turns) const {
        constexpr double kSeam = -1, kDepth = 12, kRadius = 6, kTurn = 2 * std::numbers::pi;
        const Vec& first = FirstPoint(face);
        const Limb limb = LimbOf(face);
        const Vec& middle = middles.at(limb);
        if (limb == Limb::Arm || limb == Limb::Foot) {
            const auto angle = [&](const Vec& place) {
                return std::atan2(limb == Limb::Arm ? middle.z - place.z : std::abs(place.x) - middle.x,
                                  place.y - middle.y);
            };
            turns = int(std::lround((angle(first) - angle(p)) / kTurn));
            const double around = kRadius * (angle(p) + turns * kTurn), up = limb == Limb::Arm ? -std::abs(p.x) : -p.z;
            return first.x > 0 ? Spot{kLeftTube, around, up} : Spot{kRightTube, -around, up};
        }
        const double aside = p.x - (limb == Limb::Leg ? std::copysign(middle.x, first.x) : 0);
        const auto across = [&](double depth) { return p.x + 0.8 * aside * (1 - depth / kDepth); };
        return first.z > kSeam ? Spot{kFront, across(p.z), p.y} : Spot{kBack, -across(-p.z), p.y};
    }

    BodyMesh& mesh;
    std::vector<BodyMesh::Face*> faces;
    std::map<Limb, Vec> middles;
    std::vector<Spot> spots;
    std::vector<Patch> patches;
    std::vector<std::pair<int, int>> seams;  // spots of the same point
};

}  // namespace

void LayFlat(BodyMesh& mesh, const std::vector<std::string>& materials) {
    Cloth cloth(mesh, materials);
    cloth.Cut();
    cloth.Settle();
    cloth.Spread();
}
