#include "tavex/base/vlcore/PublicAPI/blitter.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "tavex/base/fast_loops.h"
#include "tavex/base/vlcore/pixel_blend.h"

namespace {

// ---- One row of pixels ----

FAST_LOOP void MixRow(uint32_t* dest, const uint32_t* source, int32_t count, uint32_t weight) {
    for (int32_t i = 0; i < count; ++i) dest[i] = MixPixels(dest[i], source[i], weight);
}

FAST_LOOP void MixRowByAlpha(uint32_t* dest, const uint32_t* source, int32_t count, uint32_t strength) {
    for (int32_t i = 0; i < count; ++i) {
        dest[i] = MixPixels(dest[i], source[i], AlphaOf(source[i]) * strength >> 8);
    }
}

FAST_LOOP void MixRowWithColour(uint32_t* dest, uint32_t colour, int32_t count, uint32_t weight, uint32_t channels) {
    for (int32_t i = 0; i < count; ++i) dest[i] = MixChannels(dest[i], colour, weight, channels);
}

FAST_LOOP void MixRowThroughMask(uint32_t* dest, uint32_t colour, const uint8_t* mask, int32_t count,
                                 uint32_t strength) {
    for (int32_t i = 0; i < count; ++i) dest[i] = MixPixels(dest[i], colour, mask[i] * strength >> 8);
}

template <typename Pixel>
FAST_LOOP void FillRow(Pixel* pixels, Pixel colour, int32_t count) {
    for (int32_t i = 0; i < count; ++i) pixels[i] = colour;
}

FAST_LOOP void InvertRow(uint32_t* pixels, int32_t count, uint32_t channels) {
    for (int32_t i = 0; i < count; ++i) pixels[i] ^= channels;
}

// ---- Where the pixels of a scaled copy come from ----

// Positions along one direction, in 65536ths of a source pixel.
struct Steps {
    int64_t first, step;
    int32_t origin;  // Of position 0 in the source map.
    int32_t last;    // Column or row of the source map.

    // For a part of the destination range that begins after so many pixels.
    Steps(int32_t sourceStart, int32_t sourceEnd, int32_t mapSize, int32_t destLength, int32_t skipped)
        : step((int64_t{sourceEnd} - sourceStart) * 65536 / destLength), origin(sourceStart), last(mapSize - 1) {
        first = step * skipped;
    }
    bool Enlarges() const { return step <= 65536; }
    int64_t At(int32_t i) const { return first + step * i; }
    int32_t Index(int64_t position) const { return std::clamp(origin + static_cast<int32_t>(position >> 16), 0, last); }
    static uint32_t Fraction(int64_t position) { return position >> 8 & 255; }
};

constexpr int32_t kPortion = 512;

// The source columns of some neighbouring pixels, worked out once for all rows.
enum class Sampling { Nearest, Smooth };
struct Columns {
    int32_t start, count;
    int32_t column[kPortion];
    int32_t next[kPortion];  // The one to the right, or the last one that is taken into a mean.
    uint32_t fraction[kPortion];

    Columns(const Steps& x, int32_t start, int32_t width, Sampling sampling)
        : start(start), count(std::min(width - start, kPortion)) {
        for (int32_t i = 0; i < count; ++i) {
            const int64_t at = x.At(start + i);
            fraction[i] = Steps::Fraction(at);
            column[i] = x.Index(at);
            next[i] = std::min(column[i] + 1, x.last);
            if (x.Enlarges() || sampling == Sampling::Nearest) continue;
            column[i] = x.Index(at + 65535);
            next[i] = std::max(x.Index(at + x.step - 1), column[i]);
        }
    }
};

template <typename Pixel>
FAST_LOOP void SampleNearest(const Pixel* row, const int32_t* column, int32_t count, Pixel* out) {
    for (int32_t i = 0; i < count; ++i) out[i] = row[column[i]];
}

FAST_LOOP void SampleBetween(const uint32_t* row, const uint32_t* below, uint32_t yFraction, const Columns& x,
                             uint32_t* __restrict out) {
    const int32_t count = x.count;
    for (int32_t i = 0; i < count; ++i) {
        const int32_t column = x.column[i], next = x.next[i];
        const uint32_t fraction = x.fraction[i];
        out[i] = MixPixels(MixPixels(row[column], row[next], fraction), MixPixels(below[column], below[next], fraction),
                           yFraction);
    }
}

// The mean of all the columns that become one.
void SampleMeans(const uint32_t* row, const Columns& x, uint32_t* out) {
    for (int32_t i = 0; i < x.count; ++i) {
        uint64_t sums = 0;  // 16 bits a channel hold 256 columns; more are thinned out.
        const int32_t thinning = (x.next[i] - x.column[i]) / 256 + 1;
        uint32_t columns = 0;
        for (int32_t column = x.column[i]; column <= x.next[i]; column += thinning, ++columns) {
            const uint64_t pixel = row[column];
            sums += (pixel & kEvenChannels) | (pixel >> 8 & kEvenChannels) << 32;
        }
        const auto mean = [&](int shift) { return static_cast<uint32_t>(sums >> shift & 0xFFFF) / columns; };
        out[i] = mean(0) | mean(32) << 8 | mean(16) << 16 | mean(48) << 24;
    }
}

bool SameSize(const TVLRect& a, const TVLRect& b) {
    return a.Width() == b.Width() && a.Height() == b.Height();
}

TVLRect RectOrAll(const TVLRect* rect, const TVLPixelMap& map) {
    return rect ? *rect : map.Bounds();
}

}  // namespace

