// Eyes, mouth, nostrils, ears, nipples, navel: rings of their own, set into holes of the lattice.
//
// A hole is a block of quads. Its outline is the outer ring; the rings inside have as many points. All run
// counter-clockwise, seen from outside.
#include <functional>

#include "tools/mkcontent/body_net.h"

namespace {

using Hold = NetPoint::Hold;
using Loop = std::vector<int>;
constexpr double kPi = std::numbers::pi;

double Power(double base, double exponent) {
    return std::pow(std::max(base, 0.0), exponent);
}
double Bell(double x) {
    return std::exp(-x * x);
}

class Rings {
  public:
    explicit Rings(BodyNet& bodyNet) : net(bodyNet), body(net.body), field(net.field), s(net.size) {
        head = net.PartNumber("head");
        lips = net.MaterialNumber("lips");
        lashes = net.MaterialNumber("lashes");
        hollow = net.MaterialNumber("innerMouth");
    }

    void Run() {
        if (body["eyes"] != 0) SetEye();
        if (body["mouth"] != 0) SetMouth();
        if (body["nostrils"] != 0) SetNostril();
        if (body["ears"] != 0) SetEar();
        if (body.Has("nipple.rings")) SetNipple();
        if (body.Has("navel.rings")) SetNavel();
    }

  private:
    // ---- Tools ----

    double FrontOf(double x, double y) const { return field.CastIn({x, y, 40}, {0, 0, -1}).z; }

    // Takes out the quads of a block of lattice points on one side of the body.
    void Cut(const std::function<bool(const NetPoint&)>& isInBlock) {
        for (NetFace& face : net.faces) {
            bool isInside = face.Corners() == 4 && !face.isRemoved;
            for (int point : face.points)
                isInside = isInside && !net.points[size_t(point)].isInserted && isInBlock(net.points[size_t(point)]);
            face.isRemoved = face.isRemoved || isInside;
        }
    }

    // The outline of a block a0..a1 by b0..b1, from the middle of the side at a1 towards b1.
    static Loop Outline(int a0, int a1, int b0, int b1, const std::function<int(int a, int b)>& pointAt) {
        Loop loop;
        const int middle = (b0 + b1) / 2;
        for (int b = middle; b < b1; ++b) loop.push_back(pointAt(a1, b));
        for (int a = a1; a > a0; --a) loop.push_back(pointAt(a, b1));
        for (int b = b1; b > b0; --b) loop.push_back(pointAt(a0, b));
        for (int a = a0; a < a1; ++a) loop.push_back(pointAt(a, b0));
        for (int b = b0; b < middle; ++b) loop.push_back(pointAt(a1, b));
        return loop;
    }

    int Add(const Vec& place, Hold hold = Hold::Fixed) {
        NetPoint point;
        point.p = place;
        point.hold = hold;
        point.isInserted = true;
        point.j = s.topRow;  // counts as part of the head when regions are drawn smooth
        return net.AddPoint(point);
    }

    void AddFace(std::array<int, 4> points, int part, int material) {
        for (size_t i = 0; i < 4; ++i)
            if (points[i] == points[(i + 1) % 4]) {  // a triangle
                std::rotate(points.begin(), points.begin() + long((i + 1) % 4), points.end());
                points[3] = -1;
                break;
            }
        net.faces.push_back({points, part, material});
    }

    // Quads between two rings; open ones belong to shapes that the middle plane cuts in half.
    void Join(const Loop& outer, const Loop& inner, int part, const std::function<int(size_t)>& material,
              bool isClosed = true) {
        for (size_t i = 0; i + !isClosed < outer.size(); ++i) {
            const size_t next = (i + 1) % outer.size();
            AddFace({outer[i], outer[next], inner[next], inner[i]}, part, material(i));
        }
    }
    void Join(const Loop& outer, const Loop& inner, int part, int material, bool isClosed = true) {
        Join(
            outer, inner, part, [=](size_t) { return material; }, isClosed);
    }

