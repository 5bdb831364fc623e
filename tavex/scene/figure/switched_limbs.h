// While it lives, limbs that inverse kinematics holds are posed by the angles of their joints, and free ones by the
// place of their hand or foot. Hands and feet that hang on something although their limb is free hang on that.
//
// Afterwards the figure has the new pose at the frames that were posed. At all others hands and feet are where they
// were. They get keys there only where those parts have some that carry a held limb, but not what its end hangs on:
// between these the limb goes another way now.
#pragma once

#include <vector>

#include "tavex/scene/figure/kept_keys.h"

std::vector<inkyChain*> ChainsInUse(const figure& person);
std::vector<actor*> EndsApart(const figure& person);          // that hang on something although their limb is free
bool StaysAtLimb(actor& end, int firstFrame, int lastFrame);  // as it shows, and is never away from it

class SwitchedLimbs {
  public:
    SwitchedLimbs(figure& person, std::vector<inkyChain*> chains, const std::vector<actor*>& ends = {});
    SwitchedLimbs(const SwitchedLimbs&) = delete;
    ~SwitchedLimbs();

  private:
    struct EndOnOther {
        actor* end;
        actor* holder;
    };
    void SwitchChains();
    void HangEnds();

    figure& person;
    std::vector<inkyChain*> chains;
    std::vector<EndOnOther> ends;
    std::vector<ChannelKeys> limbs;     // as they were
    std::vector<ChannelKeys> hung;      // the ends, as they were
    std::vector<ChannelKeys> switched;  // all of the figure, before it was posed
};
