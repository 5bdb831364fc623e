// A pointer that holds a body part by its end.
#pragma once

#include <map>

#include "tavex/base/math_types.h"
#include "tavex/scene/dragging/part_pull.h"

class actor;

// A drag at a finger or toe bends it. What it can't reach its hand or foot goes for, with the limb.
class PointerDrag {
  public:
    void Begin(actor& held, const Vector3& sight = {}, const std::optional<Vector3>& eye = {});
    // The end goes along, or as near as the parts above it reach. It comes back where the pointer does. With a line of
    // sight the depth is kept only as far as that is easy.
    void Follow(const Vector3& way, const Vector3& sight = {}, const std::optional<Vector3>& eye = {});

    const Vector3& Place() const { return pull->Place(); }  // where the end should be
    // Of the limb, in the first of the drags with which this one goes on.
    const Vector3& Start() const { return (limb ? limb : pull)->Start(); }

  private:
    using Pulls = std::map<const actor*, PartPull>;

    Pulls pulls, before;                        // the last drag
    PartPull *pull = nullptr, *limb = nullptr;  // that of the hand or foot whose finger or toe is held
};
