// Invalid areas and the picture that the user sees.
#pragma once

#include "platform/ui/window.h"

namespace host {

// The next window that has something to draw. Its frame is drawn and its background erased before the answer.
HWND NextWindowToPaint(HWND only = nullptr);
bool IsPaintingPending();

// Shows what has been drawn since the last time, with shadows and overlays. Unless asked to be at once: at most every
// 16 milliseconds and not while windows are half painted.
void PresentScreen(bool atOnce);
void ChangeOverlay(const RECT& area);  // this part of the screen has to be put together anew
HostPicture ComposeScreen();

}  // namespace host
