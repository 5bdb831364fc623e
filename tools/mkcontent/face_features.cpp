#include "tools/mkcontent/face_features.h"

#include "tools/mkcontent/body_net.h"
#include "tools/mkcontent/dice.h"
#include "tools/mkcontent/png_file.h"

namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kIrisOnPicture = 0.22;  // its radius

class Features {
    using Carrier = NetPoint::Carrier;

  public:
    explicit Features(BodyNet& bodyNet) : net(bodyNet), body(net.body), head(net.PartNumber("head")) {}

    void Run() {
        AddEyebrow();
        AddLashes();
        AddTeeth(Carrier::Skull, -0.22, 0.8, 0.8);
        AddTeeth(Carrier::Jaw, -0.3, -0.95, 1.1);
        AddTongue();
    }

  private:
    Vec OnFace(double x, double y) const { return net.field.CastIn({x, y, 40}, {0, 0, -1}); }

    int Add(const Vec& place, Carrier carrier = Carrier::Skin) {
        NetPoint point;
        point.p = place;
        point.isInserted = true;
        point.isInMiddle = place.x == 0;
        point.carrier = carrier;
        return net.AddPoint(point);
    }

    // Columns run to the left, rows upwards.
    void AddGrid(int columns, int rows, const char* material, const std::function<int(int column, int row)>& add) {
        std::vector<int> points;
        for (int row = 0; row <= rows; ++row)
            for (int column = 0; column <= columns; ++column) points.push_back(add(column, row));
        const auto at = [&](int column, int row) { return points[size_t(row * (columns + 1) + column)]; };
        for (int j = 0; j < rows; ++j)
            for (int i = 0; i < columns; ++i)
                net.faces.push_back(
                    {{at(i, j), at(i + 1, j), at(i + 1, j + 1), at(i, j + 1)}, head, net.MaterialNumber(material)});
    }

    // Single hairs over a closed sheet, which some of them make, so that no style lets the skin shine through. They
    // stand up beside the nose and lie down further out.
    void AddEyebrow() {
        constexpr int kEachColumn = 6, kInSheet = 2;
        const int hairs = body.Int("brow.hairs"), columns = hairs / kEachColumn;
        for (int i = 0; i < hairs; ++i) {
            const int column = i / kEachColumn, place = i % kEachColumn;
            if (place < kInSheet && column < columns) {
                AddHalfOfBrowColumn(double(column) / columns, double(column + 1) / columns, place == 0);
            } else {
                AddBrowHair((i + 0.5) / hairs);
            }
        }
    }

    double BrowPlace(double share) const { return std::pow(share, 1.2); }

    void AddHalfOfBrowColumn(double from, double to, bool isLower) {
        constexpr double kAboveSkin = 0.05;
        const auto add = [&](double share, bool isUpper) {
            const double along = BrowPlace(share);
            const double inset = 0.12 + 0.28 * Smooth(0.15, 0, along) + 0.3 * Smooth(0.8, 1, along);
            const double x = Mix(brow.lower.First() + 0.15, brow.lower.Last() - 0.1, along);
            return AddAboveSkin(x, Mix(brow.lower(x), brow.upper(x), isUpper ? 1 - inset : inset), kAboveSkin);
        };
        const int first = add(from, true), second = add(isLower ? from : to, false), third = add(to, !isLower);
        net.faces.push_back({{first, second, third, -1}, head, net.MaterialNumber("eyeBrows")});
    }

    void AddBrowHair(double share) {
        constexpr double kLength = 0.55, kHalfWidth = 0.03, kAboveSkin = 0.07, kRoll = 0.02;
        const double along = BrowPlace(share), up = dice(0.12, 0.88), roll = dice(-kRoll, kRoll);
        const double x = Mix(brow.lower.First(), brow.lower.Last() - 0.3, along);
        const double y = Mix(brow.lower(x), brow.upper(x), up), slope = brow.upper(x + 0.5) - brow.upper(x);
        const double angle =
            1.1 * Smooth(0.25, 0, along) * (1 - 0.6 * up) + 0.4 * (up - 0.4) + std::atan(2 * slope) + dice(-0.12, 0.12);
        const double dx = std::cos(angle), dy = std::sin(angle), length = kLength * dice(0.6, 1);
        const auto add = [&](double forward, double aside, double above) {
            return AddAboveSkin(x + dx * forward - dy * aside, y + dy * forward + dx * aside, above);
        };
        net.faces.push_back({{add(0, kHalfWidth, kAboveSkin + roll), add(0, -kHalfWidth, kAboveSkin - roll),
                              add(length, 0, kAboveSkin), -1},
                             head,
                             net.MaterialNumber("eyeBrows")});
    }

    int AddAboveSkin(double x, double y, double above) {
        const Vec place = OnFace(x, y);
        return Add(place + Normalized(net.field.Gradient(place)) * above);
    }

    // They sweep up and outwards from the edge of the upper lid.
    void AddLashes() {
        constexpr int kEachEdge = 3;
        const std::vector<int> lid = net.eyelids.at(2).points;
        const size_t count = lid.size(), half = count / 2;
        const int material = net.MaterialNumber("lashes");
        for (size_t n = half; n + 2 < count; ++n) {
            const Vec outer = net.points[size_t(lid[n])].p, inner = net.points[size_t(lid[n + 1])].p;
            for (int i = 0; i < kEachEdge; ++i) {
                const double out = 1 - (double(n - half) + (i + 0.5) / kEachEdge) / double(half);
                const Vec a = Mix(outer, inner, double(i) / kEachEdge), b = Mix(outer, inner, (i + 1.6) / kEachEdge);
                const Vec way = Normalized(Vec{1.1 * out * out - 0.1, 0.62, 0.8});
                const Vec tip = (a + b) * 0.5 + way * (body["lashes"] * (0.3 + 0.7 * out) * dice(0.8, 1.1));
                const auto add = [&](const Vec& place, double share) {
                    const int number = Add(place);
                    net.points.back().lidPoint = lid[n + (2 * i > kEachEdge)];
                    net.points.back().lidShare = share;
                    return number;
                };
                net.faces.push_back({{add(b, 1), add(a, 1), add(tip, 1.45), -1}, head, material});
                net.faces.push_back({{add(a, 1), add(b, 1), add(tip, 1.45), -1}, head, material});
            }
        }
    }

