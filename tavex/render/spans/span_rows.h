// The inside of every span filler: the walk over rows and pixels, the depth test, and the ways of writing a pixel.
//
// A filler is FillPixels with one shader, the source of its colours. The shader is made for each band between two
// edges; it answers StartSpan for each row, StartRun for each stretch of pixels that it can step through, and then
// Colour and Step for each pixel. All choices are template parameters: the loops test nothing but depth and screen
// door.
#pragma once

#include "tavex/render/pixel_colors.h"
#include "tavex/render/spans/filler_selection.h"
#include "tavex/render/spans/span_drawer.h"

enum class Translucency { None, Blend, Stipple, Darken };

struct PixelMode {
    bool depth = false;  // test and write
    Translucency translucency = Translucency::None;
};

// Thresholds of the screen door and of the cut to five bits, by (row & 3) * 4 + (x & 3).
constexpr uint32_t gDitherThresholds[16] = {0x8000,  0xB8000, 0x68000, 0xD8000, 0x98000, 0x28000, 0xF8000, 0x52000,
                                            0xC8000, 0x78000, 0xA8000, 0x18000, 0x58000, 0xE8000, 0x38000, 0x88000};

// --- Blending: each channel moves from the old pixel towards the colour by opacity / 256 ---

inline uint32_t BlendPixel(uint32_t old, uint32_t colour, uint32_t opacity) {
    constexpr uint32_t kLanes = 0x00FF00FF;  // two channels in one multiplication
    const uint32_t low = old & kLanes, high = (old >> 8) & kLanes;
    const uint32_t newLow = low + ((((colour & kLanes) - low) * opacity) >> 8);
    const uint32_t newHigh = high + (((((colour >> 8) & kLanes) - high) * opacity) >> 8);
    return (newLow & kLanes) | ((newHigh << 8) & ~kLanes);
}

inline uint16_t BlendPixel(uint16_t old, uint32_t colour, uint32_t opacity) {
    const uint32_t redBlue = gPixelLayout16.redBlueMask, green = ~redBlue, weight = opacity >> 3;
    const uint32_t oldGreen = (old >> 5) & (green >> 5), newGreen = (colour >> 5) & (green >> 5);
    const uint32_t mixedGreen = oldGreen + (((newGreen - oldGreen) * weight) >> 5);
    const uint32_t mixedRedBlue = (old & redBlue) + ((((colour & redBlue) - (old & redBlue)) * weight) >> 5);
    return uint16_t(((mixedGreen << 5) & green) | (mixedRedBlue & redBlue));
}

inline uint8_t BlendPixel(uint8_t old, uint32_t colour, uint32_t opacity) {
    return uint8_t(old + (((int(colour & 255) - old) * int(opacity)) >> 8));
}

// --- Shadows ---

inline UInt4 LeastChannels(UInt4 a, UInt4 b) {
    return UInt4(_mm_min_epu8(__m128i(a), __m128i(b)));
}
inline uint32_t LeastChannels(uint32_t a, uint32_t b) {
    return LeastChannels(UInt4{} + a, UInt4{} + b)[0];
}

// The upper byte, which nothing else sets to 1, says what lies in a shadow already.
constexpr uint32_t kInShadow = 0x01000000;

// Of one pixel or four.
template <typename Pixels>
inline Pixels DarkenPixels(Pixels old, Pixels colour, uint32_t darkening) {
    constexpr uint32_t kLanes = 0x00FF00FF;
    const uint32_t rest = kOpaque - darkening;
    const Pixels even = (old & kLanes) * rest >> 8 & kLanes, odd = (old >> 8 & kLanes) * rest & ~kLanes;
    const Pixels darker = (LeastChannels(even | odd, colour) & 0xFFFFFF) | kInShadow;
    return (old & 0xFF000000) == kInShadow ? old : darker;
}

// --- Rows ---

