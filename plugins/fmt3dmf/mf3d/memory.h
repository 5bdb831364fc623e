// The library's objects live in the program's memory, so that they can outlast the plug-in's being loaded.
#pragma once

#include <string>
#include <vector>

#include "plugins/fmt3dmf/mf3d/errors.h"

// Fresh bytes are 0xBF. Null without memory; an old block stays as it is then.
void* MF3DAlloc(size_t size);
void* MF3DRealloc(void* block, size_t size);
MF3DError MF3DResize(void** cell, size_t size);
void MF3DFree(void* block);

// Small blocks are used again during one call of the plug-in.
void MF3DResetBlockCache();
void MF3DFlushBlockCache();

template <typename Item>
struct MF3DAllocator {
    using value_type = Item;

    MF3DAllocator() = default;
    template <typename Other>
    MF3DAllocator(const MF3DAllocator<Other>&) {}

    Item* allocate(size_t count) {
        void* block = MF3DAlloc(count * sizeof(Item));
        if (!block) throw std::bad_alloc();
        return static_cast<Item*>(block);
    }
    void deallocate(Item* items, size_t) { MF3DFree(items); }
    bool operator==(const MF3DAllocator&) const = default;
};

template <typename Item>
using MF3DArray = std::vector<Item, MF3DAllocator<Item>>;
using MF3DString = std::basic_string<char, std::char_traits<char>, MF3DAllocator<char>>;
