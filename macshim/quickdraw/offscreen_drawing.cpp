#include "macshim/quickdraw/offscreen_drawing.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/dib_turns.h"
#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/ports.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/regions.h"
#include "macshim/quickdraw/shapes.h"
#include "macshim/quickdraw/startup.h"
#include "macshim/session.h"

namespace {

// The bracket that is open.
struct OffScreen {
    host::HDC realDC = nullptr;
    host::RECT device = {};
    int16_t updateDepth = 0;
} bracket;

void UseContext(host::HDC dc) {
    current.dc = current.record->dc = dc;
    current.record->textDirty = true;
}

// The published 50 bytes and the library's 34, as 32-bit machines kept them. Addresses are written as 0.
constexpr int kPackedPixMapBytes = 84, kPackedBitmapBytes = 24;

class ByteWriter {
  public:
    explicit ByteWriter(Ptr place) : place(place) {}
    template <typename Value>
    ByteWriter& operator<<(Value value) {
        std::memcpy(place, &value, sizeof value);
        place += sizeof value;
        return *this;
    }

  private:
    Ptr place;
};

class ByteReader {
  public:
    explicit ByteReader(const char* place) : place(place) {}
    template <typename Value>
    ByteReader& operator>>(Value& value) {
        std::memcpy(&value, place, sizeof value);
        place += sizeof value;
        return *this;
    }

  private:
    const char* place;
};

}  // namespace

host::DWORD RopForMode(int mode) {
    // Black is 0 for the host. A copy has no pattern: the pattern modes do what their source modes do.
    constexpr host::DWORD kNotSourceAnd = 0x220326, kNotSourceXor = 0x990066;
    static constexpr host::DWORD kByMode[8] = {host::SRCCOPY,    host::SRCAND,  kNotSourceXor,   host::MERGEPAINT,
                                               host::NOTSRCCOPY, kNotSourceAnd, host::SRCINVERT, host::SRCPAINT};
    if (mode == transparent || mode == adMin) return host::SRCAND;
    return mode >= 32 && mode < 40 ? host::DWORD(host::SRCCOPY) : kByMode[mode & 7];
}

// ---- The bracket ---------------------------------------------------------------------------------------------------

int32_t MSH_BeginOffScreen(int32_t eraseFirst, const Rect* r) {
    PortRecord& record = *current.record;
    if (record.offscreen || bracket.realDC || EmptyRect(r)) return 0;
    const host::RECT device = MapRectToDevice(ToRECT(*r));
    const host::HDC dc = host::CreateCompatibleDC(current.dc);
    const host::HBITMAP bitmap =
        host::CreateCompatibleBitmap(current.dc, device.right - device.left, device.bottom - device.top);
    if (!bitmap) {
        host::DeleteDC(dc);
        return 0;
    }
    host::SelectObject(dc, bitmap);
    host::DeleteObject(bitmap);  // goes with the context
    host::SetViewportOrgEx(dc, -device.left, -device.top);
    host::SetTextAlign(dc, host::TA_BASELINE);

    bracket = {current.dc, device, std::exchange(UpdateNestingDepth, int16_t(0))};
    record.offscreen = true;
    record.offscreenShift = {int16_t(-device.top), int16_t(-device.left)};
    record.offscreenOrigin = {current.port->portRect.top, current.port->portRect.left};
    UseContext(dc);
    if (eraseFirst) {
        RealizeBrush(PatternSelector::Background);
        host::SetROP2(dc, host::R2_COPYPEN);
        FillDeviceRect(device);
    }
    return 1;
}

void MSH_EndOffScreen(int32_t show, int32_t excludeUpdateRgn, int16_t mode) {
    PortRecord& record = *current.record;
    if (!record.offscreen) return;
    record.offscreen = false, record.offscreenShift = {};
    const host::HDC dc = current.dc;
    UseContext(std::exchange(bracket.realDC, nullptr));
    SetOrigin(record.offscreenOrigin.h, record.offscreenOrigin.v);
    if (show) {
        RgnHandle visible = nullptr;
        if (excludeUpdateRgn) MSH_ExcludeUpdateRgn(current.port, true, &visible);
        const host::RECT& r = bracket.device;
        host::BitBlt(current.dc, r.left, r.top, r.right - r.left, r.bottom - r.top, dc, r.left, r.top,
                     RopForMode(mode));
        if (visible) MSH_ExcludeUpdateRgn(current.port, false, &visible);
    }
    host::DeleteDC(dc);
    UpdateNestingDepth = bracket.updateDepth;
}

