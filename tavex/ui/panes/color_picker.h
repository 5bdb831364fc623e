// Lets the user choose a colour by eye: brightness and saturation in a square, the hue in a strip beside it.
#pragma once

#include <functional>
#include <string_view>

#include "macshim/toolbox_types.h"

// Each colour is shown as soon as it is touched, so that it can be judged where it belongs. A click elsewhere accepts
// it, Escape shows the first one again. False: the colour stays as it was.
// The dialog opens beside a place on the screen.
bool PickColor(std::string_view title, RGBColor& color, Point beside,
               const std::function<void(const RGBColor&)>& show = {});
