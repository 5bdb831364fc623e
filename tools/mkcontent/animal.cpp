#include "tools/mkcontent/animal.h"

#include "tools/mkcontent/dice.h"
#include "tools/mkcontent/field_skin.h"
#include "tools/mkcontent/png_file.h"

namespace {

constexpr double kPi = std::numbers::pi;

Vec VecAt(const std::vector<double>& list, size_t first) {
    return {list.at(first), list.at(first + 1), list.at(first + 2)};
}

class Animal {
    using Row = std::vector<BodyMesh::Corner>;

  public:
    explicit Animal(const BodyTable& table)
        : body(table), field(table), low(VecAt(body.List("space"), 0)), high(VecAt(body.List("space"), 3)) {}

    BodyMesh Run() {
        mesh = SkinOfField(field, low, high, body["cell"]);
        for (const Vec& p : mesh.points)
            mesh.textures.push_back({(p.z - low.z) / (high.z - low.z), (p.y - low.y) / (high.y - low.y)});
        for (BodyMesh::Face& face : mesh.faces) {
            Vec middle;
            for (BodyMesh::Corner& corner : face.corners) {
                corner.texture = corner.point;
                middle += mesh.points[size_t(corner.point)] / 4;
            }
            face.part = PartAt(middle);
            face.material = mesh.MaterialNumber(middle.y < body["hooves"] ? "hooves" : "hide");
        }
        for (double side : {1, -1}) {
            AddEye(side);
            AddMane(body.List("mane"), side);
            AddMane(body.List("forelock"), side);
        }
        AddTail();
        return std::move(mesh);
    }

  private:
    // From the root outwards, into the first part beyond whose cut the place lies.
    int PartAt(const Vec& p) {
        const Vec left = {std::abs(p.x), p.y, p.z};
        const JointRow* part = &body.joints.at(0);
        for (const JointRow& joint : body.joints)
            if (joint.parent == part->name && joint.cut && Dot(left - (*joint.cut)[0], (*joint.cut)[1]) > 0)
                part = &joint;
        return mesh.PartNumber((!part->isPaired ? "" : p.x > 0 ? "l" : "r") + part->name);
    }

    void AddEye(double side) {
        constexpr int kAround = 12, kUp = 8;
        const std::vector<double>& eye = body.List("eye");
        const Vec centre = AboveSkin(field, Times(VecAt(eye, 0), {side, 1, 1}), -eye.at(4));
        Row before;
        for (int j = 0; j <= kUp; ++j) {
            Row row;
            const double up = kPi * (0.01 + 0.98 * j / kUp);
            for (int i = 0; i < kAround; ++i) {
                const double around = 2 * kPi * i / kAround;
                const Vec out = {std::sin(around) * std::sin(up), -std::cos(up), std::cos(around) * std::sin(up)};
                row.push_back(mesh.AddCorner(centre + out * eye[3], {0, 0}));
            }
            row.push_back(row[0]);
            if (j > 0) mesh.AddStrip(before, row, PartAt(centre), mesh.MaterialNumber("pupil"));
            before = row;
        }
    }

    // Locks that grow along a line and fall over one side. The list: how many, their length, the way they fall, the
    // line.
    void AddMane(const std::vector<double>& list, double side) {
        constexpr int kSteps = 6;
        constexpr size_t kLine = 5;
        const size_t pieces = (list.size() - kLine) / 3 - 1;
        for (int lock = 0; lock < int(list[0]); ++lock) {
            const double share = (lock + 0.5) / list[0], at = share * double(pieces);
            const size_t piece = kLine + 3 * size_t(at);
            Vec p = Mix(VecAt(list, piece), VecAt(list, piece + 3), at - std::floor(at)) + Vec{0.2 * side, 0, 0};
            const int part = PartAt(p);
            const double length = list[1] * dice(0.7, 1.1) * Mix(0.45, 1.0, Smooth(0, 0.3, share));
            const double height = dice(0.8, 2), left = dice(0, 0.9);
            const Vec fall = Times(VecAt(list, 2), {side, 1, 1}) + Vec{0, 0, dice(-0.12, 0.12)};
            Row before;
            for (int step = 0; step <= kSteps; ++step) {
                const double t = double(step) / kSteps, half = 2.2 * std::sqrt(1.002 - t * t);
                p = AboveSkin(field, p, 0);
                const Vec up = Normalized(AboveSkin(field, p, 1) - p), way = Normalized(fall - up * Dot(fall, up));
                const Vec middle = p + up * (height * (1.6 - 1.3 * t)) - Vec{step ? 0 : 1.5 * side, 0, 0};
                Row row;
                for (int edge : {-1, 0, 1})
                    row.push_back(mesh.AddCorner(middle + Cross(up, way) * (half * edge) - up * (edge ? half / 3 : 0),
                                                 {left + 0.04 * (edge + 1), 1 - t}));
                if (step > 0) mesh.AddStrip(row, before, part, mesh.MaterialNumber("mane"));
                before = row;
                p += way * (length / kSteps);
            }
        }
    }

