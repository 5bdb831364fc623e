// What the user did, from the backend to the window that it concerns.
#pragma once

#include "platform/ui/backend.h"

namespace host {

// The next waiting input as a message for the window that it concerns, within the range and for the window asked for.
// Taking it also sends what belongs to it: WM_MOUSEACTIVATE, WM_SETCURSOR. Nothing while a host loop runs.
bool NextInputMessage(MSG* message, HWND window, UINT first, UINT last, bool take);
bool IsInputWaiting();  // for the message pump
bool IsUntakenInput();

// For host loops: the next waiting input as it came.
bool TakeHostInput(HostInput* input);
void PutInput(HostInput input);  // as if the backend had brought it

void ForgetInputOf(HWND window);  // capture and focus

}  // namespace host
