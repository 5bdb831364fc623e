#include "tools/mkcontent/hair_locks.h"

#include <png.h>

#include <stdexcept>

namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kLockTop = 0.74;  // of the texture

// The same numbers on every machine.
class Dice {
  public:
    double operator()(double low, double high) {
        state = state * 6364136223846793005u + 1442695040888963407u;
        return low + (high - low) * double(state >> 40) / double(1 << 24);
    }

  private:
    uint64_t state = 20;
};

// Of the ears, which the field lacks.
const Ellipsoid kEar = {{7.9, 171.6, -0.4}, {1.5, 3.9, 2.5}, {}};

class Combing {
  public:
    Combing(const BodyTable& table, const BodyField& head, const HairStyle& hair)
        : body(table), field(head), style(hair) {}

    void Run(BodyMesh& mesh, int part, int material) {
        std::vector<Vec> roots = Roots();
        for (const Vec& root : roots) Grow(mesh, part, material, root);
    }

  private:
    // Evenly over the hairy scalp, the lowest first: higher locks lie over them.
    std::vector<Vec> Roots() {
        std::vector<Vec> roots;
        const double inside = style.comb == HairStyle::Comb::Back ? 0.8 : 0;  // combed back, they start smoothly
        const double golden = kPi * (3 - std::sqrt(5.0));
        const int tries = style.locks * 3 / 2;  // not all fall on hair
        for (int i = 0; i < tries; ++i) {
            const double up = 1 - 1.5 * (i + 0.5) / tries, out = std::sqrt(1 - up * up), turn = golden * i;
            const double x = out * std::sin(turn);
            Vec root = field.Cast({0, 173, 0.5}, {std::abs(x), up, out * std::cos(turn)});
            root.x = std::copysign(root.x, x);
            if (root.y > HairlineAt(body, root) + inside) roots.push_back(root);
        }
        std::sort(roots.begin(), roots.end(), [](const Vec& a, const Vec& b) { return a.y < b.y; });
        return roots;
    }

    // What hair lies on: the body and perhaps the ears.
    double Distance(const Vec& place) const {
        const Vec p = {std::abs(place.x), place.y, place.z};  // the field describes the left half
        if (!style.coversEars) return field(p);
        return std::min(field(p), (Length(Over(p - kEar.centre, kEar.radii)) - 1) * kEar.radii.x);
    }
    Vec Up(const Vec& p) const {
        constexpr double kStep = 0.05;
        const double d = Distance(p);
        return Normalized(Vec{Distance(p + Vec{kStep, 0, 0}) - d, Distance(p + Vec{0, kStep, 0}) - d,
                              Distance(p + Vec{0, 0, kStep}) - d});
    }

    Vec Direction(const Vec& p, const Vec& up, double side) const {
        const double top = Smooth(0.5, 0.95, up.y) * Smooth(174, 177, p.y);  // neither ears nor shoulders
        Vec way;
        switch (style.comb) {
            case HairStyle::Comb::Parted:  // across the top, then down and back
                way = Mix(Vec{0, -1, -0.45}, Vec{side, 0.1, -0.55 + 0.4 * Smooth(0, 7, p.z)}, top);
                if (p.z < -4) way = Vec{0.15 * p.x, -1, -0.4};
                break;
            case HairStyle::Comb::Back:  // to a knot
                way = Vec{-0.12 * p.x, 168.5 - p.y, -11 - p.z} / 6;
                break;
            case HairStyle::Comb::Forward:  // from the crown over the forehead, and down
                way = Mix(Vec{0, -1, 0.3 * Smooth(-4, 2, p.z)}, Vec{0.2 * side, 0, p.z > -4 ? 1 : -0.7}, top);
                break;
            case HairStyle::Comb::Down:
                way = Mix(Vec{0, -1, -0.03 - 0.7 * Smooth(3, 8, p.z)}, Vec{side, 0, -0.7}, top);
                break;
        }
        return Normalized(way);
    }

    struct Strand {
        Vec root;
        double side, length, layer, bend, wave;  // side: of the parting
    };
    struct Line {
        std::vector<Vec> places, ups;
    };

    bool IsLong() const { return style.comb == HairStyle::Comb::Down; }

