// The smallest things of the host layer: handle types, last error, version, arithmetic.
#pragma once

#include <cstdint>

namespace host {

using BOOL = int32_t;
using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using UINT = uint32_t;
using LONG = int32_t;

using HANDLE = void*;
using HWND = struct Window*;
using HINSTANCE = struct Module*;

struct POINT {
    LONG x = 0, y = 0;
    bool operator==(const POINT&) const = default;
};

struct SIZE {
    LONG cx = 0, cy = 0;
    bool operator==(const SIZE&) const = default;
};

// Left and top belong to the rectangle, right and bottom do not.
struct RECT {
    LONG left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const RECT&) const = default;
};

}  // namespace host