int32_t MSH_ExcludeUpdateRgn(GrafPtr port, int32_t on, RgnHandle* saved) {
    const GrafPtr before = current.port;
    SetPort(port);
    int32_t changed = 0;
    if (on) {
        *saved = nullptr;
        const bool pending = current.record->isWindow && windowHooks.needsUpdate && windowHooks.needsUpdate(port);
        const RgnHandle update = pending && windowHooks.updateRgnOf ? windowHooks.updateRgnOf(port) : nullptr;
        if (update) {
            *saved = port->visRgn;
            port->visRgn = NewRgn();
            DiffRgn(*saved, update, port->visRgn);
            changed = 1;
        }
    } else if (*saved) {
        DisposeRgn(std::exchange(port->visRgn, std::exchange(*saved, nullptr)));
        changed = 1;
    }
    if (changed) MSH_VisRgnChange(port);
    SetPort(before);
    return changed;
}

// ---- A program's own pixels ----------------------------------------------------------------------------------------

namespace {

// The port draws into the pixels from now on, or, without any, into its own context again.
void DrawIntoPixels(const BitMap* bits) {
    PortRecord& record = *current.record;
    if (record.pixelsDC) {
        const host::HDC pixels = record.dc;
        UseContext(std::exchange(record.pixelsDC, nullptr));
        host::DeleteDC(pixels);
        record.depth = uint8_t(DeviceDepth(record.dc));
    }
    if (!bits) return;
    const PixelOperand operand(*bits);
    if (operand.device || !operand.CanBeRead()) return;
    const host::HDC dc = host::CreatePixelDC(operand.pixels);
    host::SetTextAlign(dc, host::TA_BASELINE);
    record.pixelsDC = record.dc;
    record.depth = uint8_t(operand.pixels.depth);
    UseContext(dc);
}

void TakeOrigin(const Rect& bounds, const Rect& before) {
    if (bounds.top == before.top && bounds.left == before.left) return;
    SetMappingOrigin(bounds.left, bounds.top);
    if (current.record->brushAlignment) AlignBrushOrigin();
}

}  // namespace

Boolean SetPortBits(const BitMap* bits) {
    const GrafPtr port = current.port;
    if (IsColorPort(port)) return true;
    const bool goesToMemory = IsInMemory(*bits);
    if (HasOption(kOptionStorePortBits)) {
        port->portBits = *bits;
        return true;
    }
    DrawIntoPixels(goesToMemory ? bits : nullptr);
    const Rect before = std::exchange(port->portBits, *bits).bounds;
    TakeOrigin(bits->bounds, before);
    MSH_ClipRgnChange(port);
    return true;
}

Boolean SetPortPix(PixMapHandle pixels) {
    const GrafPtr port = current.port;
    if (!IsColorPort(port)) return true;
    const PixMapHandle before = port->portPixMap;
    if (!HasRecord(pixels) || !HasRecord(before)) {
        port->portPixMap = pixels;
        return true;
    }
    const PixMap& map = **pixels;
    if (!HasOption(kOptionStorePortBits)) {
        DrawIntoPixels(IsInMemory(map) || map.pmBitmap || map.pmDIBBits ? &map : nullptr);
    }
    port->portPixMap = pixels;
    TakeOrigin(map.bounds, (*before)->bounds);
    MSH_ClipRgnChange(port);
    return true;
}

// ---- Operations on a PixMap's bitmap -------------------------------------------------------------------------------

int32_t MSH_OffScreenRotate(PixMapHandle pixels, int16_t angle) {
    PixMap& map = **pixels;
    const host::HBITMAP turned = map.pmBitmap ? RotatedBitmap(map.pmBitmap, angle) : nullptr;
    if (!turned) return 0;
    ReplaceBitmap(map, turned);
    const int width = Height(map.bounds), height = Width(map.bounds);
    map.bounds = {0, 0, int16_t(height), int16_t(width)};
    map.rowBytes = int16_t((map.pixelSize * width + 15) / 16 * 2 | 0x8000);
    return 1;
}

int32_t MSH_OffScreenFlip(PixMapHandle pixels, int16_t horizontally) {
    PixMap& map = **pixels;
    return map.pmBitmap && FlipBitmap(map.pmBitmap, horizontally != 0);
}