    void Grow(BodyMesh& mesh, int part, int material, Vec root) {
        const double side = root.x > style.parting ? 1 : -1;
        const bool isParted = style.comb == HairStyle::Comb::Parted || IsLong();
        if (isParted && std::abs(root.x - style.parting) < 1.6 && root.y > 178) root.x = style.parting + 0.2 * side;

        Strand strand = {root,
                         side,
                         style.length * dice(0.8, 1.2),
                         0.25 * Smooth(166, 183, root.y) + dice(-0.08, 0.08),
                         dice(-0.25, 0.25),
                         dice(0, 2 * kPi)};
        if (IsLong()) {  // in front it is shorter
            strand.length = root.y - style.end + 3 + dice(0, 6) - 5 * Smooth(0, 7, root.z);
        } else {  // cut where the skin begins
            constexpr int kFine = 16;
            const std::vector<Vec> places = Comb(strand, kFine).places;
            const double over = style.overhang * dice(0.3, 1.6);
            int end = 1;
            while (end < kFine && places[size_t(end)].y > HairlineAt(body, places[size_t(end)]) - over) ++end;
            strand.length *= double(end) / kFine;
            if (strand.length < 2) return;
        }
        AddLock(mesh, part, material, Comb(strand, style.steps),
                style.width * dice(0.8, 1.25) * Mix(0.5, 1.0, Smooth(168, 178, root.y)));
    }

    Line Comb(const Strand& strand, int steps) const {
        const double bending = IsLong() ? 1.6 : 1;  // short steps where long hair bends over the head
        Line line;
        Vec p = strand.root, way;
        for (int i = 0; i <= steps; ++i) {
            const Vec up = Up(p);
            const double t = double(i) / steps, top = Smooth(0.3, 0.95, up.y) * Smooth(174, 178, p.y);
            const double height = (style.height * (1 + style.volume * top) + strand.layer) * Smooth(-0.08, 0.3, t) +
                                  style.lift * std::sin(kPi * std::min(1.0, t * 1.1)) * top -
                                  (IsLong() ? 0 : 0.6 * style.height * t * t);
            const double gap = Distance(p) - height;
            // Long hair hangs free below the widest place of the head; the shoulders hide its tips.
            if (!IsLong() || p.y > 172 || (gap < 0 && p.y > 162)) p -= up * gap;
            line.places.push_back(p);
            line.ups.push_back(up);

            Vec next =
                Direction(p, up, strand.side) + Cross(up, Direction(p, up, strand.side)) * (strand.bend * (0.5 - t));
            if (IsLong() && p.y < 172) {  // waves, and closes in below the chin
                const double in = 0.3 * Smooth(164, 152, p.y);
                next += Vec{0.13 * std::sin(strand.wave + 6 * t) - in * p.x / 9, 0,
                            0.13 * std::cos(strand.wave + 7 * t) - in * Smooth(0, 6, p.z)};
            }
            if (gap < 1 && (!IsLong() || p.y > 162)) next = next - up * std::min(Dot(next, up), 0.0) * 0.9;
            way = i == 0 ? Normalized(next) : Normalized(way * 0.35 + next);
            p += way * (strand.length * (std::pow(double(i + 1) / steps, bending) - std::pow(t, bending)));
        }
        return line;
    }

