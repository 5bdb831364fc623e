// The direction of a hand or foot that leads an IK chain, while it is dragged.
#pragma once

#include <array>
#include <utility>

#include "tavex/base/math_types.h"
#include "tavex/scene/object_ref.h"

class actor;
class CChannel;

// It points where it pointed as far as its joint bends, and from there on it turns with its limb.
class KeptDirection {
  public:
    void Begin(actor& goal, actor& link);  // what it would hang on without the chain
    Matrix4 Turn() const;                  // in the world, since then, for where the link is now
    void Follow() const;                   // turns it so

  private:
    struct Axis {
        Vector3 way;            // in the world when the drag began
        float least, greatest;  // degrees that it still bends to both sides
    };

    Matrix4 TurnOfLimb() const;  // likewise

    ObjectRef<actor> part, limb;
    std::array<std::pair<ObjectRef<CChannel>, float>, 3> rest;
    Matrix4 fromLimb;
    std::array<Axis, 3> axes = {};
};
