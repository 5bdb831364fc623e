// The menu bar of the screen's window and the menus that open from it.
#pragma once

#include "platform/ui/window.h"

namespace host {

void DrawMenuBarOn(HDC frame, const WindowNode& window, int width);
void TrackMenuBar(HWND window, POINT press);

}  // namespace host
