// Records and handles that the drawing, window and clipboard services share.
#pragma once

#include <cstdint>

namespace host {

using BOOL = int32_t;
using UINT = uint32_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using COLORREF = uint32_t;  // 0x00BBGGRR
using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;

// A window: an opaque value with a generation count, so that calls on a window that is gone fail harmlessly.
using HWND = struct WindowHandle*;
using HMENU = struct MenuHandle*;
using HDROP = struct DroppedFiles*;

struct POINT {
    int32_t x = 0, y = 0;
    bool operator==(const POINT&) const = default;
};

struct SIZE {
    int32_t cx = 0, cy = 0;
    bool operator==(const SIZE&) const = default;
};

struct RECT {
    int32_t left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const RECT&) const = default;
};

}  // namespace host
