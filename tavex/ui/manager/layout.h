// Where the groups of controls and the view stand in a window of a given size.
//
// What is used at every pose touches the view: tools above it, dials at its right, the choice of the actor below it.
// Camera and lights, which are set now and then, stand at the left.
#pragma once

#include "tavex/base/vlcore/PublicAPI/geometry.h"

constexpr int32_t kLibraryWidth = 147;
constexpr int32_t kGripWidth = 14;  // the handle at the left end of a bar

struct InterfaceLayout {
    TVLRect camera, light, slots, dials;  // without the titles above them
    TVLRect tools, selection, styles, animation;
    TVLRect viewArea;  // without the title of the document's window
    int32_t middle;    // of tools, picture and bars
};

InterfaceLayout LayOutInterface(int32_t width, int32_t height, bool isLibraryOpen);
