// What is locked keeps its place and pose. Under another parent, or when inverse kinematics is switched, it needs other
// values for that, which it takes until the end of the block.
#pragma once

#include <vector>

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"

class Unlocked {
  public:
    Unlocked() = default;
    Unlocked(const Unlocked&) = delete;
    ~Unlocked() {
        for (actor* object : locked) object->SetLocked(true);
    }
    void Add(actor& object) {
        if (!object.IsLocked()) return;
        uint32_t ofNobody = 0;
        uint32_t& ofFigure = object.figure ? object.figure->flags : ofNobody;
        const Restoring wholeFigure(ofFigure, ofFigure & ~kFigureLocked);
        object.SetLocked(false);
        locked.push_back(&object);
    }

  private:
    std::vector<actor*> locked;
};
