#include "tools/mkcontent/prop_shapes.h"

#include <functional>

#include "tools/mkcontent/body_mesh.h"
#include "tools/mkcontent/dice.h"
#include "tools/mkcontent/png_file.h"
#include "tools/mkcontent/text.h"

namespace {

using Outline = std::vector<std::array<double, 2>>;  // distance from the axis, height
using Outlines = std::vector<Outline>;

// A mesh of surfaces that are grids of quads in their texture's directions u and v. Units: a person is 0.7 high.
class Shape {
  public:
    explicit Shape(const char* name, const char* material = "Preview") {
        mesh.PartNumber(name);
        mesh.MaterialNumber(material);
    }

    // What is added from here on has another material.
    Shape& In(const char* name) {
        material = mesh.MaterialNumber(name);
        return *this;
    }

    // Corners at the same place become one, so that poles get triangles and closed surfaces no seam. Surfaces don't
    // share theirs: the edge between two stays sharp.
    Shape& Surface(int across, int up, const std::function<Vec(double u, double v)>& place) {
        std::vector<BodyMesh::Corner> corners;
        firstPoint = mesh.points.size();
        for (int j = 0; j <= up; ++j) {
            for (int i = 0; i <= across; ++i) {
                const double u = double(i) / across, v = double(j) / up;
                mesh.textures.push_back({u, v});
                corners.push_back({PointAt(place(u, v)), int(mesh.textures.size()) - 1});
            }
        }
        for (int j = 0; j < up; ++j) {
            for (int i = 0; i < across; ++i) {
                const int first = j * (across + 1) + i;
                AddFace({corners[size_t(first)], corners[size_t(first + 1)], corners[size_t(first + across + 2)],
                         corners[size_t(first + across + 1)]});
            }
        }
        return *this;
    }

    // Turns outlines around the y axis. Between two of them runs a sharp edge.
    Shape& Turned(const Outlines& outlines, int sides) {
        for (const auto& outline : outlines) Turned(outline, sides);
        return *this;
    }
    Shape& Turned(const Outline& outline, int sides) {
        const int rows = int(outline.size()) - 1;
        return Surface(sides, rows, [&](double u, double v) {
            const auto [radius, y] = outline[size_t(std::lround(v * rows))];
            const double angle = 2 * std::numbers::pi * u;
            return Vec{radius * std::sin(angle), y, radius * std::cos(angle)};
        });
    }

    // A pipe along a line in the x-y plane, closed by flat ends.
    Shape& Pipe(const std::vector<Vec>& line, const std::vector<double>& radii, int sides) {
        const int rows = int(line.size()) + 1;
        return Surface(sides, rows, [&](double u, double v) {
            const int row = int(std::lround(v * rows)), last = int(line.size()) - 1;
            const int i = std::clamp(row - 1, 0, last);
            if (row == 0 || row == rows) return line[size_t(i)];
            const Vec along = Normalized(line[size_t(std::min(i + 1, last))] - line[size_t(std::max(i - 1, 0))]);
            const Vec side = {-along.y, along.x, 0};
            const double angle = -2 * std::numbers::pi * u;
            return line[size_t(i)] + (side * std::cos(angle) + Vec{0, 0, 1} * std::sin(angle)) * radii[size_t(i)];
        });
    }

    // A box between two corners.
    Shape& Box(const Vec& low, const Vec& high) {
        const auto corner = [&](int x, int y, int z) {
            return Vec{x ? high.x : low.x, y ? high.y : low.y, z ? high.z : low.z};
        };
        static constexpr int kSides[6][4][3] = {
            {{0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}}, {{1, 0, 0}, {0, 0, 0}, {0, 1, 0}, {1, 1, 0}},
            {{1, 0, 1}, {1, 0, 0}, {1, 1, 0}, {1, 1, 1}}, {{0, 0, 0}, {0, 0, 1}, {0, 1, 1}, {0, 1, 0}},
            {{0, 1, 1}, {1, 1, 1}, {1, 1, 0}, {0, 1, 0}}, {{0, 0, 0}, {1, 0, 0}, {1, 0, 1}, {0, 0, 1}}};
        for (const auto& side : kSides) {
            Surface(1, 1, [&](double u, double v) {
                const auto& at = side[v == 0 ? (u == 0 ? 0 : 1) : (u == 0 ? 3 : 2)];
                return corner(at[0], at[1], at[2]);
            });
        }
        return *this;
    }

