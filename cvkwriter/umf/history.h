// The way from the coarsest mesh to the finest as a list of vertex splits. The mesh holds the current level of detail;
// the history keeps the vertices and faces that are not in it, in the order in which the splits take them.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "cvkwriter/mesh/dyna_res.h"
#include "cvkwriter/mesh/triangle_mesh.h"

namespace kvo {

class DuTrans;
class MaterialGroupSet;

// One of the normals that a split changes. A group of one gives the whole fan of the corner's vertex the normal; a
// group of several cuts the fan into arcs, each from its corner to that of the next.
struct NormalChange {
    Corner corner;
    int32_t normal = 0;  // exchanged with the mesh whenever the split is applied or undone
    int32_t group = 0;   // size, at the first of a group
};

// One vertex split. A manifold one adds a vertex and two faces, which themselves know where they belong. All others say
// it: `ends` holds for every new face the corners that come to lie opposite its corners 0, 1, 2.
struct HistorySplit {
    enum Flags : uint32_t {
        kFlips = 1,
        kBareVertices = 2,
        kManifold = 4,
        kCutFan = 8,          // the fan of the split vertex is cut at v and, when there is one, u
        kDirectFlips = 0x40,  // flips may take the faces to name each other; they give the same faces either way
        kNormals = 0x400,
        kAttributes = 0x800,     // a word for every corner that moves to the new vertex, exchanged with the mesh
        kOneAttribute = 0x1000,  // the same with one word for all of them
    };
    uint32_t flags = 0;
    int bareVertices = 0;  // new vertices beside the split's own
    Corner u, v;
    std::span<Corner> ends, flips;  // the edge opposite each corner is flipped
    std::span<int32_t> attributes;
    std::span<NormalChange> normals;

    int NewFaces() const { return flags & kManifold ? 2 : int(ends.size() / 3); }
};

// Goes into the file as it is.
struct QualityCurve {
    int32_t a = 0, b = 0;  // below 2^15
    std::vector<std::array<int32_t, 2>> pairs;
};

class UMFHistory final : public VirtDynaRes {
  public:
    explicit UMFHistory(DuTriang& mesh);  // as it is: the coarsest level

    // A history is made backwards, with the mesh at its coarsest: puts a split in front of the others and undoes it.
    // Its vertices and faces, which are in no list, come in the order in which the split will take them. The parts of
    // the split are copied; `ends` are found out.
    void PrependSplit(const HistorySplit& split, std::span<Vertex* const> vertices, std::span<Face* const> faces);
    HistorySplit Split(int position);  // a view

    void FaceCountRange(int& least, int& current, int& most) const override;
    int SetFaceCount(int count) override;
    int MinFaceCount() const override { return minFaceCount_; }
    int FaceCount() const override { return mesh_.faceCount; }
    int MaxFaceCount() const override { return maxFaceCount_; }
    void VertexCountRange(int& least, int& current, int& most) const override;
    int SetVertexCount(int count) override;
    int MinVertexCount() const override { return minVertexCount_; }
    int VertexCount() const override { return mesh_.vertexCount; }
    int MaxVertexCount() const override { return maxVertexCount_; }
    void SplitRange(int& first, int& current, int& count) const override;
    int SetSplitPosition(int position) override;
    int FirstSplit() const override { return firstSplit_; }
    int SplitPosition() const override { return position_; }
    int SplitCount() const override { return int(splits_.size()); }

    void ApplySplit();  // refines
    void UndoSplit();   // coarsens

    // The pieces of ApplySplit, for a coder that looks on. AdvanceSplit gives the split at the position and counts it
    // as applied.
    HistorySplit AdvanceSplit() { return Split(position_++); }
    Vertex* PendingVertices() const { return pendingVertices_; }  // linked by `next`
    Face* PendingFaces() const { return pendingFaces_; }
    Vertex* TakeVertex();  // the first pending one goes into the mesh
    Face* TakeFace();
    // Gives the fan's corners from `from` up to, without, `to` another vertex; from == to is the whole fan.
    void ReassignFan(const HistorySplit& split, Vertex* vertex, Corner from, Corner to, std::vector<Face*>* moved);
    // Faces from faceCount on are new: they have their normals.
    void ExchangeNormals(const HistorySplit& split, int faceCount);

    void Truncate();  // forgets the splits that are not applied, their vertices and faces
    void MarkFirstSplit() { firstSplit_ = position_; }

    // Owners of the places in the faces that splits change; null: splits change none.
    CreaseNormalSet* creaseNormals = nullptr;
    MaterialGroupSet* materialGroups = nullptr;
    void StripAttributeData(bool dropNormals, bool dropAttributes);
    std::unique_ptr<QualityCurve> qualityCurve;  // or none

  private:
    friend class UMFHistoryCopier;

    struct Record {  // `first` are places in the lists below
        uint32_t flags;
        int32_t bareVertices;
        Corner u, v;
        int32_t firstEnd, firstFlip, firstAttribute, firstNormal;
    };
    template <typename Measure>
    int Approach(int target, Measure measure);
    int CornerSlot() const;  // of the texture coordinates in a face, 0 = none
    Vertex* ReturnVertex();  // the last one that the mesh got waits again
    Face* ReturnFace();

    DuTriang& mesh_;
    std::vector<Record> splits_;  // the last one first
    Record end_ = {};             // of the lists
    std::vector<Corner> ends_, flips_;
    std::vector<int32_t> attributes_;
    std::vector<NormalChange> normals_;
    Vertex* pendingVertices_ = nullptr;
    Face* pendingFaces_ = nullptr;
    int position_ = 0, firstSplit_ = 0;
    int minVertexCount_, maxVertexCount_, minFaceCount_, maxFaceCount_;
};

// Gives an object whose mesh is a copy of the source's, both at full detail, the same history. Texture coordinates and
// normals of the splits go along where both have such sets.
class UMFHistoryCopier {
  public:
    enum Flags : uint32_t { kWithoutAttributes = 0x100000, kWithoutNormals = 0x200000 };
    static bool Copy(const DuTrans& source, DuTrans& object, uint32_t flags = 0);  // false: it is no copy
};

// Holds a mesh at full detail for the length of a scope.
class FullDetail {
  public:
    explicit FullDetail(DuTriang* mesh);
    FullDetail(const FullDetail&) = delete;
    ~FullDetail();

  private:
    UMFHistory* history_;
    int position_ = 0;
};

}  // namespace kvo
