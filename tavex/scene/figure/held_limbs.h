// While it lives, the limbs that inverse kinematics holds are posed by the angles of their joints.
//
// Afterwards the figure has the new pose at the frames that were posed. At all others hands and feet are where they
// were, and get keys only where what carries the limb has some: between these it goes another way now.
#pragma once

#include <vector>

#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"

class HeldLimbs {
  public:
    explicit HeldLimbs(figure& person);  // all that are held
    HeldLimbs(figure& person, std::vector<inkyChain*> chains);
    HeldLimbs(const HeldLimbs&) = delete;
    ~HeldLimbs();

  private:
    struct Kept {
        ObjectRef<CChannel> channel;
        CKeyTrack track;
    };

    figure& person;
    std::vector<inkyChain*> chains;
    std::vector<Kept> held;   // the channels of the limbs as they were
    std::vector<Kept> plain;  // all of the figure, when its limbs had become plain joints
};
