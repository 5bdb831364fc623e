// JPEG pictures in memory: of image files and of the frames of movies.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace host {

struct JpegInfo {
    int width = 0, height = 0;
    double dotsPerInch = 72;
};

// Rows of 0xAARRGGBB. The step from a row to the one below it is counted in pixels: negative for bottom-up pictures.
struct JpegRows {
    uint32_t* top = nullptr;
    ptrdiff_t step = 0;
};

// Gets what the file says of its picture and gives the place for it; without one the reading ends there.
using JpegPlace = std::function<JpegRows(const JpegInfo&)>;

// False for a damaged picture.
bool DecodeJpeg(std::span<const uint8_t> file, const JpegPlace& place);

enum class JpegColours { Sharp, Halved };  // halved: a smaller file, enough for moving pictures

// Empty when it fails. Quality runs up to 100.
std::vector<uint8_t> EncodeJpeg(const JpegInfo& info, const uint32_t* top, ptrdiff_t step, int quality,
                                JpegColours colours);

}  // namespace host
