// Many equal small blocks out of few large ones of the program's memory. Chunks go back when the pool is disposed.
#pragma once

#include <cstdint>

struct FixedPool;

FixedPool* NewFixedPool(int32_t blockSize, int16_t blocksPerChunk);  // null without memory
void* FixedAlloc(FixedPool* pool);                                   // not cleared; null without memory

enum class FreeResult : int16_t { Freed = 0, OfAnotherPool = 1, OutsideItsChunk = 2, NotInUse = 3 };
FreeResult FixedFree(FixedPool* pool, void* block);
void DisposeFixedPool(FixedPool* pool);
