// The body as a field: below 0 inside, 0 on the skin, about the distance in centimetres elsewhere.
//
// Forms flow into each other in the order of the table; bumps then raise and lower the surface.
#pragma once

#include <cstdint>

#include "tools/mkcontent/body_table.h"

// Groups that a point of the net does not see, so that a finger is not drawn to its neighbour.
using GroupMask = uint32_t;
constexpr GroupMask MaskOf(FormGroup group) {
    return 1u << int(group);
}
constexpr GroupMask kArmMask = MaskOf(FormGroup::Arm) | MaskOf(FormGroup::Thumb) | MaskOf(FormGroup::Index) |
                               MaskOf(FormGroup::Mid) | MaskOf(FormGroup::Ring) | MaskOf(FormGroup::Pinky);

// The outline of a loft at equal steps from its first to its last place.
struct LoftCurves {
    int axis = 1;
    double first = 0, last = 0;
    std::vector<std::array<double, 8>> samples;
};

class BodyField {
  public:
    explicit BodyField(const BodyTable& body);

    double operator()(const Vec& p, GroupMask ignored = 0) const;
    Vec Gradient(const Vec& p, GroupMask ignored = 0) const { return Gradient(p, ignored, (*this)(p, ignored)); }
    Vec Gradient(const Vec& p, GroupMask ignored, double valueThere) const;

    // Where a ray from inside leaves the body for the first time, and where one from outside meets it.
    Vec Cast(const Vec& origin, const Vec& direction, GroupMask ignored = 0) const;
    Vec CastIn(const Vec& origin, const Vec& direction) const;
    // The nearest place on the skin, within a few steps.
    Vec OnSkin(Vec p, int steps = 6, GroupMask ignored = 0) const;

  private:
    struct Box {
        Vec low, high;
        double DistanceTo(const Vec& p) const;
    };
    struct Placed {
        GroupMask group = 0;
        double blend = 1;
        bool isMirrored = false;
        Box box;
        std::variant<LoftCurves, Cone, Ellipsoid> shape;
        Turn turn;
    };
    struct PlacedBump {
        Bump bump;
        Turn turn;
        bool isMirrored = false;
        std::vector<double> lengths;  // along the line
    };

    void AddForm(const Form& form);
    void AddBump(Bump bump);
    double Forms(const Vec& p, GroupMask ignored) const;
    static double Distance(const Placed& form, const Vec& p);
    static double Height(const PlacedBump& bump, const Vec& p);
    void FillCells();
    int CellAt(const Vec& p) const;

    Vec cellsFrom;
    std::array<int, 3> cells = {};
    std::vector<Placed> forms, late;
    std::vector<PlacedBump> bumps;
    // What counts in a cell of space. For forms that holds only near the skin: elsewhere the distance is rough.
    std::vector<std::vector<int>> formCells, bumpCells;
};