    void CloseAround(const Loop& loop, const Vec& middle, int part, int material, bool isClosed = true) {
        const int centre = Add(middle);
        for (size_t i = 0; i + 1 < loop.size() + isClosed; i += 2)
            AddFace({loop[i], loop[i + 1], loop[(i + 2) % loop.size()], centre}, part, material);
        if (!isClosed) net.points[size_t(centre)].isInMiddle = true;
    }

    // Half way between the lattice and the first exact ring; the only one that may move.
    Loop AddLooseRing(const Loop& outer, const std::vector<Vec>& inner) {
        Loop ring;
        for (size_t i = 0; i < outer.size(); ++i) {
            const NetPoint& point = net.points[size_t(outer[i])];
            ring.push_back(Add(field.OnSkin((point.p + inner[i]) * 0.5), Hold::Free));
            if (point.i == 0 && !point.isInserted) net.points[size_t(ring.back())].isInMiddle = true;
        }
        return ring;
    }
    Loop AddRing(const std::vector<Vec>& places) {
        Loop ring;
        for (const Vec& place : places) ring.push_back(Add(place));
        return ring;
    }

    int PointOnFace(int i, int j) const { return net.PointAt(i, j, s.faceFront); }

    // ---- Face ----

    // A point of the lids' opening: place 0 to 1 from the inner to the outer corner. Wider rings lie around it.
    Vec LidPoint(double place, bool isUpper, double widen, double raise) const {
        const double t = place / 2 + (1 - std::cos(kPi * place)) / 4;
        const double inner = body["eye.inner"], outer = body["eye.outer"], middle = (inner + outer) / 2;
        const double peak = isUpper ? 0.42 : 0.58, w = t < peak ? t / peak : (1 - t) / (1 - peak);
        const double h = Power(1 - (1 - w) * (1 - w), isUpper ? 0.72 : 0.80);
        const double away = h * body[isUpper ? "eye.up" : "eye.low"] + raise * (0.25 + 0.75 * h);
        const double x = middle + (Mix(inner, outer, t) - middle) * widen;
        const double y = body["eye.y"] + body["eye.tilt"] * (t - 0.5) + (isUpper ? away : -away);
        return {x, y, FrontOf(x, y)};
    }

    void SetEye() {
        const int i0 = body.Int("eye.i0"), i1 = body.Int("eye.i1"), j0 = body.Int("eye.j0"), j1 = body.Int("eye.j1");
        Cut([&](const NetPoint& p) { return p.k == s.faceFront && p.i >= i0 && p.i <= i1 && p.j >= j0 && p.j <= j1; });
        Loop outline = Outline(i0, i1, j0, j1, [&](int a, int b) { return PointOnFace(a, b); });
        const size_t count = outline.size(), half = count / 2;
        std::rotate(outline.begin(), outline.begin() + long(half),
                    outline.end());  // from the inner corner, below first

        const auto ring = [&](double widen, double above, double below, double back) {
            std::vector<Vec> places;
            for (size_t n = 0; n < count; ++n) {
                const bool isUpper = n > half;
                const double place = double(isUpper ? count - n : n) / double(half);
                places.push_back(LidPoint(place, isUpper, widen, isUpper ? above : below) - Vec{0, 0, back});
            }
            return places;
        };
        const double creaseAbove = body["lid.creaseU"], creaseBelow = body["lid.creaseL"];
        const std::vector<Vec> crease = ring(body["lid.growx"], creaseAbove, creaseBelow, 0);
        const Loop loose = AddLooseRing(outline, crease), outer = AddRing(crease),
                   lid = AddRing(ring(1.06, 0.45 * creaseAbove, 0.4 * creaseBelow, 0)),
                   edge = AddRing(ring(1, 0, 0, 0.02));
        const std::vector<Vec> insidePlaces = ring(0.99, -0.03, -0.03, body["lid.in"]);
        const Loop inside = AddRing(insidePlaces);
        std::vector<Vec> onBall;
        const Vec centre = {body["eye.x"], body["eye.y"], body["eye.z"]};
        for (const Vec& place : insidePlaces)
            onBall.push_back(centre + Normalized(place - centre) * (0.96 * body["eye.r"]));
        const Loop last = AddRing(onBall);

        Join(outline, loose, head, 0);
        Join(loose, outer, head, 0);
        Join(outer, lid, head, 0);
        Join(lid, edge, head, 0);
        Join(edge, inside, head, [&](size_t n) { return n >= half ? lashes : 0; });
        Join(inside, last, head, [&](size_t n) { return n >= half ? lashes : 0; });
        net.eyelids = {{outer, 0.18}, {lid, 0.62}, {edge, 1}, {inside, 1}, {last, 1}};
    }

