#include "tavex/app/shell/clipboard_bridge.h"

#include "macshim/memory/memory_manager.h"
#include "macshim/scrap.h"
#include "platform/clipboard.h"
#include "platform/gdi.h"
#include "platform/memory.h"
#include "tavex/app/shell/program_main.h"

namespace {

// In the scrap a picture is this header and then the bitmap as the clipboard has it.
struct PictureHeader {
    uint16_t size = 0, top = 0, left = 0, bottom = 0, right = 0;
};
static_assert(sizeof(PictureHeader) == 10);
constexpr size_t kBitmapHeader = 40, kWidthAt = 4, kHeightAt = 8;

int32_t ReadNumber(const char* at) {
    int32_t value;
    memcpy(&value, at, sizeof value);
    return value;
}

// Makes room for the picture behind its header. Null without memory.
char* MakePicture(Handle destination, int32_t length, int32_t width, int32_t height) {
    SetHandleSize(destination, length);
    if (MemError() != noErr) return nullptr;
    PictureHeader header;
    header.size = static_cast<uint16_t>(length);
    header.right = static_cast<uint16_t>(width);
    header.bottom = static_cast<uint16_t>(std::abs(height));
    memcpy(*destination, &header, sizeof header);
    return *destination + sizeof header;
}

// Both answer the length or the error; without a destination only the length is wanted.
int32_t ReadPicture(Handle destination) {
    const host::HGLOBAL block = host::GetClipboardData(host::CF_DIB);
    const size_t size = block ? host::GlobalSize(block) : 0;
    if (size < kBitmapHeader) return noTypeErr;
    const int32_t total = static_cast<int32_t>(size + sizeof(PictureHeader));
    if (!destination) return total;

    const char* bitmap = static_cast<const char*>(host::GlobalLock(block));
    char* picture = MakePicture(destination, total, ReadNumber(bitmap + kWidthAt), ReadNumber(bitmap + kHeightAt));
    if (picture) memcpy(picture, bitmap, size);
    host::GlobalUnlock(block);
    return picture ? total : MemError();
}

// A bitmap of the screen becomes one of 24 bits.
int32_t ReadBitmap(host::HDC screen, Handle destination) {
    const auto bitmap = static_cast<host::HBITMAP>(host::GetClipboardData(host::CF_BITMAP));
    host::BITMAP size;
    if (!bitmap || !host::GetObject(bitmap, sizeof size, &size)) return noTypeErr;
    constexpr int32_t kPixelsPerMetre = 2800;
    host::BITMAPINFO info;
    host::BITMAPINFOHEADER& header = info.bmiHeader;
    header.biWidth = size.bmWidth;
    header.biHeight = size.bmHeight;
    header.biBitCount = 24;
    header.biSizeImage = host::DWORD((3 * size.bmWidth + 3) / 4 * 4 * size.bmHeight);
    header.biXPelsPerMeter = header.biYPelsPerMeter = kPixelsPerMetre;
    const int32_t total = int32_t(sizeof(PictureHeader) + sizeof header + header.biSizeImage);
    if (!destination) return total;

    char* picture = MakePicture(destination, total, size.bmWidth, size.bmHeight);
    if (!picture) return MemError();
    memcpy(picture, &header, sizeof header);
    host::GetDIBits(screen, bitmap, 0, host::UINT(size.bmHeight), picture + sizeof header, &info, 0);
    return total;
}

int32_t ReadFormat(host::UINT format, host::HDC screen, Handle destination) {
    return format == host::CF_BITMAP ? ReadBitmap(screen, destination) : ReadPicture(destination);
}

bool WritePicture(const void* picture, int32_t length) {
    const int32_t size = length - static_cast<int32_t>(sizeof(PictureHeader));
    if (size < static_cast<int32_t>(kBitmapHeader)) return false;
    const host::HGLOBAL block = host::GlobalAlloc(host::GHND, size);
    if (!block) return false;
    memcpy(host::GlobalLock(block), static_cast<const char*>(picture) + sizeof(PictureHeader), size);
    host::GlobalUnlock(block);
    return host::SetClipboardData(host::CF_DIB, block) != nullptr;
}

void NotePicture(host::UINT format) {
    ScrapStuff& scrap = *InfoScrap();
    scrap.scrapSize = std::max(ReadFormat(format, nullptr, nullptr), 0);
    scrap.scrapState = 1;
    ++scrap.scrapCount;
}

}  // namespace

int32_t ClipboardBridge(ClipboardOperation operation, host::UINT format, host::HDC screen, Handle destination,
                        ResType type, void* data, int32_t* result) {
    const bool isPicture = format == host::CF_DIB || format == host::CF_BITMAP;
    constexpr int kSuspend = 3, kResume = 4;
    switch (static_cast<int>(operation)) {
        case int(ClipboardOperation::Get):
            if (!isPicture || type != 'PICT') return false;
            *result = ReadFormat(format, screen, destination);
            return true;
        case int(ClipboardOperation::Put): return type == 'PICT' && WritePicture(data, *result);
        case int(ClipboardOperation::Changed):
            if (!isPicture) return false;
            NotePicture(format);
            return true;
        case kSuspend: SuspendProgram(); return true;
        case kResume: ResumeProgram(); return true;
    }
    return false;
}
