#include "platform/memory.h"

#include <malloc.h>

#include <atomic>
#include <chrono>
#include <mutex>

namespace host {

namespace {

struct alignas(16) BlockHeader {
    size_t size;
};

constexpr DWORD kLargestFigure = 0x7FFFFFFF;
constexpr size_t kLargestBlock = PTRDIFF_MAX - sizeof(BlockHeader);

std::atomic<size_t> ceiling = 0, bytesInUse = 0;

BlockHeader* HeaderOf(const void* block) {
    return static_cast<BlockHeader*>(const_cast<void*>(block)) - 1;
}

// Counting costs an atomic operation a block, so it is done only while a test has set a ceiling; blocks older than the
// ceiling count as nothing.
bool TakeBytes(size_t more) {
    if (const size_t limit = ceiling.load(std::memory_order_relaxed)) {
        if (bytesInUse + more > limit) {
            SetLastError(ERROR_NOT_ENOUGH_MEMORY);
            return false;
        }
        bytesInUse += more;
    }
    return true;
}

void GiveBytesBack(size_t bytes) {
    if (ceiling.load(std::memory_order_relaxed)) bytesInUse -= std::min<size_t>(bytes, bytesInUse);
}

struct MemoryFigures {
    uint64_t total = 0, available = 0, swapTotal = 0, swapFree = 0;
};

MemoryFigures ReadFigures() {
    MemoryFigures figures;
    const std::pair<const char*, uint64_t*> fields[] = {{"MemTotal:", &figures.total},
                                                        {"MemAvailable:", &figures.available},
                                                        {"SwapTotal:", &figures.swapTotal},
                                                        {"SwapFree:", &figures.swapFree}};
    std::unique_ptr<FILE, int (*)(FILE*)> file(fopen("/proc/meminfo", "r"), fclose);
    char name[64];
    unsigned long long kilobytes;
    while (file && fscanf(file.get(), "%63s %llu%*[^\n]", name, &kilobytes) == 2) {
        for (auto& [field, value] : fields)
            if (!strcmp(field, name)) *value = kilobytes * 1024;
    }
    return figures;
}

MemoryFigures CurrentFigures() {
    using Clock = std::chrono::steady_clock;
    static std::mutex lock;
    static MemoryFigures figures;
    static Clock::time_point readAt;
    std::lock_guard guard(lock);
    if (!figures.total || Clock::now() - readAt > std::chrono::milliseconds(250)) {
        figures = ReadFigures();
        readAt = Clock::now();
    }
    return figures;
}

}  // namespace

HLOCAL LocalAlloc(UINT flags, size_t size) {
    if (size > kLargestBlock || !TakeBytes(size)) return nullptr;
    const size_t whole = size + sizeof(BlockHeader);
    auto* header = static_cast<BlockHeader*>(flags & LMEM_ZEROINIT ? calloc(1, whole) : malloc(whole));
    if (!header) {
        GiveBytesBack(size);
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return nullptr;
    }
    header->size = size;
    return header + 1;
}

void* LocalLock(HLOCAL block) {
    return block;
}
BOOL LocalUnlock(HLOCAL) {
    return 1;
}
HLOCAL LocalHandle(const void* address) {
    return const_cast<void*>(address);
}
size_t LocalSize(HLOCAL block) {
    return block ? HeaderOf(block)->size : 0;
}

HLOCAL LocalReAlloc(HLOCAL block, size_t size, UINT flags) {
    if (!block) {
        SetLastError(ERROR_INVALID_HANDLE);
        return nullptr;
    }
    BlockHeader* header = HeaderOf(block);
    const size_t oldSize = header->size;
    if (size <= oldSize) {
        GiveBytesBack(oldSize - size);
        header->size = size;
        return block;
    }
    if (size > kLargestBlock || !TakeBytes(size - oldSize)) return nullptr;

    if (size + sizeof(BlockHeader) > malloc_usable_size(header)) {
        auto* moved =
            flags & LMEM_MOVEABLE ? static_cast<BlockHeader*>(realloc(header, size + sizeof(BlockHeader))) : nullptr;
        if (!moved) {
            GiveBytesBack(size - oldSize);
            SetLastError(ERROR_NOT_ENOUGH_MEMORY);
            return nullptr;
        }
        header = moved;
    }
    header->size = size;
    if (flags & LMEM_ZEROINIT) memset(reinterpret_cast<char*>(header + 1) + oldSize, 0, size - oldSize);
    return header + 1;
}

HLOCAL LocalFree(HLOCAL block) {
    if (!block) return nullptr;
    GiveBytesBack(HeaderOf(block)->size);
    free(HeaderOf(block));
    return nullptr;
}

UINT LocalCompact(UINT) {
    return 0x7F000000;
}

void GlobalMemoryStatus(MEMORYSTATUS* status) {
    const MemoryFigures figures = CurrentFigures();
    uint64_t left = UINT64_MAX;
    if (const size_t limit = ceiling) left = limit - std::min<size_t>(limit, bytesInUse);

    auto figure = [&](uint64_t bytes) { return static_cast<DWORD>(std::min<uint64_t>(bytes, kLargestFigure)); };
    *status = {};
    status->dwTotalPhys = figure(figures.total);
    status->dwAvailPhys = std::min(figure(std::min(figures.available, left)), status->dwTotalPhys);
    status->dwTotalPageFile = figure(figures.total + figures.swapTotal);
    status->dwAvailPageFile =
        std::min(figure(std::min(figures.available + figures.swapFree, left)), status->dwTotalPageFile);
    if (figures.total)
        status->dwMemoryLoad =
            static_cast<DWORD>(100 - 100 * std::min(figures.available, figures.total) / figures.total);
}

void SetMemoryCeiling(size_t bytes) {
    bytesInUse = 0;
    ceiling = bytes;
}

}  // namespace host
