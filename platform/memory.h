// Memory blocks of the system. A handle is the address of its block's data, aligned to 16 bytes; nothing ever moves
// behind the caller's back, so locking costs nothing.
#pragma once

#include <cstddef>

#include "platform/basics.h"

namespace host {

constexpr UINT LMEM_MOVEABLE = 0x2, LMEM_ZEROINIT = 0x40, LPTR = 0x40, LHND = 0x42;
constexpr UINT GMEM_MOVEABLE = 0x2, GMEM_ZEROINIT = 0x40, GPTR = 0x40, GHND = 0x42, GMEM_DDESHARE = 0x2000;

HLOCAL LocalAlloc(UINT flags, size_t size);
void* LocalLock(HLOCAL block);
BOOL LocalUnlock(HLOCAL block);
HLOCAL LocalHandle(const void* address);
size_t LocalSize(HLOCAL block);  // exactly what was asked for
// Without LMEM_MOVEABLE a block grows only where it stands. 0 leaves the old block as it was.
HLOCAL LocalReAlloc(HLOCAL block, size_t size, UINT flags);
HLOCAL LocalFree(HLOCAL block);  // always 0
UINT LocalCompact(UINT minimum);

// The same blocks under their other name.
inline HGLOBAL GlobalAlloc(UINT flags, size_t size) {
    return LocalAlloc(flags, size);
}
inline void* GlobalLock(HGLOBAL block) {
    return LocalLock(block);
}
inline BOOL GlobalUnlock(HGLOBAL block) {
    return LocalUnlock(block);
}
inline HGLOBAL GlobalHandle(const void* address) {
    return LocalHandle(address);
}
inline size_t GlobalSize(HGLOBAL block) {
    return LocalSize(block);
}
inline HGLOBAL GlobalReAlloc(HGLOBAL block, size_t size, UINT flags) {
    return LocalReAlloc(block, size, flags);
}
inline HGLOBAL GlobalFree(HGLOBAL block) {
    return LocalFree(block);
}

// Callers compute with signed 32-bit values, so every figure stops at 0x7FFFFFFF. The figures are up to a quarter of a
// second old: some callers ask at every allocation.
struct MEMORYSTATUS {
    DWORD dwLength = sizeof(MEMORYSTATUS);
    DWORD dwMemoryLoad = 0;  // per cent in use
    DWORD dwTotalPhys = 0, dwAvailPhys = 0;
    DWORD dwTotalPageFile = 0, dwAvailPageFile = 0;
};
void GlobalMemoryStatus(MEMORYSTATUS* status);

// For tests: blocks of this layer may hold so many bytes together, then allocations answer 0. 0 = no limit.
void SetMemoryCeiling(size_t bytes);

}  // namespace host