int32_t TVLBlitter::Strength() const {
    return 256 - static_cast<int32_t>(std::clamp(transparency, 0.0f, 1.0f) * 256);
}

// ---- Fills ---------------------------------------------------------------------------------------------------------

bool TVLBlitter::Fill(const TVLPixelMap& map, const TVLRect* rect, uint32_t colour, uint32_t channels) const {
    TVLRect area = map.Bounds();
    if (rect) {
        area = Intersection(*rect, clipBox);
        if (area.IsEmpty()) return true;
        area = Intersection(area, map.Bounds());
    }
    const int32_t strength = Strength();
    if (area.IsEmpty() || strength == 0) return false;

    const bool isPlain = strength == 256 && !pixelCallback && channels == kAllChannels;
    if (map.depth != 32 && !(isPlain && map.depth == 16)) return isPlain;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        if (map.depth == 16) {
            FillRow(map.At<uint16_t>(area.left, y), static_cast<uint16_t>(colour), area.Width());
            continue;
        }
        uint32_t* const pixels = map.At<uint32_t>(area.left, y);
        if (isPlain) {
            FillRow(pixels, colour, area.Width());
        } else if (!pixelCallback) {
            MixRowWithColour(pixels, colour, area.Width(), strength, channels);
        } else {
            for (int32_t i = 0; i < area.Width(); ++i) {
                pixels[i] = MixChannels(pixels[i], pixelCallback(colour, pixels[i]), strength, channels);
            }
        }
    }
    return true;
}

bool TVLBlitter::FillRect(const TVLPixelMap& map, const TVLRect* rect, uint32_t colour) const {
    return Fill(map, rect, colour, kAllChannels);
}

bool TVLBlitter::FillAlpha(const TVLPixelMap& map, const TVLRect* rect, uint32_t value) const {
    return Fill(map, rect, value, kAlphaChannel);
}

bool TVLBlitter::InvertRect(const TVLPixelMap& map, const TVLRect* rect, bool invertColour, bool invertAlpha) const {
    const uint32_t channels = (invertColour ? kColourChannels : 0) | (invertAlpha ? kAlphaChannel : 0);
    TVLRect area = Intersection(RectOrAll(rect, map), map.Bounds());
    if (area.IsEmpty() || channels == 0 || map.depth != 32) return false;
    area = Intersection(area, clipBox);
    for (int32_t y = area.top; y < area.bottom; ++y) InvertRow(map.At<uint32_t>(area.left, y), area.Width(), channels);
    return true;
}

// ---- Copies --------------------------------------------------------------------------------------------------------

// Puts a row of colours onto the pixels that are there. The strength of a colour is its own alpha, or with a callback
// that of what the callback makes of it; smooth copies take the colour's own in either case.
void TVLBlitter::CombineRow(uint32_t* dest, const uint32_t* source, int32_t count, bool smooth, bool useAlpha) const {
    const int32_t strength = Strength();
    if (!pixelCallback) {
        if (useAlpha) return MixRowByAlpha(dest, source, count, strength);
        if (strength < 256) return MixRow(dest, source, count, strength);
        std::memmove(dest, source, size_t(count) * 4);
        return;
    }
    for (int32_t i = 0; i < count; ++i) {
        const uint32_t target = pixelCallback(source[i], dest[i]);
        const uint32_t alpha = AlphaOf(smooth ? source[i] : target);
        dest[i] = MixPixels(dest[i], target, useAlpha ? alpha * strength >> 8 : strength);
    }
}

