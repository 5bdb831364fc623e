#include "macshim/quickdraw/gworlds.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/palettes.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/ports.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/wing_pixmaps.h"
#include "macshim/session.h"

namespace {

struct World : GrafPort {
    GDHandle device = nullptr;           // made current with the world
    CTabHandle ownColours = nullptr;     // in place of those that ports share with their device
    PaletteHandle ownPalette = nullptr;  // made from the colours asked for; programs may attach one of theirs
};

constexpr int32_t kPixelsLocked = 0x80, kPixelsPurgeable = 0x40;
int32_t pixelsState = 0;  // one for all: pixels never move

bool IsWorld(CGrafPtr port) {
    return port && port->portVersion == kWorldVersion;
}

// Worlds have 32-bit pixels, unless a program wants them folded: then they have the depth and colours it asks for, or
// 256 colours. The table is a copy; none for pixels that are colours themselves.
struct WorldFormat {
    WorldFormat(int asked, CTabHandle colours) {
        if (!HasOption(kOptionFoldedWorlds)) return;
        keepsDepth = librarySettings[kSettingDIBOrientation];
        depth = !keepsDepth || asked == 8 ? 8 : asked == 1 ? 1 : 32;
        if (depth <= 8) table = keepsDepth && HasRecord(colours) ? CopyColorTable(colours) : GetCTable(int16_t(depth));
    }

    int depth = 32;
    bool keepsDepth = false;
    CTabHandle table = nullptr;
};

bool MakeSection(PixMap& pixels, int width, int height, const WorldFormat& format) {
    const std::vector<uint32_t> colours = ColoursOf(format.table, format.depth);
    std::vector<uint8_t> packed(sizeof(host::BITMAPINFOHEADER) + std::max<size_t>(colours.size(), 1) * 4);
    const host::BITMAPINFOHEADER header{.biWidth = width, .biHeight = height, .biBitCount = host::WORD(format.depth)};
    std::memcpy(packed.data(), &header, sizeof header);
    std::copy_n(reinterpret_cast<const uint8_t*>(colours.data()), colours.size() * 4, packed.data() + sizeof header);
    void* bits = nullptr;
    pixels.pmBitmap = host::CreateDIBSection(nullptr, reinterpret_cast<const host::BITMAPINFO*>(packed.data()),
                                             host::DIB_RGB_COLORS, &bits);
    if (!pixels.pmBitmap) return false;
    pixels.pmDIBBits = static_cast<uint8_t*>(bits);
    pixels.pmMemoryDC = host::CreateCompatibleDC(nullptr);
    pixels.pmSavedObject = host::SelectObject(pixels.pmMemoryDC, host::HGDIOBJ(pixels.pmBitmap));
    pixels.pmExtFlags = pmBitmapSelected;
    return true;
}

}  // namespace

