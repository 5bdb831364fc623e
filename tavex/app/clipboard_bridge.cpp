#include "tavex/app/clipboard_bridge.h"

#include "macshim/memory/memory_manager.h"
#include "macshim/scrap.h"
#include "platform/clipboard.h"
#include "platform/memory.h"
#include "tavex/app/program_main.h"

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

// The result is the length or the error; without a destination only the length is wanted.
int32_t ReadPicture(Handle destination) {
    const host::HGLOBAL block = host::GetClipboardData(host::CF_DIB);
    const size_t size = block ? host::GlobalSize(block) : 0;
    if (size < kBitmapHeader) return noTypeErr;
    const int32_t total = static_cast<int32_t>(size + sizeof(PictureHeader));
    if (!destination) return total;

    SetHandleSize(destination, total);
    if (MemError() != noErr) return MemError();
    const char* bitmap = static_cast<const char*>(host::GlobalLock(block));
    PictureHeader header;
    header.size = static_cast<uint16_t>(total);
    header.right = static_cast<uint16_t>(ReadNumber(bitmap + kWidthAt));
    header.bottom = static_cast<uint16_t>(std::abs(ReadNumber(bitmap + kHeightAt)));
    memcpy(*destination, &header, sizeof header);
    memcpy(*destination + sizeof header, bitmap, size);
    host::GlobalUnlock(block);
    return total;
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

void NotePicture() {
    ScrapStuff& scrap = *InfoScrap();
    scrap.scrapSize = std::max(ReadPicture(nullptr), 0);
    scrap.scrapState = 1;
    ++scrap.scrapCount;
}

}  // namespace

int32_t ClipboardBridge(ClipboardOperation operation, host::UINT format, host::HDC, Handle destination, ResType type,
                        void* data, int32_t* result) {
    constexpr int kSuspend = 3, kResume = 4;
    switch (static_cast<int>(operation)) {
        case int(ClipboardOperation::Get):
            if (format != host::CF_DIB || type != 'PICT') return false;
            *result = ReadPicture(destination);
            return true;
        case int(ClipboardOperation::Put): return type == 'PICT' && WritePicture(data, *result);
        case int(ClipboardOperation::Changed):
            if (format != host::CF_DIB) return false;
            NotePicture();
            return true;
        case kSuspend: SuspendProgram(); return true;
        case kResume: ResumeProgram(); return true;
    }
    return false;
}