bool TVLBlitter::Blit(const TVLPixelMap& dest, const TVLRect* destRect, const TVLPixelMap& source,
                      const TVLRect* sourceRect, bool smooth, bool useAlpha) const {
    const TVLRect wholeFrom = RectOrAll(sourceRect, source), wholeTo = RectOrAll(destRect, dest);
    TVLRect from = wholeFrom, to = wholeTo;
    const TVLRect clip = Intersection(dest.Bounds(), clipBox);
    if (clip.IsEmpty()) return true;
    if (Strength() == 0 || !VLClipRectPair(source.Bounds(), clip, from, to)) return false;
    if (source.depth != dest.depth || source.depth < 8) return false;

    if (SameSize(wholeFrom, wholeTo)) {
        for (int32_t y = 0; y < to.Height(); ++y) {
            const uint8_t* row = source.Row(from.top + y) + from.left * source.bytesPerPixel;
            uint8_t* target = dest.Row(to.top + y) + to.left * dest.bytesPerPixel;
            if (source.depth == 32) {
                CombineRow(reinterpret_cast<uint32_t*>(target), reinterpret_cast<const uint32_t*>(row), to.Width(),
                           false, useAlpha);
            } else {
                std::memmove(target, row, size_t(to.Width()) * source.bytesPerPixel);
            }
        }
        return true;
    }
    if (source.depth != 32) return false;

    const Steps x(wholeFrom.left, wholeFrom.right, source.width, wholeTo.Width(), to.left - wholeTo.left);
    const Steps y(wholeFrom.top, wholeFrom.bottom, source.height, wholeTo.Height(), to.top - wholeTo.top);
    uint32_t samples[kPortion];
    for (int32_t start = 0; start < to.Width(); start += kPortion) {
        const Columns columns(x, start, to.Width(), smooth ? Sampling::Smooth : Sampling::Nearest);
        for (int32_t line = 0; line < to.Height(); ++line) {
            const int64_t at = y.At(line);
            const int32_t rowIndex = y.Index(at);
            const uint32_t* row = source.At<uint32_t>(0, rowIndex);
            if (!smooth) {
                SampleNearest(row, columns.column, columns.count, samples);
            } else if (x.Enlarges()) {
                const uint32_t* below = source.At<uint32_t>(0, std::min(rowIndex + 1, y.last));
                SampleBetween(row, below, Steps::Fraction(at), columns, samples);
            } else {
                SampleMeans(row, columns, samples);
            }
            CombineRow(dest.At<uint32_t>(to.left + start, to.top + line), samples, columns.count, smooth, useAlpha);
        }
    }
    return true;
}

// ---- Masks ---------------------------------------------------------------------------------------------------------

namespace {

// Calls for each portion of a row of the destination with the pixels of the source that belong there.
template <typename Pixel, typename Function>
void ForEachPortion(const TVLRect& to, const TVLPixelMap& source, const TVLRect& from, Function function) {
    const Steps x(from.left, from.right, source.width, to.Width(), 0);
    const Steps y(from.top, from.bottom, source.height, to.Height(), 0);
    Pixel samples[kPortion];
    for (int32_t start = 0; start < to.Width(); start += kPortion) {
        const Columns columns(x, start, to.Width(), Sampling::Nearest);
        for (int32_t line = 0; line < to.Height(); ++line) {
            const Pixel* row = source.At<Pixel>(0, y.Index(y.At(line)));
            const bool isWhole = from.Width() == to.Width();
            if (!isWhole) SampleNearest(row, columns.column, columns.count, samples);
            function(to.left + start, to.top + line, isWhole ? row + from.left + start : samples, columns.count);
        }
    }
}

}  // namespace

bool TVLBlitter::PaintThroughMask(const TVLPixelMap& dest, const TVLRect* destRect, const TVLPixelMap& mask,
                                  const TVLRect* maskRect, uint32_t colour) const {
    TVLRect from = RectOrAll(maskRect, mask), to = RectOrAll(destRect, dest);
    const uint32_t strength = Strength();
    if (strength == 0) return false;
    const TVLRect clip = Intersection(dest.Bounds(), clipBox);
    if (clip.IsEmpty()) return true;
    if (!VLClipRectPair(mask.Bounds(), clip, from, to) || mask.depth != 8 || dest.depth != 32) return false;

    ForEachPortion<uint8_t>(to, mask, from, [&](int32_t x, int32_t y, const uint8_t* coverage, int32_t count) {
        uint32_t* const pixels = dest.At<uint32_t>(x, y);
        if (!pixelCallback) return MixRowThroughMask(pixels, colour, coverage, count, strength);
        for (int32_t i = 0; i < count; ++i) {
            pixels[i] = MixPixels(pixels[i], pixelCallback(colour, pixels[i]), coverage[i] * strength >> 8);
        }
    });
    return true;
}

