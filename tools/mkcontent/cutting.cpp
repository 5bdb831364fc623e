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
struct Thread {
    int from = 0, to = 0;  // spots
    double length = 0;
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
                for (const BodyMesh::Corner* other = face->corners.data(); other != &corner; ++other) {
                    const Vec way = mesh.points[size_t(corner.point)] - mesh.points[size_t(other->point)];
                    threads.push_back({corner.texture, other->texture, std::sqrt(Dot(way, way))});
                }
            }
        }
        const std::pair<const std::tuple<int, int, int>, int>* last = nullptr;
        for (const auto& entry : known) {
            const auto& [point, piece, turns] = entry.first;
            if (last && std::get<0>(last->first) == point && std::get<1>(last->first) / 2 == piece / 2)
                seams.push_back({last->second, entry.second});
            last = &entry;
        }
    }

    // Pulls and pushes until the distances are those on the body. Both sides of a seam stay at the same height, so that
    // stripes meet there.
    void Settle() {
        constexpr int kRounds = 400;
        for (int round = 0; round < kRounds; ++round) {
            for (const Thread& thread : threads) {
                Spot &a = spots[size_t(thread.from)], &b = spots[size_t(thread.to)];
                const double across = b.across - a.across, up = b.up - a.up, now = std::hypot(across, up);
                if (now == 0) continue;
                const double share = (thread.length / now - 1) / 2;
                a.across -= share * across, b.across += share * across;
                a.up -= share * up, b.up += share * up;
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
    std::vector<Thread> threads;
    std::vector<std::pair<int, int>> seams;  // spots of the same point
};

}  // namespace

void LayFlat(BodyMesh& mesh, const std::vector<std::string>& materials) {
    Cloth cloth(mesh, materials);
    cloth.Cut();
    cloth.Settle();
    cloth.Spread();
}
