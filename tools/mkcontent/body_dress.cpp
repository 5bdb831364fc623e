// What lies on the skin: clothes and nails are the same net, lifted.
#include "tools/mkcontent/drape.h"
#include "tools/mkcontent/net_seams.h"

namespace {

using Hold = NetPoint::Hold;

// Where a material lies: above 0 inside, in centimetres from its border.
using Region = std::function<double(const Vec& p)>;

struct Layer {
    std::string material;
    Region region;
    std::function<double(const Vec& p)> thickness;
    double softness = 0.6;  // how fast the border rises
    int smoothing = 0;      // rounds in which cloth spans hollows
    std::function<bool(const std::string& part)> isOn;
    // Cloth whose edge stands off the skin: from the place where it ends to the tip of its hem.
    std::function<Vec(const Vec& end)> hem;
    // How far out loose cloth hangs at least; without it, it follows the skin.
    std::function<Vec(const Vec& p)> drape;
};

class Dressing {
  public:
    explicit Dressing(BodyNet& bodyNet) : net(bodyNet), body(net.body), field(net.field), s(net.size) {}

    void Run() {
        MakeNails();
        if (s.hasShoes) LayShoes();
        LayTrousers();
        if (body.Has("shirt")) LayShirt();
    }

  private:
    Vec NormalAt(const NetPoint& point) const {
        Vec normal = Normalized(field.Gradient(point.p, point.ignored));
        if (point.IsInMiddle()) normal = Normalized(Vec{0, normal.y, normal.z});
        return normal;
    }

    // The way on the skin that leads straight into the region.
    Vec AlongSkin(const Vec& p, const Region& region) const {
        constexpr double kStep = 0.05;
        const auto slope = [&](const Vec& step) { return region(p + step) - region(p - step); };
        const Vec way = {slope({kStep, 0, 0}), slope({0, kStep, 0}), slope({0, 0, kStep})};
        const Vec normal = Normalized(field.Gradient(p, 0));
        return Normalized(way - normal * Dot(way, normal));
    }

    // Gives the faces in the region the layer's material. The result says how far inside each point lies.
    std::vector<double> Mark(const Layer& layer) {
        std::vector<size_t> faces;
        for (size_t i = 0; i < net.faces.size(); ++i) {
            const NetFace& face = net.faces[i];
            if (!face.isRemoved && layer.isOn(net.parts[size_t(face.part)])) faces.push_back(i);
        }
        std::vector<double> inside(net.points.size());
        for (size_t i = 0; i < inside.size(); ++i) inside[i] = layer.region(net.points[i].p);
        const std::vector<bool> isBorder = DrawBorder(layer, faces, inside);
        Assign(faces, inside, isBorder, net.MaterialNumber(layer.material));
        return inside;
    }

    void Lay(const Layer& layer) {
        const int material = net.MaterialNumber(layer.material);
        std::vector<double> inside = Mark(layer);
        if (!layer.hem) return Lift(layer, inside, material);

        // The cloth is cut off the skin, laid, and joined to it again by the turned edge of its hem.
        const auto isCloth = [&](const NetFace& face) {
            return face.material == material && layer.isOn(net.parts[size_t(face.part)]);
        };
        std::vector<Seam> seams = SeamsAround(net, isCloth);
        std::map<int, int> skin;
        for (Seam& seam : seams) {
            seam.Reverse();
            for (int point : seam.points) skin.emplace(point, net.AddPoint(net.points[size_t(point)]));
        }
        inside.resize(net.points.size());
        for (NetFace& face : net.faces) {
            if (face.isRemoved || isCloth(face)) continue;
            for (int corner = 0; corner < face.Corners(); ++corner) {
                const auto found = skin.find(face.points[size_t(corner)]);
                if (found != skin.end()) face.points[size_t(corner)] = found->second;
            }
        }
        Lift(layer, inside, material);
        for (const Seam& seam : seams) {
            const auto place = [&](size_t i) -> const Vec& { return net.points[size_t(seam.points[i])].p; };
            std::vector<int> ends;
            for (int point : seam.points) ends.push_back(skin.at(point));
            const auto inwards = [&](size_t i, double way) {
                const Vec in = net.points[size_t(ends[i])].p - place(i);
                return in * std::min(way / std::max(Length(in), 1e-9), 0.8);
            };
            constexpr double kCloth = 0.25;
            std::vector<int> row = seam.points;
            row = AddStrip(net, seam, row, material, [&](size_t i) { return place(i) + layer.hem(place(i)) * 0.5; });
            row = AddStrip(net, seam, row, material, [&](size_t i) { return place(i) + layer.hem(place(i)); });
            row = AddStrip(net, seam, row, material,
                           [&](size_t i) { return place(i) + layer.hem(place(i)) + inwards(i, kCloth); });
            JoinStrip(net, seam, row, ends, material);
        }
    }