    void AddLock(BodyMesh& mesh, int part, int material, const Line& strand, double width) {
        const auto& [line, ups] = strand;
        // Across, from edge to edge over the back, and closed below.
        static constexpr std::array<std::array<double, 2>, 4> kSection = {{{-1, -0.1}, {0, 0.9}, {1, -0.1}, {0, -0.5}}};
        constexpr size_t kSides = kSection.size();
        const double left = dice(0, 0.8), right = left + 0.18;
        const int first = int(mesh.points.size()), firstTexture = int(mesh.textures.size());
        Vec up = ups[0];
        for (size_t i = 0; i < line.size(); ++i) {
            const double t = double(i) / double(line.size() - 1);
            const Vec along = Normalized(line[std::min(i + 1, line.size() - 1)] - line[i == 0 ? 0 : i - 1]);
            up = Normalized(up * 0.4 + ups[i]);
            const Vec side = Normalized(Cross(along, up)), out = Cross(side, along);
            const double half = width / 2 * (0.25 + 0.75 * Smooth(0, 0.35, t)) * (1 - 0.88 * std::pow(t, 2.6));
            for (size_t k = 0; k < kSides; ++k) {
                const auto& [across, rise] = kSection[k];
                mesh.points.push_back(line[i] + side * (half * across) + out * (half * 0.24 * rise));
            }
            for (double u : {0.0, 0.5, 1.0, 0.5}) mesh.textures.push_back({Mix(left, right, u), kLockTop * (1 - t)});
        }
        const auto add = [&](std::vector<int> corners) {
            BodyMesh::Face face = {{}, part, material};
            for (int corner : corners) face.corners.push_back({first + corner, firstTexture + corner});
            mesh.faces.push_back(std::move(face));
        };
        const int sides = int(kSides), last = int(line.size() - 1) * sides;
        for (int row = 0; row < last; row += sides)
            for (int k = 0; k < sides; ++k)
                add({row + k, row + (k + 1) % sides, row + sides + (k + 1) % sides, row + sides + k});
        add({3, 2, 1, 0});
        add({last, last + 1, last + 2, last + 3});
    }

    const BodyTable& body;
    const BodyField& field;
    const HairStyle& style;
    Dice dice;
};

}  // namespace

double HairlineAt(const BodyTable& body, const Vec& p) {
    const std::vector<double>& line = body.List("hairline");
    const auto at = [&](double angle) {
        angle = std::min(std::abs(angle), 360 - std::abs(angle));
        size_t i = 0;
        while (i + 4 < line.size() && line[i + 2] < angle) i += 2;
        const double share = std::clamp((angle - line[i]) / (line[i + 2] - line[i]), 0.0, 1.0);
        return Mix(line[i + 1], line[i + 3], share);
    };
    const double angle = Degrees(std::atan2(p.x, p.z - body["head.zc"]));
    double sum = 0;
    for (int step = -2; step <= 2; ++step) sum += at(angle + 2.5 * step);
    return sum / 5;
}

Vec OverEars(Vec p, double gap) {
    const Vec radii = kEar.radii + Vec{gap, gap, gap};
    const Vec q = Over(Vec{std::abs(p.x), p.y, p.z} - kEar.centre, radii);
    const double room = 1 - q.y * q.y - q.z * q.z;
    if (room <= 0) return p;
    const double outside = kEar.centre.x + radii.x * std::sqrt(room);
    if (std::abs(p.x) < outside) p.x = std::copysign(outside, p.x);
    return p;
}

void AddLocks(BodyMesh& mesh, int part, int material, const BodyTable& body, const BodyField& field,
              const HairStyle& style) {
    Combing(body, field, style).Run(mesh, part, material);
}

void SaveHairTexture(const std::string& path) {
    constexpr int kSize = 512;
    Dice dice;
    // Strands of several widths, each with a tone of its own.
    std::vector<double> tones(kSize);
    for (int width : {32, 12, 5, 2}) {
        double tone = 0;
        for (int x = 0; x < kSize; ++x) {
            if (x % width == 0) tone = dice(-1, 1);
            tones[size_t(x)] += tone * (width == 32 ? 0.05 : 0.07);
        }
    }
    std::vector<uint8_t> bytes;
    for (int y = 0; y < kSize; ++y) {
        const double v = 1 - (y + 0.5) / kSize;
        const double root = v > kLockTop + 0.01 ? 0.1 : 0.42 * Smooth(0.42, kLockTop, v);
        for (int x = 0; x < kSize; ++x) {
            const double along = 0.02 * std::sin(v * 23 + tones[size_t(x)] * 60);
            const double tone = std::clamp((0.86 + tones[size_t(x)] + along) * (1 - root), 0.0, 1.0);
            bytes.insert(bytes.end(), 3, uint8_t(255 * tone));
        }
    }
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    image.width = image.height = kSize;
    image.format = PNG_FORMAT_RGB;
    if (!png_image_write_to_file(&image, path.c_str(), 0, bytes.data(), 0, nullptr))
        throw std::runtime_error("cannot write " + path);
}
