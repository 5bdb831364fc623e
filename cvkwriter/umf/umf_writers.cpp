#include "cvkwriter/umf/umf_writers.h"

#include <algorithm>

#include "cvkwriter/umf/split_coding.h"

namespace kvo {

namespace {

constexpr int kSplitsInChunk = 70;
constexpr SymbolRange kFlag = {.min = 0, .end = 2}, kCount = {.min = 0}, kPlace = {.min = 0, .adaptive = false};

}  // namespace

UMFWriter::UMFWriter(DuTriang& mesh, UMFPlugList& plugs, const Options& options)
    : options_(options), plugs_(plugs), out_{stream_, context_, options.uncompressed}, coders_{SymbolCoder(kFlag),
                                                                                               SymbolCoder(kFlag),
                                                                                               SymbolCoder(kCount),
                                                                                               SymbolCoder(kCount),
                                                                                               SymbolCoder(kCount),
                                                                                               SymbolCoder(kCount),
                                                                                               SymbolCoder(kCount),
                                                                                               SymbolCoder(kCount),
                                                                                               SymbolCoder(kPlace),
                                                                                               SymbolCoder(kCount),
                                                                                               SymbolCoder(kCount)} {
    context_.SetMesh(&mesh);
}

void UMFWriter::Put(SplitNumber kind, int value, int bound) {
    if (!options_.uncompressed)
        coders_[size_t(kind)].Put(stream_, value, bound);
    else if (kind <= SplitNumber::SplitFlag)
        PutRaw(value, 2);
    else if (kind <= SplitNumber::BareVertices)
        stream_.PutBits(uint32_t(value), 32);
    else
        PutRaw(value, bound);
}

void UMFWriter::PutAttributes(const UMFSplitState& split) {
    for (const auto& [name, plug] : plugs_.entries) plug->VertexSplit(out_, split);
}

int UMFWriter::SplitsLeft() const {
    const UMFHistory* history = context_.History();
    return history ? history->SplitCount() - history->SplitPosition() : 0;
}

void UMFWriter::WriteRecord(BitStream& record) {
    if (!options_.uncompressed) {  // the coders collect their numbers
        const int start = context_.History() ? context_.History()->SplitPosition() : 0;
        BeginPass();
        WriteBaseMesh();
        while (SplitsLeft()) EncodeHistoryStep(*this);
        context_.Reset();
        if (context_.History()) context_.History()->SetSplitPosition(start);
    }
    BeginPass();
    WriteHeader();
    WriteBaseMesh();
    FlushChunk(stream_, record);
    while (SplitsLeft()) {
        for (int i = std::min(SplitsLeft(), kSplitsInChunk); i > 0; --i) EncodeHistoryStep(*this);
        FlushChunk(stream_, record);
    }
    FlushChunk(stream_, record);  // readers expect one behind the splits; no attribute uses it
    context_.Reset();
}

void UMFWriter::BeginPass() {
    stream_.Reset(BitStream::kWrite);
    for (const auto& [name, plug] : plugs_.entries) plug->BeginPass();
}

void UMFWriter::WriteHeader() {
    stream_.PutVarUInt(0);  // of the format
    stream_.PutVarUInt(options_.exactRing * 2 + options_.uncompressed * 4);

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
    const int numbers[] = {history ? history->MaxVertexCount() : mesh.vertexCount,
                           history ? history->MaxFaceCount() : mesh.faceCount,
                           mesh.vertexCount,
                           mesh.faceCount,
                           SplitsLeft(),
                           history ? std::max(history->FirstSplit() - history->SplitPosition(), 0) : 0,
                           kSplitsInChunk};
    for (const int number : numbers) stream_.PutVarUInt(uint32_t(number));

    if (!options_.uncompressed)
        for (SymbolCoder& coder : coders_) coder.WriteHeader(stream_);
    for (const auto& [name, plug] : plugs_.entries) plug->WriteHeader(out_);
}

void UMFWriter::WriteBaseMesh() {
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
}

}  // namespace kvo
