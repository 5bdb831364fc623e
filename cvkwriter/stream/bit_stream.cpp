#include "cvkwriter/stream/bit_stream.h"

#include <algorithm>
#include <bit>

#include "cvkwriter/stream/errors.h"

namespace kvo {

static_assert(std::endian::native == std::endian::little, "Store and Load count on it");

BitStream::BitStream(size_t bytes) : buffer_(std::max(bytes, size_t(8)) + kSlack) {}

void BitStream::Reset(int mode) {
    if (mode != kRead && mode != kWrite && mode != kIdle) throw BitStreamX("Reset: Invalid mode");
    const size_t written = mode_ == kWrite ? position_ : 0;
    limit_ = written;
    end_ = mode_ == kWrite || mode != kRead ? written : kNoEnd;
    mode_ = Mode(mode);
    base_ = position_ = 0;
}

void BitStream::Grow(size_t bits) {
    buffer_.resize(std::max((bits + 7) / 8, Capacity() / 8 * 2) + kSlack);
}

void BitStream::EnsureWrite(size_t bits) {
    Grow(position_ + bits);
}

void BitStream::EnsureRead(size_t) {
    throw BitStreamX("unexpected eof");
}

void MemBitStream::EnsureRead(size_t) {
    throw BitStreamX("Unexpected End of File");
}

void BitStream::PutFloat(float value) {
    PutBits(std::bit_cast<uint32_t>(value), 32);
}

float BitStream::GetFloat() {
    return std::bit_cast<float>(GetBits(32));
}

void BitStream::PutVarUInt(uint32_t value) {
    const int length = std::bit_width(value);
    if (length > 31) throw BitStreamX("number too large");
    PutBits(length, 5);
    if (length > 1) PutBits(value, length - 1);
}

uint32_t BitStream::GetVarUInt() {
    const int length = GetBits(5);
    return length ? 1u << (length - 1) | GetBits(length - 1) : 0;
}

// Three bytes at a time: with an odd start they touch four.
void BitStream::PutFrom(const uint8_t* data, size_t bitOffset, size_t count) {
    data += bitOffset / 8;
    const int shift = bitOffset % 8;
    for (; count > 0; data += 3) {
        const int bits = int(std::min(count, size_t(24)));
        uint32_t word = 0;
        std::memcpy(&word, data, (shift + bits + 7) / 8);
        PutBits(word >> shift, bits);
        count -= bits;
    }
}

void BitStream::GetInto(uint8_t* data, size_t bitOffset, size_t count) {
    data += bitOffset / 8;
    const int shift = bitOffset % 8;
    for (; count > 0; data += 3) {
        const int bits = int(std::min(count, size_t(24))), bytes = (shift + bits + 7) / 8;
        const uint32_t mask = uint32_t(Mask(bits) << shift);
        uint32_t word = 0;
        std::memcpy(&word, data, bytes);
        word = (word & ~mask) | GetBits(bits) << shift;
        std::memcpy(data, &word, bytes);
        count -= bits;
    }
}

void BitStream::PutZerosToByte() {
    PutBits(0, int(-position_ % 8));
}

void BitStream::SkipToByte() {
    Skip(-position_ % 8);
}

void BitStream::Skip(size_t count) {
    mode_ == kWrite ? GuardWrite(count) : GuardRead(count);
    position_ += count;
}

uint8_t* BitStream::Provide(size_t bytes) {
    if (bytes * 8 > Capacity()) Grow(bytes * 8);
    Skip(bytes * 8);
    return buffer_.data() + position_ / 8 - bytes;
}

void BitStream::Patch(uint64_t position, uint32_t value, int count) {
    Store(position - base_, value, count);
}

void IOBitStream::DropFront(size_t bytes) {
    std::memmove(buffer_.data(), buffer_.data() + bytes, buffer_.size() - kSlack - bytes);
    position_ -= bytes * 8;
    base_ += bytes * 8;
}

void IOBitStream::Reset(int mode) {
    if (mode_ == kWrite) {
        PutZerosToByte();
        Flush();
    }
    BitStream::Reset(mode);
}

void IOBitStream::Flush() {
    if (held_ || mode_ != kWrite || position_ < 8) return;
    DropFront(WriteSink(buffer_.data(), position_ / 8));
}

void IOBitStream::EnsureWrite(size_t bits) {
    if (held_) return Grow(position_ + bits);
    Flush();
    if (position_ + bits > Capacity()) throw BitStreamX("buffer overflow");
}

void IOBitStream::EnsureRead(size_t bits) {
    if (!blocking_) throw BitStreamX("underflow in non-blocking code");
    limit_ -= position_ / 8 * 8;
    DropFront(position_ / 8);
    while (position_ + bits > limit_) {
        const size_t got = ReadSource(buffer_.data() + limit_ / 8, (Capacity() - limit_) / 8);
        if (got == 0) throw BitStreamX("unexpected eof");
        limit_ += got * 8;
    }
}

void WriteString(BitStream& stream, std::string_view text, bool align) {
    stream.PutVarUInt(uint32_t(std::min(text.size(), size_t(0xFFFFFFFF))));
    if (align) stream.PutZerosToByte();
    stream.PutFrom(reinterpret_cast<const uint8_t*>(text.data()), 0, text.size() * 8);
}

std::string ReadString(BitStream& stream, bool align) {
    const size_t length = stream.GetVarUInt();
    if (align) stream.SkipToByte();
    if (length > stream.BitsLeft() / 8) throw ErrorX("ReadString", "invalid string length");
    std::string text;
    while (text.size() < length) {
        text += char(stream.GetBits(8));
        if (text.back() == 0) throw ErrorX("ReadString", "NULL in the middle of string");
    }
    return text;
}

}  // namespace kvo
