#include "tools/mkcontent/body_model.h"

#include "tools/mkcontent/body_net.h"
#include "tools/mkcontent/hair_locks.h"
#include "tools/mkcontent/proportions.h"
#include "tools/mkcontent/relaxation.h"

namespace {

constexpr double kPi = std::numbers::pi;

void DrawSmooth(BodyNet& net) {
    const NetSizes& s = net.size;
    const int rounds = net.body.Int("relax");
    Relaxation relaxation(net);
    relaxation.ToSkin(6);
    relaxation.Run(rounds, [&](const NetPoint& p) { return p.j <= s.jawRow; });
    relaxation.Run(rounds * 4 / 3, [&](const NetPoint& p) {
        return (p.j == s.shoulderRow && p.i < s.halfWidth) || (p.j == s.jawRow && p.k > s.neckFront);
    });
    relaxation.Run(rounds, [&](const NetPoint& p) { return p.j > s.jawRow && (p.p.z < 6 || p.p.y > 178); });
    relaxation.Run(net.body.Int("nose.relax"), [&](const NetPoint& p) {
        return p.j > s.jawRow && std::abs(p.p.x) < 2.3 && p.p.z > 9.5 && p.p.y > 166.8 && p.p.y < 173;
    });
    relaxation.Run(net.body.Int("face.relax"), [&](const NetPoint& p) { return p.j > s.jawRow; });
}

class Finishing {
  public:
    explicit Finishing(const BodyNet& bodyNet) : net(bodyNet), body(net.body), proportions(body) {}

    BodyModel Run() {
        CopyBothSides();
        AddEyeball(false);
        AddEyeball(true);
        AddMorphs();
        AddHair();
        AddTexturePlaces();
        model.plainPoints = model.mesh.points;
        for (Vec& point : model.mesh.points) point = proportions(point);
        return std::move(model);
    }

  private:
    void CopyBothSides() {
        std::vector<bool> isUsed(net.points.size());
        for (const NetFace& face : net.faces)
            for (int corner = 0; corner < face.Corners() && !face.isRemoved; ++corner)
                isUsed[size_t(face.points[size_t(corner)])] = true;
        left.assign(net.points.size(), -1);
        right = left;
        for (size_t i = 0; i < net.points.size(); ++i) {
            if (!isUsed[i]) continue;
            const NetPoint& point = net.points[i];
            const bool isInMiddle = point.IsInMiddle();
            Vec place = point.p;
            place.x = isInMiddle ? 0 : std::max(place.x, 0.02);  // thighs in cloth touch, but don't cross
            left[i] = right[i] = AddPoint(place);
            if (!isInMiddle) right[i] = AddPoint(Mirrored(place));
        }

        BodyMesh& mesh = model.mesh;
        mesh.materials = net.materials;
        // Middle, left, right: the order of the parts in the file.
        for (char first : {'-', 'l', 'r'})
            for (const std::string& name : net.parts)
                if ((name[0] == 'l') == (first != '-')) mesh.PartNumber(first == 'r' ? "r" + name.substr(1) : name);
        for (bool isRight : {false, true}) {
            for (const NetFace& face : net.faces) {
                if (face.isRemoved) continue;
                const std::string& part = net.parts[size_t(face.part)];
                BodyMesh::Face copy;
                copy.part = mesh.PartNumber(isRight && part[0] == 'l' ? "r" + part.substr(1) : part);
                copy.material = face.material;
                for (int corner = 0; corner < face.Corners(); ++corner)
                    copy.corners.push_back({(isRight ? right : left)[size_t(face.points[size_t(corner)])], -1});
                if (isRight) std::reverse(copy.corners.begin(), copy.corners.end());
                model.mesh.faces.push_back(std::move(copy));
            }
        }
    }

    int AddPoint(const Vec& place) {
        model.mesh.points.push_back(place);
        return int(model.mesh.points.size()) - 1;
    }

    void AddEyeball(bool isRight) {
        constexpr int kMeridians = 20;
        const double radius = body["eye.r"], pupil = std::asin(body["pupil"] / 2 / radius),
                     iris = std::asin(body["iris"] / 2 / radius);
        const double angles[] = {pupil, Mix(pupil, iris, 0.62), iris, 0.75, 1.05, 1.4, 1.8, 2.3, 2.8};
        const Vec centre = {body["eye.x"], body["eye.y"], body["eye.z"]};
        BodyMesh& mesh = model.mesh;
        const int head = mesh.PartNumber("head");
        const auto place = [&](double angle, int meridian) {
            const double around = 2 * kPi * meridian / kMeridians;
            const double bulge = angle < iris ? 0.03 * (1 - angle / iris) : 0;
            Vec p =
                centre + Vec{std::sin(angle) * std::cos(around), std::sin(angle) * std::sin(around), std::cos(angle)} *
                             (radius + bulge);
            return AddPoint(isRight ? Mirrored(p) : p);
        };
        const auto add = [&](std::vector<int> points, const char* material) {
            BodyMesh::Face face = {{}, head, mesh.MaterialNumber(material)};
            if (isRight) std::reverse(points.begin(), points.end());
            for (int point : points) face.corners.push_back({point, -1});
            mesh.faces.push_back(std::move(face));
        };
        std::vector<int> inner;
        const int middle = place(0, 0);
        for (double angle : angles) {
            std::vector<int> ring;
            for (int meridian = 0; meridian < kMeridians; ++meridian) ring.push_back(place(angle, meridian));
            for (size_t m = 0; m < kMeridians; ++m) {
                const size_t next = (m + 1) % kMeridians;
                if (!inner.empty()) {
                    add({inner[m], ring[m], ring[next], inner[next]}, angle <= iris ? "iris" : "eyeBall");
                } else if (m % 2 == 0) {
                    add({middle, ring[m], ring[next], ring[(m + 2) % kMeridians]}, "pupil");
                }
            }
            inner = ring;
        }
    }

