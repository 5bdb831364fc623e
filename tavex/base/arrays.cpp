#include "tavex/base/arrays.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "macshim/memory/memory_limits.h"
#include "macshim/memory/memory_manager.h"
#include "platform/memory.h"

bool gMemoryFailed = false;

namespace {

constexpr Size kReserve = 300 * 1024;

// In front of the elements, which start at a multiple of 16 bytes.
struct alignas(16) ArrayHeader {
    int32_t count;
    int32_t spare;
    int32_t elementSize;
    int32_t growStep;
};

MemoryFailureHandler gHandler = nullptr;
void* gReserve = nullptr;

ArrayHeader* HeaderOf(void* array) {
    return static_cast<ArrayHeader*>(array) - 1;
}
const ArrayHeader* HeaderOf(const void* array) {
    return static_cast<const ArrayHeader*>(array) - 1;
}

// Before it is, blocks that can be had again are given up.
bool MemoryIsLow() {
    if (FreeMem() >= kReserve) return false;
    Size total = 0, contiguous = 0;
    PurgeSpace(&total, &contiguous);
    PurgeMem(contiguous);
    CompactMem(contiguous);
    return FreeMem() < kReserve;
}

void* Fail() {
    ReportMemoryFailure(gMemoryFailed ? kMemoryStillFailed : kMemoryFailed);
    gMemoryFailed = true;
    return nullptr;
}

void* MakeArray(int32_t count, int32_t elementSize, int32_t spare, bool clear) {
    if (gMemoryFailed || count < 0 || spare < 0 || elementSize < 0 || MemoryIsLow()) return Fail();

    const size_t size = (size_t(count) + spare) * elementSize + sizeof(ArrayHeader);
    auto* header = static_cast<ArrayHeader*>(host::GlobalAlloc(clear ? host::GMEM_ZEROINIT : 0, size));
    if (!header) return Fail();
    *header = {count, spare, elementSize, 0};
    return header + 1;
}

// The same elements in a larger array; the old one when there is no memory.
void* Grow(void* array, int64_t newCount, int64_t spare) {
    const ArrayHeader old = *HeaderOf(array);
    void* grown = newCount + spare > INT32_MAX ? Fail() : MakeArray(newCount, old.elementSize, spare, false);
    if (!grown) return array;
    HeaderOf(grown)->growStep = old.growStep;
    std::memcpy(grown, array, size_t(old.count) * old.elementSize);
    FreeArray(array);
    return grown;
}

}  // namespace

MemoryFailureHandler SetMemoryFailureHandler(MemoryFailureHandler handler) {
    FreeMemoryReserve();
    gReserve = host::GlobalAlloc(0, kReserve);
    return std::exchange(gHandler, handler);
}

int32_t ReportMemoryFailure(MemoryFailure code) {
    FreeMemoryReserve();
    return gHandler ? gHandler(code) : 0;
}

void FreeMemoryReserve() {
    host::GlobalFree(std::exchange(gReserve, nullptr));
}

bool MemoryAvailable(int64_t size) {
    if (size < 1) return true;
    if (gMemoryFailed || MemoryIsLow()) {
        ReportMemoryFailure(kMemoryStillFailed);
        return false;
    }
    void* block = host::GlobalAlloc(0, size + kReserve);
    host::GlobalFree(block);
    return block != nullptr;
}

int32_t SystemMemoryAvailable(int32_t size) {
    const Ptr block = NewPtrSys(size);
    DisposePtr(block);
    return block ? 0 : -1;
}

void* NewArray(int32_t count, int32_t elementSize, int32_t spare) {
    void* array = MakeArray(count, elementSize, spare, false);
    if (array) HeaderOf(array)->growStep = spare;
    return array;
}

void* NewArrayZeroed(int32_t count, int32_t elementSize, int32_t spare) {
    return MakeArray(count, elementSize, spare, true);
}

void FreeArray(void* array) {
    if (array) host::GlobalFree(HeaderOf(array));
}

void* ArrayAppendElements(void* array, const void* elements, int32_t count, int16_t* error) {
    if (gMemoryFailed) {
        Fail();
    } else if (array && count > HeaderOf(array)->spare) {
        array = Grow(array, HeaderOf(array)->count, int64_t(HeaderOf(array)->growStep) + count);
    }
    const bool failed = gMemoryFailed || !array;
    if (error) *error = failed;
    if (failed || count <= 0) return array;

    ArrayHeader& header = *HeaderOf(array);
    std::memcpy(static_cast<char*>(array) + size_t(header.count) * header.elementSize, elements,
                size_t(count) * header.elementSize);
    header.count += count;
    header.spare -= count;
    return array;
}

void* ArraySetElementCount(void* array, int32_t count) {
    if (!array || count < 0) return array;
    if (gMemoryFailed && count > HeaderOf(array)->count) {
        Fail();
        return array;
    }
    if (count > HeaderOf(array)->count + HeaderOf(array)->spare) {
        return Grow(array, count, HeaderOf(array)->growStep);
    }
    ArrayHeader& header = *HeaderOf(array);
    header.spare += header.count - count;
    header.count = count;
    return array;
}

int32_t ArrayCount(const void* array) {
    return array ? HeaderOf(array)->count : 0;
}
int32_t ArraySpare(const void* array) {
    return array ? HeaderOf(array)->spare : 0;
}
int32_t ArrayElementSize(const void* array) {
    return array ? HeaderOf(array)->elementSize : 0;
}
int32_t ArrayGetGrowStep(const void* array) {
    return array ? HeaderOf(array)->growStep : 0;
}

void ArraySetGrowStep(void* array, int32_t growStep) {
    if (array) HeaderOf(array)->growStep = std::max(growStep, 0);
}