Handle MSH_PackPixMap(PixMapHandle pixels) {
    if (!HasRecord(pixels)) return nullptr;
    const PixMap& map = **pixels;
    host::BITMAP bitmap;
    if (!host::GetObject(map.pmBitmap, sizeof bitmap, &bitmap)) return nullptr;
    const int32_t tableBytes = map.pmTable ? GetHandleSize(AsHandle(map.pmTable)) : 0;
    const int32_t bitsBytes = bitmap.bmPlanes * bitmap.bmHeight * bitmap.bmWidthBytes;
    const int32_t tablePlace = 20 + kPackedPixMapBytes, bitmapPlace = tablePlace + tableBytes;
    const int32_t bitsPlace = bitmapPlace + kPackedBitmapBytes;
    const Handle packed = NewHandle(bitsPlace + bitsBytes);
    if (!packed) return nullptr;

    constexpr int32_t kNoAddress = 0;
    ByteWriter(*packed) << int32_t(20) << tablePlace << bitmapPlace << bitsPlace << bitsBytes;
    ByteWriter(*packed + 20) << kNoAddress << map.rowBytes << map.bounds << map.pmVersion << map.packType
                             << map.packSize << map.hRes << map.vRes << map.pixelType << map.pixelSize << map.cmpCount
                             << map.cmpSize << map.planeBytes << kNoAddress << int32_t(0) << map.pmExtFlags;
    if (tableBytes) std::memcpy(*packed + tablePlace, *map.pmTable, size_t(tableBytes));
    ByteWriter(*packed + bitmapPlace) << bitmap.bmType << bitmap.bmWidth << bitmap.bmHeight << bitmap.bmWidthBytes
                                      << bitmap.bmPlanes << bitmap.bmBitsPixel << kNoAddress;
    host::GetBitmapBits(map.pmBitmap, bitsBytes, *packed + bitsPlace);
    return packed;
}

PixMapHandle MSH_UnpackPixMap(Handle packed) {
    const Size size = packed ? GetHandleSize(packed) : 0;
    if (size < 20 + kPackedPixMapBytes + kPackedBitmapBytes) return nullptr;
    int32_t mapPlace, tablePlace, bitmapPlace, bitsPlace, bitsBytes;
    ByteReader(*packed) >> mapPlace >> tablePlace >> bitmapPlace >> bitsPlace >> bitsBytes;
    const bool sound = mapPlace == 20 && tablePlace == 20 + kPackedPixMapBytes && bitmapPlace >= tablePlace &&
                       bitmapPlace <= size - kPackedBitmapBytes && bitsPlace == bitmapPlace + kPackedBitmapBytes &&
                       bitsBytes >= 0 && bitsBytes <= size - bitsPlace;
    if (!sound) return nullptr;

    int32_t address;
    PixMap map;
    ByteReader(*packed + mapPlace) >> address >> map.rowBytes >> map.bounds >> map.pmVersion >> map.packType >>
        map.packSize >> map.hRes >> map.vRes >> map.pixelType >> map.pixelSize >> map.cmpCount >> map.cmpSize >>
        map.planeBytes;
    host::BITMAP bitmap;
    ByteReader(*packed + bitmapPlace) >> bitmap.bmType >> bitmap.bmWidth >> bitmap.bmHeight >> bitmap.bmWidthBytes >>
        bitmap.bmPlanes >> bitmap.bmBitsPixel;
    if (bitmap.bmWidth <= 0 || bitmap.bmHeight <= 0 ||
        int64_t(bitmap.bmHeight) * ((int64_t(bitmap.bmWidth) * bitmap.bmBitsPixel + 15) / 16 * 2) > bitsBytes) {
        return nullptr;
    }
    // The table of colours is as long as it says.
    const int32_t tableBytes = bitmapPlace - tablePlace;
    ColorTable table;
    std::memcpy(static_cast<void*>(&table), *packed + tablePlace, size_t(std::min(tableBytes, ColorTableBytes(0))));
    if (tableBytes && (table.ctSize < 0 || tableBytes < ColorTableBytes(table.ctSize + 1))) return nullptr;
    map.rowBytes = int16_t((map.rowBytes & kRowBytesMask) | 0x8000);

    bitmap.bmBits = *packed + bitsPlace;
    map.pmBitmap = host::CreateBitmapIndirect(&bitmap);
    const PixMapHandle pixels = map.pmBitmap ? NewRecord<PixMap>() : nullptr;
    if (!pixels) {
        host::DeleteObject(map.pmBitmap);
        return nullptr;
    }
    if (tableBytes) {
        Handle colours = nullptr;
        PtrToHand(*packed + tablePlace, &colours, tableBytes);
        map.pmTable = reinterpret_cast<CTabHandle>(colours);
    }
    map.baseAddr = Ptr(kScreenBase), map.pmVersion = kLibraryPixMap;
    **pixels = map;
    return pixels;
}
