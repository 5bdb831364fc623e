// Growable arrays that are held as bare pointers to their first element, and what the program does when memory runs
// out. Count, element size and grow step stand in front of the elements. Every operation that can move an array answers
// where it is now: store that in place of the old pointer.
//
// When memory runs out the installed handler is told once, and from then on every request fails at once until the
// application clears gMemoryFailed. An array that can't grow stays as it was.
#pragma once

#include <cstdint>
#include <type_traits>

extern bool gMemoryFailed;

enum MemoryFailure : uint8_t {
    kMemoryStillFailed = 0,  // Refused, because it has been reported before.
    kMemoryFailed = 1,
};
using MemoryFailureHandler = int32_t (*)(MemoryFailure code);

// Also sets memory aside, so that the handler has some when it is called. Answers the handler before.
MemoryFailureHandler SetMemoryFailureHandler(MemoryFailureHandler handler);

// For other places of the program that run out of memory; they set gMemoryFailed themselves.
int32_t ReportMemoryFailure(MemoryFailure code);
void FreeMemoryReserve();

// Whether a block of this size can be had and some memory is left besides.
bool MemoryAvailable(int64_t size);
// The same of the system's own memory: 0 = yes, -1 = no.
int32_t SystemMemoryAvailable(int32_t size);

// ---- Untyped arrays: prefer those below ----

// Not cleared. Null when there is no memory.
void* NewArray(int32_t count, int32_t elementSize, int32_t spare);
void* NewArrayZeroed(int32_t count, int32_t elementSize, int32_t spare);
void* ArrayAppendElements(void* array, const void* elements, int32_t count, int16_t* error);
void* ArraySetElementCount(void* array, int32_t count);  // Null stays null.
void FreeArray(void* array);                             // Null is allowed.

int32_t ArrayCount(const void* array);  // 0 for null.
int32_t ArraySpare(const void* array);
int32_t ArrayElementSize(const void* array);
int32_t ArrayGetGrowStep(const void* array);
void ArraySetGrowStep(void* array, int32_t growStep);  // Spare elements to have after it had to grow.

// ---- Arrays of plain elements ----

template <typename T>
T* NewArrayOf(int32_t count, int32_t spare = 0) {
    static_assert(std::is_trivially_copyable_v<T>, "elements are moved as plain memory");
    return static_cast<T*>(NewArray(count, sizeof(T), spare));
}

template <typename T>
T* NewArrayOfZeroed(int32_t count, int32_t spare = 0) {
    static_assert(std::is_trivially_copyable_v<T>, "elements are moved as plain memory");
    return static_cast<T*>(NewArrayZeroed(count, sizeof(T), spare));
}

// The error becomes 1 when the elements could not be added: no memory, or no array.
template <typename T>
T* ArrayAppend(T* array, const T* elements, int32_t count, int16_t* error = nullptr) {
    return static_cast<T*>(ArrayAppendElements(array, elements, count, error));
}

// New elements are not cleared. When it can't grow the count stays and gMemoryFailed is set.
template <typename T>
T* ArraySetCount(T* array, int32_t count) {
    return static_cast<T*>(ArraySetElementCount(array, count));
}

// No elements, the same memory.
template <typename T>
T* ArrayClear(T* array) {
    return static_cast<T*>(ArraySetElementCount(array, 0));
}

// The destination, now with the source's elements.
template <typename T>
T* ArrayCopy(const T* source, T* destination) {
    destination = ArrayClear(destination);
    return ArrayCount(source) > 0 ? ArrayAppend(destination, source, ArrayCount(source)) : destination;
}
