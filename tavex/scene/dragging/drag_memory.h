// What a part remembers of the drags that it has been through. Who takes it again goes on, as long as it is as he left
// it.
#pragma once

#include "tavex/base/math_types.h"
#include "tavex/scene/dragging/drag_trail.h"

class actor;

class DragMemory {
  public:
    void Begin(const Vector3& place, const Vector3& sight);  // anew
    void Leave(const actor& part, const actor& top);         // of those that turn

    bool IsAsLeft(const actor& part) const;
    bool IsCarriedAsLeft(const actor& top) const;
    bool CanGoOn(const Vector3& sight) const { return sight == firstSight && !trail.IsLong(); }
    const Vector3& Start() const { return trail.IsEmpty() ? now.place : trail.First().place; }
    bool IsAtStart() const { return now.pose == trail.First().pose; }

    void TakeAgain(bool atItsEnd);         // where it did not reach the pointer, it is taken where it is
    void HeedOthers(const Pose& present);  // what they turn meanwhile stays, as the balance of the figure does

    DragTrail trail;  // in whole strides
    Stride now;       // from there to the pointer

  private:
    Vector3 firstSight;
    Matrix4 lastAt, carriedAt;  // where the part was left, and what carries those that turn
};
