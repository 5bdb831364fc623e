#include "macshim/quickdraw/pixel_pipeline.h"

#include "macshim/quickdraw/colour_matching.h"
#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/records.h"

namespace {

// ---- Combining -----------------------------------------------------------------------------------------------------

template <typename Component>
uint32_t EachComponent(uint32_t a, uint32_t b, Component&& component) {
    uint32_t result = 0;
    for (const int shift : {0, 8, 16}) {
        result |= uint32_t(component(int(a >> shift & 255), int(b >> shift & 255), shift) & 255) << shift;
    }
    return result;
}

// Black is 0 in colours: the eight source modes are those of inverted pixels.
template <int mode>
void CombineColours(uint32_t* destination, const uint32_t* source, int count, const PixelTransfer& transfer) {
    const uint32_t op = PixelOf(transfer.opColor), background = PixelOf(transfer.background);
    const auto opAt = [op](int shift) { return int(op >> shift & 255); };
    for (int i = 0; i < count; ++i) {
        const uint32_t s = source[i], d = destination[i];
        uint32_t& result = destination[i];
        if constexpr (mode == srcCopy) result = s;
        if constexpr (mode == srcOr) result = s & d;
        if constexpr (mode == srcXor) result = ~(s ^ d) & 0xFFFFFF;
        if constexpr (mode == srcBic) result = (~s | d) & 0xFFFFFF;
        if constexpr (mode == notSrcCopy) result = ~s & 0xFFFFFF;
        if constexpr (mode == notSrcOr) result = ~s & d & 0xFFFFFF;
        if constexpr (mode == notSrcXor) result = (s ^ d) & 0xFFFFFF;
        if constexpr (mode == notSrcBic) result = (s | d) & 0xFFFFFF;
        if constexpr (mode == blend) {
            result = EachComponent(s, d, [&](int a, int b, int shift) {
                const int weight = opAt(shift) + (opAt(shift) >> 7);
                return (a * weight + b * (256 - weight)) >> 8;
            });
        }
        if constexpr (mode == addPin) {
            result = EachComponent(s, d, [&](int a, int b, int shift) { return std::min(a + b, opAt(shift)); });
        }
        if constexpr (mode == addOver) result = EachComponent(s, d, [](int a, int b, int) { return a + b; });
        if constexpr (mode == subPin) {
            result = EachComponent(s, d, [&](int a, int b, int shift) { return std::max(b - a, opAt(shift)); });
        }
        if constexpr (mode == transparent) result = (s & 0xFFFFFF) == background ? d : s;
        if constexpr (mode == addMax) result = EachComponent(s, d, [](int a, int b, int) { return std::max(a, b); });
        if constexpr (mode == subOver) result = EachComponent(s, d, [](int a, int b, int) { return b - a; });
        if constexpr (mode == adMin) result = EachComponent(s, d, [](int a, int b, int) { return std::min(a, b); });
    }
}

// Values: all 1 bits are black, as in one-bit images and in tables that end with black.
template <int mode>
void CombineValues(uint32_t* destination, const uint32_t* source, int count, const PixelTransfer&) {
    for (int i = 0; i < count; ++i) {
        const uint32_t s = mode >= notSrcCopy ? ~source[i] : source[i];
        constexpr int operation = mode & 3;
        if constexpr (operation == srcCopy) destination[i] = s;
        if constexpr (operation == srcOr) destination[i] |= s;
        if constexpr (operation == srcXor) destination[i] ^= s;
        if constexpr (operation == srcBic) destination[i] &= ~s;
    }
}

void Colorize(uint32_t* destination, const uint32_t* source, int count, const PixelTransfer& transfer) {
    for (int i = 0; i < count; ++i) {
        if (source[i] == 0 && transfer.forBlack) destination[i] = PixelOf(*transfer.forBlack);
        if (source[i] == 0xFFFFFF && transfer.forWhite) destination[i] = PixelOf(*transfer.forWhite);
    }
}

// ---- Rows ----------------------------------------------------------------------------------------------------------

uint8_t* RowOf(const host::PixelBlock& block, int y) {
    return static_cast<uint8_t*>(block.topRow) + y * block.rowBytes;
}

uint32_t FromSixteen(const uint8_t* pixel) {
    const uint32_t value = pixel[0] | pixel[1] << 8;
    const auto widened = [](uint32_t c) { return c << 3 | c >> 2; };
    return widened(value >> 10 & 31) << 16 | widened(value >> 5 & 31) << 8 | widened(value & 31);
}

// Pixel values one by one; direct pixels as 0x00RRGGBB.
template <int depth>
void ReadValues(const uint8_t* row, const int* columns, int count, uint32_t* values) {
    for (int i = 0; i < count; ++i) {
        const int x = columns[i];
        if constexpr (depth < 8) {
            constexpr int perByte = 8 / depth;
            values[i] = row[x / perByte] >> ((perByte - 1 - x % perByte) * depth) & ((1 << depth) - 1);
        }
        if constexpr (depth == 8) values[i] = row[x];
        if constexpr (depth == 16) values[i] = FromSixteen(row + ptrdiff_t(x) * 2);
        if constexpr (depth >= 24) {
            const uint8_t* pixel = row + ptrdiff_t(x) * (depth / 8);
            values[i] = pixel[0] | pixel[1] << 8 | pixel[2] << 16;
        }
    }
}

template <int depth>
void WriteValues(uint8_t* row, int x, int count, const uint32_t* values, const uint8_t* mask) {
    for (int i = 0; i < count; ++i, ++x) {
        if (mask && !mask[i]) continue;
        const uint32_t value = values[i];
        if constexpr (depth < 8) {
            constexpr int perByte = 8 / depth;
            const int shift = (perByte - 1 - x % perByte) * depth, bits = (1 << depth) - 1;
            uint8_t& byte = row[x / perByte];
            byte = uint8_t((byte & ~(bits << shift)) | int(value & bits) << shift);
        }
        if constexpr (depth == 8) row[x] = uint8_t(value);
        if constexpr (depth == 16) {
            const uint16_t pixel = uint16_t((value >> 9 & 0x7C00) | (value >> 6 & 0x3E0) | (value >> 3 & 0x1F));
            std::memcpy(row + ptrdiff_t(x) * 2, &pixel, 2);
        }
        if constexpr (depth >= 24) std::memcpy(row + ptrdiff_t(x) * (depth / 8), &value, depth / 8);
    }
}

using ReadProc = void (*)(const uint8_t* row, const int* columns, int count, uint32_t* values);
using WriteProc = void (*)(uint8_t* row, int x, int count, const uint32_t* values, const uint8_t* mask);
struct DepthProcs {
    int depth;
    ReadProc read;
    WriteProc write;
};
template <int depth>
constexpr DepthProcs kProcsOf = {depth, ReadValues<depth>, WriteValues<depth>};
constexpr DepthProcs kDepths[] = {kProcsOf<1>,  kProcsOf<2>,  kProcsOf<4>, kProcsOf<8>,
                                  kProcsOf<16>, kProcsOf<24>, kProcsOf<32>};

const DepthProcs* ProcsFor(int depth) {
    for (const DepthProcs& procs : kDepths) {
        if (procs.depth == depth) return &procs;
    }
    return nullptr;
}

// ---- Colours to values ---------------------------------------------------------------------------------------------

// Looks colours up in the destination's table; a device's search procedures are asked first.
class ValueFinder {
  public:
    ValueFinder(CTabHandle table, int depth) : depth(depth) {
        const GDHandle device = GetGDevice();
        if (HasRecord(device)) searchProcs = (*device)->gdSearchProc;
        if (depth > 1) entries.emplace(table);
    }