    // Moves the nearer end of each edge that the border crosses onto the border.
    std::vector<bool> DrawBorder(const Layer& layer, const std::vector<size_t>& faces, std::vector<double>& inside) {
        std::vector<bool> isBorder(net.points.size());
        const auto mayMove = [&](int number) {
            const NetPoint& point = net.points[size_t(number)];
            return point.hold != Hold::Fixed && !isBorder[size_t(number)];
        };
        for (int round = 0; round < 10; ++round) {
            bool isDone = true;
            for (size_t number : faces) {
                const NetFace& face = net.faces[number];
                for (int corner = 0; corner < face.Corners(); ++corner) {
                    int a = face.points[size_t(corner)], b = face.points[size_t((corner + 1) % face.Corners())];
                    if (isBorder[size_t(a)] || isBorder[size_t(b)] || inside[size_t(a)] * inside[size_t(b)] >= 0)
                        continue;
                    if (std::abs(inside[size_t(a)]) > std::abs(inside[size_t(b)])) std::swap(a, b);
                    if (!mayMove(a)) std::swap(a, b);
                    if (!mayMove(a)) continue;
                    NetPoint& point = net.points[size_t(a)];
                    const Vec other = net.points[size_t(b)].p, start = point.p;
                    double near = 0, far = 1;
                    for (int step = 0; step < 16; ++step) {
                        const double middle = (near + far) / 2;
                        const bool isSame = layer.region(Mix(start, other, middle)) * inside[size_t(a)] > 0;
                        (isSame ? near : far) = middle;
                    }
                    point.p = field.OnSkin(Mix(start, other, near), 2, point.ignored);
                    if (point.IsInMiddle()) point.p.x = 0;
                    inside[size_t(a)] = 0;
                    isBorder[size_t(a)] = true;
                    isDone = false;
                }
            }
            if (isDone) break;
        }
        return isBorder;
    }

    void Assign(const std::vector<size_t>& faces, const std::vector<double>& inside, const std::vector<bool>& isBorder,
                int material) {
        for (size_t number : faces) {
            const NetFace face = net.faces[number];
            const auto at = [&](int corner) { return size_t(face.points[size_t(corner % face.Corners())]); };
            double sum = 0;
            bool hasOutside = false, hasInside = false;
            for (int corner = 0; corner < face.Corners(); ++corner) {
                sum += inside[at(corner)];
                hasInside = hasInside || inside[at(corner)] > 0;
                hasOutside = hasOutside || inside[at(corner)] < 0;
            }
            if (face.Corners() == 4 && hasInside && hasOutside) {  // the border runs across
                for (int corner : {0, 1}) {
                    if (!isBorder[at(corner)] || !isBorder[at(corner + 2)]) continue;
                    const auto triangle = [&](int tip) {
                        NetFace half = face;
                        half.points = {int(at(tip + 3)), int(at(tip)), int(at(tip + 1)), -1};
                        if (inside[at(tip)] > 0) half.material = material;
                        return half;
                    };
                    net.faces[number] = triangle(corner + 1);
                    net.faces.push_back(triangle(corner + 3));
                    break;
                }
                if (net.faces[number].Corners() == 3) continue;
            }
            if (sum > 0) net.faces[number].material = material;
        }
    }

