// The one picture that all windows draw into, and what a window tells the drawing layer about itself.
#pragma once

#include <pixman.h>

#include "platform/basics.h"

namespace host {

// Pixels 0x00RRGGBB, top row first. The address and the size change when the screen is resized.
struct ScreenPicture {
    uint32_t* pixels = nullptr;
    int width = 0, height = 0;
    ptrdiff_t rowPixels = 0;
};
const ScreenPicture& Screen();

// Says that this part of the screen picture has been drawn on. Presented with the next turn of the pump.
void MarkScreenDirty(const RECT& area);

// Where a window's client area lies on the screen, and what of it can be seen (screen coordinates).
struct WindowArea {
    POINT origin;
    const pixman_region32_t* visible = nullptr;
};

// Both change with the layout of the windows: a device context that lives longer than a call asks again whenever the
// count has moved. False for a window that is gone; a null window is the whole screen.
uint32_t WindowLayoutCount();
bool GetWindowArea(HWND window, WindowArea* area);

}  // namespace host
