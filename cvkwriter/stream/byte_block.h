// The memory of what can be large: streams, images, the records of meshes. Without it, MemErrorX is thrown.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>

namespace kvo {

void* Allocate(size_t size);                 // null for no bytes
void* Reallocate(void* block, size_t size);  // no bytes: frees it. After a failure the old block stays

// Bytes that begin as zeros.
class ByteBlock {
  public:
    explicit ByteBlock(size_t size = 0);
    ByteBlock(const ByteBlock& other);
    ByteBlock(ByteBlock&& other) noexcept;
    ByteBlock& operator=(ByteBlock other) noexcept;
    ~ByteBlock() { std::free(data_); }

    void resize(size_t size);
    uint8_t* data() { return data_; }
    const uint8_t* data() const { return data_; }
    size_t size() const { return size_; }

  private:
    uint8_t* data_ = nullptr;
    size_t size_ = 0;
};

}  // namespace kvo
