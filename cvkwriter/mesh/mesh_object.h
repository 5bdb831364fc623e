// The writer's mesh object: a triangle mesh and all that is written beside it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "cvkwriter/mesh/aggregates.h"
#include "cvkwriter/mesh/dyna_res.h"
#include "cvkwriter/mesh/material_groups.h"
#include "cvkwriter/mesh/property_dictionary.h"
#include "cvkwriter/mesh/transform.h"

namespace kvo {

class CreaseNormalSet;
class DuTrans;
class UMFHistory;

class DuTransAgg {
  public:
    virtual ~DuTransAgg() = default;
    virtual void CopyTo(DuTrans& copy) {}
    virtual void ResolutionChanged(DuTrans& object) {}
    // Vertex k was numbered oldIndices[k] before.
    virtual void VerticesRenumbered(DuTrans& object, const std::vector<int>& oldIndices) {}
    virtual void NormalsComputed(DuTrans& object) {}
    virtual void ObjectDestroyed(DuTrans& object) {}
};

class DuTrans final : public VirtDynaRes, public VirtXFormOwner, public TAggHost<DuTransAgg> {
  public:
    enum Flags : uint32_t {
        kConstructed = 0x1,
        kShown = 0x10,            // cleared when the resolution changes
        kNormalsWeighted = 0x20,  // the normals were weighted by angle and brought to length 1
        kNormalsValid = 0x40,
        kWeightNormals = 0x100,
        kBoundsValid = 0x200,
        kNoNormals = 0x8000,  // the object keeps none
        kDisplay1 = 0x20000,  // only carried into the file, as the next
        kDisplay2 = 0x80000,
    };

    DuTrans();
    DuTrans(const DuTrans&) = delete;
    DuTrans& operator=(const DuTrans&) = delete;
    ~DuTrans() override;

    uint32_t flags = kConstructed | kWeightNormals;
    std::vector<Vec3> positions;  // by vertex index, as the next three
    std::vector<Vec2> texCoords;
    std::vector<Vec3> normals;
    std::vector<uint32_t> vertexColours;           // packed like a material's
    int faceColourSlot = 0, vertexColourSlot = 0;  // places of colours in the attributes of faces, vertices; 0 = none
    Ref<TxtInfo> texture;                          // of the whole object, as the material
    std::unique_ptr<MaterialRecord> material;      // null: none
    std::unique_ptr<PropertyDictionary> properties;

    const char* GetName() const;  // null when it has none

    DuTriang* Mesh() const { return mesh_.get(); }
    void SetMesh(std::unique_ptr<DuTriang> mesh);
    // Lets go of the mesh and of all that was made for it. Tidy: drops what the mesh does not use first.
    void DetachMesh(bool makeNew, bool tidy);
    // Builds the faces in the mesh, or in a new one. A triangle is three vertex indices.
    void SetTriangles(const std::vector<std::array<int32_t, 3>>& triangles);

    CreaseNormalSet* CreaseNormals() const { return creaseNormals_.get(); }
    void SetCreaseNormals(std::unique_ptr<CreaseNormalSet> set);
    MaterialGroupSet* MaterialGroups() const { return materialGroups_.get(); }
    void SetMaterialGroups(std::unique_ptr<MaterialGroupSet> set);
    bool HasMaterialTextures() const { return materialGroups_ && materialGroups_->textured; }

    const Box& Bounds() const { return bounds_; }
    void UpdateBounds(bool force);
    void ComputeNormals(bool force);
    void UpdateNormalsFlag();  // after a change: they have to be computed again
    bool NormalsComputed() const { return flags & kNormalsValid; }
    void TellResolutionChanged();  // also clears kShown

    // A mesh without history has one level of detail.
    void FaceCountRange(int& least, int& current, int& most) const override;
    int SetFaceCount(int count) override;
    int MinFaceCount() const override;
    int FaceCount() const override;
    int MaxFaceCount() const override;
    void VertexCountRange(int& least, int& current, int& most) const override;
    int SetVertexCount(int count) override;
    int MinVertexCount() const override;
    int VertexCount() const override;
    int MaxVertexCount() const override;
    void SplitRange(int& first, int& current, int& count) const override;
    int SetSplitPosition(int position) override;
    int FirstSplit() const override;
    int SplitPosition() const override;
    int SplitCount() const override;

  private:
    UMFHistory* History() const;
    int Moved(int before, int after);  // tells of a change; the result is the new count
    void AddFaceNormal(const Face& face);

    Box bounds_;
    std::unique_ptr<DuTriang> mesh_;
    std::unique_ptr<CreaseNormalSet> creaseNormals_;
    std::unique_ptr<MaterialGroupSet> materialGroups_;
};

}  // namespace kvo
