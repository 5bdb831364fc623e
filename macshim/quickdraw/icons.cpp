#include "macshim/quickdraw/icons.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/copy_bits.h"
#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/seed_fill.h"
#include "macshim/resources/resource_manager.h"

namespace {

bool IsFull(const BitMap& mask) {
    const int bytes = Width(mask.bounds) / 8;
    for (int y = 0; y < Height(mask.bounds); ++y) {
        const auto* row = reinterpret_cast<const uint8_t*>(mask.baseAddr) + y * RowBytesOf(mask);
        if (std::any_of(row, row + bytes, [](uint8_t byte) { return byte != 0xFF; })) return false;
    }
    return true;
}

void DrawImage(const BitMap& image, const BitMap* mask, const Rect& to) {
    const BitMap* port = &current.port->portBits;
    if (mask) {
        CopyMask(&image, mask, port, &image.bounds, &mask->bounds, &to);
    } else {
        CopyBits(&image, port, &image.bounds, &to, srcCopy, nullptr);
    }
}

// Where an icon stands in a rectangle with room to spare: at the low edge, in the middle or at the high one.
int16_t Aligned(int16_t low, int room, int size, bool moves, bool toTheEnd) {
    return int16_t(moves ? low + (room - size) / (toTheEnd ? 1 : 2) : low);
}

}  // namespace

void PlotIcon(const Rect* r, Handle icon) {
    constexpr Size kIconBytes = 128;
    if (!icon || !*icon || GetHandleSize(icon) < kIconBytes || EmptyRect(r)) return;
    const BitMap bits = {*icon, 4, {0, 0, 32, 32}};
    DrawImage(bits, nullptr, *r);
}

void PlotCIcon(const Rect* r, CIconHandle icon) {
    if (!HasRecord(icon) || EmptyRect(r)) return;
    CIcon& record = **icon;
    const bool masked = HasOption(kOptionIconMasks) && !IsFull(record.iconMask);
    DrawImage(record.iconPMap, masked ? &record.iconMask : nullptr, *r);
}

int16_t PlotIconID(const Rect* r, int16_t alignment, int16_t transform, int16_t id) {
    constexpr int16_t kEmptyRect = -1, kNoSuchIcon = -1000;
    const int width = Width(*r), height = Height(*r);
    if (width <= 0 || height <= 0) return kEmptyRect;
    const int size = width >= 32 && height >= 32 ? 32 : 16, rowBytes = size / 8, imageBytes = rowBytes * size;
    const Handle family = GetResource(size == 32 ? 'ICN#' : 'ics#', id);
    if (!family || !*family || GetHandleSize(family) < 2 * imageBytes) return kNoSuchIcon;

    const Rect bounds = {0, 0, int16_t(size), int16_t(size)};
    std::vector<char> maskRows(*family + imageBytes, *family + 2 * imageBytes);
    if (transform & kTransformDisabled) {
        for (char& byte : maskRows) byte &= char(0xA5);
    }
    const BitMap image = {*family, int16_t(rowBytes), bounds}, mask = {maskRows.data(), int16_t(rowBytes), bounds};

    Rect to = *r;
    if (width > size && height > size && (alignment & (kAlignVCenter | kAlignHCenter))) {
        to.top = Aligned(r->top, height, size, alignment & kAlignVCenter, alignment & kAlignTop);
        to.left = Aligned(r->left, width, size, alignment & kAlignHCenter, alignment & kAlignLeft);
        to.bottom = int16_t(to.top + size), to.right = int16_t(to.left + size);
    }
    const BitMap* throughMask = IsFull(mask) ? nullptr : &mask;
    const Handle colours = GetResource(size == 32 ? 'icl8' : 'ics8', id);
    if (colours && *colours && GetHandleSize(colours) >= size * size) {
        PixMap pixels;
        SetPixelFormat(pixels, 8);
        pixels.baseAddr = *colours, pixels.rowBytes = int16_t(size | 0x8000), pixels.bounds = bounds;
        pixels.pmTable = GetCTable(8);
        DrawImage(pixels, throughMask, to);
        DisposeCTable(pixels.pmTable);
    } else {
        DrawImage(image, throughMask, to);
    }
    ReleaseResource(colours), ReleaseResource(family);
    return 0;
}

int16_t PlotIconMethod(const Rect*, int16_t, int16_t, ProcPtr, void*) {
    return 0;
}
