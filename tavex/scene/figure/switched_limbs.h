// Hands and feet hang at home, on their limb or, where inverse kinematics holds them, on the body; or else on
// something, as a hand does on a knee or on another's shoulder. Their dials count from there, while poses tell them as
// at home.
//
// While SwitchedLimbs lives, limbs that inverse kinematics holds are posed by the angles of their joints, and free ones
// by the place of their hand or foot. The ends that it is given are at home.
//
// Afterwards the figure has the new pose at the frames that were posed. At all others hands and feet are where they
// were. They get keys there only where those parts have some that carry a held limb, but not what its end hangs on:
// between these the limb goes another way now.
#pragma once

#include <deque>
#include <set>
#include <vector>

#include "tavex/scene/figure/kept_keys.h"
#include "tavex/scene/globals.h"

std::vector<inkyChain*> ChainsInUse(const figure& person);
bool HangsOnSomething(const actor& part);  // false for all that is neither hand nor foot
std::vector<actor*> EndsOnSomething(const figure& person);
std::vector<actor*> EndsApart(const figure& person);          // likewise, although their limb is free
bool StaysAtLimb(actor& end, int firstFrame, int lastFrame);  // as it shows, and is never away from it

class SwitchedLimbs {
  public:
    SwitchedLimbs(figure& person, std::vector<inkyChain*> chains, const std::vector<actor*>& ends = {});
    SwitchedLimbs(const SwitchedLimbs&) = delete;
    ~SwitchedLimbs();

  private:
    struct EndOnOther {
        actor* end;
        actor *holder, *home;
    };
    void SwitchChains();
    void HangEnds();
    void AddFramesAtHome(std::set<int>& frames) const;

    figure& person;
    std::vector<inkyChain*> chains;
    std::vector<EndOnOther> ends;
    std::deque<Restoring<ObjectRef<actor>>> carriers;  // on which free ends will hang once their limb is held
    std::vector<ChannelKeys> limbs;                    // as they were
    std::vector<ChannelKeys> hung;                     // the ends, as they were
    std::vector<ChannelKeys> switched;                 // all of the figure, before it was posed
};
