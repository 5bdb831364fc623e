#include "tavex/base/dib_holder.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "platform/clipboard.h"
#include "platform/memory.h"
#include "platform/modules.h"
#include "platform/movies.h"
#include "platform/ui.h"

namespace {

constexpr int kPixelsPerMeter = 2833;  // 72 to an inch.

enum Message : host::UINT {
    kCannotEmptyClipboard = 3200,
    kCannotCopyToClipboard = 3201,
    kCannotOpenClipboard = 3305,
    kCannotCloseClipboard = 3308,
    kCannotCreateImage = 3309,
};

// False, for the caller to pass on.
bool Fail(Message message, host::UINT kind = host::MB_ICONHAND) {
    const std::string text = host::LoadModuleString(nullptr, message);
    if (!text.empty()) host::MessageBoxA(nullptr, text.c_str(), nullptr, kind);
    return false;
}

}  // namespace

bool CDibHolder::Make(int newWidth, int newHeight, int newDepth) {
    Release();
    if (newWidth <= 0 || newHeight <= 0) return false;
    const size_t newRowBytes = (size_t(newWidth) * newDepth / 8 + 3) / 4 * 4;
    host::BITMAPINFOHEADER header;
    const size_t size = sizeof header + newRowBytes * newHeight;
    if (size > INT32_MAX) return false;
    try {
        dib.resize(size);
    } catch (const std::bad_alloc&) {
        return false;
    }

    width = newWidth, height = newHeight, depth = newDepth, rowBytes = newRowBytes;
    header.biWidth = width;
    header.biHeight = height;
    header.biBitCount = static_cast<host::WORD>(depth);
    header.biSizeImage = static_cast<host::DWORD>(rowBytes * height);
    header.biXPelsPerMeter = header.biYPelsPerMeter = kPixelsPerMeter;
    std::memcpy(dib.data(), &header, sizeof header);
    return true;
}

uint8_t* CDibHolder::Row(int row) {
    return dib.data() + sizeof(host::BITMAPINFOHEADER) + rowBytes * (height - 1 - row);
}

bool CDibHolder::FromPixMap(const TVLPixelMap& map, const TVLRect& rect, bool withAlpha) {
    const TVLRect area = Intersection(rect, map.Bounds());
    if (map.depth != 32 || !Make(area.Width(), area.Height(), withAlpha ? 32 : 24)) return false;
    for (int y = 0; y < height; ++y) {
        const uint8_t* pixel = map.Row(area.top + y) + 4 * area.left;
        uint8_t* out = Row(y);
        for (int x = 0; x < width; ++x, pixel += 4, out += depth / 8) std::copy_n(pixel, depth / 8, out);
    }
    return true;
}

bool CDibHolder::CreateEmpty(int newWidth, int newHeight) {
    return Make(newWidth, newHeight, 24) || Fail(kCannotCreateImage, host::MB_ICONWARNING);
}

void CDibHolder::SetRow(const uint32_t* pixels, int row, bool withAlpha) {
    if (!pixels || row < 0 || row >= height) return;
    if (withAlpha && depth == 24 && !Make(width, height, 32)) return;
    uint8_t* out = Row(row);
    for (int x = 0; x < width; ++x, out += depth / 8) {
        std::memcpy(out, &pixels[x], 3);
        if (depth == 32) out[3] = static_cast<uint8_t>(255 - (pixels[x] >> 24));
    }
}

bool CDibHolder::CopyToClipboard() const {
    if (dib.empty()) return false;
    if (!host::OpenClipboard(host::GetActiveWindow())) return Fail(kCannotOpenClipboard);
    if (!host::EmptyClipboard()) {
        host::CloseClipboard();
        return Fail(kCannotEmptyClipboard);
    }
    const host::HGLOBAL block = host::GlobalAlloc(host::GMEM_MOVEABLE | host::GMEM_DDESHARE, dib.size());
    if (block) std::memcpy(host::GlobalLock(block), dib.data(), dib.size());
    if (!block || host::SetClipboardData(host::CF_DIB, block) != block) {
        host::CloseClipboard();
        host::GlobalFree(block);
        return Fail(kCannotCopyToClipboard);
    }
    return host::CloseClipboard() || Fail(kCannotCloseClipboard);
}

bool IsShiftKeyDown() {
    return host::GetKeyState(host::VK_SHIFT) < 0;
}

// ---- Movie ---------------------------------------------------------------------------------------------------------

static std::unique_ptr<host::MovieReader> gAviReader;

bool OpenAviReader(const std::string& path, AviMovie& movie) {
    movie = {};
    gAviReader = host::MovieReader::Open(path.c_str());
    if (!gAviReader) return false;
    const host::MovieInfo& info = gAviReader->Info();
    movie = {info.width, info.height, info.frames, info.scale ? float(info.rate) / info.scale : 0};
    return true;
}

bool DrawAviFrame(int32_t frame, host::HDC dc, const TVLRect& rect) {
    const host::BITMAPINFO* dib = gAviReader ? gAviReader->Frame(frame) : nullptr;
    if (!dib) return false;
    const auto [width, height] = std::pair(gAviReader->Info().width, gAviReader->Info().height);
    return host::StretchDIBits(dc, rect.left, rect.top, rect.Width(), rect.Height(), 0, 0, width, height,
                               host::PixelsOfDIB(dib), dib, host::DIB_RGB_COLORS, host::SRCCOPY) == height;
}

void CloseAviReader() {
    gAviReader.reset();
}