    // A round bar that tapers from one end to the other.
    Shape& Rod(const Vec& from, const Vec& to, double fromRadius, double toRadius) {
        const Vec along = Normalized(to - from), side = Normalized(Cross(along, {0.6, 0.1, 0.8})),
                  up = Cross(along, side);
        return Surface(12, 1, [&](double u, double v) {
            const double angle = 2 * std::numbers::pi * u;
            return Mix(from, to, v) + (side * std::cos(angle) + up * std::sin(angle)) * Mix(fromRadius, toRadius, v);
        });
    }

    // Flat on the ground, with a texture that is seen from above.
    Shape& Disc(double radius, int sides, int rings) {
        const size_t first = mesh.textures.size();
        std::vector<std::array<double, 2>> fromAbove;
        Surface(sides, rings, [&](double u, double v) {
            const double angle = 2 * std::numbers::pi * u, x = v * std::cos(angle), z = v * std::sin(angle);
            fromAbove.push_back({0.5 + x / 2, 0.5 - z / 2});
            return Vec{radius * x, 0, radius * z};
        });
        std::ranges::copy(fromAbove, mesh.textures.begin() + long(first));
        return *this;
    }

    // A board with a rounded edge. Its outline is an oval for an exponent of 2, and the squarer the higher that is.
    Shape& Board(const Vec& halves, double exponent, const std::function<Vec(const Vec&)>& placed) {
        constexpr double kEdge = 1;
        static constexpr double kProfile[][3] = {
            {0, 0, -1},  {1, 1.5, -1}, {1, 0.5, -1}, {1, 0, -0.5}, {1, 0, 0.5},
            {1, 0.5, 1}, {1, 1.5, 1},  {0.5, 1, 1},  {0, 0, 1}};  // size, inset, height
        constexpr int kRows = int(std::size(kProfile)) - 1;
        const size_t first = mesh.textures.size();
        std::vector<std::array<double, 2>> grain;
        Surface(48, kRows, [&](double u, double v) {
            const auto& [size, inset, height] = kProfile[std::lround(v * kRows)];
            const auto squared = [&](double c) {
                return std::abs(c) < 1e-9 ? 0 : std::copysign(std::pow(std::abs(c), 2 / exponent), c);
            };
            const double x = size * squared(std::sin(2 * std::numbers::pi * u)),
                         z = size * squared(std::cos(2 * std::numbers::pi * u));
            grain.push_back({0.5 + z / 2, 0.5 + x / 2});
            return placed({x * (halves.x - inset * kEdge), height * halves.y, z * (halves.z - inset * kEdge)});
        });
        std::ranges::copy(grain, mesh.textures.begin() + long(first));
        return *this;
    }

    Shape& Moved(const Vec& way) {
        for (Vec& point : mesh.points) point += way;
        return *this;
    }

    std::string Obj(double scale = 1) const { return WriteObj(mesh, scale); }

  private:
    int PointAt(const Vec& point) {
        for (size_t i = firstPoint; i < mesh.points.size(); ++i)
            if (Length(mesh.points[i] - point) < 1e-7) return int(i);
        mesh.points.push_back(point);
        return int(mesh.points.size()) - 1;
    }

    void AddFace(std::vector<BodyMesh::Corner> corners) {
        for (size_t i = corners.size(); i-- > 0;)
            if (corners[i].point == corners[(i + 1) % corners.size()].point) corners.erase(corners.begin() + long(i));
        if (corners.size() > 2) mesh.faces.push_back({std::move(corners), 0, material});
    }

