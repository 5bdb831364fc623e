// What belongs to a shoe beside its upper: sole, heel, laces.
#include "tools/mkcontent/net_seams.h"

namespace {

constexpr double kPi = std::numbers::pi;

class ShoeMaking {
  public:
    explicit ShoeMaking(BodyNet& bodyNet)
        : net(bodyNet),
          sole(net.MaterialNumber("soles")),
          underside(Curve::FromPairs(net.body.List("shoe.sole"))),
          foot(net.PartNumber("lFoot")) {}

    void Run() {
        const auto isSole = [this](const NetFace& face) { return face.material == sole; };
        const std::vector<Seam> seams = SeamsAround(net, isSole);
        for (NetFace& face : net.faces)
            if (isSole(face)) face.isRemoved = true;
        for (const Seam& seam : seams) MakeSole(seam);
        if (net.body.Has("shoe.laces")) MakeLaces();
    }

  private:
    // A row of points that stand off the first one sideways, at a height.
    std::vector<int> Step(const Seam& seam, const std::vector<int>& row, const std::vector<Vec>& start, double out,
                          const std::function<double(const Vec&)>& height) {
        const size_t count = start.size();
        return AddStrip(net, seam, row, sole, [&](size_t i) {
            const Vec along = start[(i + 2) % count] - start[(i + count - 2) % count];
            const Vec side = Normalized(Vec{along.z, 0, -along.x});
            return Vec{start[i].x + side.x * out, height(start[i]), start[i].z + side.z * out};
        });
    }

    void MakeSole(const Seam& seam) {
        std::vector<Vec> start;
        for (int point : seam.points) start.push_back(net.points[size_t(point)].p);
        for (int round = 0; round < 6; ++round) {  // the net has corners at the heel
            const std::vector<Vec> sharp = start;
            for (size_t i = 0, count = start.size(); i < count; ++i)
                start[i] = sharp[i] * 0.5 + (sharp[(i + 1) % count] + sharp[(i + count - 1) % count]) * 0.25;
        }
        const auto top = [](const Vec& p) { return p.y + 0.35; };
        const auto bottom = [this](double above) { return [=, this](const Vec& p) { return underside(p.z) + above; }; };
        const double width = net.body["shoe.edge"];
        std::vector<int> row = Step(seam, seam.points, start, width - 0.08, top);
        row = Step(seam, row, start, width, [&](const Vec& p) { return top(p) - 0.1; });
        row = Step(seam, row, start, width, bottom(0.12));
        row = Step(seam, row, start, width - 0.1, bottom(0));
        CloseFlat(net, seam, row, sole);
        MakeHeel(row);
    }

    // A block below the back of the sole.
    void MakeHeel(const std::vector<int>& soleEdge) {
        const double breast = net.body["shoe.heel"];
        const auto isBehind = [&](int point) { return net.points[size_t(point)].p.z < breast; };
        if (std::ranges::none_of(soleEdge, isBehind)) return;  // a flat sole
        std::vector<Vec> outline;
        size_t start = 0;  // of the points behind the breast
        const auto z = [&](size_t i) { return net.points[size_t(soleEdge[i % soleEdge.size()])].p.z; };
        while (!(z(start) < breast && z(start + soleEdge.size() - 1) >= breast)) ++start;
        for (size_t i = start; z(i) < breast; ++i)
            outline.push_back(net.points[size_t(soleEdge[i % soleEdge.size()])].p);
        const Vec first = outline.front(), last = outline.back();
        constexpr int kAcross = 6;
        for (int i = 1; i < kAcross; ++i) {
            Vec p = Mix(last, first, double(i) / kAcross);
            p.z = breast - 0.5 * std::sin(kPi * i / kAcross);
            outline.push_back(p);
        }

        Vec middle;
        for (const Vec& p : outline) middle += p / double(outline.size());
        Seam seam;
        seam.isClosed = true;
        seam.parts.assign(outline.size(), foot);
        const auto ring = [&](double y, double inwards) {
            return [&outline, middle, y, inwards](size_t i) {
                const Vec way = middle - outline[i];
                Vec p = outline[i] + way * (inwards / Length(way));
                p.y = y < 0 ? outline[i].y - y : y;
                return p;
            };
        };
        NetPoint point;
        point.isInserted = true;
        point.hold = NetPoint::Hold::Fixed;
        for (size_t i = 0; i < outline.size(); ++i) {
            point.p = ring(-0.1, 0.1)(i);
            seam.points.push_back(net.AddPoint(point));
        }
        std::vector<int> row = AddStrip(net, seam, seam.points, sole, ring(0.15, 0.18));
        row = AddStrip(net, seam, row, sole, ring(0, 0.3));
        CloseFlat(net, seam, row, sole);
        std::vector<int> lid(seam.points.rbegin(), seam.points.rend());
        CloseFlat(net, seam, lid, sole);
    }

