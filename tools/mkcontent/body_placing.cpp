// Lays the lattice onto the field, region by region. It need not be even here: relaxation comes afterwards.
#include "tools/mkcontent/body_net.h"

namespace {

using Hold = NetPoint::Hold;
constexpr double kPi = std::numbers::pi;

// A polyline of joints, with the place and direction anywhere along it.
class Bone {
  public:
    explicit Bone(const std::vector<double>& numbers) {
        for (size_t i = 0; i + 2 < numbers.size(); i += 3)
            joints.push_back({numbers[i], numbers[i + 1], numbers[i + 2]});
    }
    int Segments() const { return int(joints.size()) - 1; }
    Vec At(double place) const {
        const int segment = std::clamp(int(place), 0, Segments() - 1);
        return joints[size_t(segment)] + Segment(segment) * (place - segment);
    }
    // Turns over half a bone around each joint.
    Vec Direction(double place) const {
        const double before = std::clamp(place - 0.25, 0.0, Segments() - 1e-6),
                     after = std::clamp(place + 0.25, 0.0, Segments() - 1e-6);
        const int a = int(before), b = int(after);
        const double share = a == b ? 0 : (after - b) / 0.5;
        return Normalized(Mix(Normalized(Segment(a)), Normalized(Segment(b)), share));
    }

  private:
    Vec Segment(int i) const { return joints[size_t(i + 1)] - joints[size_t(i)]; }
    std::vector<Vec> joints;
};

// A line given by one coordinate: place, then the two others.
struct Axis {
    Curve first, second;
    explicit Axis(const std::vector<double>& numbers) {
        std::vector<double> places, a, b;
        for (size_t i = 0; i + 2 < numbers.size(); i += 3) {
            places.push_back(numbers[i]);
            a.push_back(numbers[i + 1]);
            b.push_back(numbers[i + 2]);
        }
        first = Curve(places, a);
        second = Curve(places, b);
    }
};

struct Frame {
    Vec centre, along, side, up;  // side and up span the cross-section
};

// The angle of a lattice point on the ring of a box: equal steps, 0 in the middle of the side at a1, rising towards b1.
double RingAngle(double a0, double a1, double b0, double b1, double a, double b) {
    const double width = a1 - a0, height = b1 - b0;
    double steps = 0;
    if (a == a1) {
        steps = b - (b0 + b1) / 2;
    } else if (b == b1) {
        steps = height / 2 + (a1 - a);
    } else if (a == a0) {
        steps = height / 2 + width + (b1 - b);
    } else {
        steps = -height / 2 - (a1 - a);
    }
    return kPi * steps / (width + height);
}

class Placing {
  public:
    explicit Placing(BodyNet& bodyNet)
        : net(bodyNet),
          body(net.body),
          field(net.field),
          s(net.size),
          legAxis(body.List("axis.leg")),
          armAxis(body.List("axis.arm")),
          web(Curve::FromPairs(body.List("web"))),
          fingers{Bone(body.List("digit.pinky")), Bone(body.List("digit.ring")), Bone(body.List("digit.mid")),
                  Bone(body.List("digit.index"))},
          thumb(body.List("digit.thumb")),
          toes{Bone(body.List("digit.toe0")), Bone(body.List("digit.toe1")), Bone(body.List("digit.toe2")),
               Bone(body.List("digit.toe3")), Bone(body.List("digit.toe4"))} {}

    void Run() {
        for (NetPoint& point : net.points) {
            Place(point);
            if (point.i == 0) point.p.x = 0;
        }
        for (NetPoint& point : net.points) {  // what lies between points that stand now
            PlaceBetween(point);
            if (point.i == 0) point.p.x = 0;
        }
        SpreadNoseRows();
    }

  private:
    double Row(int j) const { return s.rows[size_t(j)]; }
    double Column(int i) const { return s.columns[size_t(i)]; }
    double FootPlane(int k) const { return s.footPlanes[size_t(k)]; }
    Vec PlaceOf(int i, int j, int k) const { return net.points[size_t(net.PointAt(i, j, k))].p; }

    static void KeepPlane(NetPoint& point, const Vec& normal) {
        point.hold = Hold::OnPlane;
        point.planeNormal = Normalized(normal);
        point.planeOffset = Dot(point.planeNormal, point.p);
    }

