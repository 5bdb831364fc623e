// A position on a texture: 1 is one whole width or height.
#pragma once

struct TVLTexCoord {
    float u = 0, v = 0;
};
