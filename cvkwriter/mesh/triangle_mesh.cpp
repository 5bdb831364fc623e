#include "cvkwriter/mesh/triangle_mesh.h"

#include <new>

#include "cvkwriter/umf/history.h"
#include "cvkwriter/umf/mesh_context.h"

namespace kvo {

template <typename Record>
int RecordPool<Record>::Reserve(int bytes) {
    if (InUse()) return 0;
    const int place = int(size_);
    size_ += size_t(bytes + 3) & ~size_t(3);
    return place;
}

template <typename Record>
void RecordPool<Record>::EnsureFree() {
    if (free_) return;
    uint8_t* block = blocks_.emplace_back(Stride() * size_t(recordsInBlock_)).data();
    for (int i = recordsInBlock_; i-- > 0;) Give(new (block + Stride() * size_t(i)) Record);
}

template <typename Record>
Record* RecordPool<Record>::Take() {
    EnsureFree();
    Record* record = free_;
    free_ = record->next;
    std::byte* bytes = reinterpret_cast<std::byte*>(record);
    std::fill(bytes + sizeof(Record), bytes + Stride(), std::byte(0));
    return new (bytes) Record;
}

template <typename Record>
void RecordPool<Record>::Give(Record* record) {
    record->next = free_;
    free_ = record;
}

template class RecordPool<Face>;
template class RecordPool<Vertex>;

namespace {

// Result: how many.
template <typename Record>
int RemoveFlagged(Record*& first, uint32_t bits, RecordPool<Record>& pool) {
    int removed = 0;
    for (Record** link = &first; *link;) {
        if ((*link)->flags & bits)
            pool.Give(std::exchange(*link, (*link)->next)), ++removed;
        else
            link = &(*link)->next;
    }
    return removed;
}

}  // namespace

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

void DuTriang::RelinkRecords(std::span<Face* const> faces, std::span<Vertex* const> vertices) {
    for (Face* face : faces) Link(face);
    for (Vertex* vertex : vertices) Link(vertex);
}

DuTriang::SplitRecords DuTriang::AddSplitRecords(int vertexIndex) {
    return {AddVertex(vertexIndex), AddFace(-1), AddFace(-1)};
}

void DuTriang::UnlinkFace(Face* face) {
    for (int k = 0; k < 3; ++k) {
        const Corner corner(face, k);
        if (fansClosed)
            LeadingTo(corner).O() = corner.Swing();
        else if (corner.O() && corner.O().O() == corner)
            corner.O().O() = Corner();
    }
}

void DuTriang::RemoveFlaggedFaces(uint32_t bits) {
    faceCount -= RemoveFlagged(firstFace, bits, facePool_);
}

void DuTriang::RemoveFlaggedVertices(uint32_t bits) {
    vertexCount -= RemoveFlagged(firstVertex, bits, vertexPool_);
}

void DuTriang::RemoveInvalidElements() {
    if (fansClosed) return;
    const auto isInvalid = [](const Vertex* vertex) { return vertex->index < 0; };
    const FaceMark invalidFace(*this);
    const VertexMark invalidVertex(*this);
    for (Face* face : Faces())
        if (std::ranges::any_of(face->vertices, isInvalid)) face->flags |= invalidFace.bits;
    for (Vertex* vertex : Vertices())
        if (isInvalid(vertex)) vertex->flags |= invalidVertex.bits;
    RemoveFlaggedFaces(invalidFace.bits);
    RemoveFlaggedVertices(invalidVertex.bits);
}

void DuTriang::RemoveUnusedVertices() {
    const VertexMark unused(*this);
    for (Vertex* vertex : Vertices()) vertex->flags |= unused.bits;
    for (Face* face : Faces())
        for (Vertex* vertex : face->vertices) vertex->flags &= ~unused.bits;
    RemoveFlaggedVertices(unused.bits);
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
