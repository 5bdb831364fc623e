#include "macshim/quickdraw/seed_fill.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/copy_bits.h"
#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/pixel_pipeline.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/regions.h"

namespace {

// One-bit rows, the leftmost pixel in the highest bit.
struct Bits {
    uint8_t* rows;
    int rowBytes, width, height;

    bool At(int x, int y) const { return rows[ptrdiff_t(y) * rowBytes + x / 8] >> (7 - x % 8) & 1; }
    void Set(int x, int y) const { rows[ptrdiff_t(y) * rowBytes + x / 8] |= uint8_t(0x80 >> x % 8); }
};

// Whole spans at a time, each one looking for openings above and below.
void Pour(const Bits& walls, const Bits& paint, int seedX, int seedY) {
    const auto isOpen = [&](int x, int y) {
        return x >= 0 && x < walls.width && y >= 0 && y < walls.height && !walls.At(x, y) && !paint.At(x, y);
    };
    std::vector<std::pair<int, int>> seeds{{seedX, seedY}};
    while (!seeds.empty()) {
        const auto [x, y] = seeds.back();
        seeds.pop_back();
        if (!isOpen(x, y)) continue;
        int left = x, right = x;
        while (isOpen(left - 1, y)) --left;
        while (isOpen(right + 1, y)) ++right;
        for (int i = left; i <= right; ++i) paint.Set(i, y);
        for (const int next : {y - 1, y + 1}) {
            for (int i = left; i <= right; ++i) {
                if (isOpen(i, next) && (i == left || !isOpen(i - 1, next))) seeds.push_back({i, next});
            }
        }
    }
}

// An image with an open border all round, and the paint that reached its way in from there.
class OutsideOf {
  public:
    OutsideOf(int width, int height)
        : width(width + 2),
          height(height + 2),
          rowBytes((width + 2 + 7) / 8),
          walls(size_t(rowBytes) * size_t(height + 2)),
          paint(walls.size()) {}

    void AddWall(int x, int y) { Of(walls).Set(x + 1, y + 1); }
    void Fill() { Pour(Of(walls), Of(paint), 0, 0); }
    bool Reached(int x, int y) { return Of(paint).At(x + 1, y + 1); }

  private:
    Bits Of(std::vector<uint8_t>& rows) { return {rows.data(), rowBytes, width, height}; }

    int width, height, rowBytes;
    std::vector<uint8_t> walls, paint;
};

// The image's pixels as bits, by the same rules as any copy into a one-bit map.
std::vector<uint8_t> AsBits(const BitMap& image, const Rect& from, int rowBytes, int mode) {
    std::vector<uint8_t> rows(size_t(rowBytes) * size_t(Height(from)));
    const BitMap bits = {
        reinterpret_cast<Ptr>(rows.data()), int16_t(rowBytes), {0, 0, int16_t(Height(from)), int16_t(Width(from))}};
    CopyBits(&image, &bits, &from, &bits.bounds, int16_t(mode), nullptr);
    return rows;
}

// A picture knows no masks. Combined with the source twice and whitened by the mask in between, the destination becomes
// the source there and is as it was everywhere else.
void RecordCopyThroughMask(const BitMap* source, const BitMap* mask, const BitMap* destination, const Rect* sourceRect,
                           const Rect* maskRect, const Rect* destinationRect) {
    constexpr RGBColor kBlack = {}, kWhite = {0xFFFF, 0xFFFF, 0xFFFF};
    RGBColor ink, paper;
    GetForeColor(&ink), GetBackColor(&paper);
    RGBForeColor(&kBlack), RGBBackColor(&kWhite);
    CopyBits(source, destination, sourceRect, destinationRect, srcXor, nullptr);
    CopyBits(mask, destination, maskRect, destinationRect, srcBic, nullptr);
    CopyBits(source, destination, sourceRect, destinationRect, srcXor, nullptr);
    RGBForeColor(&ink), RGBBackColor(&paper);
}

}  // namespace

void SeedFill(const void* source, void* destination, int16_t sourceRowBytes, int16_t destinationRowBytes,
              int16_t height, int16_t words, int16_t seedH, int16_t seedV) {
    const int width = words * 16;
    Pour({const_cast<uint8_t*>(static_cast<const uint8_t*>(source)), sourceRowBytes, width, height},
         {static_cast<uint8_t*>(destination), destinationRowBytes, width, height}, seedH, seedV);
}

void SeedCFill(const BitMap*, const BitMap*, const Rect*, const Rect*, int16_t, int16_t, ProcPtr, int32_t) {}

void CalcMask(const void* source, void* destination, int16_t sourceRowBytes, int16_t destinationRowBytes,
              int16_t height, int16_t words) {
    const int width = words * 16;
    const Bits from = {const_cast<uint8_t*>(static_cast<const uint8_t*>(source)), sourceRowBytes, width, height};
    const Bits to = {static_cast<uint8_t*>(destination), destinationRowBytes, width, height};
    OutsideOf outside(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            if (from.At(x, y)) outside.AddWall(x, y);
        }
    }
    outside.Fill();
    for (int y = 0; y < height; ++y) {
        std::memset(to.rows + ptrdiff_t(y) * to.rowBytes, 0, size_t(words) * 2);
        for (int x = 0; x < width; ++x) {
            if (!outside.Reached(x, y)) to.Set(x, y);
        }
    }
}

