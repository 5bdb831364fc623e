#include "macshim/quickdraw/palette_screens.h"

#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/startup.h"
#include "macshim/session.h"

namespace {

// ---- Levels --------------------------------------------------------------------------------------------------------

// What a component's value adds to a palette index. Where the pattern stays below the threshold, the higher level.
struct Level {
    uint8_t threshold, low, high, nearest;
};
using Levels = std::array<Level, 256>;

// Values divided into `steps`, and each step into `finest` mixtures that lie `apart` in the pattern; level n adds
// places[n].
template <size_t count>
constexpr Levels MakeLevels(const std::array<uint8_t, count>& places, int finest, int apart = 1) {
    constexpr int steps = int(count) - 1, width = 255 / steps;
    Levels levels = {};
    for (int value = 0; value < 256; ++value) {
        const int low = value == 255 ? steps : value * steps >> 8, high = std::min(low + 1, steps);
        const int above = value - 256 * low / steps;
        const int mixture = std::clamp((2 * above * finest + width) / (2 * width), 0, finest);
        levels[size_t(value)] = {uint8_t(mixture * apart), places[size_t(low)], places[size_t(high)],
                                 places[size_t(mixture * 2 >= finest ? high : low)]};
    }
    return levels;
}

constexpr Levels kRed = MakeLevels(std::array<uint8_t, 6>{0, 36, 72, 108, 144, 180}, 15);
constexpr Levels kGreen = MakeLevels(std::array<uint8_t, 6>{0, 6, 12, 18, 24, 30}, 15);
constexpr Levels kBlue = MakeLevels(std::array<uint8_t, 6>{0, 1, 2, 3, 4, 5}, 15);
// Every third grey stands on the diagonal of the cube, the others behind it.
constexpr Levels kGreyOfCube = MakeLevels(
    std::array<uint8_t, 16>{0, 216, 217, 43, 218, 219, 86, 220, 221, 129, 222, 223, 172, 224, 225, 215}, 4, 4);
constexpr Levels kGrey = MakeLevels(std::array<uint8_t, 16>{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}, 4);

constexpr int kCubePattern[4][4] = {{0, 12, 3, 15}, {8, 4, 11, 7}, {2, 14, 1, 13}, {10, 6, 9, 5}};
constexpr int kGreyPattern[2][2] = {{0, 2}, {3, 1}};

uint8_t Place(const Level& level, int pattern, bool dithers) {
    return !dithers ? level.nearest : pattern < level.threshold ? level.high : level.low;
}

uint8_t ValueOf(uint32_t colour, int x, int y, ScreenForm form, bool dithers) {
    const size_t red = colour >> 16 & 255, green = colour >> 8 & 255, blue = colour & 255;
    if (form == ScreenForm::Dots) return IsDot(ColourOfPixel(colour), x, y);
    if (form == ScreenForm::ManyGreys) return uint8_t(green >> 1);
    if (form == ScreenForm::SixteenGreys) return Place(kGrey[green], kGreyPattern[y & 1][x & 1], dithers);
    const int pattern = kCubePattern[y & 3][x & 3];
    if (red == green && green == blue) return Place(kGreyOfCube[red], pattern, dithers);
    return uint8_t(Place(kRed[red], pattern, dithers) + Place(kGreen[green], pattern, dithers) +
                   Place(kBlue[blue], pattern, dithers));
}

// ---- Scale ---------------------------------------------------------------------------------------------------------

struct Colours {
    Colours(int width, int height) : width(width), height(height), pixels(size_t(width) * size_t(height)) {}
    int width, height;
    std::vector<uint32_t> pixels;
};

Colours Take(const PixelOperand& source, const host::RECT& from, int width, int height) {
    Colours colours(width, height);
    const ContextOf in(source);
    const host::HDC out = host::CreatePixelDC({colours.pixels.data(), ptrdiff_t(width) * 4, width, height});
    host::StretchBlt(out, 0, 0, width, height, in.dc, from.left, from.top, from.right - from.left,
                     from.bottom - from.top, host::SRCCOPY);
    host::DeleteDC(out);
    return colours;
}

Colours Average(const Colours& source, int side) {
    Colours result(source.width / side, source.height / side);
    const uint32_t count = uint32_t(side) * uint32_t(side);
    for (int y = 0; y < result.height; ++y) {
        for (int x = 0; x < result.width; ++x) {
            uint32_t red = 0, green = 0, blue = 0;
            for (int row = 0; row < side; ++row) {
                const uint32_t* pixel =
                    &source.pixels[size_t(y * side + row) * size_t(source.width) + size_t(x * side)];
                for (int i = 0; i < side; ++i) {
                    red += pixel[i] >> 16 & 255, green += pixel[i] >> 8 & 255, blue += pixel[i] & 255;
                }
            }
            result.pixels[size_t(y) * size_t(result.width) + size_t(x)] =
                red / count << 16 | green / count << 8 | blue / count;
        }
    }
    return result;
}

// Shrunk by a whole number, blocks of pixels are averaged; otherwise the nearest pixel counts.
Colours Scaled(const PixelOperand& source, const host::RECT& from, int width, int height) {
    const int fromWidth = from.right - from.left, fromHeight = from.bottom - from.top, side = fromWidth / width;
    const bool averages = side > 1 && side * width == fromWidth && side * height == fromHeight;
    return averages ? Average(Take(source, from, fromWidth, fromHeight), side) : Take(source, from, width, height);
}

}  // namespace