// Calls draw(row, first column, end column) for each row between two edges that has pixels in the clip rectangle.
template <typename DrawSpan>
inline int FillRows(TVLSpanDrawer& drawer, int edgeA, int edgeB, int row, int endRow, DrawSpan&& draw) {
    if (row >= endRow) return endRow;

    const bool swapped = drawer.edgeX[edgeB] < drawer.edgeX[edgeA] || (drawer.edgeX[edgeB] == drawer.edgeX[edgeA] &&
                                                                       drawer.edgeStep[edgeB] < drawer.edgeStep[edgeA]);
    if (swapped) std::swap(edgeA, edgeB);
    int64_t left = drawer.edgeX[edgeA], right = drawer.edgeX[edgeB];
    const int64_t leftStep = drawer.edgeStep[edgeA], rightStep = drawer.edgeStep[edgeB];

    constexpr int kEdgeBits = TVLSpanDrawer::kEdgeBits;
    constexpr int64_t kHalf = 1 << (kEdgeBits - 1);
    const int64_t clipLeft = drawer.clipLeft, clipRight = drawer.clipRight;
    for (; row < endRow; ++row, left += leftStep, right += rightStep) {
        const int64_t first = std::max(clipLeft, (left + kHalf) >> kEdgeBits);
        const int64_t end = std::min(clipRight, (right + kHalf) >> kEdgeBits);
        if (first < end) draw(row, int(first), int(end));
    }

    drawer.edgeX[edgeA] = left;
    drawer.edgeX[edgeB] = right;
    return row;
}

// --- Four pixels at once ---

constexpr UInt4 kFour = {0, 1, 2, 3};

template <typename Four>
Four LoadFour(const void* pixels) {
    Four four;
    std::memcpy(&four, pixels, sizeof four);
    return four;
}

template <typename Four>
void StoreFourAt(void* pixels, const Four& four) {
    std::memcpy(pixels, &four, sizeof four);
}

// A shader that can tell the colours of the next four pixels and step over them.
template <typename Shader>
concept WideShader = requires(Shader shader) {
    shader.FourColours();
};

// A quantity that changes evenly along a span: at the next pixel, and at the three after it.
class SpanWalk {
  public:
    explicit SpanWalk(uint32_t step) : step(UInt4{} + step), ways(kFour * step) {}

    void Start(uint32_t value) { four = value + ways; }
    operator uint32_t() const { return four[0]; }
    void Step() { four += step; }
    UInt4 StepFour() {
        const UInt4 passed = four;
        four += 4 * step;
        return passed;
    }

  private:
    const UInt4 step, ways;
    UInt4 four = {};
};

// The depths along a span.
class SpanDepth {
  public:
    explicit SpanDepth(const TVLSpanDrawer& drawer) : drawer(drawer), depth(drawer.zStepX) {}

    void StartSpan(int row, int x) {
        stored = drawer.zBuffer + ptrdiff_t(row) * drawer.target.width;
        depth.Start(drawer.zOrigin + drawer.zBias + (x - drawer.originX) * drawer.zStepX +
                    (row - drawer.originY) * drawer.zStepY);
    }
    bool IsNearer(int x) const { return stored[x] < int32_t(depth); }
    void Store(int x) { stored[x] = int32_t(depth); }
    void Step() { depth.Step(); }

    // Of four pixels from x on: which are nearer, and they are stored.
    Mask4 StoreFour(int x) {
        const Mask4 depths = Mask4(depth.StepFour()), old = LoadFour<Mask4>(&stored[x]), nearer = old < depths;
        StoreFourAt(&stored[x], nearer ? depths : old);
        return nearer;
    }

  private:
    const TVLSpanDrawer& drawer;
    int32_t* stored = nullptr;
    SpanWalk depth;
};

struct NoDepth {
    explicit NoDepth(const TVLSpanDrawer&) {}
    void StartSpan(int, int) {}
    bool IsNearer(int) const { return true; }
    void Store(int) {}
    void Step() {}
    Mask4 StoreFour(int) { return Mask4{} == 0; }
};

// Red, green and blue along a span.
class ColourWalk {
  public:
    explicit ColourWalk(const TVLSpanDrawer& drawer)
        : drawer(drawer), r(drawer.rStepX), g(drawer.gStepX), b(drawer.bStepX) {}

