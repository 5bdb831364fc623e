#include "plugins/fmt3dmf/mf3d/binary_form.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

static_assert(std::endian::native == std::endian::little);

constexpr size_t kWord = 4, kHeadSize = 2 * kWord;

uint64_t Padded(uint64_t size) {
    return (size + kWord - 1) / kWord * kWord;
}

uint64_t InOrder(uint64_t value, size_t bytes, MF3DForm form) {
    return form == MF3DForm::SwappedBinary ? __builtin_bswap64(value) >> 8 * (sizeof value - bytes) : value;
}

// An outermost object is fetched whole; its fields and members are then taken from memory.
class BinaryReader final : public MF3DReader {
  public:
    BinaryReader(MF3DStorageOps& storage, MF3DForm form, uint64_t position)
        : storage(storage), form(form), start(position) {}
    using MF3DReader::Value;

    void Integer(uint64_t& value, size_t bytes, bool) override {
        value = 0;
        memcpy(&value, MF3DTakeBytes(bytes), bytes);
        value = InOrder(value, bytes, form);
    }
    void Value(float& value) override {
        value = std::bit_cast<float>(Word());
        Require(std::isfinite(value), kMF3DMalformed);
    }
    void Value(MF3DString& text) override {
        const size_t length = strnlen(reinterpret_cast<const char*>(buffer.data() + cursor), BytesLeft());
        text.assign(reinterpret_cast<const char*>(MF3DTakeBytes(length + 1)), length);
    }
    void Value(MF3DLocation& location) override { Value(location.offset); }
    void TypeCode(MF3DType& type) override { type = MF3DType(Word()); }
    void Raw(MF3DArray<uint8_t>& bytes, uint64_t count) override {
        const uint8_t* first = MF3DTakeBytes(count);
        bytes.assign(first, first + count);
        cursor += std::min(Padded(count) - count, BytesLeft());
    }
    void Verbatim(MF3DArray<uint8_t>& body) override { Raw(body, BytesLeft()); }
    bool IsBodyFinished() const override { return !BytesLeft() || Padded(cursor) == End(); }
    size_t BytesLeft() const override { return End() - cursor; }

    MF3DHead BeginObject() override {
        if (ends.empty()) Fetch();
        const uint64_t position = Position();
        const bool hasHead = BytesLeft() >= kHeadSize;
        const uint32_t type = hasHead ? Word() : 0, size = hasHead ? Word() : 0;
        if (!hasHead || size > BytesLeft()) {
            cursor = End();
            throw MF3DFailure{hasHead ? kMF3DLargerThanContainer : kMF3DMalformed};
        }
        ends.push_back(cursor + size);
        return {.type = MF3DType(type), .position = position};
    }
    void EndObject() override {
        Require(IsBodyFinished(), kMF3DBodyNotUsedUp);
        SkipObject();
    }
    void SkipObject() override {
        cursor = ends.back();
        ends.pop_back();
    }
    size_t OpenBodies() const override { return ends.size(); }
    uint64_t Position() const override { return start + cursor; }
    std::unique_ptr<MF3DReader> ReaderAt(uint64_t position) const override {
        return std::make_unique<BinaryReader>(storage, form, position);
    }

  private:
    size_t End() const { return ends.empty() ? buffer.size() : ends.back(); }
    uint32_t Word() { return Count(0); }

    const uint8_t* MF3DTakeBytes(uint64_t count) {
        Require(count <= BytesLeft(), kMF3DMalformed);
        return buffer.data() + std::exchange(cursor, cursor + count);
    }

    // Behind an object that cannot be fetched nothing more is to be found.
    void Fetch() {
        const uint64_t position = Position(), length = storage.Length();
        Require(position + kWord <= length, kMF3DNoMoreObjects);  // a few bytes behind the last object are no object
        start = length;
        cursor = 0;
        storage.SetPosition(position);
        buffer.resize(kHeadSize);
        storage.Read(buffer.data(), kHeadSize);
        uint32_t size = 0;
        memcpy(&size, &buffer[kWord], kWord);
        size = uint32_t(InOrder(size, kWord, form));
        Require(size <= length - position - kHeadSize, kMF3DCannotRead);
        buffer.resize(kHeadSize + size);
        storage.Read(buffer.data() + kHeadSize, size);
        start = position;
    }

    MF3DStorageOps& storage;
    const MF3DForm form;
    std::vector<uint8_t> buffer;
    uint64_t start = 0;  // of the buffer in the file
    size_t cursor = 0;
    std::vector<size_t> ends;  // of the open bodies
};

class BinaryWriter final : public MF3DWriter {
  public:
    BinaryWriter(MF3DStorageOps& storage, MF3DForm form) : storage(storage), form(form) {}
    using MF3DWriter::Value;

    void Integer(uint64_t& value, size_t bytes, bool) override { Put(value, bytes); }
    void Value(float& value) override {
        Require(std::isfinite(value), kMF3DCannotFormat);
        Put(std::bit_cast<uint32_t>(value), kWord);
    }
    void Value(MF3DString& text) override { PutPadded(text.c_str(), text.size() + 1); }
    void Value(MF3DLocation& location) override { Value(location.offset); }
    void TocLocation(MF3DLocation&) override {
        tocPlaceholder = storage.GetPosition();
        Put(0, sizeof(uint64_t));
    }
    void TypeCode(MF3DType& type) override { Put(type, kWord); }
    void Raw(MF3DArray<uint8_t>& bytes, uint64_t count) override {
        Require(count == bytes.size(), kMF3DMalformed);
        PutPadded(bytes.data(), count);
    }
    void Verbatim(MF3DArray<uint8_t>& body) override { storage.Write(body.data(), body.size()); }

    MF3DLocation Label(uint32_t, std::string_view) override { return {.offset = storage.GetPosition()}; }
    void BeginObject(MF3DType type) override {
        TypeCode(type);
        Put(0, kWord);
        bodies.push_back(storage.GetPosition());
    }
    void EndObject() override {
        Require(!bodies.empty(), kMF3DNoOpenObject);
        const uint64_t body = bodies.back(), size = storage.GetPosition() - body;
        bodies.pop_back();
        Pad(size);
        if (size) Patch(body - kWord, Padded(size), kWord);
    }
    void PatchTocLocation() override {
        if (tocPlaceholder) Patch(tocPlaceholder, storage.GetPosition(), sizeof(uint64_t));
    }

  private:
    void Put(uint64_t value, size_t bytes) {
        value = InOrder(value, bytes, form);
        storage.Write(&value, bytes);
    }
    void Pad(uint64_t size) {
        if (size % kWord) Put(0, Padded(size) - size);
    }
    void PutPadded(const void* bytes, size_t count) {
        storage.Write(bytes, count);
        Pad(count);
    }
    void Patch(uint64_t position, uint64_t value, size_t bytes) {
        const uint64_t end = storage.GetPosition();
        storage.SetPosition(position);
        Put(value, bytes);
        storage.SetPosition(end);
    }

    MF3DStorageOps& storage;
    const MF3DForm form;
    std::vector<uint64_t> bodies;  // where the open ones begin
    uint64_t tocPlaceholder = 0;
};

}  // namespace

std::unique_ptr<MF3DReader> NewBinaryReader(MF3DStorageOps& storage, MF3DForm form) {
    return std::make_unique<BinaryReader>(storage, form, 0);
}

std::unique_ptr<MF3DWriter> NewBinaryWriter(MF3DStorageOps& storage, MF3DForm form) {
    return std::make_unique<BinaryWriter>(storage, form);
}
