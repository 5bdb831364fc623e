// A user who clicks, drags and types at random, for the script command `wander`. It writes no files and starts no other
// programs: it leaves the host's own dialogs at once. Nor does it choose to quit.
#pragma once

#include <random>

#include "platform/ui.h"

namespace host {

struct ShownControl {
    std::string text;
    RECT rect;  // screen coordinates
};

class RandomUser {
  public:
    explicit RandomUser(uint32_t seed) : dice(seed) {}

    std::string NextLine(const std::vector<ShownControl>& shown, SIZE screen);  // of a script

  private:
    int Below(size_t count) { return int(dice() % count); }
    template <typename Items>
    auto OneOf(const Items& items) {
        return items[Below(std::size(items))];
    }

    std::mt19937 dice;
    int patience = 0;  // looks until a question has appeared
};

}  // namespace host
