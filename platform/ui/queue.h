// Sending, posting and taking messages.
#pragma once

#include "platform/ui.h"

namespace host {

void ForgetMessagesOf(HWND window);  // waiting messages and timers
bool IsMessageWaiting();
void RunTimersAndPainting();  // what goes on while a host loop has the input

LRESULT MDIClientProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT DialogClassProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

}  // namespace host