    // Cords across the instep, and a bow.
    void MakeLaces() {
        const std::vector<double>& rows = net.body.List("shoe.laces");  // middle, half width, then z of each row
        const double middle = rows.at(0), half = rows.at(1);
        const auto onShoe = [&](double x, double z, double above) {
            const Vec p = net.field.Cast({x, 2.5, z}, {0, 1, 0});
            return p + Normalized(net.field.Gradient(p)) * (0.35 + above);
        };
        for (size_t i = 2; i < rows.size(); ++i) {
            std::vector<Vec> line;
            for (int step = 0; step <= 6; ++step) {
                const double u = step / 3.0 - 1, isEnd = std::abs(u) > 0.99;
                line.push_back(onShoe(middle + half * u, rows[i], isEnd ? -0.15 : 0.1));
            }
            AddCord(line, 0.16);
        }
        const double knot = rows[2] + 0.1;
        for (double side : {-1.0, 1.0}) {
            std::vector<Vec> loop, end;
            for (int step = 0; step <= 10; ++step) {
                const double turn = 2 * kPi * step / 10;
                loop.push_back(onShoe(middle + side * 1.35 * (1 - std::cos(turn)), knot + 0.45 * std::sin(turn) + 0.3,
                                      0.25 + 0.12 * std::sin(turn / 2)));
            }
            for (int step = 0; step <= 5; ++step)
                end.push_back(onShoe(middle + side * 0.42 * step, knot + 0.3 + 0.05 * step * step, 0.3 - 0.02 * step));
            AddCord(loop, 0.13);
            AddCord(end, 0.12);
        }
    }

    void AddCord(const std::vector<Vec>& line, double radius) {
        constexpr int kSides = 5;
        Seam seam;
        seam.isClosed = true;
        seam.parts.assign(kSides, foot);
        const int material = net.MaterialNumber("laces");
        const auto ring = [&](size_t at) {
            const Vec along = Normalized(line[std::min(at + 1, line.size() - 1)] - line[at == 0 ? 0 : at - 1]);
            const Vec side = Normalized(Cross(along, {0, 0.8, 0.6})), up = Cross(along, side);
            return [=, &line](size_t i) {
                const double turn = 2 * kPi * double(i) / kSides;
                return line[at] + (side * std::cos(turn) + up * std::sin(turn)) * radius;
            };
        };
        NetPoint point;
        point.isInserted = true;
        point.hold = NetPoint::Hold::Fixed;
        for (size_t i = 0; i < kSides; ++i) {
            point.p = ring(0)(i);
            seam.points.push_back(net.AddPoint(point));
        }
        std::vector<int> row = seam.points;
        for (size_t at = 1; at < line.size(); ++at) row = AddStrip(net, seam, row, material, ring(at));
        CloseFlat(net, seam, row, material);
        CloseFlat(net, seam, {seam.points.rbegin(), seam.points.rend()}, material);
    }

    BodyNet& net;
    int sole;
    Curve underside;
    int foot;
};

}  // namespace

void AddSoles(BodyNet& net) {
    ShoeMaking(net).Run();
}