    // A ridged tube along the parts that bend as a curve.
    void AddTail() {
        constexpr int kAround = 32, kRingsEach = 6;
        std::vector<const JointRow*> bones;
        for (const JointRow& joint : body.joints)
            if (joint.isCurve) bones.push_back(&joint);
        const Curve radius = Curve::FromPairs(body.List("tail.radius"));
        const auto jointAt = [&](size_t i) {
            return i < bones.size() ? bones[i]->centre : VecAt(body.List("tail.tip"), 0);
        };
        const int rings = int(bones.size()) * kRingsEach;
        Row before;
        for (int ring = 0; ring <= rings; ++ring) {
            const size_t bone = size_t(std::max(ring - 1, 0) / kRingsEach);
            const double t = double(ring) / rings, share = double(ring) / kRingsEach - double(bone);
            const Vec way = Normalized(jointAt(bone + 1) - jointAt(bone)), back = Cross({1, 0, 0}, way);
            Row row;
            for (int i = 0; i < kAround; ++i) {
                const double around = 2 * kPi * i / kAround, strand = Mottle({1.0 * i, 2 * t, 0});
                const Vec out = Vec{0.8 * std::cos(around), 0, 0} + back * std::sin(around);
                const Vec ragged = way * (9 * strand * Smooth(0.7, 1, t));
                row.push_back(mesh.AddCorner(
                    Mix(jointAt(bone), jointAt(bone + 1), share) + out * (radius(t) * (1 + 0.25 * strand)) + ragged,
                    {std::abs(2.0 * i / kAround - 1), 1 - t}));
            }
            row.push_back(row[0]);
            if (ring > 0) mesh.AddStrip(row, before, mesh.PartNumber(bones[bone]->name), mesh.MaterialNumber("mane"));
            before = row;
        }
    }

    const BodyTable& body;
    const BodyField field;
    const Vec low, high;
    BodyMesh mesh;
    Dice dice;
};

}  // namespace

BodyModel MakeAnimal(const BodyTable& body) {
    return {.mesh = Animal(body).Run()};
}

void SaveCoatTexture(const std::string& path, const BodyTable& body) {
    constexpr int kSize = 512;
    const Vec low = VecAt(body.List("space"), 0), high = VecAt(body.List("space"), 3);
    const std::vector<double>& spots = body.List("dark");
    SavePng(path, kSize, kSize, [&](int column, int row) {
        const double y = Mix(high.y, low.y, (row + 0.5) / kSize), z = Mix(low.z, high.z, (column + 0.5) / kSize);
        Vec colour = Vec{1, 1, 1} * (0.92 + 0.04 * Mottle({y / 9, z / 9, 0}) + 0.025 * Mottle({y, z / 2, 3}));
        for (size_t i = 0; i + 4 < spots.size(); i += 5) {
            const double s = std::hypot((y - spots[i]) / spots[i + 2], (z - spots[i + 1]) / spots[i + 3]);
            colour = Times(colour, Mix(Vec{1, 1, 1}, Vec{0.2, 0.3, 0.45}, spots[i + 4] * Smooth(1, 0.55, s)));
        }
        return colour;
    });
}
