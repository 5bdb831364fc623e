// A picture inside the image library, and what can be done to it.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "kelidra/engine/images/image_file.h"

namespace kelidra::img {

struct Picture {
    int width = 0, height = 0;
    ImageKind kind = ImageKind::None;
    std::vector<uint8_t> bytes;  // the channels of each pixel together, the top row first
    std::array<uint32_t, 256> palette = {};

    int PixelStep() const;
    size_t RowBytes() const { return static_cast<size_t>(width) * PixelStep(); }
    uint8_t* Row(int y) { return bytes.data() + y * RowBytes(); }
    const uint8_t* Row(int y) const { return bytes.data() + y * RowBytes(); }
};

// Black; nothing for a size or kind that no picture has.
std::optional<Picture> NewPicture(int64_t width, int64_t height, ImageKind kind);

Picture AsBgra(const Picture& picture);

// Bilinear; when it shrinks, every pixel of the original counts. An indexed picture becomes Bgra.
std::optional<Picture> Resized(const Picture& picture, int width, int height);

}  // namespace kelidra::img
