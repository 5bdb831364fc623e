// The core library's growable array of plain elements.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>
#include <utility>

#include "tavex/base/math_types.h"
#include "tavex/base/vlcore/PublicAPI/memory.h"

// Grows to multiples of its step, or doubles when the step is 0. Growing within the capacity shows what the elements
// held before. What can't be had answers false and leaves the array as it was.
template <typename T>
class CGrowArray {
    static_assert(std::is_trivially_copyable_v<T>, "elements are moved as plain memory");

  public:
    explicit CGrowArray(uint32_t growStep = 32, bool zeroFill = true) : growStep(growStep), zeroFill(zeroFill) {}
    ~CGrowArray() { Release(); }
    CGrowArray(CGrowArray&& other) noexcept { swap(other); }
    CGrowArray& operator=(CGrowArray&& other) noexcept {
        swap(other);
        return *this;
    }

    bool Init(uint32_t newCount, uint32_t newCapacity, uint32_t newGrowStep, bool newZeroFill) {
        Release();
        growStep = newGrowStep;
        zeroFill = newZeroFill;
        return newCount <= newCapacity && SetCapacity(newCapacity) && SetCount(newCount);
    }

    // Works on elements that belong to somebody else and never grows beyond them.
    void Borrow(std::span<T> elements) {
        Release();
        items = elements.data();
        count = capacity = static_cast<uint32_t>(elements.size());
        owns = false;
    }

    bool SetCount(uint32_t newCount) {
        if (newCount > capacity && !SetCapacity(GrownCapacity(newCount))) return false;
        count = newCount;
        return true;
    }

    bool Append(const T& element) {
        const T copy = element;  // It may stand in this very array.
        if (!SetCount(count + 1)) return false;
        items[count - 1] = copy;
        return true;
    }

    // Also shrinks to fit; 0 frees the storage.
    bool SetCapacity(uint32_t newCapacity) {
        if (newCapacity == capacity) return true;
        if (!owns) return false;
        if (newCapacity == 0) {
            Release();
            return true;
        }
        const size_t size = size_t{newCapacity} * sizeof(T);
        void* block = items ? VLMemRealloc(items, size, zeroFill) : VLMemAlloc(size, zeroFill);
        if (!block) return false;
        items = static_cast<T*>(block);
        capacity = newCapacity;
        count = std::min(count, capacity);
        return true;
    }

    void Release() {
        if (owns) VLMemFree(items);
        items = nullptr;
        count = capacity = 0;
        owns = true;
    }

    void SetZeroFill(bool on) { zeroFill = on; }

    // The order is right when compare(earlier, later) >= 0: b - a sorts upwards.
    template <typename Compare>
    void Sort(Compare compare) {
        std::stable_sort(begin(), end(), [&](const T& a, const T& b) { return compare(a, b) > 0; });
    }

    uint32_t Count() const { return count; }
    uint32_t Capacity() const { return capacity; }
    bool IsEmpty() const { return count == 0; }
    T* Items() { return items; }
    const T* Items() const { return items; }
    T& operator[](size_t index) { return items[index]; }
    const T& operator[](size_t index) const { return items[index]; }
    T* begin() { return items; }
    T* end() { return items + count; }
    const T* begin() const { return items; }
    const T* end() const { return items + count; }
    operator std::span<T>() { return {items, count}; }
    operator std::span<const T>() const { return {items, count}; }

  private:
    void swap(CGrowArray& other) {
        std::swap(items, other.items);
        std::swap(count, other.count);
        std::swap(capacity, other.capacity);
        std::swap(growStep, other.growStep);
        std::swap(zeroFill, other.zeroFill);
        std::swap(owns, other.owns);
    }

    uint32_t GrownCapacity(uint32_t needed) const {
        if (growStep > 0) return needed + (growStep - needed % growStep) % growStep;
        uint32_t grown = capacity;
        while (grown && grown < needed) grown *= 2;
        return std::max(grown, needed);
    }

    T* items = nullptr;
    uint32_t count = 0, capacity = 0;
    uint32_t growStep = 32;
    bool zeroFill = true;
    bool owns = true;
};

using CVec3Array = CGrowArray<Vector3>;
using CByteArray = CGrowArray<uint8_t>;
