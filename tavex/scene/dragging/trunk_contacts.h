// What a limb hangs on and can't go through, in a drag.
#pragma once

#include <vector>

#include "tavex/base/math_types.h"

class actor;
class TurningParts;

// A place of a limb that comes up against the trunk.
struct Contact {
    const actor *part, *trunk;  // the part of the trunk
    Vector3 place, out;         // in the world
    float way;                  // still to go along out; negative where it is free
};

class Trunk {
  public:
    // What is in it now may stay so deep. Without a line of sight there is none.
    Trunk(const TurningParts& pulled, actor& limb, const Vector3& sight);

    std::vector<Contact> Contacts(float near, size_t most) const;  // the deepest first
    Vector3 Forwards() const;                                      // from the plane in which the limb goes past
    bool CarriesLeg() const { return carrying == 1; }              // an arm hangs higher
    float Across() const;  // the share of the line of sight in which the limb passes

  private:
    // Its parts are round about their length.
    struct Outline {
        const actor* part;
        size_t length;  // axis
        Vector3 middle, radius;
    };
    struct Place {
        const actor* part;
        Vector3 at;  // in its coordinates
        float thickness;
        float allowed = 0;  // how deep in it may be
    };
    void AddTrunk(const actor& limb);
    void AddLimb(const TurningParts& pulled, const actor& limb);
    void AddOutline(actor& part, const actor* above = nullptr);
    void AddPlaces(const actor& part, const Vector3& end);
    Contact ContactAt(const Place& place) const;
    bool Meets(const Outline& outline, float thickness, Contact& contact) const;

    const Vector3 sight;
    std::vector<Outline> outlines;  // from where the limb hangs on
    size_t carrying = 0;            // so many of them; the others hang there, too
    std::vector<Place> places;      // from the trunk on
};