    void Place(NetPoint& point) {
        const auto [i, j, k] = std::array{point.i, point.j, point.k};
        if (j < s.crotchRow) {
            if (s.hasShoes && k >= s.depth && j <= s.footRows) return PlaceShoe(point);
            if (k > s.toeFront) return PlaceToe(point);
            if (k >= s.depth && j <= s.footRows) return PlaceFoot(point);
            if (j < s.footRows) return PlaceHeel(point);
            return PlaceLeg(point);
        }
        if (i > s.fingerColumn) return PlaceFinger(point);
        if (i == s.fingerColumn) return PlaceFingerRoot(point);
        if (k > s.depth && j <= s.shoulderRow && i >= s.thumbFrom) return PlaceThumb(point);
        if (j <= s.armpitRow && i <= s.halfWidth) return PlaceTrunk(point);
        if (j <= s.shoulderRow && i >= s.halfWidth) return PlaceArm(point);
        if (IsNeckRing(i, j, k)) return PlaceNeck(point);
        if (j < s.shoulderRow || (j == s.shoulderRow && (k == 0 || k == s.depth))) return PlaceShoulderSide(point);
        if (j > s.jawRow || (j == s.jawRow && (k == s.faceFront || i == s.neckColumns))) return PlaceHead(point);
    }

    bool IsNeckRing(int i, int j, int k) const {
        return j >= s.shoulderRow && j <= s.jawRow && i <= s.neckColumns && k >= s.neckBack && k <= s.neckFront &&
               (i == s.neckColumns || k == s.neckBack || k == s.neckFront);
    }

    void PlaceBetween(NetPoint& point) {
        const auto [i, j, k] = std::array{point.i, point.j, point.k};
        if (j == s.shoulderRow && k > 0 && k < s.depth && i < s.halfWidth && !IsNeckRing(i, j, k)) {
            PlaceShoulderTop(point);
        } else if (j == s.jawRow && k > s.neckFront && k < s.faceFront && i < s.neckColumns) {
            const double share = double(k - s.neckFront) / (s.faceFront - s.neckFront);
            point.p =
                field.OnSkin(Mix(PlaceOf(i, j, s.neckFront), PlaceOf(i, j, s.faceFront), share) + Vec{0, -0.5, 0});
        }
    }

    // ---- Trunk and legs ----

    void PlaceTrunk(NetPoint& point) {
        const auto [i, j, k] = std::array{point.i, point.j, point.k};
        const bool isOnRing = k == 0 || k == s.depth || i == s.halfWidth;
        if (!isOnRing) {  // between the legs
            const Vec above = {0.6 * Column(i), Row(j) + 6, -6 + 11.0 * k / s.depth};
            point.p = field.Cast(above, {0, -1, 0});
            return;
        }
        const double angle = RingAngle(-s.halfWidth, s.halfWidth, 0, s.depth, i, k);
        const double rise = std::max(0.0, (j - (s.armpitRow - 6)) / 6.0) * std::pow(std::cos(angle), 2);
        const Vec centre = {0, Row(j) + body["pit.lift"] * rise, body["torso.z"]};
        point.p = field.Cast(centre, {std::cos(angle), 0, std::sin(angle)}, kArmMask);
        if (j >= s.crotchRow + 3 && j <= s.armpitRow - 6) KeepPlane(point, {0, 1, 0});
    }

    void PlaceLeg(NetPoint& point) {
        const double angle = RingAngle(s.legColumn, s.halfWidth, 0, s.depth, point.i, point.k), y = Row(point.j);
        point.p = field.Cast({legAxis.first(y), y, legAxis.second(y)}, {std::cos(angle), 0, std::sin(angle)});
        point.p.x = std::max(point.p.x, 0.25);
        if (point.j > s.footRows + 1 && point.j < s.crotchRow - 2) KeepPlane(point, {0, 1, 0});
    }

    void PlaceHeel(NetPoint& point) {
        const Vec middle = {body["foot.cx0"], 0, 1};
        const double u = double(point.i - s.legColumn) / (s.halfWidth - s.legColumn);
        const auto outline = [&](double side, int k, double y) {
            const Vec direction = {(side - 0.5) * 6, 0, FootPlane(k) - middle.z};
            return field.Cast(middle + Vec{0, y, 0}, direction);
        };
        if (point.j > 0) {
            point.p = outline(u, point.k, Row(point.j));
            return;
        }
        const Vec low = outline(0, point.k, 1), high = outline(1, point.k, 1), back = outline(u, 0, 1);
        const double depth = double(point.k) / s.depth;
        const Vec above = {Mix(low.x, high.x, u), 2.5, Mix(back.z, FootPlane(s.depth), depth)};
        point.p = field.Cast(above, {0, -1, 0});
    }

