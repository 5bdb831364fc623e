#include "tavex/render/sketch/coverage_writer.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "tavex/render/spans/span_rows.h"

namespace {

// Thresholds of the cut to five bits, by row and column.
constexpr uint32_t kDither[4][4] = {{8, 184, 104, 216}, {152, 40, 240, 82}, {200, 120, 168, 24}, {88, 232, 56, 136}};

uint32_t DitheredPixel(uint32_t colour, uint32_t threshold) {
    const auto channel = [&](int at) { return std::min(((colour >> at & 255) * 32 + threshold) >> 8, 31u); };
    return Pack16(channel(16), channel(8), channel(0));
}

}  // namespace

void TVLCoverageWriter::SetBias(float strengthAtHalf) {
    for (int i = 0; i <= 256; ++i) {
        const float t = float(i) / 256;
        bias[i] = uint32_t(std::lrint(65536 * t / ((1 / strengthAtHalf - 2) * (1 - t) + 1)));
    }
    UpdateStrengths();
}

void TVLCoverageWriter::SetOpacity(uint32_t newOpacity) {
    newOpacity = std::min(newOpacity, 256u);
    if (newOpacity == opacity) return;
    opacity = newOpacity;
    UpdateStrengths();
}

void TVLCoverageWriter::UpdateStrengths() {
    const int32_t full = 8 * samples;
    for (int32_t i = 0; i < full; ++i) strengths[i] = uint8_t(opacity * bias[i * 256 / full] >> 16);
    strengths[full] = uint8_t(opacity * 255 >> 8);
}

bool TVLCoverageWriter::Prepare(int32_t newWidth, int32_t newSamples) {
    if (newWidth <= 0 || newSamples > kMostSamples || !std::has_single_bit(uint32_t(newSamples))) return false;
    if (newWidth == width && newSamples == samples) return true;
    width = newWidth;
    samples = newSamples;
    shift = std::countr_zero(uint32_t(samples));
    covered.assign(size_t(width) + 1, 0);
    UpdateStrengths();
    return true;
}

void TVLCoverageWriter::AddSpan(int32_t x0, int32_t x1) {
    x0 = std::max(x0, 0);
    x1 = std::min(x1, width * samples);
    if (x0 >= x1) return;

    const int32_t first = x0 >> shift, last = x1 >> shift, eighths = 8 >> shift;
    firstCovered = std::min(firstCovered, first);
    lastCovered = std::max(lastCovered, last);
    // From the start of the first pixel on, less what lies before the span, and the beginning of the last pixel.
    for (int32_t x = first; x < last; ++x) covered[x] += 8;
    covered[first] -= uint8_t((x0 - (first << shift)) * eighths);
    covered[last] += uint8_t((x1 - (last << shift)) * eighths);
}

template <typename Pixel>
void TVLCoverageWriter::Write(Pixel* row, const Pixel (&colours)[4]) const {
    for (int32_t x = firstCovered; x <= std::min(lastCovered, width - 1); ++x) {
        const uint32_t strength = strengths[covered[x]];
        if (strength == 0) continue;
        Pixel colour = colours[x & 3];
        if (pixelCallback) colour = Pixel(pixelCallback(colour, row[x]));
        row[x] = strength == 255 ? colour : BlendPixel(row[x], colour, strength);
    }
}

void TVLCoverageWriter::WriteRow(const TVLPixelMap& target, int32_t y, uint32_t colour) {
    if (lastCovered < 0) return;
    if (y >= 0 && y < target.height) {
        const auto dithered = [&](int x) { return uint16_t(DitheredPixel(colour, kDither[y & 3][x])); };
        if (target.depth == 32) Write<uint32_t>(target.At<uint32_t>(0, y), {colour, colour, colour, colour});
        if (target.depth == 16)
            Write<uint16_t>(target.At<uint16_t>(0, y), {dithered(0), dithered(1), dithered(2), dithered(3)});
        if (target.depth == 8) Write<uint8_t>(target.At<uint8_t>(0, y), {255, 255, 255, 255});
    }
    ClearDirty();
}

void TVLCoverageWriter::ClearDirty() {
    std::fill(&covered[firstCovered], &covered[lastCovered] + 1, uint8_t(0));
    firstCovered = INT32_MAX;
    lastCovered = -1;
}
