// Adding to the arrays of a mesh, whose counts stand beside them. For the geometry code itself.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "tavex/base/arrays.h"

// False when memory runs out; the array then stays as it was. Room grows with the array, so that meshes can be built
// element by element.
template <typename T>
bool AppendItems(T*& array, int32_t& count, const T* items, int itemCount) {
    if (itemCount > ArraySpare(array))
        ArraySetGrowStep(array, std::max(ArrayGetGrowStep(array), ArrayCount(array) / 2));
    int16_t error = 0;
    array = ArrayAppend(array, items, itemCount, &error);
    if (error) return false;
    count += itemCount;
    return true;
}

// Takes a new length; entries that are added are not cleared.
template <typename T>
bool ResizeItems(T*& array, int32_t& count, int newCount) {
    T* resized = array ? ArraySetCount(array, newCount) : NewArrayOf<T>(newCount);
    if (!resized || ArrayCount(resized) != newCount) return false;
    array = resized;
    count = newCount;
    return true;
}

// A new array with the given items in place of the old one.
template <typename T>
bool ReplaceItems(T*& array, int32_t& count, std::span<const T> items) {
    T* replacement = NewArrayOf<T>(int32_t(items.size()));
    if (!replacement) return false;
    std::copy(items.begin(), items.end(), replacement);
    FreeArray(array);
    array = replacement;
    count = int32_t(items.size());
    return true;
}
