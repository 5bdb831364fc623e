// What the core library needs of the interface toolkit above it, which fills it in at start.
#pragma once

#include <cstdint>

#include "platform/gdi.h"

struct VLPictureSource {
    // A picture resource as header and pixels, good until the release. 0 = done.
    int (*load)(int id, const host::BITMAPINFOHEADER** header, const void** pixels) = nullptr;
    void (*release)() = nullptr;
};
extern VLPictureSource gPictureSource;

// 1 to 4; 4 is Japanese.
extern int32_t gInterfaceLanguage;