    void PlaceFoot(NetPoint& point) {
        const int column = point.i - s.legColumn, width = s.halfWidth - s.legColumn;
        const double u = double(column) / width, forward = double(point.k - s.depth) / (s.toeFront - s.depth);
        const double toeLine = FootPlane(s.toeFront) - body["toe.slant"] * std::pow(u, 1.4);
        const double z = Mix(FootPlane(s.depth), toeLine, forward);
        const Vec centre = {Mix(body["foot.cx0"], body["foot.cx1"], forward),
                            body["foot.cy"] * (1 - 0.5 * Smooth(6, 16, z)), z};

        const bool isTop = point.j == s.footRows, isSole = point.j == 0, isSide = column == 0 || column == width;
        if (!isTop && !isSole && !isSide) {  // between the roots of two toes
            point.p = field.Cast({ToeColumn(column), Mix(0.8, 2.6, point.j / double(s.footRows)), z - 2}, {0, 0, 1});
            return;
        }
        const double angle = RingAngle(s.legColumn, s.halfWidth, 0, s.footRows, point.i, point.j);
        point.p = field.Cast(centre, {3.5 * std::cos(angle), 1.5 * std::sin(angle), 0});
        if (!isSide) {
            const double x = Mix(point.p.x, ToeColumn(column), std::pow(forward, 1.2));
            point.p = field.Cast({x, centre.y, z}, {0, isTop ? 1.0 : -1.0, 0});
        }
        if (point.k > s.depth + 1 && point.k < s.toeFront) KeepPlane(point, {0, 0, 1});
    }

    // The front of a shoe is one closed box.
    void PlaceShoe(NetPoint& point) {
        const int last = s.toeFront + s.toeRings, front = last - s.depth;
        const double forward = double(point.k - s.depth) / front, z = FootPlane(point.k);
        const Vec centre = {Mix(body["foot.cx0"], body["foot.cx1"], forward),
                            body["foot.cy"] * (1 - 0.4 * Smooth(6, 16, z)), z};
        const bool isOnRing = point.i == s.legColumn || point.i == s.halfWidth || point.j == 0 || point.j == s.footRows;
        const double across = 2.0 * (point.i - s.legColumn) / (s.halfWidth - s.legColumn) - 1,
                     upwards = 2.0 * point.j / s.footRows - 1;
        if (point.k == last && !isOnRing) {
            point.p = field.Cast(centre + Vec{1.6 * across, 0.5 * upwards, -2}, {0.3 * across, 0.2 * upwards, 1});
            return;
        }
        const double angle = RingAngle(s.legColumn, s.halfWidth, 0, s.footRows, point.i, point.j);
        point.p = field.Cast(centre, {3.5 * std::cos(angle), 1.5 * std::sin(angle), 0});
        if (point.k > s.depth + 1 && point.k < last - 2) KeepPlane(point, {0, 0, 1});
    }

    // Which x a column of the foot has at the roots of the toes.
    double ToeColumn(int column) const {
        const std::vector<double>& bounds = body.List("toebounds");
        for (size_t toe = 0; toe + 1 < bounds.size(); ++toe) {
            const double share = (column - s.toeColumns[2 * toe]) / s.toeColumns[2 * toe + 1];
            if (share <= 1) return Mix(bounds[toe] + 0.1, bounds[toe + 1] - 0.1, share);
        }
        return bounds.back();
    }

    // ---- Fingers, thumb, toes ----

    // A ring around a bone, and the cap at its end.
    void PlaceDigit(NetPoint& point, const Bone& bone, double place, const Vec& sideways, bool isFree,
                    std::array<double, 4> box, double a, double b, GroupMask others) {
        point.ignored = others;
        Frame frame = {bone.At(place), bone.Direction(place), {}, {}};
        frame.side = Normalized(sideways - frame.along * Dot(sideways, frame.along));
        frame.up = Cross(frame.along, frame.side);
        if (frame.up.y < 0) frame.up = -frame.up;

        const bool isOnRing = a == box[0] || a == box[1] || b == box[2] || b == box[3];
        const double across = 2 * (a - box[0]) / (box[1] - box[0]) - 1,
                     upwards = 2 * (b - box[2]) / (box[3] - box[2]) - 1;
        if (isOnRing) {
            const double angle = RingAngle(box[0], box[1], box[2], box[3], a, b);
            point.p = field.Cast(frame.centre, frame.side * std::cos(angle) + frame.up * std::sin(angle), others);
            if (!isFree) KeepPlane(point, frame.along);
            return;
        }
        const double size = std::max(std::abs(across), std::abs(upwards)), length = std::hypot(across, upwards);
        Vec offset = length > 0 ? (frame.side * across + frame.up * upwards) * (size / length) : Vec{};
        offset *= 0.55;
        point.p = field.Cast(frame.centre + offset, frame.along, others);
    }