    void SetMouth() {
        const int i1 = body.Int("mouth.i1"), j0 = body.Int("mouth.j0"), j1 = body.Int("mouth.j1");
        Cut([&](const NetPoint& p) { return p.k == s.faceFront && p.i <= i1 && p.j >= j0 && p.j <= j1; });
        Loop outline;  // from the middle below over the corner to the middle above
        for (int i = 0; i < i1; ++i) outline.push_back(PointOnFace(i, j0));
        for (int j = j0; j < j1; ++j) outline.push_back(PointOnFace(i1, j));
        for (int i = i1; i >= 0; --i) outline.push_back(PointOnFace(i, j1));
        const size_t count = outline.size(), corner = (count - 1) / 2;
        const double full = body["lip.full"];

        // Height is the share of the lips' height, depth(e) how far the ring stands out where the lips are full (e =
        // 1).
        const auto ring = [&](double width, double height, const std::function<double(double)>& depth, double open) {
            std::vector<Vec> places;
            for (size_t n = 0; n < count; ++n) {
                const bool isUpper = n > corner;
                const double u = double(isUpper ? count - 1 - n : n) / double(corner);
                const double t = 0.3 * std::sin(kPi * u / 2) + 0.7 * u, e = Power(1 - t * t, 0.6);
                const double x = width * body["mouth.w"] * t;
                const double line = body["mouth.y"] + body["mouth.curve"] * t * t - 0.07 * Bell(t / 0.25) +
                                    0.04 * Bell((t - 0.4) / 0.25);
                const double upper = (body["lip.up"] * Power(1 - std::pow(t, 1.5), 0.95) +
                                      body["lip.cupid"] * (Bell((t - 0.24) / 0.16) - 0.9 * Bell(t / 0.13))) *
                                     (1 - std::pow(t, 8));
                const double lower = body["lip.low"] * Power(1 - std::pow(t, 2.2), 0.9);
                const double y = line + (isUpper ? height * upper + open * e : -height * lower - open * e);
                places.push_back({x, y, FrontOf(x, y) + depth(e)});
            }
            return places;
        };
        const auto flat = [](double depth) { return [=](double) { return depth; }; };
        const std::vector<Vec> border = ring(1, 1, flat(0), 0);
        std::vector<Loop> rings = {outline,
                                   AddRing(AroundMouth(outline, border)),
                                   AddRing(border),
                                   AddRing(ring(
                                       0.985, 0.72, [=](double e) { return 0.6 * full * e; }, 0)),
                                   AddRing(ring(
                                       0.965, 0.38, [=](double e) { return full * e; }, 0)),
                                   AddRing(ring(
                                       0.95, 0, [=](double e) { return 0.45 * full * e - 0.1; }, 0)),
                                   AddRing(ring(0.94, 0, flat(-0.45), 0.1)),
                                   AddRing(ring(0.95, 0, flat(-0.7), 0.85)),
                                   AddRing(ring(0.8, 0, flat(-3.4), 0.9))};
        for (size_t n = 0; n + 1 < rings.size(); ++n)
            Join(rings[n], rings[n + 1], head, n < 2 ? 0 : n < 6 ? lips : hollow, false);
        for (size_t n = 0; n < corner; ++n)  // the throat
            AddFace({rings.back()[n], rings.back()[n + 1], rings.back()[count - 2 - n], rings.back()[count - 1 - n]},
                    head, hollow);
        for (size_t n = 1; n < rings.size(); ++n)
            for (size_t i = 0; i < count; ++i) {
                NetPoint& point = net.points[size_t(rings[n][i])];
                point.mouthSide = i < corner ? -1 : i > corner ? 1 : 0;
                if (i == 0 || i == count - 1) point.isInMiddle = true;
            }
    }

