#include "tools/mkcontent/body_model.h"

#include "tools/mkcontent/body_net.h"
#include "tools/mkcontent/face_features.h"
#include "tools/mkcontent/face_morphs.h"
#include "tools/mkcontent/hair.h"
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
        AddEyeballs(model.mesh, body);
        AddMorphs();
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
        const double nearest = body["thighs"];
        left.assign(net.points.size(), -1);
        right = left;
        for (size_t i = 0; i < net.points.size(); ++i) {
            if (!isUsed[i]) continue;
            const NetPoint& point = net.points[i];
            const bool isInMiddle = point.IsInMiddle();
            Vec place = point.p;
            place.x = isInMiddle ? 0 : std::max(place.x, nearest);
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
                if (isRight) std::reverse(copy.corners.begin() + 1, copy.corners.end());
                StartWhereItBendsInwards(copy);
                model.mesh.faces.push_back(std::move(copy));
            }
        }
    }

    // The view cuts a face into triangles from its first corner.
    void StartWhereItBendsInwards(BodyMesh::Face& face) const {
        if (face.corners.size() != 4) return;
        const auto place = [&](size_t corner) { return model.mesh.points[size_t(face.corners[corner % 4].point)]; };
        const Vec normal = Cross(place(2) - place(0), place(3) - place(1));
        for (size_t i = 0; i < 4; ++i) {
            if (Dot(Cross(place(i) - place(i + 3), place(i + 1) - place(i)), normal) >= 0) continue;
            std::rotate(face.corners.begin(), face.corners.begin() + long(i), face.corners.end());
            return;
        }
    }

    int AddPoint(const Vec& place) {
        model.mesh.points.push_back(place);
        return int(model.mesh.points.size()) - 1;
    }

    void AddMorphs() {
        for (const NetMorph& moved : MakeFaceMorphs(net)) {
            FaceMorph& morph = model.morphs.emplace_back(FaceMorph{moved.name, {}});
            for (size_t i = 0; i < net.points.size(); ++i) {
                if (left[i] < 0) continue;
                AddDelta(morph, left[i], moved.moves[0][i]);
                if (right[i] != left[i]) AddDelta(morph, right[i], Mirrored(moved.moves[1][i]));
            }
        }
    }

    void AddDelta(FaceMorph& morph, int point, const Vec& plainMove) const {
        constexpr double kUnseen = 2e-3;
        if (Length(plainMove) < kUnseen) return;
        const Vec& p = model.mesh.points[size_t(point)];
        morph.deltas.push_back({point, proportions(p + plainMove) - proportions(p)});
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
            if (name == "Eye") continue;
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
                        const double spread = turn * row.focus / (1 + 2 * (row.focus - 1) * std::abs(turn));
                        const double u = std::clamp(0.5 + spread, 0.0, 1.0), v = (height - low) / (high - low);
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
};

}  // namespace

BodyModel MakeBody(const BodyTable& body) {
    BodyNet net(body);
    PlacePoints(net);
    InsertRings(net);
    DrawSmooth(net);
    Dress(net);
    AddFeatures(net);
    BodyMesh oldMesh = Finishing(net).Run().mesh;
    RefineKnuckles(net);
    BodyModel model = Finishing(net).Run();
    model.oldMesh = std::move(oldMesh);
    model.hair = CombFineHair(body, net.field);
    model.oldHair = CombHair(body, net.field);
    model.oldLining = LineHair(body, net.field);
    const Proportions proportions(body);
    for (BodyMesh* mesh : {&model.hair, &model.oldHair, &model.oldLining})
        for (Vec& point : mesh->points) point = proportions(point);
    return model;
}
