#include "cvkwriter/umf/umf_writers.h"

#include <algorithm>

#include "cvkwriter/umf/split_coding.h"

namespace kvo {

namespace {

constexpr int kSplitsInChunk = 70;
constexpr SymbolRange kFlag = {.min = 0, .end = 2}, kCount = {.min = 0}, kPlace = {.min = 0, .adaptive = false};

struct UMFHeader {
    int fullVertices, fullFaces, baseVertices, baseFaces;
    int splits, firstSplit;
    int splitsInChunk = kSplitsInChunk;

    void Write(BitStream& stream) const {
        for (const int number : {fullVertices, fullFaces, baseVertices, baseFaces, splits, firstSplit, splitsInChunk})
            stream.PutVarUInt(uint32_t(number));
    }
};

}  // namespace

UMFWriterBase::UMFWriterBase(DuTriang& mesh, UMFPlugList& plugs, bool exactRing, bool uncompressed)
    : exactRing_(exactRing), plugs_(plugs), out_{stream_, context_, uncompressed} {
    context_.SetMesh(&mesh);
}

void UMFWriterBase::PutAttributes(const UMFSplitState& split) {
    for (const auto& [name, plug] : plugs_.entries) plug->VertexSplit(out_, split);
}

int UMFWriterBase::SplitsLeft() const {
    const UMFHistory* history = context_.History();
    return history ? history->SplitCount() - history->SplitPosition() : 0;
}

void UMFWriterBase::WriteRecord(BitStream& record) {
    BeginPass();
    WriteHeader();
    WriteBaseMesh();
    FlushChunk(stream_, record);
    while (SplitsLeft()) {
        for (int i = std::min(SplitsLeft(), kSplitsInChunk); i > 0; --i) EncodeHistoryStep(*this);
        FlushChunk(stream_, record);
    }
    PlugsEnd();
    FlushChunk(stream_, record);
    context_.Reset();
}

void UMFWriterBase::PlugsEnd() {
    for (const auto& [name, plug] : plugs_.entries) plug->EndMesh(out_);
}

void UMFWriterBase::BeginPass() {
    stream_.Reset(BitStream::kWrite);
    for (const auto& [name, plug] : plugs_.entries) plug->BeginPass();
}

void UMFWriterBase::WriteHeader() {
    stream_.PutVarUInt(0);  // of the format
    stream_.PutVarUInt(exactRing_ * 2 + out_.uncompressed * 4);

    stream_.PutVarUInt(uint32_t(plugs_.entries.size()));
    for (const auto& [name, plug] : plugs_.entries) {
        WriteString(stream_, name, false);
        const auto header = plug->Header();
        stream_.PutBit(header.has_value());
        if (header)
            for (const int number : {int(*header), 0, 0, 0, 0, 0}) stream_.PutVarUInt(uint32_t(number + 8));
    }

    const DuTriang& mesh = *context_.Mesh();
    const UMFHistory* history = context_.History();
    const UMFHeader header = {
        .fullVertices = history ? history->MaxVertexCount() : mesh.vertexCount,
        .fullFaces = history ? history->MaxFaceCount() : mesh.faceCount,
        .baseVertices = mesh.vertexCount,
        .baseFaces = mesh.faceCount,
        .splits = SplitsLeft(),
        .firstSplit = history ? std::max(history->FirstSplit() - history->SplitPosition(), 0) : 0};
    header.Write(stream_);
    WriteCoderHeaders();
    for (const auto& [name, plug] : plugs_.entries) plug->BeginMesh(out_);
}

void UMFWriterBase::WriteBaseMesh() {
    const DuTriang& mesh = *context_.Mesh();
    for (Face* face : mesh.Faces()) context_.RegisterFace(face);
    for (Vertex* vertex : mesh.Vertices()) context_.RegisterVertex(vertex);
    for (Face* face : mesh.Faces())
        for (const Vertex* vertex : face->vertices) PutRaw(vertex->index, mesh.vertexCount);
    for (Face* face : mesh.Faces())
        for (const int corner : {1, 2, 0}) PutRaw(face->opposite[corner].F()->index, mesh.faceCount);

    for (Vertex* vertex : mesh.Vertices())
        for (const auto& [name, plug] : plugs_.entries) plug->PutVertex(out_, nullptr, vertex);
    for (Face* face : mesh.Faces())
        for (const auto& [name, plug] : plugs_.entries) plug->PutFace(out_, face);
    context_.InitFirstCorners();
    for (const auto& [name, plug] : plugs_.entries) plug->AfterBaseMesh(out_);
}

UMFComprWriter::UMFComprWriter(DuTriang& mesh, UMFPlugList& plugs, bool exactRing)
    : UMFWriterBase(mesh, plugs, exactRing, false) {
    using enum SplitNumber;
    for (auto kind = ManifoldFlag; kind <= FlipIndex; kind = SplitNumber(int(kind) + 1))
        coders_.emplace_back(kind <= SplitFlag ? kFlag : kind == SpotIndex ? kPlace : kCount);
}

void UMFComprWriter::WriteRecord(BitStream& record) {
    const int start = context_.History() ? context_.History()->SplitPosition() : 0;
    BeginPass();
    WriteBaseMesh();
    while (SplitsLeft()) EncodeHistoryStep(*this);
    PlugsEnd();
    context_.Reset();
    if (context_.History()) context_.History()->SetSplitPosition(start);
    UMFWriterBase::WriteRecord(record);
}

void UMFComprWriter::WriteCoderHeaders() {
    for (SymbolCoder& coder : coders_) coder.WriteHeader(stream_);
}

void UMFNoComprWriter::Put(SplitNumber kind, int value, int bound) {
    if (kind <= SplitNumber::SplitFlag)
        PutRaw(value, 2);
    else if (kind <= SplitNumber::BareVertices)
        stream_.PutBits(uint32_t(value), 32);
    else
        PutRaw(value, bound);
}

}  // namespace kvo