    // The first ring around the lips, at an even distance from them, so that no face folds when a corner of the mouth
    // moves. The lattice may lie lower than the mouth: its points are then led around the corner.
    std::vector<Vec> AroundMouth(const Loop& outline, const std::vector<Vec>& border) const {
        constexpr double kDistance = 0.3;
        const size_t corner = border.size() / 2;
        const auto height = [&](size_t n) { return net.points[size_t(outline[n])].p.y; };
        const double low = (border[corner].y - height(corner)) / (height(corner + 1) - height(corner));
        std::vector<Vec> places;
        for (size_t n = 0; n < border.size(); ++n) {
            const double share = (double(n) - double(corner)) / double(corner);  // -1 middle below, 1 above
            const double at = std::clamp(double(n) - 0.25 * low * (1 - std::abs(share)), 0.0, 2.0 * double(corner));
            const size_t before = std::min(size_t(at), border.size() - 2);
            const Vec lip = Mix(border[before], border[before + 1], at - double(before));
            const double away = at / double(corner) - 1,
                         turn = kPi / 2 * std::copysign(1 - std::pow(1 - std::abs(away), 6), away);
            const double x = lip.x + kDistance * std::cos(turn), y = lip.y + kDistance * std::sin(turn);
            places.push_back({x, y, FrontOf(x, y)});
        }
        return places;
    }

    void SetNostril() {
        const int i0 = body.Int("nostril.i0"), i1 = body.Int("nostril.i1"), j0 = body.Int("nostril.j0"),
                  j1 = body.Int("nostril.j1");
        Cut([&](const NetPoint& p) { return p.k == s.faceFront && p.i >= i0 && p.i <= i1 && p.j >= j0 && p.j <= j1; });
        const Loop outline = Outline(i0, i1, j0, j1, [&](int a, int b) { return PointOnFace(a, b); });
        const Vec centre = {body["nostril.x"], body["nostril.y"], body["nostril.z"]};
        const double turn = Radians(body["nostril.turn"]);
        const auto ring = [&](double size, double higher) {
            std::vector<Vec> places;
            for (size_t n = 0; n < outline.size(); ++n) {
                const double angle = 2 * kPi * double(n) / double(outline.size());
                const double x = body["nostril.rx"] * size * std::cos(angle),
                             z = body["nostril.rz"] * size * std::sin(angle);
                const Vec place =
                    centre + Vec{x * std::cos(turn) - z * std::sin(turn), 0, x * std::sin(turn) + z * std::cos(turn)};
                places.push_back(field.OnSkin(place) + Vec{0, higher, 0});
            }
            return places;
        };
        std::vector<Loop> rings = {outline, AddRing(ring(1.45, 0)), AddRing(ring(1, 0.03)), AddRing(ring(0.85, 0.35)),
                                   AddRing(ring(0.5, 0.9))};
        for (size_t n = 0; n + 1 < rings.size(); ++n) Join(rings[n], rings[n + 1], head, n < 2 ? 0 : hollow);
        Vec middle;
        for (int point : rings.back()) middle += net.points[size_t(point)].p / double(rings.back().size());
        CloseAround(rings.back(), middle + Vec{0, 0.1, 0}, head, hollow);
    }