    void Lift(const Layer& layer, const std::vector<double>& inside, int material) {
        std::vector<std::set<int>> neighbours(net.points.size());
        std::vector<bool> isCovered(net.points.size());
        std::vector<bool> isBare(net.points.size());
        std::map<std::pair<int, int>, int> edges;
        for (const NetFace& face : net.faces) {
            if (face.isRemoved) continue;
            const bool isOn = face.material == material && layer.isOn(net.parts[size_t(face.part)]);
            for (int corner = 0; corner < face.Corners(); ++corner) {
                const int a = face.points[size_t(corner)], b = face.points[size_t((corner + 1) % face.Corners())];
                (isOn ? isCovered : isBare)[size_t(a)] = true;
                if (!isOn) continue;
                neighbours[size_t(a)].insert(b);
                neighbours[size_t(b)].insert(a);
                ++edges[std::minmax(a, b)];
            }
        }
        if (layer.hem) KeepEdges(edges, neighbours);
        std::vector<Vec> lowest(net.points.size()), normals(net.points.size());
        std::vector<size_t> inner;
        for (size_t i = 0; i < net.points.size(); ++i) {
            NetPoint& point = net.points[i];
            if (!isCovered[i]) continue;
            normals[i] = NormalAt(point);
            const double share =
                isBare[i] ? 0.12 : 0.12 + 0.88 * (1 - std::exp(-std::max(inside[i], 0.0) / layer.softness));
            if (layer.drape) point.p = layer.drape(point.p);
            lowest[i] = point.p = point.p + normals[i] * (layer.thickness(point.p) * (layer.hem ? 1 : share));
            if (!isBare[i]) inner.push_back(i);
        }
        for (int round = 0; round < layer.smoothing; ++round) {
            std::vector<Vec> next;
            for (size_t i : inner) {
                const NetPoint& point = net.points[i];
                Vec sum;
                double count = 0;
                for (int neighbour : neighbours[i]) {
                    const Vec& p = net.points[size_t(neighbour)].p;
                    sum += p;
                    ++count;
                    if (!point.IsInMiddle() || p.x == 0) continue;
                    sum += Mirrored(p);
                    ++count;
                }
                Vec place = sum / count;
                const double depth = Dot(place - lowest[i], normals[i]);
                if (depth < 0) place -= normals[i] * depth;
                next.push_back(place);
            }
            for (size_t n = 0; n < inner.size(); ++n) net.points[inner[n]].p = next[n];
        }
    }

    // Cloth that is drawn smooth would shrink away from its edges; these follow only their own line.
    void KeepEdges(const std::map<std::pair<int, int>, int>& edges, std::vector<std::set<int>>& neighbours) const {
        std::map<int, std::set<int>> alongEdge;
        for (const auto& [ends, faces] : edges) {
            const auto [a, b] = ends;
            if (faces > 1 || (net.points[size_t(a)].IsInMiddle() && net.points[size_t(b)].IsInMiddle())) continue;
            alongEdge[a].insert(b);
            alongEdge[b].insert(a);
        }
        for (auto& [point, beside] : alongEdge) neighbours[size_t(point)] = beside;
    }

    // ---- Layers ----

    void LayShoes() {
        const Curve collar = Curve::FromPairs(body.List("shoe.collar")),
                    upperEnd = Curve::FromPairs(body.List("shoe.welt"));
        const auto isOn = [](const std::string& part) { return part == "lFoot" || part == "lToe"; };
        for (NetFace& face : net.faces)
            if (isOn(net.parts[size_t(face.part)])) face.material = net.MaterialNumber("socks");
        Lay({"shoes",
             [&](const Vec& p) { return collar(p.z) - p.y; },
             [](const Vec&) { return 0.35; },
             0.1,
             0,
             isOn,
             {},
             {}});
        Lay({"soles",
             [&](const Vec& p) { return upperEnd(p.z) - p.y; },
             [](const Vec&) { return 0.0; },
             1,
             0,
             isOn,
             {},
             {}});
        AddSoles(net);
    }

    void LayTrousers() {
        const std::vector<double>& list = body.List("pants");
        const double bottom = list.at(0), top = list.at(1), dip = list.at(2), rise = list.at(3);
        const auto region = [=](const Vec& p) {
            return std::min(top - dip * std::clamp((p.z + 2) / 10, 0.0, 1.0) - p.y,
                            p.y - bottom - rise * std::clamp((std::abs(p.x) - 4) / 12, -0.3, 1.0));
        };
        const auto isOn = [](const std::string& part) {
            return part == "hip" || part == "abdomen" || part == "lThigh" || part == "lShin";
        };
        Layer pants = {"pants", region, [&](const Vec&) { return list[4]; }, 0.6, int(list.at(5)), isOn};
        if (body.Has("pants.hang")) {
            const std::vector<double>& hang = body.List("pants.hang");
            const std::vector<double>& axis = body.List("axis.leg");
            std::vector<double> ys, xs, zs;
            for (size_t i = 0; i + 2 < axis.size(); i += 3) {
                ys.push_back(axis[i]);
                xs.push_back(axis[i + 1]);
                zs.push_back(axis[i + 2]);
            }
            const auto axisAt = [x = Curve(ys, xs), z = Curve(ys, zs)](double y) { return Vec{x(y), y, z(y)}; };
            const Drape drape(field, axisAt, 8, 78, hang.at(0), false);
            pants.drape = [drape](const Vec& p) { return Mix(drape(p), p, Smooth(62, 78, p.y)); };
            // Lies on the instep in front and reaches the heel behind.
            pants.hem = [&hang](const Vec& end) {
                if (end.y > 80) return Vec{0, 0.1, 0};
                return Vec{0, Mix(hang[1], hang[2], Smooth(-5, 6, end.z)) - end.y, 0};
            };
        }
        Lay(pants);
    }

