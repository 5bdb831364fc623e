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

VarPool* NewVarPool(int32_t chunkSize);
void* VarAlloc(VarPool* pool, int32_t size);  // for one user; null without memory, or when it fits in no chunk
void VarShare(void* block);                   // for one more
void VarFree(void* block);                    // the last one gives it back
void DisposeVarPool(VarPool* pool);
