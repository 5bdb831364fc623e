// What the user has arranged, and the file that keeps it for one size of the screen.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "macshim/toolbox_types.h"
#include "tavex/base/vlcore/PublicAPI/geometry.h"

struct ShownParts {
    std::map<int16_t, bool> groupsShown;  // by plate; one that is not named is shown
    bool captionsShown = true;
    bool groupsPaired = false;  // a title goes with its group
    bool overlayShown = true;
    bool animationControlsShown = true;
    bool animPaletteShown = false;

    bool operator==(const ShownParts&) const = default;
};

struct InterfaceSettings : ShownParts {
    Point animPaletteSize, animPalettePosition;               // no size: the usual place
    int32_t upperSplit = -INT16_MAX, lowerSplit = INT16_MAX;  // of the library, from its middle
    TVLPoint overlayPlace = {8, 8};                           // from the view's lower left corner

    bool operator==(const InterfaceSettings&) const = default;
};

std::string EncodeLayout(const InterfaceSettings& settings, int32_t screenWidth, int32_t screenHeight);
std::optional<InterfaceSettings> DecodeLayout(std::string_view bytes);  // nothing when they are damaged