ScreenForm FormForDevice(host::HDC device, const PixelOperand& source, const host::RECT& from, const host::RECT& to) {
    if (IsPrinter(device)) return HasOneInk(device) ? ScreenForm::Dots : ScreenForm::AsItIs;
    const bool isOnScreen = source.kind == OperandKind::Device || source.kind == OperandKind::Bitmap;
    if (display.depth > 16 || isOnScreen || source.pixels.depth < 8) return ScreenForm::AsItIs;
    if (display.depth == 16) return ScreenForm::FiveBits;
    if (HasOption(kOptionNoDither)) return ScreenForm::AsItIs;
    const bool grey = HasFlag(kFlagGrey);
    if (display.depth == 4 && grey) return ScreenForm::SixteenGreys;
    if (display.depth != 8) return ScreenForm::AsItIs;
    const bool shrinks = from.right - from.left > to.right - to.left && from.bottom - from.top > to.bottom - to.top;
    return !grey ? ScreenForm::Cube : shrinks ? ScreenForm::ManyGreys : ScreenForm::AsItIs;
}

std::vector<uint32_t> ColoursOfForm(ScreenForm form) {
    std::vector<uint32_t> colours;
    const auto add = [&](int red, int green, int blue) { colours.push_back(uint32_t(red << 16 | green << 8 | blue)); };
    if (form == ScreenForm::Cube) {
        for (int i = 0; i < 216; ++i) add(i / 36 * 51, i / 6 % 6 * 51, i % 6 * 51);
        for (int i = 1; i < 15; ++i) {
            if (i % 3) add(17 * i, 17 * i, 17 * i);
        }
        for (const int level : {25, 76, 127, 178}) add(level, 0, 0);
        for (const int level : {76, 127, 178}) add(0, level, 0);
        for (const int level : {76, 127, 178}) add(0, 0, level);
    } else if (form == ScreenForm::SixteenGreys) {
        for (int i = 0; i < 16; ++i) add(17 * i, 17 * i, 17 * i);
    } else if (form == ScreenForm::Dots) {
        add(255, 255, 255), add(0, 0, 0);
    } else if (form == ScreenForm::ManyGreys) {
        for (int i = 0; i < 127; ++i) add(2 * i, 2 * i, 2 * i);
        add(255, 255, 255);
    }
    return colours;
}

ScreenImage::ScreenImage(const PixelOperand& source, const host::RECT& from, const host::RECT& to, ScreenForm form,
                         bool dithers) {
    const Colours colours = Scaled(source, from, to.right - to.left, to.bottom - to.top);
    const int depth = form == ScreenForm::FiveBits ? 16 : 8;
    const size_t count = colours.pixels.size();
    rows.resize(count * size_t(depth / 8));
    if (depth == 16) {
        for (size_t i = 0; i < count; ++i) {
            const uint32_t c = colours.pixels[i];
            const uint16_t value = uint16_t((c >> 9 & 0x7C00) | (c >> 6 & 0x3E0) | (c >> 3 & 0x1F));
            std::memcpy(&rows[2 * i], &value, sizeof value);
        }
    } else {
        size_t i = 0;
        for (int y = to.top; y < to.bottom; ++y) {
            for (int x = to.left; x < to.right; ++x, ++i) rows[i] = ValueOf(colours.pixels[i], x, y, form, dithers);
        }
    }
    pixels = {rows.data(),        ptrdiff_t(colours.width) * depth / 8, colours.width, colours.height, depth,
              ColoursOfForm(form)};
}
