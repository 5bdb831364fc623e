// What the user chooses about a walk: how much it swings and bounces, and how much of other walks is mixed in. Kept in
// small text files (.twk).
#pragma once

#include <string>
#include <vector>

struct WalkStyle {
    // Another walk that is mixed into the base walk.
    struct Level {
        std::string name;  // of its motion file, without folder and extension
        float weight = 0;
    };

    // From -1 to 1, 0 for the walk as it is.
    float headBounce = 0;
    float armSwing = 0;
    float armOut = 0;
    float hipSwing = 0;
    float legLift = 0;
    float stride = 0;
    std::vector<Level> levels;
};