    void StartSpan(int row, int x) {
        const uint32_t dx = x - drawer.originX, dy = row - drawer.originY;
        r.Start(drawer.rOrigin + dx * drawer.rStepX + dy * drawer.rStepY);
        g.Start(drawer.gOrigin + dx * drawer.gStepX + dy * drawer.gStepY);
        b.Start(drawer.bOrigin + dx * drawer.bStepX + dy * drawer.bStepY);
    }
    void Step() { r.Step(), g.Step(), b.Step(); }
    // The colours of the next four pixels, and over them.
    std::array<UInt4, 3> StepFour() { return {r.StepFour(), g.StepFour(), b.StepFour()}; }

    const TVLSpanDrawer& drawer;
    SpanWalk r, g, b;
};

// What a shader does when it has nothing to prepare.
struct PlainShader {
    void StartSpan(int row, int x, int end) {}
    int StartRun(int x, int end) { return end; }
    void Step() {}
};

// One intensity for each corner, kept in place of red.
struct IntensityShader : PlainShader {
    explicit IntensityShader(const TVLSpanDrawer& drawer) : drawer(drawer) {}

    void StartSpan(int row, int x, int) {
        intensity = drawer.rOrigin + (x - drawer.originX) * drawer.rStepX + (row - drawer.originY) * drawer.rStepY;
    }
    void Step() { intensity += drawer.rStepX; }

    const TVLSpanDrawer& drawer;
    uint32_t intensity = 0;
};

// The shader has to be inlined as a whole: only then it stays in registers.
template <typename Pixel, PixelMode mode, typename Shader>
[[gnu::flatten]] int FillPixels(TVLSpanDrawer& drawer, int edgeA, int edgeB, int firstRow, int endRow) {
    Shader shader(drawer);
    std::conditional_t<mode.depth, SpanDepth, NoDepth> depth(drawer);
    const uint32_t opacity = drawer.opacity;
    return FillRows(drawer, edgeA, edgeB, firstRow, endRow, [&](int row, int x, int end) {
        Pixel* pixels = reinterpret_cast<Pixel*>(drawer.target.Row(row));
        const uint32_t* thresholds = &gDitherThresholds[(row & 3) * 4];
        depth.StartSpan(row, x);
        shader.StartSpan(row, x, end);
        while (x < end) {
            const int runEnd = shader.StartRun(x, end);
            if constexpr (WideShader<Shader> && sizeof(Pixel) == 4 && mode.translucency == Translucency::None) {
                for (; x + 4 <= runEnd; x += 4) {
                    const UInt4 colours = shader.FourColours();
                    const Mask4 drawn = depth.StoreFour(x);
                    StoreFourAt(&pixels[x], mode.depth ? (drawn ? colours : LoadFour<UInt4>(&pixels[x])) : colours);
                }
            }
            for (; x < runEnd; ++x, shader.Step(), depth.Step()) {
                const uint32_t threshold = thresholds[x & 3];
                if (mode.translucency == Translucency::Stipple && threshold >= opacity << 12) continue;
                if (!depth.IsNearer(x)) continue;
                depth.Store(x);
                const uint32_t colour = shader.Colour(threshold);
                if constexpr (mode.translucency == Translucency::Darken && sizeof(Pixel) == 4)
                    pixels[x] = DarkenPixels(pixels[x], colour, uint32_t(drawer.darkening));
                else
                    pixels[x] = mode.translucency == Translucency::Blend ? BlendPixel(pixels[x], colour, opacity)
                                                                         : Pixel(colour);
            }
        }
    });
}

template <typename Pixel, typename Shader>
constexpr FillerSet MakeFillers(const char* name) {
    using enum Translucency;
    return {name,
            FillPixels<Pixel, PixelMode{false, None}, Shader>,
            FillPixels<Pixel, PixelMode{true, None}, Shader>,
            FillPixels<Pixel, PixelMode{false, Blend}, Shader>,
            FillPixels<Pixel, PixelMode{true, Blend}, Shader>,
            FillPixels<Pixel, PixelMode{false, Stipple}, Shader>,
            FillPixels<Pixel, PixelMode{true, Stipple}, Shader>,
            FillPixels<Pixel, PixelMode{true, Darken}, Shader>};
}
