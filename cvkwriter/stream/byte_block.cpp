#include "cvkwriter/stream/byte_block.h"

#include <algorithm>
#include <utility>

#include "cvkwriter/stream/errors.h"

namespace kvo {

void* Allocate(size_t size) {
    void* block = size ? std::malloc(size) : nullptr;
    if (size && !block) throw MemErrorX("malloc failed", size);
    return block;
}

void* Reallocate(void* block, size_t size) {
    if (!size) return std::free(block), nullptr;
    block = std::realloc(block, size);
    if (!block) throw MemErrorX("realloc failed", size);
    return block;
}

ByteBlock::ByteBlock(size_t size) : data_(static_cast<uint8_t*>(Allocate(size))), size_(size) {
    std::fill_n(data_, size_, 0);
}

ByteBlock::ByteBlock(const ByteBlock& other) : ByteBlock(other.size_) {
    std::copy_n(other.data_, size_, data_);
}

ByteBlock::ByteBlock(ByteBlock&& other) noexcept
    : data_(std::exchange(other.data_, nullptr)), size_(std::exchange(other.size_, 0)) {}

ByteBlock& ByteBlock::operator=(ByteBlock other) noexcept {
    std::swap(data_, other.data_);
    std::swap(size_, other.size_);
    return *this;
}

void ByteBlock::resize(size_t size) {
    data_ = static_cast<uint8_t*>(Reallocate(data_, size));
    if (size > size_) std::fill(data_ + size_, data_ + size, 0);
    size_ = size;
}

}  // namespace kvo
