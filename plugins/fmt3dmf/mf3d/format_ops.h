// How values and objects are spelled in one form of the format. A kind of object lists its fields once, to an
// MF3DFormatOps: a reader fills them, a writer puts them out. Failures are thrown.
#pragma once

#include <concepts>
#include <memory>

#include "plugins/fmt3dmf/mf3d/keywords.h"
#include "plugins/fmt3dmf/mf3d/memory.h"
#include "plugins/fmt3dmf/mf3d/type_codes.h"
#include "tavex/base/math_types.h"

enum class MF3DForm : int32_t { Binary = 0, SwappedBinary = 1, Text = 2 };  // Binary: in the machine's byte order

// Of an object in its file.
struct MF3DLocation {
    uint64_t offset = 0;  // binary
    MF3DString label;     // text
};

template <const auto& keywords>
struct MF3DEnum {
    uint32_t value = 0;
};
template <const auto& keywords>
struct MF3DFlags {
    uint32_t value = 0;
};

class MF3DFormatOps {
  public:
    virtual ~MF3DFormatOps() = default;

    virtual void Integer(uint64_t& value, size_t bytes, bool isSigned) = 0;
    virtual void Value(float& value) = 0;  // finite ones only
    virtual void Value(MF3DString& text) = 0;
    virtual void Value(MF3DLocation& location) = 0;
    virtual void TocLocation(MF3DLocation& location) { Value(location); }  // a writer settles it at the end
    virtual void TypeCode(MF3DType& type) = 0;
    virtual void Raw(MF3DArray<uint8_t>& bytes, uint64_t count) = 0;
    virtual void Enumeration(uint32_t& value, MF3DKeywords) { Value(value); }
    virtual void FlagSet(uint32_t& value, MF3DKeywords) { Value(value); }
    virtual void Verbatim(MF3DArray<uint8_t>& body) = 0;  // all that is left of it

    // What only a reader knows
    virtual bool IsReading() const { return false; }
    virtual bool IsBodyFinished() const { return false; }  // consumes nothing
    virtual size_t BytesLeft() const { return 0; }         // of a binary body

    // What only the writer of text puts out
    virtual void NewLine() {}
    virtual void Heading(std::string_view) {}
    virtual void IndexComment(size_t) {}

    template <std::integral Number>
    void Value(Number& value) {
        auto wide = uint64_t(value);
        Integer(wide, sizeof value, std::is_signed_v<Number>);
        value = Number(wide);
    }
    void Value(Vector3& vector) { Values(vector.x, vector.y, vector.z); }
    template <typename Item, size_t count>
    void Value(std::array<Item, count>& items) {
        for (Item& item : items) Value(item);
    }
    template <const auto& keywords>
    void Value(MF3DEnum<keywords>& field) {
        Enumeration(field.value, keywords);
    }
    template <const auto& keywords>
    void Value(MF3DFlags<keywords>& field) {
        FlagSet(field.value, keywords);
    }
    template <typename... Field>
    void Values(Field&... fields) {
        (Value(fields), ...);
    }

    // A count that stands before its items.
    uint32_t Count(size_t known, uint32_t least = 0, MF3DError tooFew = kMF3DMalformed) {
        auto count = uint32_t(known);
        Value(count);
        Require(count >= least, tooFew);
        return count;
    }
    // Arrays grow as their items are read: whatever count a file claims, it gets no memory for what it does not hold.
    template <typename Item>
    Item& ItemAt(MF3DArray<Item>& items, size_t index) {
        if (IsReading()) return items.emplace_back();
        Require(index < items.size(), kMF3DMalformed);
        return items[index];
    }
    template <typename Item>
    void Row(MF3DArray<Item>& items, uint64_t count, size_t first = 0) {
        for (size_t i = 0; i < count; ++i) Value(ItemAt(items, first + i));
    }
    template <typename Item>
    void NumberedLines(MF3DArray<Item>& items, uint64_t count) {
        for (size_t i = 0; i < count; ++i) {
            Value(ItemAt(items, i));
            IndexComment(i);
        }
    }
};

struct MF3DHead {
    MF3DType type = kMF3DObjUnknown;
    std::string_view name;  // as a text file spells it
    uint64_t position = 0;
};

class MF3DReader : public MF3DFormatOps {
  public:
    bool IsReading() const final { return true; }

    // Opens the body of the next object. Also a failure moves on: reading always comes to an end.
    virtual MF3DHead BeginObject() = 0;
    virtual void EndObject() = 0;   // all of the body has been read
    virtual void SkipObject() = 0;  // whatever is left of it
    virtual size_t OpenBodies() const = 0;

    virtual uint64_t Position() const = 0;
    virtual std::unique_ptr<MF3DReader> ReaderAt(uint64_t position) const = 0;  // another one, of the same file
};

class MF3DWriter : public MF3DFormatOps {
  public:
    virtual MF3DLocation Label(uint32_t referenceID, std::string_view name) = 0;  // of the object that comes next
    virtual void BeginObject(MF3DType type) = 0;
    virtual void EndObject() = 0;
    virtual void PatchTocLocation() = 0;  // the table of contents comes next
};
