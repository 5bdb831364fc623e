// The values that are stored with a part or a figure: keeps them, and brings them back. They are its own, without what
// other dials add, and who stands as he was kept does not move.
#pragma once

#include <utility>
#include <vector>

#include "tavex/base/math_types.h"

class actor;
class figure;

void ActorRefreshFromKeys(actor* object);  // the present values are those that it returns to from now on
void ActorReapplyAndRefresh(actor* object);
void FigureResetOrigin(figure* object);  // every channel returns to its stored value, the root to its place
// The body turns about the abdomen from now on, unless the figure would jump at some frame.
void FigureCentreBody(figure* object);

// Hands and feet that inverse kinematics holds, where they are stored. With limbs of another length they return to the
// same place against the ends of these.
class StoredEnds {
  public:
    explicit StoredEnds(const figure& person);
    void GoWithLimbs() const;

  private:
    std::vector<std::pair<actor*, Vector3>> ends;  // by dials
};