    void PlaceFinger(NetPoint& point) {
        const int finger = point.k / 4, ring = point.i - s.fingerColumn;
        static constexpr FormGroup kGroups[] = {FormGroup::Pinky, FormGroup::Ring, FormGroup::Mid, FormGroup::Index};
        const GroupMask all = kArmMask & ~MaskOf(FormGroup::Arm), others = all & ~MaskOf(kGroups[finger]);
        const double first = 4 * finger;
        PlaceDigit(point, fingers[size_t(finger)], body.List("fingerrings")[size_t(ring)], {0, 0, 1},
                   ring == s.fingerRings, {first, first + 3, double(s.armpitRow), double(s.shoulderRow)}, point.k,
                   point.j, others);
    }

    void PlaceThumb(NetPoint& point) {
        constexpr int kThumbRoot = 2;  // rings that flow into the hand
        const int ring = point.k - s.depth;
        const GroupMask others = kArmMask & ~MaskOf(FormGroup::Arm) & ~MaskOf(FormGroup::Thumb);
        const double place = body.List("thumbrings")[size_t(ring)];
        PlaceDigit(point, thumb, place, {1, 0, 0}, ring <= kThumbRoot || ring == s.thumbRings,
                   {double(s.thumbFrom), double(s.thumbTo), double(s.armpitRow), double(s.shoulderRow)}, point.i,
                   point.j, others | (place < 1 ? MaskOf(FormGroup::Arm) : 0));
        point.ignored = others;
    }

    void PlaceToe(NetPoint& point) {
        const int column = point.i - s.legColumn, ring = point.k - s.toeFront;
        size_t toe = 0;
        while (toe < 4 && column > s.toeColumns[2 * toe] + s.toeColumns[2 * toe + 1]) ++toe;
        GroupMask others = 0;
        for (size_t other = 0; other < 5; ++other)
            if (other != toe) others |= MaskOf(FormGroup(int(FormGroup::Toe0) + int(other)));
        const double first = s.legColumn + s.toeColumns[2 * toe];
        PlaceDigit(point, toes[toe], body.List("toerings")[size_t(ring)], {1, 0, 0}, ring == s.toeRings,
                   {first, first + s.toeColumns[2 * toe + 1], 0, double(s.footRows)}, point.i, point.j, others);
    }

    // The end of the palm, from which the fingers grow: a narrow valley lies between two of them.
    void PlaceFingerRoot(NetPoint& point) {
        constexpr double kRoot = 0.5, kHalfGap = 0.1;
        const int finger = point.k / 4, place = point.k % 4;
        const auto root = [&](int number) { return fingers[size_t(number)].At(kRoot); };
        const auto gap = [&](int after) { return (root(after).z + root(after + 1).z) / 2; };
        const Vec centre = root(finger);
        const bool isTop = point.j == s.shoulderRow, isBottom = point.j == s.armpitRow;
        const double angle = RingAngle(4 * finger, 4 * finger + 3, s.armpitRow, s.shoulderRow, point.k, point.j);
        const GroupMask others = kArmMask & ~MaskOf(FormGroup(int(FormGroup::Pinky) - finger));
        const bool isOuter = point.k == 0 || point.k == s.depth;
        const double low = finger == 0 ? centre.z - 0.8 : gap(finger - 1) + kHalfGap,
                     high = finger == 3 ? centre.z + 0.8 : gap(finger) - kHalfGap;
        const double z = Mix(low, high, place / 3.0);
        if (isTop || isBottom) {
            point.p = field.Cast({centre.x, centre.y, z}, {0, isTop ? 1.0 : -1.0, 0});
        } else if (isOuter) {
            point.p = field.Cast(centre, {0, std::sin(angle), std::cos(angle)}, others);
        } else {
            const double upwards = double(point.j - s.armpitRow) / (s.shoulderRow - s.armpitRow);
            point.p = field.Cast({centre.x - 2.4, centre.y + Mix(-0.6, 0.6, upwards), z}, {1, 0, 0});
        }
    }

    // ---- Arm and shoulder ----

