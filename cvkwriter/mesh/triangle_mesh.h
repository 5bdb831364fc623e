// The writer's triangle mesh: faces and vertices in two lists, linked across their edges, with room in every record
// that others reserve; and the normals of its face corners.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "cvkwriter/mesh/vectors.h"
#include "cvkwriter/stream/byte_block.h"

namespace kvo {

class UMFHistory;
struct Face;

struct Vertex {
    int32_t index = -1;  // into the mesh object's arrays
    uint32_t flags = 0;
    Vertex* next = nullptr;

    // What was reserved with ReserveVertexAttribute
    int32_t* Words(int slot) { return reinterpret_cast<int32_t*>(reinterpret_cast<std::byte*>(this) + slot); }
};

// A corner of a face: the face's address with the corner's number in its two low bits. Zero is no corner.
//
// The fan of a vertex x are the corners c with c.Next().V() == x: one for each face at x. They are visited by Swing().
class Corner {
  public:
    Corner() = default;
    Corner(Face* face, int number) : bits_(reinterpret_cast<uintptr_t>(face) | uintptr_t(number)) {}

    Face* F() const { return reinterpret_cast<Face*>(bits_ & ~uintptr_t(3)); }
    int Number() const { return int(bits_ & 3); }
    Corner Next() const { return Number() == 2 ? Corner(F(), 0) : Corner(F(), Number() + 1); }
    Corner Prev() const { return Number() == 0 ? Corner(F(), 2) : Corner(F(), Number() - 1); }
    inline Vertex*& V() const;
    inline Corner& O() const;  // the corner across the edge opposite this one; none at an open edge
    inline Corner Swing() const { return Prev().O(); }

    explicit operator bool() const { return bits_ != 0; }
    bool operator==(const Corner&) const = default;

  private:
    uintptr_t bits_ = 0;
};

struct Face {
    int32_t index = -1;
    uint32_t flags = 0;  // bits 0 to 7 are set in every new face
    Corner opposite[3];
    Vertex* vertices[3] = {};
    Face* next = nullptr;

    // What was reserved with ReserveFaceAttribute
    int32_t* Words(int slot) { return reinterpret_cast<int32_t*>(reinterpret_cast<std::byte*>(this) + slot); }
};

inline Vertex*& Corner::V() const {
    return F()->vertices[Number()];
}
inline Corner& Corner::O() const {
    return F()->opposite[Number()];
}

// Hands out records of one size from large blocks; those given back are handed out again first.
template <typename Record>
class RecordPool {
  public:
    explicit RecordPool(int recordsInBlock) : recordsInBlock_(recordsInBlock) {}
    bool InUse() const { return !blocks_.empty(); }
    int Reserve(int bytes);  // room in every record; 0 once there are records
    void EnsureFree();       // a record is ready to be taken
    Record* Take();
    void Give(Record* record);

  private:
    size_t Stride() const { return (size_ + alignof(Record) - 1) & ~(alignof(Record) - 1); }

    size_t size_ = sizeof(Record);
    int recordsInBlock_;
    std::vector<ByteBlock> blocks_;
    Record* free_ = nullptr;
};

// Walks a list of records: for (Face* face : mesh.Faces()). The current one may be given back meanwhile.
template <typename Record>
class RecordList {
  public:
    struct Iterator {
        Record* record;
        Record* following;
        explicit Iterator(Record* r) : record(r), following(r ? r->next : nullptr) {}
        Record* operator*() const { return record; }
        Iterator& operator++() { return *this = Iterator(following); }
        bool operator!=(const Iterator& other) const { return record != other.record; }
    };
    explicit RecordList(Record* first) : first_(first) {}
    Iterator begin() const { return Iterator(first_); }
    Iterator end() const { return Iterator(nullptr); }

  private:
    Record* first_;
};

class DuTriang {
  public:
    DuTriang();
    DuTriang(const DuTriang&) = delete;
    DuTriang& operator=(const DuTriang&) = delete;
    ~DuTriang();

    // Every fan is a closed cycle, also at open edges and where more than two faces share an edge.
    bool fansClosed = false;
    Face* firstFace = nullptr;
    Vertex* firstVertex = nullptr;
    int faceCount = 0, vertexCount = 0;

    RecordList<Face> Faces() const { return RecordList<Face>(firstFace); }
    RecordList<Vertex> Vertices() const { return RecordList<Vertex>(firstVertex); }

