// What the coding of a progressive mesh knows beside the mesh itself: the numbers that vertices and faces have in the
// file, and for every vertex the corner from which places in its fan are counted.
#pragma once

#include <cstdint>
#include <vector>

#include "cvkwriter/mesh/triangle_mesh.h"

namespace kvo {

// Swings that lead from one corner of a fan to another of the same fan.
int StepsInFan(Corner from, Corner to);
int FanSize(Corner corner);       // 0 for none
Corner LeadingTo(Corner corner);  // the one whose O() is this corner

// Turns the edge opposite the corner: it then joins the two vertices that lay across it. With a slot, the words that
// the faces keep there for their corners go with the vertices. Throws when the two faces do not fit together.
void FlipEdge(Corner corner, int cornerSlot = 0);
void UnflipEdge(Corner corner, int cornerSlot = 0);  // takes the same corner as the flip

// Ends the linking of a mesh: open fans are closed and the fans of a vertex joined, so that each vertex has one cycle.
void CloseFans(DuTriang& mesh);

class UMFMeshContext {
  public:
    UMFMeshContext() = default;
    UMFMeshContext(const UMFMeshContext&) = delete;
    UMFMeshContext& operator=(const UMFMeshContext&) = delete;
    ~UMFMeshContext() { SetMesh(nullptr); }

    // The mesh is not owned and has to live until another, or null, is set.
    void SetMesh(DuTriang* mesh);
    DuTriang* Mesh() const { return mesh_; }
    UMFHistory* History() const { return mesh_ ? mesh_->History() : nullptr; }

    // The next number in the file becomes the index of the record. Reset gives all of them their own index back.
    void RegisterVertex(Vertex* vertex);
    void RegisterFace(Face* face);
    void Reset();
    int OldVertexIndex(const Vertex* vertex) const { return oldVertexIndices_[size_t(vertex->index)]; }

    // The reference corner of a vertex is that of its fan whose face has the largest number.
    void InitFirstCorners();
    Corner FirstCorner(Vertex* vertex);
    void SetFirstCorner(Vertex* vertex, Corner corner);
    void SetFaceCorners(Face* face);                      // one of the face for each of its vertices
    void MarkFirstCorner(Vertex* vertex, Corner corner);  // any corner of the fan: the right one is found when needed
    // Takes the corner out of its fan. Returns the one before it: before.Prev().O() = corner puts it back.
    Corner DetachCorner(Corner corner);
    // Flips the edge and sets the reference corners of its four vertices.
    void Flip(Corner corner, int cornerSlot = 0);

    // Links the corners of a fresh mesh across their edges and closes every fan. What is invalid or unused goes.
    void BuildMeshAdjacency();

  private:
    DuTriang* mesh_ = nullptr;
    std::vector<Vertex*> vertices_;
    std::vector<Face*> faces_;
    std::vector<Corner> firstCorners_;
    uint32_t dirty_ = 0;  // vertex flag: the reference corner has to be looked for
    std::vector<int> oldVertexIndices_, oldFaceIndices_;
};

}  // namespace kvo