bool TVLBlitter::PaintThroughMask8(const TVLPixelMap& dest, const TVLRect* destRect, const TVLPixelMap& mask,
                                   const TVLRect* maskRect, uint8_t value) const {
    TVLRect from = RectOrAll(maskRect, mask), to = RectOrAll(destRect, dest);
    const uint32_t strength = Strength();
    if (strength == 0 || !VLClipRectPair(mask.Bounds(), dest.Bounds(), from, to)) return false;
    if (mask.depth != 8 || dest.depth != 8) return false;

    ForEachPortion<uint8_t>(to, mask, from, [&](int32_t x, int32_t y, const uint8_t* coverage, int32_t count) {
        uint8_t* const pixels = dest.At<uint8_t>(x, y);
        for (int32_t i = 0; i < count; ++i) pixels[i] = MixBytes(pixels[i], value, coverage[i] * strength >> 8);
    });
    return true;
}

bool TVLBlitter::ExtractAlpha(const TVLPixelMap& dest, const TVLRect* destRect, const TVLPixelMap& source,
                              const TVLRect* sourceRect) const {
    TVLRect from = RectOrAll(sourceRect, source), to = RectOrAll(destRect, dest);
    if (!VLClipRectPair(source.Bounds(), dest.Bounds(), from, to) || dest.depth != 8 || source.depth != 32) {
        return false;
    }
    ForEachPortion<uint32_t>(to, source, from, [&](int32_t x, int32_t y, const uint32_t* pixels, int32_t count) {
        uint8_t* const alphas = dest.At<uint8_t>(x, y);
        for (int32_t i = 0; i < count; ++i) {
            alphas[i] = AlphaOf(pixelCallback ? pixelCallback(pixels[i], pixels[i]) : pixels[i]);
        }
    });
    return true;
}

// ---- Filters -------------------------------------------------------------------------------------------------------

namespace {

// Values are 16-bit fixed point with 8 bits of fraction. A pixel has four, one a channel; a group is what moves as one:
// one pixel, or some neighbouring columns of one row.
FAST_LOOP void SmoothOnce(const uint16_t* old, uint16_t* __restrict smooth, size_t count, size_t distance) {
    for (size_t i = 0; i < count; ++i) smooth[i] = (old[i] + 2u * old[i + distance] + old[i + 2 * distance]) / 4;
}

class Smoother {
  public:
    // So many groups, with room for the edges' repetition on either side.
    Smoother(std::vector<uint16_t>& memory, size_t groups, size_t groupSize, size_t radius)
        : groupSize(groupSize), radius(radius), count((groups + 2 * radius) * groupSize), margin(radius * groupSize) {
        memory.resize(2 * (count + 2 * margin));
        values = memory.data() + margin;
        others = values + count + 2 * margin;
    }

    uint16_t* Group(size_t index) { return values + (index + radius) * groupSize; }

    // A bell curve from ever shorter steps, each taking in the neighbours at that distance.
    void Run() {
        RepeatEdge(Group(0), values, radius);
        RepeatEdge(values + count - margin - groupSize, values + count - margin, radius);
        for (size_t distance = radius;; distance = (distance + 1) / 2) {
            const size_t offset = distance * groupSize;
            RepeatEdge(values, values - offset, distance);
            RepeatEdge(values + count - groupSize, values + count, distance);
            SmoothOnce(values - offset, others, count, offset);
            std::swap(values, others);
            if (distance == 1) break;
        }
    }

  private:
    void RepeatEdge(const uint16_t* group, uint16_t* to, size_t times) {
        for (; times > 0; --times, to += groupSize) std::copy_n(group, groupSize, to);
    }

    size_t groupSize, radius, count, margin;
    uint16_t *values, *others;
};

FAST_LOOP void Unpack(const uint32_t* pixels, int32_t count, uint16_t* __restrict values) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(pixels);
    for (int32_t i = 0; i < 4 * count; ++i) values[i] = static_cast<uint16_t>(bytes[i] << 8);
}

FAST_LOOP void Pack(const uint16_t* values, int32_t count, uint32_t* __restrict pixels) {
    auto* bytes = reinterpret_cast<uint8_t*>(pixels);
    for (int32_t i = 0; i < 4 * count; ++i) bytes[i] = static_cast<uint8_t>(values[i] >> 8);
}