    void LayShirt() {
        constexpr Vec kArmpit = {17, 140, 1};
        const std::vector<double>& list = body.List("shirt");
        const double bottom = list.at(0), armX = list.at(2), armY = list.at(3), slope = list.at(4), neck = list.at(5),
                     neckY = list.at(6), depth = list.at(7);
        const auto region = [=](const Vec& p) {
            const double x = std::abs(p.x), sleeve = armX + (armY - p.y) * slope - x;
            if (x > 22) return sleeve;
            const double deep = depth * Mix(0.35, 1.0, Smooth(-5, 1, p.z));  // less behind
            const double collar = p.y > neckY ? x - neck : neck * (std::hypot(x / neck, (p.y - neckY) / deep) - 1);
            return std::min({p.y - bottom, sleeve, collar});
        };
        const auto isOn = [](const std::string& part) {
            return part == "abdomen" || part == "chest" || part == "neck" || part == "lCollar" || part == "lShldr" ||
                   part == "lForeArm" || part == "hip";
        };
        const double atNeck = body["shirt.neck"], atWaist = body["shirt.waist"], atArmpit = body["shirt.armpit"];
        const auto thickness = [=, &list](const Vec& p) {
            return list[1] + atNeck * Smooth(149, 154, p.y) * Smooth(15, 9, p.x) + atWaist * Smooth(116, 102, p.y) +
                   atArmpit * Smooth(20, 10, Length(p - kArmpit));
        };
        Layer shirt = {"shirt", region, thickness, 0.6, int(list.at(8)), isOn};
        if (body.Has("shirt.hang")) {
            const std::vector<double>& hang = body.List("shirt.hang");
            const auto axisAt = [this](double y) { return Vec{0, y, body["torso.z"]}; };
            if (hang.at(0) < 1) {  // else it clings
                const Drape drape(field, axisAt, bottom - 3, 146, hang.at(0), true);
                shirt.drape = [drape](const Vec& p) { return Mix(drape(p), p, Smooth(137, 144, p.y)); };
            }
            shirt.hem = [=, this](const Vec& end) {
                if (end.x > 22) return Vec{hang.at(1), 0, 0};
                if (end.y < bottom + 5) return Vec{0, -hang.at(2), 0};
                return AlongSkin(end, region) * (hang.at(0) < 1 ? -0.2 : -0.03);
            };
        }
        if (!body.Has("shirt.bands")) return Lay(shirt);

        // Ribbed ends and the line of the zip have a material of their own.
        const std::vector<double>& bands = body.List("shirt.bands");
        const double waist = bottom + bands.at(0), cuff = armX - bands.at(1);
        Layer band = {"bands", [=](const Vec& p) { return p.x > 22 ? p.x - cuff : waist - p.y; }};
        band.isOn = isOn;
        Mark(band);
        const int cloth = net.MaterialNumber("shirt"), material = net.MaterialNumber("bands");
        const auto isInFront = [&](int point) {
            return point >= 0 && net.points[size_t(point)].IsInMiddle() && net.points[size_t(point)].p.z > 0;
        };
        std::vector<bool> isBand;
        for (NetFace& face : net.faces) {
            isBand.push_back(face.material == material || net.parts[size_t(face.part)] == "neck" ||
                             std::ranges::any_of(face.points, isInFront));
            if (face.material == material) face.material = net.MaterialNumber("skin");
        }
        Lay(shirt);
        isBand.resize(net.faces.size(), true);  // the turned edges
        for (size_t i = 0; i < net.faces.size(); ++i)
            if (isBand[i] && net.faces[i].material == cloth) net.faces[i].material = material;
    }

    // ---- Nails ----