    // ---- Faces ----

    void AddMorphs() {
        for (const MorphRow& row : body.morphs) {
            const bool isOneSided = row.name == "Worry";
            for (const char* side : isOneSided ? std::vector{" Left", " Right"} : std::vector{""}) {
                const std::string name = row.name + side;
                const bool isRight = name.ends_with("Right");
                std::vector<Vec>& moves = MovesOf(name);
                for (bool isMirrored : {false, true}) {
                    if (isOneSided ? isMirrored != isRight : isMirrored && !row.isMirrored) continue;
                    Apply(row, isMirrored, moves);
                }
            }
        }
        for (bool isRight : {false, true}) CloseLid(isRight, MovesOf(isRight ? "Blink Right" : "Blink Left"));
        for (auto& [name, moves] : allMoves) {
            FaceMorph& morph = model.morphs.emplace_back(FaceMorph{name, {}});
            for (size_t i = 0; i < moves.size(); ++i) {
                const Vec& p = model.mesh.points[i];
                if (moves[i] == Vec{}) continue;
                const Vec move = proportions(p + moves[i]) - proportions(p);
                if (Length(move) > 1e-4) morph.deltas.push_back({int(i), move});
            }
        }
    }

    std::vector<Vec>& MovesOf(const std::string& name) {
        for (auto& [known, moves] : allMoves)
            if (known == name) return moves;
        return allMoves.emplace_back(name, std::vector<Vec>(model.mesh.points.size())).second;
    }

    void Apply(const MorphRow& row, bool isMirrored, std::vector<Vec>& moves) const {
        Vec centre = row.centre;
        if (row.anchor == "mouth") {
            centre.x *= body["mouth.w"] / 2.5;
            centre.y += body["mouth.y"];
        } else {
            centre.y += body.List("brow").at(1);
        }
        centre.z += net.field.CastIn({centre.x, centre.y, 40}, {0, 0, -1}).z;
        for (size_t i = 0; i < net.points.size(); ++i) {
            const NetPoint& point = net.points[i];
            if (left[i] < 0 || point.isTooth || point.p.y < 155) continue;
            double share = 1;
            if (row.side != "all") {
                const bool isOnRing = point.isInserted && std::abs(point.p.x) <= body["mouth.w"] * 1.01 &&
                                      point.mouthSide == 0 && std::abs(point.p.y - body["mouth.y"]) < 0.2;
                const int side = point.mouthSide               ? point.mouthSide
                                 : isOnRing                    ? 0
                                 : point.p.y > body["mouth.y"] ? 1
                                                               : -1;
                share = side == 0 ? 0.5 : (side > 0) == (row.side == "up") ? 1 : 0;
            }
            for (bool isRight : {false, true}) {
                if (isRight && right[i] == left[i]) continue;
                // The move of a point on the right is the mirrored move of its twin.
                const Vec from = isMirrored != isRight ? Mirrored(centre) : centre;
                const double s = Length(Over(point.p - from, row.radii));
                if (s >= 1) continue;
                const Vec offset = isMirrored != isRight ? Mirrored(row.offset) : row.offset;
                const Vec move = offset * (share * std::pow(1 - s * s, 3));
                moves[size_t((isRight ? right : left)[i])] += isRight ? Mirrored(move) : move;
            }
        }
    }

    // The upper lid glides over the ball to the lower one.
    void CloseLid(bool isRight, std::vector<Vec>& moves) const {
        const Vec centre = {body["eye.x"], body["eye.y"], body["eye.z"]};
        for (const auto& [points, share] : net.eyelids) {
            const size_t count = points.size();
            for (size_t n = count / 2 + 1; n < count; ++n) {
                const Vec from = net.points[size_t(points[n])].p - centre,
                          to = net.points[size_t(points[count - n])].p - centre;
                const Vec direction = Normalized(Mix(Normalized(from), Normalized(to), share));
                const double distance = Mix(Length(from), Length(to), share) + 0.05 * share;
                const Vec move = direction * distance - from;
                moves[size_t((isRight ? right : left)[size_t(points[n])])] = isRight ? Mirrored(move) : move;
            }
        }
    }

