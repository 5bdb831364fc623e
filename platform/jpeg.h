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
    int components = 3;  // of a pixel in the file: 1 = grey
};

// Rows of 0xAARRGGBB. The step from a row to the one below it is counted in pixels: negative for bottom-up pictures.
struct JpegRows {
    uint32_t* top = nullptr;
    ptrdiff_t step = 0;
};

// Gets what the file says of its picture and gives the place for it; without one the reading ends there.
using JpegPlace = std::function<JpegRows(const JpegInfo&)>;

// What was taken with a turned camera is set upright, but where the place was made for the picture as it is stored.
enum class JpegTurn { Upright, AsStored };

// False for a damaged picture.
bool DecodeJpeg(std::span<const uint8_t> file, const JpegPlace& place, JpegTurn turn = JpegTurn::Upright);

enum class JpegColours { Sharp, Halved };  // halved: a smaller file, enough for moving pictures

// Empty when it fails. Quality runs up to 100.
std::vector<uint8_t> EncodeJpeg(const JpegInfo& info, const uint32_t* top, ptrdiff_t step, int quality,
                                JpegColours colours);

// A picture that arrives coarse and becomes finer: brightness first, colours once near the end. Rows of 1 (grey) or 3
// (red, green, blue) bytes for each pixel, the step to the next row in bytes. Empty when it fails.
std::vector<uint8_t> EncodeProgressiveJpeg(const JpegInfo& info, const uint8_t* top, ptrdiff_t step, int quality);

}  // namespace host
