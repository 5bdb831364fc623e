// More rings where a fist bends the hand: between those of the lattice, behind all other points.
#include "tools/mkcontent/body_net.h"

namespace {

class Knuckles {
  public:
    explicit Knuckles(BodyNet& bodyNet) : net(bodyNet) {}

    void Run() {
        const size_t count = net.faces.size();
        for (size_t i = 0; i < count; ++i) {
            const NetFace face = net.faces[i];
            if (face.isRemoved || face.Corners() < 4) continue;
            const auto column = [&](size_t corner) { return Point(face.points[corner % 4]).i; };
            for (size_t first = 0; first < 4; ++first) {
                // Two corners on a ring, then two on the next one.
                const int ring = column(first);
                const bool isBetween =
                    column(first + 1) == ring && column(first + 2) == ring + 1 && column(first + 3) == ring + 1;
                if (isBetween && IsAtKnuckle(ring) &&
                    std::ranges::none_of(face.points, [&](int point) { return Point(point).isInserted; }))
                    Split(i, first);
            }
        }
    }

  private:
    const NetPoint& Point(int number) const { return net.points[size_t(number)]; }

    bool IsAtKnuckle(int ring) const {
        constexpr int kInPalm = 3;
        const int ofFinger = ring - net.size.fingerColumn;
        const auto isAround = [&](int joint) { return ofFinger >= joint - 2 && ofFinger <= joint; };
        return (ofFinger < 0 && ofFinger >= -kInPalm) || isAround(net.size.finger2) || isAround(net.size.finger3);
    }

    void Split(size_t face, size_t first) {
        const std::array<int, 4> points = net.faces[face].points;
        const auto at = [&](size_t corner) { return points[(first + corner) % 4]; };
        const int up = Between(at(1), at(2)), down = Between(at(0), at(3));
        net.faces[face].points = {at(0), at(1), up, down};
        NetFace other = net.faces[face];
        other.points = {down, up, at(2), at(3)};
        net.faces.push_back(other);
    }

    int Between(int from, int to) {
        const auto [entry, isNew] = known.try_emplace({from, to}, int(net.points.size()));
        if (isNew) {
            NetPoint point = Point(to);
            point.isInserted = true;
            point.p = net.field.OnSkin((Point(from).p + point.p) * 0.5, 6, point.ignored);
            net.AddPoint(point);
        }
        return entry->second;
    }

    BodyNet& net;
    std::map<std::pair<int, int>, int> known;
};

}  // namespace

void RefineKnuckles(BodyNet& net) {
    Knuckles(net).Run();
}
