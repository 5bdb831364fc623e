// Pictures of the interface: 32-bit images whose alpha lets the ground shine through.
#pragma once

#include <cstdint>
#include <vector>

#include "macshim/toolbox_types.h"

struct Picture;

struct InterfacePicture {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;  // 0xAARRGGBB, colours not multiplied by alpha

    explicit operator bool() const { return !pixels.empty(); }
};

InterfacePicture MakeInterfacePicture(Picture** stored);
const InterfacePicture& LoadInterfacePicture(int16_t id);  // decoded once; empty when it is missing
// Laid over what the current port shows.
void DrawInterfacePicture(const InterfacePicture& picture, int h, int v);
void DrawPictureAt(int16_t id, int16_t h, int16_t v);  // in its own size; nothing when it is missing