    // Room in every record, before the first is made. The result is the place for Words(), 0 when it is too late.
    int ReserveFaceAttribute(int bytes) { return facePool_.Reserve(bytes); }
    int ReserveVertexAttribute(int bytes) { return vertexPool_.Reserve(bytes); }
    bool HasRecords() const { return facePool_.InUse() || vertexPool_.InUse(); }

    // New records come to the front of their list.
    Face* AddFace(int index, uint32_t flags = 0);
    Vertex* AddVertex(int index, uint32_t flags = 0);
    Face* NewFace(int index, uint32_t flags = 0);  // these two are not in a list
    Vertex* NewVertex(int index, uint32_t flags = 0);
    void FreeFace(Face* face) { facePool_.Give(face); }
    void FreeVertex(Vertex* vertex) { vertexPool_.Give(vertex); }
    void Link(Face* face);
    void Link(Vertex* vertex);
    void RelinkRecords(std::span<Face* const> faces, std::span<Vertex* const> vertices);  // one after the other
    void EnsurePools() { facePool_.EnsureFree(), vertexPool_.EnsureFree(); }  // no more room can be reserved then

    struct SplitRecords {  // what a manifold split adds
        Vertex* vertex;
        Face *first, *second;
    };
    SplitRecords AddSplitRecords(int vertexIndex);

    void UnlinkFace(Face* face);  // from its neighbours; it stays in the list
    // Those that have any of the bits leave their list and are given back.
    void RemoveFlaggedFaces(uint32_t bits);
    void RemoveFlaggedVertices(uint32_t bits);
    void RemoveInvalidElements();  // vertices with a negative index, and their faces; before the faces are linked
    void RemoveUnusedVertices();

    // Largest index + 1
    int FaceIndexEnd() const;
    int VertexIndexEnd() const;

    // Adjacent flag bits for the length of one algorithm, clear in all records; a mask, 0 when none are free. They are
    // cleared when they are given back, also in the records that the history holds.
    uint32_t ReserveFaceFlags(int count);
    uint32_t ReserveVertexFlags(int count);
    void ReleaseFaceFlags(uint32_t mask);
    void ReleaseVertexFlags(uint32_t mask);

    UMFHistory* History() const { return history_.get(); }
    void SetHistory(std::unique_ptr<UMFHistory> history);

  private:
    uint32_t takenFaceFlags_ = 0xFF000FFF, takenVertexFlags_ = 0xFF00000F;
    RecordPool<Face> facePool_;
    RecordPool<Vertex> vertexPool_;
    std::unique_ptr<UMFHistory> history_;
};

// Flag bits that are given back at the end of a scope.
struct FaceMark {
    explicit FaceMark(DuTriang& m, int count = 1) : mesh(m), bits(m.ReserveFaceFlags(count)) {}
    FaceMark(const FaceMark&) = delete;
    ~FaceMark() { mesh.ReleaseFaceFlags(bits); }
    DuTriang& mesh;
    const uint32_t bits;
};
struct VertexMark {
    explicit VertexMark(DuTriang& m, int count = 1) : mesh(m), bits(m.ReserveVertexFlags(count)) {}
    VertexMark(const VertexMark&) = delete;
    ~VertexMark() { mesh.ReleaseVertexFlags(bits); }
    DuTriang& mesh;
    const uint32_t bits;
};

// One normal for every face corner: smooth across ordinary edges, broken where two faces meet at more than the crease
// angle or share no smoothing group. Equal normals are kept once.
class CreaseNormalSet {
  public:
    std::vector<Vec3> normals;
    float creaseAngle = 60, mergeAngle = 2;  // degrees
    // Places in the face's attributes, 0 = none: the normals of corners 0, 1, 2; the face's smoothing groups
    int normalSlot = 0, smoothingSlot = 0;

    bool UsesSmoothingGroups() const { return usesSmoothingGroups_; }
    bool IsAngleBased() const { return angleBased_; }
    void UseSmoothingGroups() { usesSmoothingGroups_ = true, angleBased_ = false; }  // before Attach
    void SetAngleBased(bool angleBased) { angleBased_ = angleBased; }

    void Attach(DuTriang* mesh);  // null: forgets the old one
    DuTriang* Mesh() const { return mesh_; }
    void ComputeCreaseNormals(const std::vector<Vec3>& positions);

  private:
    DuTriang* mesh_ = nullptr;
    bool usesSmoothingGroups_ = false, angleBased_ = true;
};

}  // namespace kvo