    void SetEar() {
        const int k0 = body.Int("ear.k0"), k1 = body.Int("ear.k1"), j0 = body.Int("ear.j0"), j1 = body.Int("ear.j1");
        const int side = s.neckColumns;
        Cut([&](const NetPoint& p) { return p.i == side && p.k >= k0 && p.k <= k1 && p.j >= j0 && p.j <= j1; });
        // Seen from the side the back lies right.
        Loop outline = Outline(-k1, -k0, j0, j1, [&](int a, int b) { return net.PointAt(side, b, -a); });
        const int steps = (j1 - j0) / 2 + (k1 - k0) / 2;  // from the middle behind back to the middle below
        std::rotate(outline.begin(), outline.end() - steps, outline.end());

        const double width = body["ear.w"], height = body["ear.h"], tilt = Radians(body["ear.tilt"]);
        const std::vector<double>&list = body.List("ear.rings"), &forms = body.List("ear.forms");
        std::vector<Loop> rings = {outline};
        // Where the ear is grown to the head, each ring lies inside the one before it.
        std::vector<double> grownSizes;
        for (size_t row = list.size() / 5 * 5; row > 0; row -= 5) {
            const double next = grownSizes.empty() ? 0 : grownSizes.back();
            grownSizes.push_back(std::max(list[row - 5], next + 0.05));
        }
        std::ranges::reverse(grownSizes);
        for (size_t row = 0; row + 4 < list.size(); row += 5) {
            const double size = list[row], back = list[row + 2], up = list[row + 3];
            const bool isOnHead = list[row + 4] == 0;
            std::vector<Vec> places;
            for (size_t n = 0; n < outline.size(); ++n) {
                const double angle = -kPi / 2 + 2 * kPi * double(n) / double(outline.size());
                double a = std::cos(angle), c = std::sin(angle);
                if (c < 0) a *= 1 - 0.34 * c * c;
                if (a < 0) a *= 0.62 + 0.12 * std::max(0.0, -c);
                if (const double low = -0.5 - c; low > 0) c += 0.5 * low * low / (low + 0.2);
                const double grown = Smooth(-0.15, -0.62, a + 0.12 * std::max(0.0, c));
                const double sizeHere = Mix(size, grownSizes[row / 5], grown);
                a = a * sizeHere + back;
                c = c * sizeHere + up;
                const double across = 0.61 * a * width, along = c * height / 2;
                const double z = body["ear.z"] - across * std::cos(tilt) - along * std::sin(tilt),
                             y = body["ear.y"] + along * std::cos(tilt) - across * std::sin(tilt);
                const double skin = field.Cast({0, y, z}, {1, 0, 0}).x;
                const double lobe = Smooth(-0.3, 1.05, -c);  // hangs close to the head
                const double plane = Mix(body["ear.x"], skin + 0.25, lobe) +
                                     body["ear.flare"] * Power((a + 0.62) / 1.62, 0.75) * (1 - 0.7 * lobe);
                double lift = list[row + 1];
                if (lift < 0) lift *= 0.1 + 0.9 * Smooth(-0.8, -0.35, c);
                for (size_t form = 0; size < 0.9 && form + 4 < forms.size(); form += 5)
                    lift += forms[form + 4] * Bell(std::hypot((a - forms[form]) / forms[form + 2],
                                                              (c - forms[form + 1]) / forms[form + 3]));
                const double free = Smooth(-0.62, Mix(-0.15, 0.3, lobe), a + 0.12 * std::max(0.0, c));
                places.push_back(
                    {isOnHead ? skin : Mix(skin + 0.06 + 0.6 * std::max(0.0, lift), plane + lift, free), y, z});
            }
            rings.push_back(AddRing(places));
            Join(rings[rings.size() - 2], rings.back(), head, 0);
        }
        FillWithGrid(rings.back(), k1 - k0, j1 - j0);
    }

    // Fills a ring that starts in the middle of a short side with the quads of a block.
    void FillWithGrid(const Loop& ring, int width, int height) {
        const size_t count = ring.size();
        const auto rim = [&](int a, int b) {  // counter-clockwise from the corner below left
            const int at = b == 0        ? a
                           : a == width  ? width + b
                           : b == height ? 2 * width + height - a
                                         : 2 * (width + height) - b;
            return ring[(size_t(at) + count - size_t(width / 2)) % count];
        };
        const auto place = [&](int a, int b) { return net.points[size_t(rim(a, b))].p; };
        std::vector<Loop> rows(size_t(height) + 1);
        for (int b = 0; b <= height; ++b) {
            for (int a = 0; a <= width; ++a) {
                if (a == 0 || b == 0 || a == width || b == height) {
                    rows[size_t(b)].push_back(rim(a, b));
                    continue;
                }
                const double u = double(a) / width, v = double(b) / height;
                const Vec across = Mix(place(0, b), place(width, b), u), up = Mix(place(a, 0), place(a, height), v);
                const Vec corners =
                    Mix(Mix(place(0, 0), place(width, 0), u), Mix(place(0, height), place(width, height), u), v);
                rows[size_t(b)].push_back(Add(across + up - corners));
            }
        }
        for (int b = 0; b < height; ++b) Join(rows[size_t(b)], rows[size_t(b + 1)], head, 0, false);
    }

