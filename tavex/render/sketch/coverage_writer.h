// Turns the spans of a shape, several rows of samples for each row of pixels, into anti-aliased pixels.
#pragma once

#include <cstdint>
#include <vector>

#include "tavex/base/vlcore/PublicAPI/blitter.h"

// Receives (colour, pixel) in the format of the target and answers the colour that is painted there.
using TVLDabPixelProc = VLPixelCallback;

// Counts how much of each pixel is covered, row by row of the target.
class TVLCoverageWriter {
  public:
    TVLCoverageWriter() { SetBias(0.55f); }

    // The strength at half coverage. Above a half, thin strokes look fuller.
    void SetBias(float strengthAtHalf);
    void SetOpacity(uint32_t newOpacity);  // 0 to 256

    // Samples of a pixel in each direction: 1, 2, 4 or 8, or nothing is prepared.
    bool Prepare(int32_t newWidth, int32_t newSamples);

    // Columns of samples from x0 up to x1 in one row of samples.
    void AddSpan(int32_t x0, int32_t x1);

    // Paints what was added since the last row, and begins anew. An 8-bit target gets the coverage itself.
    void WriteRow(const TVLPixelMap& target, int32_t y, uint32_t colour);

    TVLDabPixelProc pixelCallback = nullptr;

  private:
    template <typename Pixel>
    void Write(Pixel* row, const Pixel (&colours)[4]) const;
    void UpdateStrengths();
    void ClearDirty();

    static constexpr int32_t kMostSamples = 8;

    int32_t width = 0, samples = 1, shift = 0;
    uint32_t opacity = 256;
    uint32_t bias[257] = {};  // 65536 = all
    uint8_t strengths[8 * kMostSamples + 1] = {};
    std::vector<uint8_t> covered;  // eighths of a row of samples for each pixel, and one beyond the last
    int32_t firstCovered = INT32_MAX, lastCovered = -1;
};
