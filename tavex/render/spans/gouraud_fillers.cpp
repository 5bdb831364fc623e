#include "tavex/render/spans/gouraud_fillers.h"

#include "tavex/render/spans/span_rows.h"

namespace {

struct GouraudShader : PlainShader, ColourWalk {
    using ColourWalk::ColourWalk, ColourWalk::Step;
    void StartSpan(int row, int x, int) { ColourWalk::StartSpan(row, x); }
};

struct Gouraud32 : GouraudShader {
    using GouraudShader::GouraudShader;

    template <typename Channel>
    static Channel Pack(Channel red, Channel green, Channel blue) {
        return (red >> 17) << 16 | (green >> 17) << 8 | blue >> 17;
    }
    uint32_t Colour(uint32_t) const { return Pack<uint32_t>(r, g, b); }
    UInt4 FourColours() {
        const auto [red, green, blue] = StepFour();
        return Pack(red, green, blue);
    }
};

struct Gouraud16 : GouraudShader {
    using GouraudShader::GouraudShader;
    uint32_t Colour(uint32_t threshold) const {
        return Pack16((r + threshold) >> 20, (g + threshold) >> 20, (b + threshold) >> 20);
    }
};

struct Gouraud8 : GouraudShader {
    using GouraudShader::GouraudShader;
    uint32_t Colour(uint32_t) const { return r >> 17; }
};

// --- Gradients ---

constexpr int32_t kOne = 1 << 25;

uint32_t LinearIndex(int32_t x, int32_t) {
    return x < 0 ? 0 : x >= kOne ? 511 : x >> 16;
}

uint32_t SquareIndex(int32_t x, int32_t y) {
    const uint32_t distance = std::max(std::abs(int64_t(x)), std::abs(int64_t(y)));
    return distance < kOne ? distance >> 16 : 511;
}

// Follows the square of the distance from where both positions are 0.
uint32_t RadialIndex(int32_t x, int32_t y) {
    const int64_t square = int64_t(x >> 16) * (x >> 16) + int64_t(y >> 16) * (y >> 16);
    return std::min<int64_t>(square >> 9, 511);
}

template <typename Pixel>
Pixel GradientPixel(uint32_t colour, uint32_t threshold);
template <>
uint32_t GradientPixel(uint32_t colour, uint32_t) {
    return colour;
}
template <>
uint16_t GradientPixel(uint32_t colour, uint32_t threshold) {
    const auto cut = [=](int shift) { return std::min((((colour >> shift & 255) << 17) + threshold) >> 20, 31u); };
    return uint16_t(Pack16(cut(16), cut(8), cut(0)));
}
template <>
uint8_t GradientPixel(uint32_t colour, uint32_t) {
    return uint8_t(colour >> 16);
}

template <uint32_t (*index)(int32_t, int32_t), typename Pixel>
struct GradientShader : GouraudShader {
    using GouraudShader::GouraudShader;
    uint32_t Colour(uint32_t threshold) const {
        return GradientPixel<Pixel>(drawer.rampTable[index(int32_t(r), int32_t(g))], threshold);
    }
};

template <uint32_t (*index)(int32_t, int32_t)>
int FillGradient(TVLSpanDrawer& drawer, int edgeA, int edgeB, int firstRow, int endRow) {
    const auto fill = drawer.target.depth == 32   ? FillPixels<uint32_t, PixelMode{}, GradientShader<index, uint32_t>>
                      : drawer.target.depth == 16 ? FillPixels<uint16_t, PixelMode{}, GradientShader<index, uint16_t>>
                      : drawer.target.depth == 8  ? FillPixels<uint8_t, PixelMode{}, GradientShader<index, uint8_t>>
                                                  : FillNone;
    return fill(drawer, edgeA, edgeB, firstRow, endRow);
}

}  // namespace

const FillerSet& GouraudFillers(int targetDepth) {
    static constexpr FillerSet kNone, k8 = MakeFillers<uint8_t, Gouraud8>("Fill8_Gouraud"),
                                      k16 = MakeFillers<uint16_t, Gouraud16>("Fill16_GouraudDither"),
                                      k32 = MakeFillers<uint32_t, Gouraud32>("Fill32_Gouraud");
    return targetDepth == 32 ? k32 : targetDepth == 16 ? k16 : targetDepth == 8 ? k8 : kNone;
}

SpanFiller GradientFiller(uint32_t kind) {
    return kind == kGradientSquare   ? FillGradient<SquareIndex>
           : kind == kGradientRadial ? FillGradient<RadialIndex>
                                     : FillGradient<LinearIndex>;
}
