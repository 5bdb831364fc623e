// Many small blocks out of few large ones of the program's memory. Chunks go back when the pool is disposed.
#pragma once

#include <cstdint>

// Blocks of one size.
struct FixedPool;

FixedPool* NewFixedPool(int32_t blockSize, int16_t blocksPerChunk);  // null without memory
void* FixedAlloc(FixedPool* pool);                                   // not cleared; null without memory

enum class FreeResult : int16_t { Freed = 0, OfAnotherPool = 1, OutsideItsChunk = 2, NotInUse = 3 };
FreeResult FixedFree(FixedPool* pool, void* block);
void DisposeFixedPool(FixedPool* pool);

// Blocks of any size up to nearly that of a chunk. Each counts how many use it.
struct VarPool;

struct VarChunk;
struct VarHead {                     // stands before each block
    int32_t useCount = 1, size = 0;  // the size with this head
    VarChunk* chunk = nullptr;
};

// A chunk keeps track of so many separate free runs; a block that would need another one is not used again.
VarPool* NewVarPool(int32_t chunkSize, int32_t runsPerChunk);
void* VarAlloc(VarPool* pool, int32_t size);  // for one user; null without memory, or when it fits in no chunk
void VarFree(VarPool* pool, void* block);     // the last user gives it back
void DisposeVarPool(VarPool* pool);