    void PlaceArm(NetPoint& point) {
        const double angle = RingAngle(0, s.depth, s.armpitRow, s.shoulderRow, point.k, point.j);
        const GroupMask ignored = MaskOf(FormGroup::Thumb) |
                                  (point.i < s.shoulderColumn + 3 && std::sin(angle) < 0 ? MaskOf(FormGroup::Body) : 0);
        const auto cast = [&](double x) {
            return field.Cast({x, armAxis.first(x), armAxis.second(x)}, {0, std::sin(angle), std::cos(angle)}, ignored);
        };
        point.p = cast(Column(point.i));
        if (point.i > s.wristColumn) {
            const double share = double(point.i - s.wristColumn) / (s.fingerColumn - s.wristColumn);
            point.p = cast(Column(point.i) - web(point.p.z) * std::pow(share, 1.5));
        }
        const bool isAtThumb = point.k > s.depth - 3 && point.i >= s.thumbFrom - 1 && point.i <= s.thumbTo + 1;
        if (point.i > s.shoulderColumn && !isAtThumb) KeepPlane(point, {1, 0, 0});
    }

    // The front and the back of the shoulder, above the armpit.
    void PlaceShoulderSide(NetPoint& point) {
        const double rise = double(point.j - s.armpitRow) / (s.shoulderRow - s.armpitRow);
        const bool isFront = point.k == s.depth;
        const double y = Row(point.j) - (isFront ? body["top.drop"] * rise : 0);
        point.p = field.Cast({Column(point.i), y, body["arm.z"]}, {0, 0, isFront ? 1.0 : -1.0});
    }

    void PlaceShoulderTop(NetPoint& point) {
        const int i = point.i, j = point.j, k = point.k, column = std::min(i, s.neckColumns);
        Vec start;
        if (k <= s.neckBack) {
            start = Mix(PlaceOf(column, j, 0), PlaceOf(column, j, s.neckBack), double(k) / s.neckBack);
        } else if (k >= s.neckFront) {
            start = Mix(PlaceOf(column, j, s.neckFront), PlaceOf(column, j, s.depth),
                        double(k - s.neckFront) / (s.depth - s.neckFront));
        } else {
            start = PlaceOf(column, j, k);
        }
        if (i > s.neckColumns) {
            const double share = double(i - s.neckColumns) / (s.halfWidth - s.neckColumns);
            start = Mix(start, PlaceOf(s.halfWidth, j, k), share);
        }
        const Vec inside = {0.8 * start.x, 143, body["arm.z"]};
        point.p = field.Cast(inside, start - inside);
    }

    // ---- Neck and head ----

    void PlaceNeck(NetPoint& point) {
        const double t = double(point.j - s.shoulderRow) / (s.jawRow - s.shoulderRow);
        const double angle = RingAngle(-s.neckColumns, s.neckColumns, s.neckBack, s.neckFront, point.i, point.k);
        const double tilt = std::tan(Radians(Mix(body["neck.tilt0"], body["neck.tilt1"], t)));
        const double lift = body["neck.lift"] * (1 - t) * std::pow(std::abs(std::cos(angle)), 2.4);
        const Vec centre = {0, Mix(body["neck.y0"], body["neck.y1"], t), Mix(body["neck.z0"], body["neck.z1"], t)};
        const Vec across = {std::cos(angle), 0, std::sin(angle)};
        // On a plane that is lower in front and, at the sides, follows the slope to the shoulder.
        double inside = 0, outside = 25;
        const auto place = [&](double r) {
            return centre + across * r + Vec{0, lift * std::min(1.0, r / 7) - across.z * r * tilt, 0};
        };
        for (double r = 0; r < 25; r += 0.25) {
            if (field(place(r)) > 0) {
                outside = r;
                break;
            }
            inside = r;
        }
        for (int step = 0; step < 24; ++step) {
            const double middle = (inside + outside) / 2;
            (field(place(middle)) > 0 ? outside : inside) = middle;
        }
        point.p = place(inside);
        KeepPlane(point, {0, 1, tilt});
    }

    double HeadAzimuth(int i, int k) const {
        const std::vector<double>& columns = body.List("face.x");
        const auto front = [&](int column) { return std::atan2(columns[size_t(column)], body["face.z"]); };
        if (k == s.faceFront) return front(i);
        const int side = s.faceFront - s.neckBack, steps = side + s.neckColumns;
        const int step = i == s.neckColumns ? s.faceFront - k : side + s.neckColumns - i;
        return Mix(front(s.neckColumns), kPi, double(step) / steps);
    }