constexpr int32_t kColumnsAtOnce = 16;

}  // namespace

bool VLBlurImage(const TVLPixelMap& map, const TVLRect* rect, float radius, VLBlurWork* work) {
    if (map.depth != 32) return false;
    if (!(radius > 0)) return true;
    const TVLRect area = Intersection(RectOrAll(rect, map), map.Bounds());
    if (area.IsEmpty()) return false;

    VLBlurWork own;
    if (!work) work = &own;
    const auto reach = static_cast<size_t>(std::ceil(std::min(radius, 4096.0f)));
    if (work->horizontal) {
        for (int32_t y = area.top; y < area.bottom; ++y) {
            uint32_t* const pixels = map.At<uint32_t>(area.left, y);
            Smoother row(work->memory, area.Width(), 4, reach);
            Unpack(pixels, area.Width(), row.Group(0));
            row.Run();
            Pack(row.Group(0), area.Width(), pixels);
        }
    }
    if (work->vertical) {
        for (int32_t x = area.left; x < area.right; x += kColumnsAtOnce) {
            const int32_t width = std::min(area.right - x, kColumnsAtOnce);
            Smoother columns(work->memory, area.Height(), 4 * width, reach);
            for (int32_t y = 0; y < area.Height(); ++y) {
                Unpack(map.At<uint32_t>(x, area.top + y), width, columns.Group(y));
            }
            columns.Run();
            for (int32_t y = 0; y < area.Height(); ++y) {
                Pack(columns.Group(y), width, map.At<uint32_t>(x, area.top + y));
            }
        }
    }
    return true;
}

namespace {

uint32_t MeanOfFour(uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
    const auto channels = [&](int shift) {
        return (a >> shift & kEvenChannels) + (b >> shift & kEvenChannels) + (c >> shift & kEvenChannels) +
               (d >> shift & kEvenChannels);
    };
    return (channels(0) >> 2 & kEvenChannels) | (channels(8) >> 2 & kEvenChannels) << 8;
}

// Five bits a channel.
uint16_t MeanOfFour(uint16_t a, uint16_t b, uint16_t c, uint16_t d) {
    uint32_t mean = 0;
    for (const int shift : {0, 5, 10}) {
        mean |= ((a >> shift & 31) + (b >> shift & 31) + (c >> shift & 31) + (d >> shift & 31)) / 4 << shift;
    }
    return static_cast<uint16_t>(mean);
}

template <typename Pixel>
void Halve(const TVLPixelMap& source, const TVLPixelMap& dest) {
    const int32_t width = std::min(dest.width, source.width / 2), height = std::min(dest.height, source.height / 2);
    for (int32_t y = 0; y < height; ++y) {
        const Pixel *above = source.At<Pixel>(0, 2 * y), *below = source.At<Pixel>(0, 2 * y + 1);
        Pixel* pixels = dest.At<Pixel>(0, y);
        for (int32_t x = 0; x < width; ++x) {
            pixels[x] = MeanOfFour(above[2 * x], above[2 * x + 1], below[2 * x], below[2 * x + 1]);
        }
    }
}

}  // namespace

bool VLHalveImage(const TVLPixelMap& source, const TVLPixelMap& dest) {
    if (source.width < 2 || source.height < 2 || source.depth != dest.depth) return false;
    if (source.depth != 16 && source.depth != 32) return false;
    source.depth == 32 ? Halve<uint32_t>(source, dest) : Halve<uint16_t>(source, dest);
    return true;
}

// ---- Callbacks -----------------------------------------------------------------------------------------------------

namespace {

template <typename Function>
uint32_t ForEachColour(uint32_t a, uint32_t b, Function function) {
    uint32_t result = a & kAlphaChannel;
    for (const int shift : {0, 8, 16}) result |= function(a >> shift & 255, b >> shift & 255) << shift;
    return result;
}

}  // namespace

uint32_t VLMultiplyPixels(uint32_t a, uint32_t b) {
    return ForEachColour(a, b, [](uint32_t x, uint32_t y) { return x * y >> 8; });
}

uint32_t VLScreenPixels(uint32_t a, uint32_t b) {
    return ForEachColour(a, b, [](uint32_t x, uint32_t y) { return 255 - ((255 - x) * (255 - y) >> 8); });
}

uint32_t VLLuminancePixel(uint32_t a, uint32_t) {
    const uint32_t grey = ((a >> 8 & 255) * 153 >> 8) + ((a >> 16 & 255) * 78 >> 8) + ((a & 255) * 25 >> 8);
    return (a & kAlphaChannel) | grey * 0x010101;
}
