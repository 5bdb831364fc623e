// The allocator behind the program's own objects: small blocks from pages of one size class each, larger ones on their
// own. Objects whose classes derive from SmallBlockObject start with all bytes zero. For the main thread only.
#pragma once

#include <cstddef>
#include <new>

// Thrown when there is no memory left for an object.
class EnewOOM : public std::bad_alloc {
  public:
    const char* what() const noexcept override { return "out of memory"; }
};

// Not cleared, 16-byte aligned; null for a size of 0 or when there is no memory.
void* BlockAlloc(size_t size);

// Null, a block that is free already and foreign memory are ignored.
void BlockFree(void* block);

// The new block holds the old contents; null leaves the old block as it is.
void* BlockRealloc(void* block, size_t size);

// What the pages and the large blocks are made of.
void* SystemBlockAlloc(size_t size);
void SystemBlockFree(void* block);

// The one base of the root classes. It has no data, and an object has it only once.
class SmallBlockObject {
  public:
    static void* operator new(size_t size);
    static void* operator new(size_t, void* place) noexcept { return place; }
    static void operator delete(void* block) noexcept { BlockFree(block); }
    static void operator delete(void*, void*) noexcept {}
};