    uint32_t operator()(uint32_t colour) const {
        for (DeviceProcNode** node = searchProcs; node; node = (*node)->next) {
            RGBColor wanted = ColourOfPixel(colour);
            int32_t index = 0;
            if (ColorSearchProc((*node)->procedure)(&wanted, &index)) return uint32_t(index);
        }
        if (depth == 1) {
            const uint32_t brightness = 30 * (colour >> 16 & 255) + 59 * (colour >> 8 & 255) + 11 * (colour & 255);
            return brightness <= 12750;
        }
        return (*entries)(colour);
    }

  private:
    int depth;
    DeviceProcNode** searchProcs = nullptr;
    std::optional<EntryFinder> entries;
};

// Hands what a value misses of its colour on to the neighbours that are still to come, there and back row by row.
class Ditherer {
  public:
    explicit Ditherer(int width) : errors(size_t(width + 2)), next(size_t(width + 2)) {}

    void Run(uint32_t* row, int count, const ValueFinder& find, const std::vector<uint32_t>& colours) {
        std::fill(next.begin(), next.end(), Error{});
        const int step = forwards ? 1 : -1;
        for (int n = 0, i = forwards ? 0 : count - 1; n < count; ++n, i += step) {
            const size_t place = size_t(i + 1);
            int wanted[3];
            uint32_t colour = 0;
            for (int c = 0; c < 3; ++c) {
                wanted[c] = std::clamp(int(row[i] >> (8 * c) & 255) + errors[place][c] / 16, 0, 255);
                colour |= uint32_t(wanted[c]) << (8 * c);
            }
            row[i] = find(colour);
            const uint32_t got = row[i] < colours.size() ? colours[row[i]] : 0;
            for (int c = 0; c < 3; ++c) {
                const int missed = wanted[c] - int(got >> (8 * c) & 255);
                errors[place + size_t(step)][c] += missed * 7;
                next[place - size_t(step)][c] += missed * 3;
                next[place][c] += missed * 5;
                next[place + size_t(step)][c] += missed;
            }
        }
        errors.swap(next);
        forwards = !forwards;
    }

