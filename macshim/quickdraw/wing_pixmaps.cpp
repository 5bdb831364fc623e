#include "macshim/quickdraw/wing_pixmaps.h"

#include "macshim/memory/memory_manager.h"
#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/records.h"
#include "platform/modules.h"

namespace {

using host::BITMAPINFO, host::BOOL, host::HBITMAP, host::HDC, host::RGBQUAD, host::UINT;

struct WinG {
    HDC (*createDC)() = nullptr;
    BOOL (*recommendFormat)(BITMAPINFO* info) = nullptr;
    HBITMAP (*createBitmap)(HDC dc, const BITMAPINFO* info, void** bits) = nullptr;
    void* (*getPixels)(HBITMAP bitmap, BITMAPINFO* info) = nullptr;
    UINT (*setColours)(HDC dc, UINT first, UINT count, const RGBQUAD* colours) = nullptr;
    BOOL (*blit)(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY) = nullptr;
    host::HMODULE library = nullptr;  // null: the calls of the system
};
std::optional<WinG> wing;
bool nextWriteIsToScreen = false;

// The format of a bitmap like the screen's, one pixel large.
BOOL RecommendScreenFormat(BITMAPINFO* info) {
    info->bmiHeader = {.biWidth = 1, .biHeight = 1};
    const HBITMAP bitmap = host::CreateCompatibleBitmap(nullptr, 1, 1);
    const BOOL known = bitmap && host::GetDIBits(nullptr, bitmap, 0, 1, nullptr, info, host::DIB_RGB_COLORS);
    host::DeleteObject(bitmap);
    return known;
}

constexpr WinG kSystemCalls = {
    .createDC = [] { return host::CreateCompatibleDC(nullptr); },
    .recommendFormat = RecommendScreenFormat,
    .createBitmap = [](HDC dc, const BITMAPINFO* info,
                       void** bits) { return host::CreateDIBSection(dc, info, host::DIB_RGB_COLORS, bits); },
    .getPixels = [](HBITMAP, BITMAPINFO*) -> void* { return nullptr; },
    .setColours = [](HDC, UINT, UINT, const RGBQUAD*) -> UINT { return 0; },
    .blit = [](HDC to, int x, int y, int width, int height, HDC from, int fromX,
               int fromY) { return host::BitBlt(to, x, y, width, height, from, fromX, fromY, host::SRCCOPY); },
};

std::optional<WinG> LoadLibrary() {
    WinG loaded{.library = host::LoadLibraryA("wing.dll")};
    if (!loaded.library) return {};
    bool complete = true;
    const auto find = [&]<typename Call>(Call& call, const char* name) {
        call = reinterpret_cast<Call>(host::GetProcAddress(loaded.library, name));
        complete &= call != nullptr;
    };
    find(loaded.createDC, "WinGCreateDC");
    find(loaded.recommendFormat, "WinGRecommendDIBFormat");
    find(loaded.createBitmap, "WinGCreateBitmap");
    find(loaded.getPixels, "WinGGetDIBPointer");
    find(loaded.setColours, "WinGSetDIBColorTable");
    find(loaded.blit, "WinGBitBlt");
    if (complete) return loaded;
    host::FreeLibrary(loaded.library);
    return {};
}

// The device's colours, black first.
void SetDeviceColours(HDC dc) {
    const CTabHandle table = MainDeviceColors();
    if (!HasRecord(table)) return;
    std::vector<RGBQUAD> colours;
    for (int i = (*table)->ctSize; i >= 0; --i) {
        const RGBColor& rgb = (*table)->ctTable[i].rgb;
        colours.push_back({host::BYTE(rgb.blue >> 8), host::BYTE(rgb.green >> 8), host::BYTE(rgb.red >> 8)});
    }
    wing->setColours(dc, 0, UINT(colours.size()), colours.data());
}

}  // namespace

bool HasWinG() {
    const bool isOldest = host::GetVersion() >> 30 == 2;
    if (!wing) wing = isOldest ? LoadLibrary() : kSystemCalls;
    return wing.has_value();
}

void UnloadWinG() {
    if (wing && wing->library) host::FreeLibrary(wing->library);
    wing.reset();
}

bool MakeWinGPixMap(PixMap& pixels, int16_t width, int16_t height) {
    if (width <= 0 || height <= 0 || !HasWinG()) return false;
    const bool hasColourTable = pixels.pixelSize > 1 && pixels.pixelSize <= 8;
    if (wing->library && !hasColourTable) return false;  // it knows no other pixels

    constexpr Size kHeaderBytes = sizeof(host::BITMAPINFOHEADER) + 256 * sizeof(RGBQUAD);
    const HDC dc = wing->createDC();
    const Handle header = dc ? NewHandleClear(kHeaderBytes) : nullptr;
    HBITMAP bitmap = nullptr;
    void* bits = nullptr;
    if (header) {
        auto* info = reinterpret_cast<BITMAPINFO*>(*header);
        if (wing->recommendFormat(info)) {
            info->bmiHeader.biWidth = width;
            info->bmiHeader.biHeight *= height;  // below 0: the top row comes first
            info->bmiHeader.biSizeImage = 0;
            bitmap = wing->createBitmap(dc, info, &bits);
        }
    }
    if (!bitmap) {
        DisposeHandle(header);
        host::DeleteDC(dc);
        return false;
    }

    pixels.pmDeviceDC = pixels.pmMemoryDC = dc;
    pixels.pmBitmap = bitmap, pixels.pmSavedObject = host::SelectObject(dc, host::HGDIOBJ(bitmap));
    pixels.pmDIBHeader = header, pixels.pmDIBBits = static_cast<uint8_t*>(bits), pixels.pmDIBTableSeed = 0;
    pixels.pmExtFlags |= pmWinGBacked | pmHasDIB | pmBitmapSelected;
    const host::BITMAPINFOHEADER& format = reinterpret_cast<BITMAPINFO*>(*header)->bmiHeader;
    SetPixelFormat(pixels, format.biBitCount);
    if (format.biHeight < 0) {
        if (IsInMemory(pixels)) DisposePtr(pixels.baseAddr);
        pixels.pmExtFlags |= pmRowsAtBase;
        pixels.baseAddr = static_cast<Ptr>(bits);
    }
    SetDeviceColours(dc);
    return true;
}

host::BOOL WinGBlit(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY) {
    return HasWinG() && wing->blit(to, x, y, width, height, from, fromX, fromY);
}

void MSH_NextWriteIsToScreen(int32_t on) {
    nextWriteIsToScreen = on != 0;
}

bool TakeNextWriteIsToScreen() {
    return std::exchange(nextWriteIsToScreen, false);
}