    Vec CastHead(double azimuth, double row) const {
        const double centreHeight = body["head.ysph"];
        const int below = std::min(int(row), s.topRow - 1);
        const double height = Mix(Row(below), Row(below + 1), row - below), lowest = Row(s.jawRow);
        const Vec across = {std::sin(azimuth), 0, std::cos(azimuth)};
        if (height > centreHeight) {
            const double crown = (height - centreHeight) / (Row(s.topRow) - centreHeight);
            const double elevation = Radians(90 - body["head.pol"]) * crown;
            return field.Cast({0, centreHeight, body["head.zc"]},
                              across * std::cos(elevation) + Vec{0, std::sin(elevation), 0});
        }
        const double jaw = lowest + body["head.backrise"] * Smooth(0.9, 2.3, azimuth) +
                           body["head.jawrise"] * Smooth(0.2, 1.2, azimuth);
        const double y = Mix(jaw, centreHeight, (height - lowest) / (centreHeight - lowest));
        return field.Cast({0, y, body["head.zc"]}, across);
    }

    void PlaceHead(NetPoint& point) {
        const auto [i, j, k] = std::array{point.i, point.j, point.k};
        const bool isOnRing = i == s.neckColumns || k == s.neckBack || k == s.faceFront;
        if (isOnRing) {
            point.p = CastHead(HeadAzimuth(i, k), j);
            return;
        }
        // The crown: rings around its middle.
        const double middle = (s.neckBack + s.faceFront) / 2.0, half = (s.faceFront - s.neckBack) / 2.0;
        const double across = double(i) / s.neckColumns, forward = (k - middle) / half;
        const double size = std::max(across, std::abs(forward));
        const double rimI = across / size * s.neckColumns, rimK = middle + forward / size * half;
        const int lowI = int(rimI), lowK = int(rimK);
        const bool isSide = across >= std::abs(forward);
        const double azimuth =
            isSide ? Mix(HeadAzimuth(s.neckColumns, lowK), HeadAzimuth(s.neckColumns, std::min(lowK + 1, s.faceFront)),
                         rimK - lowK)
                   : Mix(HeadAzimuth(lowI, forward > 0 ? s.faceFront : s.neckBack),
                         HeadAzimuth(std::min(lowI + 1, s.neckColumns), forward > 0 ? s.faceFront : s.neckBack),
                         rimI - lowI);
        const double polar = Radians(body["head.pol"] * size);
        const Vec direction = {std::sin(polar) * std::sin(azimuth), std::cos(polar),
                               std::sin(polar) * std::cos(azimuth)};
        point.p = field.Cast({0, body["head.ysph"], body["head.zc"]}, direction);
    }

    // The profile of the nose runs to and fro: its rows lie at equal steps along the skin.
    void SpreadNoseRows() {
        const int first = body.Int("nose.j0"), last = body.Int("nose.j1"), columns = body.Int("nose.i1");
        constexpr int kSamples = 400;
        for (int i = 0; i <= columns; ++i) {
            const double azimuth = HeadAzimuth(i, s.faceFront);
            std::vector<Vec> profile;
            std::vector<double> lengths = {0};
            for (int n = 0; n <= kSamples; ++n) {
                profile.push_back(CastHead(azimuth, first + double(last - first) * n / kSamples));
                if (n) lengths.push_back(lengths.back() + Length(profile[size_t(n)] - profile[size_t(n - 1)]));
            }
            const double strength = std::clamp((columns + 1 - i) / 3.0, 0.0, 1.0);
            for (int j = first + 1; j < last; ++j) {
                const double even = lengths.back() * (j - first) / (last - first);
                const double n = double(std::lower_bound(lengths.begin(), lengths.end(), even) - lengths.begin());
                const double plain = kSamples * double(j - first) / (last - first);
                NetPoint& point = net.points[size_t(net.PointAt(i, j, s.faceFront))];
                point.p = profile[size_t(std::lround(Mix(plain, n, strength)))];
                if (i == 0) point.p.x = 0;
            }
        }
    }

    BodyNet& net;
    const BodyTable& body;
    const BodyField& field;
    const NetSizes& s;
    Axis legAxis, armAxis;
    Curve web;
    std::array<Bone, 4> fingers;
    Bone thumb;
    std::array<Bone, 5> toes;
};

}  // namespace

void PlacePoints(BodyNet& net) {
    Placing(net).Run();
}
