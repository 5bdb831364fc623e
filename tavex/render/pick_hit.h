// What lies under the mouse: one record for each polygon, line or dot that touched the clip rectangle in pick mode.
#pragma once

#include <cstdint>

struct TVLHit {
    intptr_t id = 0, tag = 0;
    int32_t depth = 0;  // larger is nearer
};