    // Heights count from the line of the mouth.
    void AddTeeth(Carrier carrier, double edge, double root, double behindLips) {
        constexpr int kTeeth = 5, kAcross = 3;
        const double width = 1.12 * body["mouth.w"], line = body["mouth.y"];
        AddGrid(kTeeth * kAcross, 1, "teeth", [&](int column, int row) {
            const double share = double(column) / (kTeeth * kAcross), x = width * std::sin(share * 1.3) / std::sin(1.3);
            const double gap = column % kAcross == 0;
            const bool isEdge = (row == 0) == (edge < root);
            const double y = isEdge ? Mix(edge, root, 0.05 * gap + 0.5 * share * share * share) : root;
            return Add({x, line + y, OnFace(x, line).z - behindLips - 0.03 * gap - 0.9 * share * share * share},
                       carrier);
        });
    }

    void AddTongue() {
        constexpr int kAround = 6, kAlong = 6;
        const Vec centre = OnFace(0, body["mouth.y"]) + Vec{0, -0.7, -2.9}, radii = {1.5, 0.42, 1.6};
        AddGrid(kAlong, kAround, "tongue", [&](int column, int row) {
            const double back = kPi * (0.02 + 0.96 * column / kAlong), around = kPi * row / kAround;
            const double x = row % kAround == 0 ? 0 : std::sin(around);
            return Add(
                centre + Times(Vec{x * std::sin(back), -std::cos(around) * std::sin(back), std::cos(back)}, radii),
                Carrier::Tongue);
        });
    }

    BodyNet& net;
    const BodyTable& body;
    const BrowLines brow{body};
    const int head;
    Dice dice;
};

void AddEyeball(BodyMesh& mesh, const BodyTable& body, bool isRight) {
    constexpr int kMeridians = 24;
    const double radius = body["eye.r"], pupil = std::asin(body["pupil"] / 2 / radius),
                 iris = std::asin(body["iris"] / 2 / radius);
    const double angles[] = {pupil, Mix(pupil, iris, 0.35), Mix(pupil, iris, 0.7), iris, 0.75, 1.05, 1.4, 1.8, 2.3,
                             2.8};
    const Vec centre = {body["eye.x"], body["eye.y"], body["eye.z"]};
    const int part = mesh.PartNumber(isRight ? "rEye" : "lEye");
    const auto place = [&](double angle, int meridian) {
        const double around = 2 * kPi * meridian / kMeridians, c = std::cos(around), s = std::sin(around);
        const double bulge = 0.08 * std::max(1 - angle * angle / (iris * iris), 0.0);  // so that it catches the lamps
        const Vec p = centre + Vec{std::sin(angle) * c, std::sin(angle) * s, std::cos(angle)} * (radius + bulge);
        const double out = std::min(kIrisOnPicture * angle / iris, 0.49);
        return mesh.AddCorner(isRight ? Mirrored(p) : p, {0.5 + out * c, 0.5 + out * s});
    };
    const auto add = [&](std::vector<BodyMesh::Corner> corners, const char* material) {
        if (isRight) std::ranges::reverse(corners);
        mesh.faces.push_back({std::move(corners), part, mesh.MaterialNumber(material)});
    };
    std::vector<BodyMesh::Corner> inner;
    const BodyMesh::Corner middle = place(0, 0);
    for (double angle : angles) {
        std::vector<BodyMesh::Corner> ring;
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

}  // namespace

BrowLines::BrowLines(const BodyTable& body) {
    const std::vector<double>& brow = body.List("brow");
    std::vector<double> xs, low, high;
    for (size_t i = 0; i + 2 < brow.size(); i += 3) {
        xs.push_back(brow[i]);
        low.push_back(brow[i + 1]);
        high.push_back(brow[i + 2]);
    }
    lower = Curve(xs, low);
    upper = Curve(xs, high);
}

void AddFeatures(BodyNet& net) {
    Features(net).Run();
}

void AddEyeballs(BodyMesh& mesh, const BodyTable& body) {
    for (bool isRight : {false, true}) AddEyeball(mesh, body, isRight);
}

// Fibres and a dark rim for the iris; the white reddens towards the corners. The shade of the upper lid is painted in.
void SaveEyeTexture(const std::string& path) {
    constexpr int kSize = 128;
    SavePng(path, kSize, kSize, [](int column, int row) {
        const double x = (column + 0.5) / kSize - 0.5, y = 0.5 - (row + 0.5) / kSize;
        const double out = std::hypot(x, y) / kIrisOnPicture, lid = 1 - 0.4 * Smooth(0, 0.22, y);
        const double fibres = 0.84 + 0.16 * Mottle(Vec{x, y, 0} * (7 / std::hypot(x, y)) + Vec{0, 0, out});
        const Vec iris = Vec{1, 1, 1} * (fibres * (1 - 0.7 * Smooth(0.72, 0.98, out)));
        const Vec white = Mix(Vec{1, 1, 1}, Vec{0.86, 0.72, 0.70}, Smooth(1.5, 2.4, out));
        return Mix(iris, white, Smooth(0.98, 1.14, out)) * lid;
    });
}