    BodyMesh mesh;
    int material = 0;
    size_t firstPoint = 0;  // of the surface that is being made
};

Outline HalfCircle(double radius, int steps) {
    Outline outline;
    for (int i = 0; i <= steps; ++i) {
        const double angle = std::numbers::pi * i / steps;
        outline.push_back({i == 0 || i == steps ? 0 : radius * std::sin(angle), radius - radius * std::cos(angle)});
    }
    return outline;
}

Shape Torus() {
    Shape shape("torus");
    constexpr double kRing = 0.04, kTube = 0.01;
    return shape.Surface(40, 16, [](double u, double v) {
        const double around = 2 * std::numbers::pi * u, across = 2 * std::numbers::pi * v;
        const double radius = kRing - kTube * std::cos(across);
        return Vec{radius * std::sin(around), kTube - kTube * std::sin(across), radius * std::cos(around)};
    });
}

Shape Cane() {
    std::vector<Vec> line = {{0, 0, 0}, {0, 0.012, 0}, {0, 0.013, 0}, {0, 0.11, 0}, {0, 0.21, 0}, {0, 0.3, 0}};
    std::vector<double> radii = {0.0045, 0.005, 0.0037, 0.004, 0.0043, 0.0046};
    for (int i = 1; i <= 12; ++i) {  // the handle
        const double angle = std::numbers::pi * 1.1 * i / 12;
        line.push_back({0.021 - 0.021 * std::cos(angle), 0.3 + 0.021 * std::sin(angle), 0});
        radii.push_back(0.0046);
    }
    return Shape("cane").Pipe(line, radii, 12);
}

Shape Stairs() {
    Shape shape("stairs");
    constexpr int kSteps = 6;
    constexpr double kRise = 0.068, kTread = 0.106, kHalfWidth = 0.18;  // 18 by 28 cm for a person of 1.84 m
    for (int i = 0; i < kSteps; ++i)
        shape.Box({-kHalfWidth, 0, -(i + 1) * kTread}, {kHalfWidth, (i + 1) * kRise, -i * kTread});
    return shape;
}

// In centimetres. It stands under the library's sitting figure.
Shape Chair() {
    constexpr double kSeat = 37.7, kRail = 82;
    Shape chair("chair");
    chair.Board({22, 2.5, 21}, 4, [](const Vec& p) { return p + Vec{0, kSeat, 3}; });
    const auto backAt = [](double x) { return -23.5 + x * x / 90; };
    chair.Board({22, 1.1, 5.5}, 5, [&](const Vec& p) { return Vec{p.x, kRail - p.z, backAt(p.x) + p.y}; });
    for (double x : {-17.0, -10.2, -3.4, 3.4, 10.2, 17.0}) {
        const double thick = std::abs(x) > 15 ? 1.4 : 0.85;
        chair.Rod({0.92 * x, kSeat, backAt(x) + 7.5}, {x, kRail - 2, backAt(x)}, thick, 0.7 * thick);
    }
    for (double side : {-1, 1}) {
        chair.Rod({20 * side, 0, 22}, {16 * side, kSeat, 17}, 1.3, 2)
            .Rod({19 * side, 0, -20}, {15 * side, kSeat, -11}, 1.3, 2);
        chair.Rod({18.3 * side, 18, 19.9}, {17.3 * side, 18, -16.2}, 0.9, 0.9);
    }
    return chair.Rod({-17.8, 18, 2}, {17.8, 18, 2}, 0.9, 0.9);
}

// In centimetres. It takes the place of the chair.
Shape Stool() {
    constexpr double kSeat = 37.7, kMiddle = 1, kRung = 14;
    Shape stool("stool");
    stool.Board({18, 2.5, 18}, 2, [](const Vec& p) { return p + Vec{0, kSeat, kMiddle}; });
    const auto legAt = [](double x, double z, double y) {
        const double out = Mix(15, 10, y / kSeat);
        return Vec{x * out, y, kMiddle + z * out};
    };
    for (double x : {-1, 1}) {
        for (double z : {-1, 1}) stool.Rod(legAt(x, z, 0), legAt(x, z, kSeat), 1.3, 2);
        stool.Rod(legAt(x, -1, kRung), legAt(x, 1, kRung), 0.9, 0.9);
        stool.Rod(legAt(-1, x, kRung + 4), legAt(1, x, kRung + 4), 0.9, 0.9);
    }
    return stool;
}

// In centimetres.
Shape Cup() {
    Shape cup("cup");
    cup.Turned(Outlines{{{0, 0.3}, {2.6, 0.3}},
                        {{2.6, 0.3},
                         {2.7, 0},
                         {3.1, 0},
                         {3.3, 0.3},
                         {3.8, 1.2},
                         {4.1, 2.6},
                         {4.2, 5},
                         {4.2, 8.8},
                         {4.1, 9},
                         {3.9, 9},
                         {3.8, 8.8},
                         {3.8, 5},
                         {3.7, 2.8},
                         {3.2, 1.4},
                         {2, 0.9},
                         {0, 0.8}}},
               40);
    std::vector<Vec> line;
    for (int i = 0; i <= 16; ++i) {
        const double angle = std::numbers::pi * i / 16;
        line.push_back({4 + 2.6 * std::sin(angle), 4.9 + 2.5 * std::cos(angle), 0});
    }
    return cup.Pipe(line, std::vector<double>(line.size(), 0.45), 12);
}

// In centimetres. It lies on its back.
Shape Book() {
    constexpr double kWidth = 7.5, kLength = 10.8, kThick = 3, kBoard = 0.25, kInset = 0.35;
    Shape book("book");
    for (double y : {0.0, kThick - kBoard}) book.Box({-kWidth, y, -kLength}, {kWidth, y + kBoard, kLength});
    const auto round = [](double side, double radius) {  // from below to above
        return Vec{-kWidth - 0.6 * radius * std::sin(side), kThick / 2 - radius * std::cos(side), 0};
    };
    for (const bool isInside : {false, true}) {
        book.Surface(1, 10, [&](double u, double v) {
            const double end = isInside ? 1 - 2 * u : 2 * u - 1;
            return round(std::numbers::pi * v, kThick / 2 - (isInside ? kBoard : 0)) + Vec{0, 0, end * kLength};
        });
    }
    for (double end : {-1, 1}) {
        book.Surface(1, 10, [&](double u, double v) {
            const bool isOuter = (u == 0) == (end > 0);
            return round(std::numbers::pi * v, kThick / 2 - (isOuter ? 0 : kBoard)) + Vec{0, 0, end * kLength};
        });
    }
    return book.In("Pages").Box({-kWidth - 0.2, kBoard, kInset - kLength},
                                {kWidth - kInset, kThick - kBoard, kLength - kInset});
}

// In centimetres. It stands beside the chair.
Shape Lamp() {
    constexpr double kShade = 122, kTop = 148;
    Shape lamp("lamp");
    lamp.Turned(Outlines{{{0, 0}, {14, 0}},
                         {{14, 0}, {14, 1.6}, {13.4, 2.2}, {4, 2.9}, {1.6, 3.6}, {1.1, 5}, {1.1, kShade + 4}},
                         {{1.1, kShade + 4}, {2, kShade + 4}},
                         {{2, kShade + 4}, {2, kShade + 9}, {0, kShade + 9}}},
                40);
    for (int i = 0; i < 3; ++i) {
        const double turn = 2 * std::numbers::pi * i / 3;
        lamp.Rod({0, kTop - 4, 0}, {13.4 * std::sin(turn), kTop - 1, 13.4 * std::cos(turn)}, 0.25, 0.25);
    }
    lamp.Rod({0, kShade + 9, 0}, {0, kTop - 3.8, 0}, 0.3, 0.3);
    lamp.In("Shade").Turned(Outlines{{{20, kShade}, {13.6, kTop}},
                                     {{13.6, kTop}, {13.2, kTop}},
                                     {{13.2, kTop}, {19.6, kShade}},
                                     {{19.6, kShade}, {20, kShade}}},
                            40);
    return lamp.Moved(kLampPlace);
}

// In centimetres. It stands before the chair.
Shape Table() {
    constexpr double kTop = 73, kMiddle = kTablePlace.z;
    Shape table("table");
    table.Board({62, 1.6, 38}, 9, [](const Vec& p) { return p + Vec{0, kTop, kMiddle}; });
    table.Board({53, 3, 30}, 24, [](const Vec& p) { return p + Vec{0, kTop - 4.4, kMiddle}; });
    for (double x : {-1, 1})
        for (double z : {-1, 1}) table.Rod({53 * x, 0, kMiddle + 30 * z}, {48 * x, kTop - 2, kMiddle + 25 * z}, 1.7, 3);
    return table;
}

// A horseshoe that stands on its poles.
Shape Magnet() {
    std::vector<Vec> line = {{-0.25, 0, 0}, {-0.25, 0.2, 0}, {-0.25, 0.4, 0}, {-0.25, 0.55, 0}};
    for (int i = 1; i < 16; ++i) {
        const double angle = std::numbers::pi * i / 16;
        line.push_back({-0.25 * std::cos(angle), 0.55 + 0.25 * std::sin(angle), 0});
    }
    for (double y : {0.55, 0.4, 0.2, 0.0}) line.push_back({0.25, y, 0});
    return Shape("magnet").Pipe(line, std::vector<double>(line.size(), 0.1), 10);
}

Shape Wave() {
    return Shape("wave").Surface(32, 4, [](double u, double v) {
        return Vec{u - 0.5, 0.08 * std::sin(4 * std::numbers::pi * u), (0.5 - v) * 0.4};
    });
}

// A lamp that shines along +z, with its mount.
Shape SpotLamp() {
    Shape shape("spotLite", "lampBase");
    const Outline outline = {{0, -0.035},   {0.012, -0.035}, {0.016, -0.03}, {0.016, -0.008}, {0.028, 0.02},
                             {0.030, 0.02}, {0.030, 0.023},  {0.026, 0.023}, {0.013, -0.004}, {0, -0.006}};
    const int rows = int(outline.size()) - 1;
    return shape.Surface(20, rows, [&](double u, double v) {
        const auto [radius, z] = outline[size_t(std::lround(v * rows))];
        const double angle = 2 * std::numbers::pi * u;
        return Vec{radius * std::cos(angle), radius * std::sin(angle), z};
    });
}

Shape Plane(const char* name, double size, int cells, double height = 0) {
    return Shape(name).Surface(cells, cells, [=](double u, double v) {
        return Vec{(u - 0.5) * size, height, (0.5 - v) * size};
    });
}

// The floor of new scenes. It is round, so that it looks the same from all sides; thin lines show how far away things
// are.
std::string Ground() {
    constexpr double kRadius = 2, kCell = 0.2;
    constexpr int kSides = 64, kRings = 6;
    std::string text = Shape("ground").Disc(kRadius, kSides, kRings).Obj() + "usemtl Grid\n";
    const auto line = [&](double x1, double z1, double x2, double z2) {
        text += Format("v %.6f 0 %.6f\nv %.6f 0 %.6f\nl -2 -1\n", x1, z1, x2, z2);
    };
    const int count = int(kRadius / kCell);
    for (int i = 1 - count; i < count; ++i) {
        const double place = i * kCell, half = std::sqrt(kRadius * kRadius - place * place);
        line(place, -half, place, half);
        line(-half, place, half, place);
    }
    return text;
}

}  // namespace