OSErr NewGWorld(GWorldPtr* result, int16_t pixelDepth, const Rect* bounds, CTabHandle colours, GDHandle device,
                GWorldFlags) {
    constexpr OSErr kFailed = -1;
    *result = nullptr;
    const int width = Width(*bounds), height = Height(*bounds);
    PixMap made;  // what the host knows of the pixels
    const WorldFormat format(pixelDepth, colours);
    SetPixelFormat(made, format.depth);
    const bool byWinG = format.keepsDepth && MakeWinGPixMap(made, int16_t(width), int16_t(height));
    if (!byWinG && !MakeSection(made, width, height, format)) {
        DisposeCTable(format.table);
        return kFailed;
    }

    const GrafPtr before = current.port;
    auto* world = new World;
    world->device = device;
    SetNextPortWindow(made.pmMemoryDC);
    OpenCPort(world);
    if (!LastPortOpened()) {
        host::DeleteDC(made.pmMemoryDC), host::DeleteObject(made.pmBitmap), DisposeHandle(made.pmDIBHeader);
        DisposeCTable(format.table);
        delete world;
        return kFailed;
    }
    current.record->ownsContext = true;
    PortSize(int16_t(width), int16_t(height));
    if (bounds->left || bounds->top) {
        SetOrigin(bounds->left, bounds->top);
        ClipRect(bounds);
    }

    PixMap& pixels = **world->portPixMap;
    SetPixelFormat(pixels, made.pixelSize);
    pixels.bounds = *bounds;
    pixels.baseAddr = reinterpret_cast<Ptr>(made.pmDIBBits);
    pixels.rowBytes = int16_t(((width * made.pixelSize + 31) / 32 * 4 & kRowBytesMask) | 0x8000);
    if (format.table) pixels.pmTable = world->ownColours = format.table;
    if (byWinG && format.table) (*pixels.pmTable)->ctSeed = GetCTSeed();  // the bitmap has colours of its own
    pixels.pmBitmap = made.pmBitmap, pixels.pmSavedObject = made.pmSavedObject;
    pixels.pmMemoryDC = made.pmMemoryDC, pixels.pmDeviceDC = made.pmDeviceDC;
    pixels.pmDIBHeader = made.pmDIBHeader, pixels.pmDIBBits = made.pmDIBHeader ? made.pmDIBBits : nullptr;
    pixels.pmExtFlags = made.pmExtFlags;
    world->portVersion = kWorldVersion;
    if (colours) {
        world->ownPalette = NewPalette(int16_t((*colours)->ctSize + 1), colours, pmTolerant, 500);
        SetPalette(world, world->ownPalette, true);
    }
    *result = world;
    SetPort(before);
    return noErr;
}

void DisposeGWorld(GWorldPtr port) {
    if (!IsWorld(port)) return;
    auto* world = static_cast<World*>(port);
    // The port's context goes with its record; the bitmap with its last user.
    PixMap& pixels = **world->portPixMap;
    host::DeleteObject(std::exchange(pixels.pmBitmap, nullptr));
    pixels.pmMemoryDC = pixels.pmDeviceDC = nullptr, pixels.pmSavedObject = nullptr;
    if (pixels.pmTable == world->ownColours) DisposeCTable(std::exchange(pixels.pmTable, nullptr));
    DisposePalette(world->ownPalette);
    const bool wasCurrent = current.port == world;
    CloseCPort(world);
    if (const GrafPtr front = wasCurrent && windowHooks.frontWindow ? windowHooks.frontWindow() : nullptr) {
        SetPort(front);
    }
    delete world;
}

GWorldFlags UpdateGWorld(GWorldPtr*, int16_t, const Rect*, CTabHandle, GDHandle, GWorldFlags) {
    return 0;
}

void GetGWorld(CGrafPtr* port, GDHandle* device) {
    GetPort(port);
    *device = GetGDevice();
}

void SetGWorld(CGrafPtr port, GDHandle device) {
    SetPort(port);
    const GDHandle wanted = IsWorld(port) ? static_cast<World*>(port)->device : device;
    if (wanted) SetGDevice(wanted);
}

PixMapHandle GetGWorldPixMap(GWorldPtr world) {
    return world->portPixMap;
}
Ptr GetPixBaseAddr(PixMapHandle pixels) {
    return (*pixels)->baseAddr;
}

host::PixelBlock GetWorldPixels(GWorldPtr world) {
    host::PixelBlock pixels;
    host::GetBitmapPixels((*world->portPixMap)->pmBitmap, &pixels);
    return pixels;
}

Boolean LockPixels(PixMapHandle) {
    pixelsState |= kPixelsLocked;
    return true;
}
void UnlockPixels(PixMapHandle) {
    pixelsState &= ~kPixelsLocked;
}
void AllowPurgePixels(PixMapHandle) {
    pixelsState |= kPixelsPurgeable;
}
void NoPurgePixels(PixMapHandle) {
    pixelsState &= ~kPixelsPurgeable;
}
int32_t GetPixelsState(PixMapHandle) {
    return pixelsState;
}
void SetPixelsState(PixMapHandle, int32_t state) {
    pixelsState = state;
}

void CTabChanged(CTabHandle table) {
    (*table)->ctSeed = GetCTSeed();
}
void PortChanged(GrafPtr) {}
void GDeviceChanged(GDHandle) {}