    void AddHair() {
        model.skinPoints = model.mesh.points.size();
        HairStyle style;
        style.steps = 5;
        style.comb = HairStyle::Comb(body.Int("locks.comb"));
        style.locks = body.Int("locks");
        style.length = body["locks.length"];
        style.width = body["locks.width"];
        style.height = body["locks.height"];
        style.lift = body["locks.lift"];
        style.volume = body["locks.volume"];
        AddLocks(model.mesh, model.mesh.PartNumber("head"), model.mesh.MaterialNumber("hair"), body, net.field, style);
    }

    // ---- Texture ----

    // Each part is unrolled around its axis into its own place on the sheet.
    void AddTexturePlaces() {
        BodyMesh& mesh = model.mesh;
        for (int part = 0; part < int(mesh.parts.size()); ++part) {
            std::string name = mesh.parts[size_t(part)];
            const bool isPaired = std::isupper(static_cast<unsigned char>(name[1])),
                       isRight = isPaired && name[0] == 'r';
            if (isPaired) name = name.substr(1);
            const TextureRow row = RowFor(name);
            const Vec along = Normalized(row.to - row.from),
                      middle = Normalized(row.middle - along * Dot(row.middle, along)), side = Cross(along, middle);
            struct Unrolled {
                double turn, height;
            };
            const auto unroll = [&](Vec p) {
                if (isRight) p.x = -p.x;
                const Vec q = p - row.from;
                const double height = Dot(q, along);
                const Vec across = q - along * height;
                return Unrolled{std::atan2(Dot(across, side), Dot(across, middle)) / (2 * kPi),
                                height - row.cap * Length(across)};
            };
            double low = 1e9, high = -1e9;
            for (const BodyMesh::Face& face : mesh.faces) {
                if (face.part != part || face.corners[0].texture >= 0) continue;
                for (const BodyMesh::Corner& corner : face.corners) {
                    const double height = unroll(mesh.points[size_t(corner.point)]).height;
                    low = std::min(low, height);
                    high = std::max(high, height);
                }
            }
            std::map<std::pair<int, int>, int> known;  // by point and side of the seam
            for (BodyMesh::Face& face : mesh.faces) {
                if (face.part != part || face.corners[0].texture >= 0) continue;
                Vec centre;
                for (const BodyMesh::Corner& corner : face.corners)
                    centre += mesh.points[size_t(corner.point)] / double(face.corners.size());
                const double middleTurn = unroll(centre).turn;
                for (BodyMesh::Corner& corner : face.corners) {
                    auto [turn, height] = unroll(mesh.points[size_t(corner.point)]);
                    turn += std::round(middleTurn - turn);
                    const auto [entry, isNew] =
                        known.try_emplace({corner.point, int(std::lround(turn * 8))}, int(mesh.textures.size()));
                    if (isNew) {
                        const double u = std::clamp(0.5 + turn, 0.0, 1.0), v = (height - low) / (high - low);
                        const double across = Mix(row.place[0], row.place[2], u);
                        mesh.textures.push_back({isRight ? 1 - across : across, Mix(row.place[1], row.place[3], v)});
                    }
                    corner.texture = entry->second;
                }
            }
        }
    }

    TextureRow RowFor(const std::string& name) const {
        for (const TextureRow& row : body.textures)
            if (row.part == name) return row;
        static constexpr std::pair<const char*, const char*> kFingers[] = {{"Thumb", "digit.thumb"},
                                                                           {"Index", "digit.index"},
                                                                           {"Mid", "digit.mid"},
                                                                           {"Ring", "digit.ring"},
                                                                           {"Pinky", "digit.pinky"}};
        for (int finger = 0; finger < 5; ++finger) {
            if (!name.starts_with(kFingers[finger].first)) continue;
            const std::vector<double>& bone = body.List(kFingers[finger].second);
            const size_t phalanx = size_t(name.back() - '1'), at = 3 * phalanx;
            TextureRow row = {
                name, {bone[at], bone[at + 1], bone[at + 2]}, {bone[at + 3], bone[at + 4], bone[at + 5]}, {0, 1, 0}};
            row.cap = phalanx == 2 ? 0.6 : 0;
            const double u = 0.64 + 0.02 * finger, v = 0.01 + 0.05 * double(phalanx);
            row.place = {u, v, u + 0.018, v + 0.045};
            return row;
        }
        throw std::runtime_error("no place on the texture for " + name);
    }

    const BodyNet& net;
    const BodyTable& body;
    Proportions proportions;
    BodyModel model;
    std::vector<int> left, right;  // numbers in the whole mesh of the net's points
    std::vector<std::pair<std::string, std::vector<Vec>>> allMoves;
};

}  // namespace

BodyModel MakeBody(const BodyTable& body) {
    BodyNet net(body);
    PlacePoints(net);
    InsertRings(net);
    DrawSmooth(net);
    Dress(net);
    return Finishing(net).Run();
}