    // ---- Trunk ----

    // Rings around a place on the front, each with a radius, a lift and a material.
    void SetRound(const Vec& centre, const Loop& outline, const std::vector<double>& list, double firstAngle,
                  double lastAngle, const char* partName, bool isClosed) {
        const int part = net.PartNumber(partName);
        const Vec normal = Normalized(field.Gradient(centre)), side = Normalized(Cross({0, 1, 0}, normal)),
                  up = Cross(normal, side);
        Loop outer = outline;
        int material = 0;
        double lift = 0;
        for (size_t row = 0; row + 2 < list.size(); row += 3) {
            lift = list[row + 1];
            material = list[row + 2] != 0 ? net.MaterialNumber("nipples") : 0;
            std::vector<Vec> places;
            for (size_t n = 0; n < outline.size(); ++n) {
                const double share = double(n) / double(outline.size() - !isClosed);
                const double angle = Mix(firstAngle, lastAngle, share);
                const Vec flat = centre + (side * std::cos(angle) + up * std::sin(angle)) * list[row];
                places.push_back(field.OnSkin(flat) + normal * lift);
            }
            const Loop ring = AddRing(places);
            if (!isClosed) {
                for (int end : {ring.front(), ring.back()}) {
                    net.points[size_t(end)].isInMiddle = true;
                    net.points[size_t(end)].p.x = 0;
                }
            }
            Join(outer, ring, part, material, isClosed);
            outer = ring;
        }
        Vec middle = centre + normal * lift;
        if (!isClosed) middle.x = 0;
        CloseAround(outer, middle, part, material, isClosed);
    }

    void SetNipple() {
        const double x = body["nipple.x"], y = body["nipple.y"];
        const Vec centre = {x, y, FrontOf(x, y)};
        const NetPoint* nearest = nullptr;
        for (const NetPoint& point : net.points) {
            if (point.isInserted || point.k != s.depth || point.j < s.crotchRow || point.j > s.shoulderRow) continue;
            if (!nearest || Length(point.p - centre) < Length(nearest->p - centre)) nearest = &point;
        }
        const int i = nearest->i, j = nearest->j;
        Cut([&](const NetPoint& p) { return p.k == s.depth && std::abs(p.i - i) <= 2 && std::abs(p.j - j) <= 1; });
        const Loop outline =
            Outline(i - 2, i + 2, j - 1, j + 1, [&](int a, int b) { return net.PointAt(a, b, s.depth); });
        SetRound(centre, outline, body.List("nipple.rings"), 0, 2 * kPi, "lCollar", true);
    }

    void SetNavel() {
        const double y = body["navel.y"];
        const int j = int(std::lower_bound(s.rows.begin(), s.rows.end(), y - 0.8) - s.rows.begin());
        Cut([&](const NetPoint& p) { return p.k == s.depth && p.i <= 2 && std::abs(p.j - j) <= 1; });
        const auto at = [&](int a, int b) { return net.PointAt(a, b, s.depth); };
        const Loop outline = {at(0, j - 1), at(1, j - 1), at(2, j - 1), at(2, j),
                              at(2, j + 1), at(1, j + 1), at(0, j + 1)};
        SetRound({0, y, FrontOf(0, y)}, outline, body.List("navel.rings"), -kPi / 2, kPi / 2, "abdomen", false);
    }

    BodyNet& net;
    const BodyTable& body;
    const BodyField& field;
    const NetSizes& s;
    int head = 0, lips = 0, lashes = 0, hollow = 0;
};

}  // namespace

void InsertRings(BodyNet& net) {
    Rings(net).Run();
}
