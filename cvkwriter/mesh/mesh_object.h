// The writer's mesh object: a triangle mesh and all that is written beside it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "cvkwriter/mesh/dyna_res.h"
#include "cvkwriter/mesh/property_dictionary.h"
#include "cvkwriter/mesh/texture_info.h"
#include "cvkwriter/mesh/vectors.h"

namespace kvo {

class CreaseNormalSet;
class DuTrans;
class DuTriang;
struct Face;

// Placement: scaled, turned by a quaternion, moved.
struct XFormRecord {
    float scale = 1;
    float x = 0, y = 0, z = 0, w = 1;
    Vec3 translation;

    static XFormRecord FromAxis(float scale, const Vec3& axis, float angle, const Vec3& translation);
    float Angle() const;  // radians
    bool IsIdentity() const;
    Vec3 Place(const Vec3& p) const;
};

// Colours hold red in their lowest byte, then green and blue.
struct MaterialRecord {
    enum Flags : int16_t { kColour0 = 1, kDiffuse = 2, kSpecular = 4, kAmbient = 8, kShininess = 0x10, kWide = 0x20 };
    uint32_t colours[4] = {};  // colour 0, diffuse, specular, ambient: present when their flag is set
    int16_t flags = 0;
    int16_t shininess = 0;  // 0 to 128
    bool operator==(const MaterialRecord&) const = default;
};
uint32_t PackColour(const float* rgb);  // components from 0 to 1

struct MaterialGroup {
    Ref<TxtInfo> texture;
    std::vector<Face*> faces;  // by their index
    MaterialRecord material;
    bool hasMaterial = false;

    void SetMaterial(const MaterialRecord& record);
    bool HasTexture() const { return bool(texture); }
};

// Materials and textures of groups of faces. Every face carries the number of its group and, when there are textures, a
// texture coordinate for each corner.
class MaterialGroupSet {
  public:
    std::vector<Vec2> texCoords;
    std::vector<MaterialGroup> groups;
    bool textured = false;  // set it before Attach
    bool faceListsValid = false;
    int groupSlot = 0, cornerSlot = 0;  // places in the face's attributes: 1 and 3 words; 0 = none

    void Attach(DuTriang* mesh);  // null: forgets the old one
    DuTriang* Mesh() const { return mesh_; }
    void RebuildFaceLists(bool force);
    void Compact();  // drops texture coordinates that no face uses

  private:
    DuTriang* mesh_ = nullptr;
};

// Something attached to a mesh object that follows its changes.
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

class DuTrans final : public VirtDynaRes {
  public:
    enum Flags : uint32_t {
        kConstructed = 0x1,
        kShown = 0x10,            // cleared when the resolution changes
        kNormalsWeighted = 0x20,  // the normals were weighted by angle and brought to length 1
        kNormalsValid = 0x40,
        kWeightNormals = 0x100,
        kBoundsValid = 0x200,
        kNoNormals = 0x8000,  // the object keeps none
        kDisplay1 = 0x20000,
        kDisplay2 = 0x80000,  // only carried into the file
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
    XFormRecord transform;
    Ref<TxtInfo> texture;  // of the whole object, as the material
    std::unique_ptr<MaterialRecord> material;
    std::unique_ptr<PropertyDictionary> properties;
    std::vector<DuTransAgg*> aggregates;  // not owned; told last first

    const char* GetName() const;  // null when it has none

    DuTriang* Mesh() const { return mesh_.get(); }
    void SetMesh(std::unique_ptr<DuTriang> mesh);
    // Lets go of the mesh and of all that was made for it.
    void DetachMesh(bool makeNew, bool tidy);
    // Builds the faces in the given mesh, or in a new one. A triangle is three vertex indices.
    void SetTriangles(const std::vector<std::array<int32_t, 3>>& triangles, std::unique_ptr<DuTriang> mesh);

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
    void TellResolutionChanged();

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
    Box bounds_;
    std::unique_ptr<DuTriang> mesh_;
    std::unique_ptr<CreaseNormalSet> creaseNormals_;
    std::unique_ptr<MaterialGroupSet> materialGroups_;
};

}  // namespace kvo
