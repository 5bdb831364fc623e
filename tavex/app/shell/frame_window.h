// The window procedures of the program: most of what the system sends goes on to the Toolbox.
#pragma once

#include "platform/ui.h"

host::LRESULT FrameWindowProc(host::HWND window, host::UINT message, host::WPARAM wParam, host::LPARAM lParam);
host::LRESULT SubWindowProc(host::HWND window, host::UINT message, host::WPARAM wParam, host::LPARAM lParam);
host::LRESULT DocumentWindowProc(host::HWND window, host::UINT message, host::WPARAM wParam, host::LPARAM lParam);

constexpr host::WORD kAboutCommand = 128, kHelpCommand = 129;
