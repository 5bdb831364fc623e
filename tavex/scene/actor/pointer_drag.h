// A pointer that holds a body part by its end.
#pragma once

#include "tavex/base/math_types.h"
#include "tavex/scene/object_ref.h"

class actor;

class PointerDrag {
  public:
    void Begin(actor& held);
    // The end goes along, or as near as the parts above it reach. It comes back where the pointer does. With a line of
    // sight the depth is kept only as far as that is easy.
    void Follow(const Vector3& way, const Vector3& sight = {});

    const Vector3& Place() const { return place; }  // where the end should be

  private:
    ObjectRef<actor> part;
    Vector3 place = {}, jointPlace = {};
    bool isCarried = false;
};