    // A plate on the end of a finger or toe: rows of points from the root to the tip.
    void MakeNail(const std::vector<std::vector<int>>& rows) {
        const size_t length = rows.size(), width = rows[0].size();
        std::vector<std::vector<int>> plate = rows;
        for (size_t row = 0; row < length; ++row) {
            for (size_t column = 0; column < width; ++column) {
                const NetPoint old = net.points[size_t(rows[row][column])];
                NetPoint copy = old;
                copy.isInserted = true;
                const bool isRootOrTip = row == 0 || row + 1 == length;
                const auto towards = [&](size_t r, size_t c, double share) {
                    copy.p += (net.points[size_t(rows[r][c])].p - old.p) * share;
                };
                if (isRootOrTip) towards(row == 0 ? 1 : length - 2, column, 0.1);
                if (column == 0 || column + 1 == width) towards(row, column == 0 ? 1 : width - 2, 0.1);
                copy.p += NormalAt(old) * (body["nails"] * (row == 0 ? 0.2 : 1));
                plate[row][column] = net.AddPoint(copy);
            }
        }
        const auto indexOf = [&](int point) {
            for (size_t row = 0; row < length; ++row)
                for (size_t column = 0; column < width; ++column)
                    if (rows[row][column] == point) return plate[row][column];
            return -1;
        };
        const size_t count = net.faces.size();
        for (size_t number = 0; number < count; ++number) {
            NetFace face = net.faces[number];
            if (face.isRemoved || face.Corners() != 4) continue;
            std::array<int, 4> lifted;
            for (size_t i = 0; i < 4; ++i) lifted[i] = indexOf(face.points[i]);
            if (std::find(lifted.begin(), lifted.end(), -1) != lifted.end()) continue;
            net.faces[number].points = lifted;
            net.faces[number].material = net.MaterialNumber("nails");
            // The rim stands where no other face of the plate goes on.
            for (size_t i = 0; i < 4; ++i) {
                const int a = face.points[i], b = face.points[(i + 1) % 4];
                if (IsRim(rows, a, b))
                    net.faces.push_back({{a, b, lifted[(i + 1) % 4], lifted[i]}, face.part, face.material});
            }
        }
    }

    static bool IsRim(const std::vector<std::vector<int>>& rows, int a, int b) {
        const auto both = [&](auto isOnSide) { return isOnSide(a) && isOnSide(b); };
        const auto isIn = [](const std::vector<int>& row) {
            return [&](int point) { return std::find(row.begin(), row.end(), point) != row.end(); };
        };
        const auto isInColumn = [&](bool last) {
            return [&rows, last](int point) {
                return std::any_of(rows.begin(), rows.end(),
                                   [&](auto& row) { return point == (last ? row.back() : row.front()); });
            };
        };
        return both(isIn(rows.front())) || both(isIn(rows.back())) || both(isInColumn(false)) || both(isInColumn(true));
    }

    void MakeNails() {
        constexpr int kLength = 3;  // rings from the root to the tip
        for (int finger = 0; finger < 4; ++finger) {
            std::vector<std::vector<int>> rows;
            for (int ring = s.fingerRings - kLength + 1; ring <= s.fingerRings; ++ring) {
                const int i = s.fingerColumn + ring, top = s.shoulderRow, k = 4 * finger;
                rows.push_back({net.PointAt(i, top - 1, k), net.PointAt(i, top, k), net.PointAt(i, top, k + 1),
                                net.PointAt(i, top, k + 2), net.PointAt(i, top, k + 3),
                                net.PointAt(i, top - 1, k + 3)});
            }
            MakeNail(rows);
        }
        std::vector<std::vector<int>> thumb;
        for (int ring = s.thumbRings - kLength + 1; ring <= s.thumbRings; ++ring) {
            auto& row = thumb.emplace_back();
            for (int i = s.thumbFrom; i <= s.thumbTo; ++i) row.push_back(net.PointAt(i, s.shoulderRow, s.depth + ring));
        }
        MakeNail(thumb);
        for (size_t toe = 0; toe < s.toeColumns.size() && !s.hasShoes; toe += 2) {
            std::vector<std::vector<int>> rows;
            for (int ring = s.toeRings - kLength + 1; ring <= s.toeRings; ++ring) {
                auto& row = rows.emplace_back();
                for (int column = 0; column <= int(s.toeColumns[toe + 1]); ++column)
                    row.push_back(
                        net.PointAt(s.legColumn + int(s.toeColumns[toe]) + column, s.footRows, s.toeFront + ring));
            }
            MakeNail(rows);
        }
    }

    BodyNet& net;
    const BodyTable& body;
    const BodyField& field;
    const NetSizes& s;
};

}  // namespace

void Dress(BodyNet& net) {
    Dressing(net).Run();
}
