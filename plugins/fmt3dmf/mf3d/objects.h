// The head of all objects, and the kinds that give a metafile its structure. Objects hold no pointer into the plug-in
// (no virtual functions): the type tells what record it is, and the table of types how to handle it.
#pragma once

#include <tuple>

#include "plugins/fmt3dmf/mf3d/format_ops.h"

struct MF3DLabelRef {
    uint32_t referenceID = 0;
    MF3DString name;  // in the text form
};

// Destroys what MF3DNew has made.
struct MF3DDelete {
    template <typename Record>
    void operator()(Record* record) const {
        record->~Record();
        MF3DFree(record);
    }
};
template <typename Record>
Record* MF3DNew() {
    return new (MF3DAllocator<Record>().allocate(1)) Record();
}

// Also the whole record of the kinds without fields.
struct MF3DObject {
    MF3DType type = kMF3DObjUnknown;
    std::unique_ptr<MF3DLabelRef, MF3DDelete> label;

    void Fields(MF3DFormatOps&) {}
};

void MF3DDisposeObject(MF3DObject* object);
struct MF3DDisposer {
    void operator()(MF3DObject* object) const { MF3DDisposeObject(object); }
};
using MF3DObjectPtr = std::unique_ptr<MF3DObject, MF3DDisposer>;

// A kind whose fields just follow each other.
template <typename... Field>
struct MF3DPlain : MF3DObject {
    std::tuple<Field...> fields;

    void Fields(MF3DFormatOps& io) {
        std::apply([&](auto&... field) { io.Values(field...); }, fields);
    }
};

// What the next reference and the next custom type will be numbered.
struct MF3DSeeds {
    uint32_t reference = 1;
    int32_t type = -1;

    void Include(const MF3DSeeds& other) { *this = {std::max(reference, other.reference), std::min(type, other.type)}; }
    bool operator==(const MF3DSeeds&) const = default;
};

struct MF3DMetafile : MF3DObject {
    uint16_t majorVersion = 1, minorVersion = 0;
    MF3DFlags<kFileFlagWords> flags;
    MF3DLocation toc;
    MF3DSeeds seeds;  // of the stream that it was read from

    void Fields(MF3DFormatOps& io);
};

// Its members are whole objects, which the streams read and write.
struct MF3DBeginGroup : MF3DObject {
    MF3DObjectPtr group, second;
};

struct MF3DReference : MF3DObject {
    uint32_t referenceID = 0;  // 0: all of another file

    void Fields(MF3DFormatOps& io) { io.Value(referenceID); }
};

struct MF3DTableOfContents : MF3DObject {
    struct Entry {
        uint32_t referenceID = 0;
        MF3DLocation location;
        MF3DType type = {};
    };
    MF3DLocation next;
    MF3DSeeds seeds;
    MF3DArray<Entry> entries;

    void Fields(MF3DFormatOps& io);
};

struct MF3DTypeDecl : MF3DObject {
    int32_t code = 0;
    MF3DString name;

    void Fields(MF3DFormatOps& io) { io.Values(code, name); }
};

struct MF3DUnknownObject : MF3DObject {
    MF3DType code = kMF3DObjUnknown;  // that the file gives it
    MF3DString name;
    MF3DForm form = MF3DForm::Binary;
    MF3DArray<uint8_t> body;

    void Fields(MF3DFormatOps& io) { io.Verbatim(body); }
};