void SaveWoodTexture(const std::string& path) {
    constexpr int kSize = 256;
    SavePng(path, kSize, kSize, [](int x, int y) {
        const double across = x + 7 * Mottle({x / 50.0, y / 70.0, 0});
        const double dark = 0.1 + 0.06 * Mottle({across / 22, 0, 2}) + 0.05 * Mottle({across / 2.5, y / 90.0, 4});
        return Vec{1 - dark, 1 - 1.25 * dark, 1 - 1.5 * dark};
    });
}

std::vector<PropShape> MakePropShapes() {
    return {
        {"props/ball.obj", Shape("ball").Turned(HalfCircle(0.05, 16), 32).Obj()},
        {"props/box.obj", Shape("box").Box({-0.05, 0, -0.05}, {0.05, 0.1, 0.05}).Obj()},
        {"props/cane.obj", Cane().Obj()},
        {"props/cone.obj",
         Shape("cone").Turned(Outlines{{{0, 0}, {0.05, 0}}, {{0.05, 0}, {0.025, 0.05}, {0, 0.1}}}, 32).Obj()},
        {"props/cylTex.obj",
         Shape("cylinder")
             .Turned(Outlines{{{0, 0}, {0.05, 0}}, {{0.05, 0}, {0.05, 0.1}}, {{0.05, 0.1}, {0, 0.1}}}, 32)
             .Obj()},
        {"props/square.obj", Plane("square", 0.1, 1, 0.001).Obj()},
        {"props/stairs.obj", Stairs().Obj()},
        {"props/torusThin.obj", Torus().Obj()},
        {"props/chair.obj", Chair().Obj(kCentimetre)},
        {"props/table.obj", Table().Obj(kCentimetre)},
        {"props/stool.obj", Stool().Obj(kCentimetre)},
        {"props/cup.obj", Cup().Obj(kCentimetre)},
        {"props/book.obj", Book().Obj(kCentimetre)},
        {"props/lamp.obj", Lamp().Obj(kCentimetre)},
        {"props/ground.obj", Ground()},
        {"deform/base.obj",
         Shape("base")
             .Turned(Outlines{{{0, 0}, {0.3, 0}}, {{0.3, 0}, {0.3, 0.02}}, {{0.3, 0.02}, {0, 0.02}}}, 32)
             .Obj()},
        {"deform/magnet.obj", Magnet().Obj()},
        {"deform/wave2Sided.obj", Wave().Obj()},
        {"lights/spotLite.obj", SpotLamp().Obj()},
    };
}