void CalcCMask(const BitMap* source, const BitMap* destination, const Rect* from, const Rect* to, const RGBColor* seed,
               ColorSearchProc matchProc, int32_t matchData) {
    const int width = Width(*from), height = Height(*from), rowBytes = (width + 15) / 16 * 2;
    if (width <= 0 || height <= 0) return;
    // The match procedure decides which colours are walls: it stands in for the device's own while bits are made.
    MatchRec match = {seed->red, seed->green, seed->blue, matchData};
    GDevice& device = **GetGDevice();
    const intptr_t refCon = std::exchange(device.gdRefCon, intptr_t(&match));
    DeviceProcNode** const searchProcs = device.gdSearchProc;
    if (matchProc) device.gdSearchProc = nullptr, AddSearch(matchProc);
    std::vector<uint8_t> rows = AsBits(*source, *from, rowBytes, srcCopy);
    if (matchProc) DelSearch(matchProc), device.gdSearchProc = searchProcs;
    device.gdRefCon = refCon;

    std::vector<uint8_t> mask(rows.size());
    CalcMask(rows.data(), mask.data(), int16_t(rowBytes), int16_t(rowBytes), int16_t(height), int16_t(rowBytes / 2));
    const BitMap bits = {
        reinterpret_cast<Ptr>(mask.data()), int16_t(rowBytes), {0, 0, int16_t(height), int16_t(width)}};
    CopyBits(&bits, destination, &bits.bounds, to, srcCopy, nullptr);
}

void CopyMask(const BitMap* source, const BitMap* mask, const BitMap* destination, const Rect* sourceRect,
              const Rect* maskRect, const Rect* destinationRect) {
    if (EmptyRect(sourceRect) || EmptyRect(maskRect) || EmptyRect(destinationRect)) return;
    if (current.port && current.port->picSave) {
        return RecordCopyThroughMask(source, mask, destination, sourceRect, maskRect, destinationRect);
    }
    // The mask at the destination's size and place becomes the region that the copy is limited to.
    const int width = Width(*destinationRect), height = Height(*destinationRect), rowBytes = (width + 15) / 16 * 2;
    std::vector<uint8_t> rows(size_t(rowBytes) * size_t(height));
    BitMap bits = {reinterpret_cast<Ptr>(rows.data()), int16_t(rowBytes), *destinationRect};
    PixelOperand from(*mask);
    const PixelOperand to(bits);
    host::RECT place = ToRECT(*maskRect);
    place = {place.left - from.map->bounds.left, place.top - from.map->bounds.top, place.right - from.map->bounds.left,
             place.bottom - from.map->bounds.top};
    RunPixelPipeline({.source = from.pixels,
                      .destination = to.pixels,
                      .from = place,
                      .to = {0, 0, width, height},
                      .sameValues = from.pixels.depth == 1});
    const RgnHandle region = NewRgn();
    if (BitMapToRegion(region, &bits) == noErr) {
        // Images of bits are black and white here, whatever the colours of the port.
        GrafPort none, &port = current.port ? *current.port : none;
        const RGBColor ink = std::exchange(port.rgbFgColor, {});
        const RGBColor paper = std::exchange(port.rgbBkColor, {0xFFFF, 0xFFFF, 0xFFFF});
        CopyBits(source, destination, sourceRect, destinationRect, srcCopy, region);
        port.rgbFgColor = ink, port.rgbBkColor = paper;
    }
    DisposeRgn(region);
}

Handle MSH_CreateMask(const BitMap* image, int32_t fillFromEdges, int32_t asRegion) {
    PixelOperand operand(*image);
    if (operand.device && host::GetBitmapPixels(operand.map->pmBitmap, &operand.pixels)) operand.device = nullptr;
    const Rect bounds = operand.map->bounds;
    const int width = Width(bounds), height = Height(bounds), rowBytes = (width + 15) / 16 * 2;
    if (width <= 0 || height <= 0 || operand.device || !operand.CanBeRead()) return nullptr;

    // Inside is what is not white.
    const Handle rows = NewHandle(rowBytes * height);
    if (!rows) return nullptr;
    const Bits mask = {reinterpret_cast<uint8_t*>(*rows), rowBytes, width, height};
    const ContextOf pixels(operand);
    OutsideOf outside(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const bool isWhite = host::GetPixel(pixels.dc, bounds.left + x, bounds.top + y) == host::RGB(255, 255, 255);
            if (isWhite) continue;
            mask.Set(x, y);
            outside.AddWall(x, y);
        }
    }
    if (fillFromEdges) {
        outside.Fill();
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                if (!outside.Reached(x, y)) mask.Set(x, y);
            }
        }
    }
    if (!asRegion) return rows;
    const RgnHandle region = NewRgn();
    const BitMap bits = {*rows, int16_t(rowBytes), bounds};
    const OSErr error = region ? BitMapToRegion(region, &bits) : OSErr(memFullErr);
    DisposeHandle(rows);
    if (error == noErr) return AsHandle(region);
    DisposeRgn(region);
    return nullptr;
}
