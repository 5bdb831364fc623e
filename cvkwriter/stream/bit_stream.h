// A buffer addressed in bits, lowest bit of each byte first. Everything in a file goes through one.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "cvkwriter/stream/byte_block.h"

namespace kvo {

// In memory. Positions are counted in bits.
class BitStream {
  public:
    enum Mode { kRead = 10, kWrite = 11, kIdle = 12 };  // idle after construction

    explicit BitStream(size_t bytes);
    BitStream(const BitStream&) = delete;
    BitStream& operator=(const BitStream&) = delete;
    virtual ~BitStream() = default;

    // Starts again at 0. From writing to reading, what was written can be read.
    virtual void Reset(int mode);
    virtual void Flush() {}  // hands out the whole bytes, where there is somebody to take them

    uint64_t Position() const { return base_ + position_; }  // from the start of the stream
    // A held stream keeps everything in its buffer, so that it can still be patched.
    bool IsHeld() const { return held_; }
    void Hold(bool held) { held_ = held; }

    void PutBits(uint32_t value, int count) {  // the low bits, up to 32
        GuardWrite(count);
        Store(position_, value, count);
        position_ += count;
    }
    void PutBit(bool bit) { PutBits(bit, 1); }
    void PutFloat(float value);
    void PutVarUInt(uint32_t value);  // below 2^31: 5 bits of length, then the bits below the highest one
    void PutFrom(const uint8_t* data, size_t bitOffset, size_t count);  // bits
    void PutZerosToByte();

    uint32_t GetBits(int count) {
        GuardRead(count);
        const uint32_t value = Load(position_, count);
        position_ += count;
        return value;
    }
    bool GetBit() { return GetBits(1) != 0; }
    float GetFloat();
    uint32_t GetVarUInt();
    void GetInto(uint8_t* data, size_t bitOffset, size_t count);  // leaves the other bits of the place alone
    void SkipToByte();

    void Skip(size_t count);         // writing: the bits keep what they were
    uint8_t* Provide(size_t bytes);  // the place of the next bytes, which the caller fills or reads
    void Patch(uint64_t position, uint32_t value, int count);                        // of a held stream
    uint64_t BitsLeft() const { return end_ > Position() ? end_ - Position() : 0; }  // when reading

    // What is in the buffer: the whole stream in memory.
    const uint8_t* Data() const { return buffer_.data(); }

  protected:
    virtual void EnsureWrite(size_t bits);  // makes room after the position, or throws
    virtual void EnsureRead(size_t bits);
    void Grow(size_t bits);

    static constexpr size_t kSlack = 8;  // Store and Load touch whole words
    size_t Capacity() const { return (buffer_.size() - kSlack) * 8; }

    ByteBlock buffer_;
    size_t position_ = 0;  // in the buffer
    size_t limit_ = 0;     // what can be read of the buffer
    uint64_t base_ = 0;    // what went out or was read before the buffer
    uint64_t end_ = kNoEnd;
    Mode mode_ = kIdle;
    bool held_ = false;
    static constexpr uint64_t kNoEnd = std::numeric_limits<uint64_t>::max();

  private:
    void GuardWrite(size_t bits) {
        if (position_ + bits > Capacity()) EnsureWrite(bits);
    }
    void GuardRead(size_t bits) {
        if (position_ + bits > limit_) EnsureRead(bits);
    }
    static uint64_t Mask(int count) { return (uint64_t(1) << count) - 1; }
    void Store(size_t position, uint32_t value, int count) {
        uint64_t word;
        uint8_t* place = buffer_.data() + position / 8;
        const int shift = position % 8;
        std::memcpy(&word, place, 8);
        word = (word & ~(Mask(count) << shift)) | (value & Mask(count)) << shift;
        std::memcpy(place, &word, 8);
    }
    uint32_t Load(size_t position, int count) const {
        uint64_t word;
        std::memcpy(&word, buffer_.data() + position / 8, 8);
        return uint32_t(word >> position % 8 & Mask(count));
    }
};

class MemBitStream : public BitStream {
  public:
    explicit MemBitStream(size_t bytes = 10240) : BitStream(bytes) {}

  protected:
    void EnsureRead(size_t bits) override;
};

// Has a source or a sink. Reset hands out the last byte.
class IOBitStream : public BitStream {
  public:
    using BitStream::BitStream;
    void Reset(int mode) override;
    void Flush() override;
    void SetBlocking(bool blocking) { blocking_ = blocking; }  // not blocking: reads what is in the buffer, or throws

  protected:
    void EnsureWrite(size_t bits) override;
    void EnsureRead(size_t bits) override;
    virtual size_t ReadSource(uint8_t* place, size_t bytes) = 0;
    virtual size_t WriteSink(const uint8_t* data, size_t bytes) = 0;  // may take less

  private:
    void DropFront(size_t bytes);
    bool blocking_ = true;
};

// Length, then the characters; aligned: these begin with a byte.
void WriteString(BitStream& stream, std::string_view text, bool align);
std::string ReadString(BitStream& stream, bool align);

}  // namespace kvo
