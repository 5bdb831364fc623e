// A page is printed in bands, each of which shows a part of the view.
#pragma once

#include <optional>

#include "macshim/toolbox_types.h"

// While a band is drawn: where the whole picture lies, counted from the band's corner.
extern std::optional<Rect> gBandedPicture;
