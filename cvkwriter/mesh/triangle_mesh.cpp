#include "cvkwriter/mesh/triangle_mesh.h"

#include <new>

#include "cvkwriter/umf/history.h"

namespace kvo {

template <typename Record>
int RecordPool<Record>::Reserve(int bytes) {
    if (InUse()) return 0;
    const int place = int(size_);
    size_ += size_t(bytes + 3) & ~size_t(3);
    return place;
}

template <typename Record>
Record* RecordPool<Record>::Take() {
    const size_t stride = (size_ + alignof(Record) - 1) & ~(alignof(Record) - 1);
    if (!free_) {
        std::byte* block = blocks_.emplace_back(std::make_unique<std::byte[]>(stride * size_t(recordsInBlock_))).get();
        for (int i = recordsInBlock_; i-- > 0;) Give(new (block + stride * size_t(i)) Record);
    }
    Record* record = free_;
    free_ = record->next;
    std::byte* bytes = reinterpret_cast<std::byte*>(record);
    std::fill(bytes + sizeof(Record), bytes + stride, std::byte(0));
    return new (bytes) Record;
}

template <typename Record>
void RecordPool<Record>::Give(Record* record) {
    record->next = free_;
    free_ = record;
}

template class RecordPool<Face>;
template class RecordPool<Vertex>;

DuTriang::DuTriang() : facePool_(2000), vertexPool_(1000) {}

DuTriang::~DuTriang() = default;

Face* DuTriang::NewFace(int index, uint32_t flags) {
    Face* face = facePool_.Take();
    face->index = index;
    face->flags = flags | 0xFF;
    return face;
}

Vertex* DuTriang::NewVertex(int index, uint32_t flags) {
    Vertex* vertex = vertexPool_.Take();
    vertex->index = index;
    vertex->flags = flags;
    return vertex;
}

Face* DuTriang::AddFace(int index, uint32_t flags) {
    Face* face = NewFace(index, flags);
    Link(face);
    return face;
}

Vertex* DuTriang::AddVertex(int index, uint32_t flags) {
    Vertex* vertex = NewVertex(index, flags);
    Link(vertex);
    return vertex;
}

void DuTriang::Link(Face* face) {
    face->next = firstFace;
    firstFace = face;
    ++faceCount;
}

void DuTriang::Link(Vertex* vertex) {
    vertex->next = firstVertex;
    firstVertex = vertex;
    ++vertexCount;
}

int DuTriang::FaceIndexEnd() const {
    int end = 0;
    for (const Face* face : Faces()) end = std::max(end, face->index + 1);
    return end;
}

int DuTriang::VertexIndexEnd() const {
    int end = 0;
    for (const Vertex* vertex : Vertices()) end = std::max(end, vertex->index + 1);
    return end;
}

namespace {

uint32_t TakeBits(uint32_t& taken, int count) {
    const uint32_t run = (1u << count) - 1;
    for (int shift = 0; shift + count <= 32; ++shift) {
        if (taken & run << shift) continue;
        taken |= run << shift;
        return run << shift;
    }
    return 0;
}

template <typename Record>
void ClearFlags(RecordList<Record> records, uint32_t mask) {
    for (Record* record : records) record->flags &= ~mask;
}

}  // namespace

uint32_t DuTriang::ReserveFaceFlags(int count) {
    return TakeBits(takenFaceFlags_, count);
}

uint32_t DuTriang::ReserveVertexFlags(int count) {
    return TakeBits(takenVertexFlags_, count);
}

void DuTriang::ReleaseFaceFlags(uint32_t mask) {
    takenFaceFlags_ &= ~mask;
    ClearFlags(Faces(), mask);
    if (history_) ClearFlags(RecordList<Face>(history_->PendingFaces()), mask);
}

void DuTriang::ReleaseVertexFlags(uint32_t mask) {
    takenVertexFlags_ &= ~mask;
    ClearFlags(Vertices(), mask);
    if (history_) ClearFlags(RecordList<Vertex>(history_->PendingVertices()), mask);
}

void DuTriang::SetHistory(std::unique_ptr<UMFHistory> history) {
    history_ = std::move(history);
}

}  // namespace kvo