  private:
    using Error = std::array<int, 3>;
    std::vector<Error> errors, next;
    bool forwards = true;
};

// ---- Scale ---------------------------------------------------------------------------------------------------------

// For each pixel of the destination's side between `start` and its end the place in the source.
struct Side {
    int start = 0;
    std::vector<int> places;

    Side(int from, int fromLength, int sourceLength, int to, int toLength, int destinationLength) {
        if (fromLength <= 0 || toLength <= 0) return;
        const int low = std::max(to, 0), high = std::min(to + toLength, destinationLength);
        start = low;
        for (int i = low; i < high; ++i) {
            const int place = from + int(int64_t(i - to) * fromLength / toLength);
            if (place >= sourceLength) break;
            if (place >= 0) {
                places.push_back(place);
            } else {
                start = i + 1;
            }
        }
    }
    int Count() const { return int(places.size()); }
};

// Kept between transfers.
struct Buffers {
    std::vector<uint32_t> source, destination;
    std::vector<uint8_t> mask;
    std::vector<int> columns;
} buffers;

// A byte for each pixel from a corner of the destination on: what the mask region lets through.
void PaintMask(host::HRGN mask, int left, int top, int width, int height) {
    buffers.mask.assign(size_t(width) * size_t(height), 0);
    const host::HDC dc = host::CreatePixelDC({buffers.mask.data(), width, width, height, 8, {0x000000, 0xFFFFFF}});
    host::SetWindowOrgEx(dc, left, top);
    host::FillRgn(dc, mask, static_cast<host::HBRUSH>(host::GetStockObject(host::WHITE_BRUSH)));
    host::DeleteDC(dc);
}

}  // namespace

CombineProc SelectRGBCombineProc(int mode) {
    static constexpr CombineProc kSourceModes[8] = {
        CombineColours<srcCopy>,    CombineColours<srcOr>,    CombineColours<srcXor>,    CombineColours<srcBic>,
        CombineColours<notSrcCopy>, CombineColours<notSrcOr>, CombineColours<notSrcXor>, CombineColours<notSrcBic>};
    static constexpr CombineProc kArithmeticModes[8] = {
        CombineColours<blend>,       CombineColours<addPin>, CombineColours<addOver>, CombineColours<subPin>,
        CombineColours<transparent>, CombineColours<addMax>, CombineColours<subOver>, CombineColours<adMin>};
    if (mode >= 0 && mode < 16) return kSourceModes[mode & 7];
    return mode >= blend && mode <= adMin ? kArithmeticModes[mode - blend] : nullptr;
}

CombineProc SelectPixelValueCombineProc(int mode) {
    static constexpr CombineProc kSourceModes[8] = {
        CombineValues<srcCopy>,    CombineValues<srcOr>,    CombineValues<srcXor>,    CombineValues<srcBic>,
        CombineValues<notSrcCopy>, CombineValues<notSrcOr>, CombineValues<notSrcXor>, CombineValues<notSrcBic>};
    return mode >= 0 && mode < 16 ? kSourceModes[mode & 7] : nullptr;
}

