// How large objects are that hang on others: hands and feet keep their size whatever they rest on, hands what they
// hold, and hats fit the head that wears them.
#pragma once

#include <vector>

#include "tavex/base/math_types.h"

class actor;
class figure;

void ActorHangOn(actor* object, actor* parent);  // in its own size, whatever the size of that
void ActorKeepSize(actor* object, const Vector3& sizeOfOldHolder);
// What a reset brings back is of the same size under a new parent, and what a hand holds stays as large as it is. The
// answer is by how much the dials change for it.
Vector3 ActorKeepStoredSize(actor* object, const Vector3& sizeOfOldHolder);

// Hands and feet that rest on somebody else, and who rides on that one. They keep their size when that one changes, or
// another takes the place.
class CarriedOthers {
  public:
    explicit CarriedOthers(const figure& holder);
    void KeepSizeOn(const figure& holder) const;

  private:
    struct Carried {
        actor* part;
        Vector3 sizeOfHolder;
        Vector3 seat;  // of a rider, from the joint of what carries him
    };
    std::vector<Carried> carried;
};

bool IsWornProp(actor& object);  // on a body part and no hand; hair goes with the head by itself
extern bool gWornStays;          // dials change that are no change of size: what is worn doesn't follow

// By how much a part's own dials enlarge it. Hats and other props that are worn fit it only when they are larger by as
// much. What a hand holds has its own size, and the answer is 1.
float SizeForWorn(actor& part);
void ActorGrow(actor* object, float factor);  // for good

// The props that a figure wears. They fit when its proportions have changed, and also when they are restored.
class WornProps {
  public:
    explicit WornProps(const figure& wearer);
    void Fit() const;

  private:
    struct Worn {
        actor* object;
        float sizeOfPart, size;
    };
    std::vector<Worn> props;
};
