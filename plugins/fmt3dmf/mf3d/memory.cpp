#include "plugins/fmt3dmf/mf3d/memory.h"

#include <algorithm>
#include <cstring>

#include "plugins/kit/suite_acquisition.h"

namespace {

constexpr size_t kSmallBlock = 32;  // holds the objects that files have most of: sets, normals, texture coordinates
constexpr size_t kCacheSize = 32;
constexpr int kFreshByte = 0xBF;

void* cache[kCacheSize];
size_t cached = 0;

size_t SizeOf(const void* block) {
    int32_t size = 0;
    gBlockSuite->GetSize(block, &size);
    return size_t(size);
}

}  // namespace

void* MF3DAlloc(size_t size) {
    size = std::max(size, kSmallBlock);
    void* block = nullptr;
    if (size == kSmallBlock && cached)
        block = cache[--cached];
    else if (size > INT32_MAX || gBlockSuite->Allocate(int32_t(size), &block))
        return nullptr;
    return memset(block, kFreshByte, size);
}

void* MF3DRealloc(void* block, size_t size) {
    if (!block) return MF3DAlloc(size);
    if (size <= kSmallBlock) return block;
    const size_t oldSize = SizeOf(block);
    if (size > INT32_MAX || gBlockSuite->Reallocate(block, int32_t(size), &block)) return nullptr;
    if (size > oldSize) memset(static_cast<char*>(block) + oldSize, kFreshByte, size - oldSize);
    return block;
}

MF3DError MF3DResize(void** cell, size_t size) {
    void* block = MF3DRealloc(*cell, size);
    if (!block) return kMF3DOutOfMemory;
    *cell = block;
    return kMF3DNoError;
}

void MF3DFree(void* block) {
    if (!block || std::find(cache, cache + cached, block) != cache + cached) return;
    if (cached < kCacheSize && SizeOf(block) == kSmallBlock)
        cache[cached++] = block;
    else
        gBlockSuite->Free(block);
}

void MF3DResetBlockCache() {
    cached = 0;
}

void MF3DFlushBlockCache() {
    while (cached) gBlockSuite->Free(cache[--cached]);
}
