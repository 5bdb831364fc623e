// A large array that is mostly left at zero: it takes memory only where something is written.
#pragma once

#include <cstddef>
#include <memory>
#include <type_traits>

#include "platform/zeroed_pages.h"

template <typename T>
class ZeroedArray {
    static_assert(std::is_arithmetic_v<T>);

  public:
    // Empty when there is no memory.
    explicit ZeroedArray(size_t count = 0)
        : elements(count ? static_cast<T*>(host::NewZeroedPages(count * sizeof(T))) : nullptr, {count}) {}

    bool empty() const { return !elements; }
    size_t size() const { return elements ? elements.get_deleter().count : 0; }
    T* data() { return elements.get(); }
    T* begin() { return data(); }
    T* end() { return data() + size(); }
    const T& operator[](size_t index) const { return elements.get()[index]; }

  private:
    struct Free {
        size_t count;
        void operator()(T* pages) const { host::FreeZeroedPages(pages, count * sizeof(T)); }
    };
    std::unique_ptr<T, Free> elements;
};