int ModeForTwoColours(int mode) {
    static constexpr int kNearest[8] = {srcCopy, srcBic, srcXor, srcOr, srcOr, srcBic, srcXor, srcOr};
    return mode >= blend && mode <= adMin ? kNearest[mode - blend] : mode;
}

void RunPixelPipeline(const PixelTransfer& transfer) {
    const host::PixelBlock &source = transfer.source, &destination = transfer.destination;
    const DepthProcs *in = ProcsFor(source.depth), *out = ProcsFor(destination.depth);
    if (!in || !out || !source.topRow || !destination.topRow) return;
    const host::RECT &from = transfer.from, &to = transfer.to;
    const Side columns(from.left, from.right - from.left, source.width, to.left, to.right - to.left, destination.width);
    const Side rows(from.top, from.bottom - from.top, source.height, to.top, to.bottom - to.top, destination.height);
    const int count = columns.Count();
    if (count == 0 || rows.Count() == 0) return;

    const bool indexed = destination.depth <= 8, dithers = (transfer.mode & ditherCopy) && indexed;
    int mode = transfer.mode & ~ditherCopy;
    if (destination.depth == 1) mode = ModeForTwoColours(mode);
    const bool colorizes = transfer.forBlack || transfer.forWhite;
    const bool byValue =
        transfer.sameValues && !colorizes && source.depth == destination.depth && indexed && !dithers && mode < 16;
    const CombineProc combine = byValue ? SelectPixelValueCombineProc(mode) : SelectRGBCombineProc(mode);
    if (!combine) return;
    const bool needsDestination = (mode & 3) != srcCopy || mode >= 16;

    std::optional<ValueFinder> find;
    if (indexed && !byValue && !transfer.bluesAreValues) find.emplace(transfer.destinationTable, destination.depth);
    std::optional<Ditherer> dither;
    if (dithers && find) dither.emplace(count);

    buffers.source.resize(size_t(count)), buffers.destination.resize(size_t(count));
    buffers.columns.resize(size_t(count));
    if (transfer.mask) PaintMask(transfer.mask, columns.start, rows.start, count, rows.Count());
    for (int i = 0; i < count; ++i) buffers.columns[size_t(i)] = columns.start + i;
    uint32_t *s = buffers.source.data(), *d = buffers.destination.data();
    const auto toColours = [count](uint32_t* row, const std::vector<uint32_t>& colours) {
        if (colours.empty()) return;
        for (int i = 0; i < count; ++i) row[i] = row[i] < colours.size() ? colours[row[i]] : 0;
    };

    // Rows are taken from the far end when the destination lies below the source in the same pixels.
    const bool upwards = source.topRow == destination.topRow && to.top > from.top;
    int read = -1;
    for (int n = 0; n < rows.Count(); ++n) {
        const int i = upwards ? rows.Count() - 1 - n : n, y = rows.start + i, sourceRow = rows.places[size_t(i)];
        if (sourceRow != read) {
            in->read(RowOf(source, sourceRow), columns.places.data(), count, s);
            if (!byValue) toColours(s, source.colours);
            read = sourceRow;
        }
        if (needsDestination) {
            out->read(RowOf(destination, y), buffers.columns.data(), count, d);
            if (!byValue) toColours(d, destination.colours);
        }
        combine(d, s, count, transfer);
        if (colorizes) Colorize(d, s, count, transfer);
        if (dither) {
            dither->Run(d, count, *find, destination.colours);
        } else if (find) {
            // Neighbours often have the same colour.
            uint32_t colour = ~d[0], value = 0;
            for (int x = 0; x < count; ++x) {
                if (d[x] != colour) value = (*find)(colour = d[x]);
                d[x] = value;
            }
        }
        const uint8_t* mask = transfer.mask ? &buffers.mask[size_t(i) * size_t(count)] : nullptr;
        out->write(RowOf(destination, y), columns.start, count, d, mask);
    }
}

void FreePixelPipelineBuffers() {
    buffers = {};
    FreeEntryFinders();
}
