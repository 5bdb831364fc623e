// While it lives, limbs that inverse kinematics holds are posed by the angles of their joints, and free ones by the
// place of their hand or foot.
//
// Afterwards the figure has the new pose at the frames that were posed. At all others hands and feet are where they
// were. They get keys there only where those parts have some that carry a held limb, but not what its end hangs on:
// between these the limb goes another way now.
#pragma once

#include <vector>

#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"

class SwitchedLimbs {
  public:
    explicit SwitchedLimbs(figure& person);  // all that are held
    SwitchedLimbs(figure& person, std::vector<inkyChain*> chains);
    SwitchedLimbs(const SwitchedLimbs&) = delete;
    ~SwitchedLimbs();

  private:
    struct Kept {
        ObjectRef<CChannel> channel;
        CKeyTrack track;
    };
    void Switch();

    figure& person;
    std::vector<inkyChain*> chains;
    std::vector<Kept> limbs;     // their channels as they were
    std::vector<Kept> switched;  // all of the figure, before it was posed
};
