// Takes a written file apart again.
#pragma once

#include <string>
#include <vector>

#include "cvkwriter/stream/bit_stream.h"

namespace kvo {

struct ReadRecord {
    std::string name;
    uint32_t bits = 0;          // length of the body
    std::vector<uint8_t> body;  // whole bytes
    int groupMode = -1;
    std::vector<ReadRecord> children;  // of a group

    // A stream at the start of the body.
    std::unique_ptr<MemBitStream> Open() const {
        auto stream = std::make_unique<MemBitStream>();
        stream->Reset(BitStream::kWrite);
        stream->PutFrom(body.data(), 0, body.size() * 8);
        stream->Reset(BitStream::kRead);
        return stream;
    }
};

inline ReadRecord ReadHead(BitStream& stream) {
    ReadRecord record;
    record.name = ReadString(stream, true);
    record.bits = stream.GetBits(32);
    return record;
}

inline void Append(BitStream& stream, size_t bytes, ReadRecord& record) {
    const uint8_t* data = stream.Provide(bytes);
    record.body.insert(record.body.end(), data, data + bytes);
}

// Groups are read with all that is in them.
inline void ReadChildren(ReadRecord& group) {
    const auto stream = group.Open();
    group.children.resize(stream->GetVarUInt());
    group.groupMode = stream->GetBits(2);
    for (ReadRecord& child : group.children) child = ReadHead(*stream);
    if (group.groupMode == 0) {
        stream->SkipToByte();
        for (ReadRecord& child : group.children) Append(*stream, (child.bits + 7) / 8, child);
    } else {
        const size_t chunk = stream->GetVarUInt();
        stream->SkipToByte();
        size_t total = 0;
        for (ReadRecord& child : group.children) total += (child.bits + 7) / 8;
        while (total > 0) {
            ReadRecord* next = nullptr;
            for (ReadRecord& child : group.children) {
                const size_t size = (child.bits + 7) / 8, left = size - child.body.size();
                if (left == 0) continue;
                if (group.groupMode == 1) {
                    total -= std::min(left, chunk);
                    Append(*stream, std::min(left, chunk), child);
                } else if (!next ||
                           float(child.body.size()) / size < float(next->body.size()) / ((next->bits + 7) / 8)) {
                    next = &child;
                }
            }
            if (!next) continue;
            const size_t piece = std::min(chunk, (next->bits + 7) / 8 - next->body.size());
            Append(*stream, piece, *next);
            total -= piece;
        }
    }
    for (ReadRecord& child : group.children)
        if (child.name == "gp") ReadChildren(child);
}

inline ReadRecord ReadFramed(BitStream& stream) {
    ReadRecord record = ReadHead(stream);
    Append(stream, (record.bits + 7) / 8, record);
    if (record.name == "gp") ReadChildren(record);
    return record;
}

}  // namespace kvo
