// What a program sees of a finished mesh: its data at the current level of detail, its textures and materials.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/public/cvk_interfaces.h"

namespace kvo {

// By these the library knows its own objects and textures again.
inline constexpr CvkIdentifier kLibraryObject = {{0x4B, 0x56, 0x4F, 0x01, 0x9E, 0x37, 0x79, 0xB9}};
inline constexpr CvkIdentifier kLibraryTexture = {{0x4B, 0x56, 0x4F, 0x02, 0x9E, 0x37, 0x79, 0xB9}};

class CCvkTexture final : public ICvkTexture {
  public:
    // Null without a texture. A texture without a name gets the other one.
    ICvkTexture* Bind(TxtInfo* texture, const std::string& otherName);
    TxtInfo* Texture() const { return texture_; }

    const char* GetName() override { return name_.c_str(); }
    bool IsValid() override { return true; }
    void GetSize(int32_t* width, int32_t* height, int32_t* components) override;
    const void* GetRow(int32_t row) override;
    int32_t GetKind() override { return texture_->kind; }
    int32_t GetQuality() override { return texture_->quality; }
    bool GetFlag6() override { return texture_->flag6; }
    bool GetFlag7() override { return texture_->flag7; }
    void GetFlags8(int32_t* first, int32_t* second) override;
    bool GetFlag9() override { return texture_->flag9; }
    void* QueryInterface(const CvkIdentifier* id) override { return *id == kLibraryTexture ? this : nullptr; }

  private:
    TxtInfo* texture_ = nullptr;
    std::string name_;
};

class CCvkMaterial final : public ICvkMaterial {
  public:
    ICvkMaterial* Bind(const MaterialRecord* material, std::string name);  // null without a material

    const char* GetName() override { return name_.c_str(); }
    bool GetDiffuse(float* rgb) override { return GetColour(MaterialRecord::kDiffuse, rgb); }
    bool GetSpecular(float* rgb) override { return GetColour(MaterialRecord::kSpecular, rgb); }
    bool GetAmbient(float* rgb) override { return GetColour(MaterialRecord::kAmbient, rgb); }
    bool GetColour4(float* rgb) override { return GetColour(MaterialRecord::kColour0, rgb); }
    bool GetInt(int32_t* shininess) override;

  private:
    bool GetColour(MaterialRecord::Index index, float* rgb) const;

    const MaterialRecord* material_ = nullptr;
    std::string name_;
};

class CCvkObject : public ICvkObject, public ICvkDynaRes {
  public:
    explicit CCvkObject(std::unique_ptr<DuTrans> mesh = std::make_unique<DuTrans>());
    DuTrans& Mesh() { return *mesh_; }

    void* QueryInterface(const CvkIdentifier* id) override { return *id == kLibraryObject ? this : nullptr; }
    const char* GetName() override;
    void GetBounds(float* minMax) override;
    int32_t GetVertexCount() override { return mesh_->VertexCount(); }
    const float* GetPositions() override;
    int32_t GetTriangleCount() override { return mesh_->FaceCount(); }
    void GetTriangles(int32_t* triples) override;
    int32_t GetTexCoordCount() override { return int32_t(TexCoords().size()); }
    const float* GetTexCoords() override;
    bool HasTexCoords() override { return !mesh_->MaterialGroups() && !mesh_->texCoords.empty(); }
    bool HasVertexNormals() override { return !mesh_->CreaseNormals() && !mesh_->normals.empty(); }
    int32_t GetNormalCount() override { return int32_t(Normals().size()); }
    const float* GetNormals() override;
    void GetTriangleNormalIndices(int32_t* triples) override;
    bool HasSmoothingGroups() override;
    void GetSmoothingGroups(uint32_t* words) override;
    bool HasCreaseAngle() override;
    float GetCreaseAngle() override;
    CvkTransform* GetTransform(CvkTransform* transform) override;
    bool HasVertexColours() override { return !mesh_->vertexColours.empty(); }
    void GetVertexColours(uint32_t*) override {}
    bool HasFaceColours() override { return mesh_->faceColourSlot != 0; }
    void GetFaceColours(uint32_t* colours) override;
    ICvkTexture* GetTexture() override;
    ICvkMaterial* GetMaterial() override;
    int32_t GetGroupCount() override { return int32_t(groupTextures_.size()); }
    int32_t GetGroupTriangleCount(int32_t group) override { return int32_t(GroupFaces(group).size()); }
    void GetGroupTriangles(int32_t group, int32_t* triangles) override;
    void GetGroupTexCoordIndices(int32_t group, int32_t* triples) override;
    void GetGroupNormalIndices(int32_t group, int32_t* triples) override;
    ICvkTexture* GetGroupTexture(int32_t group) override;
    ICvkMaterial* GetGroupMaterial(int32_t group) override;
    ICvkDynaRes* GetDynaRes() override { return this; }

    void GetFaceRange(int32_t* least, int32_t* current, int32_t* most) override {
        mesh_->FaceCountRange(*least, *current, *most);
    }
    int32_t SetFaceCount(int32_t count) override { return mesh_->SetFaceCount(count); }
    int32_t GetMinFaceCount() override { return mesh_->MinFaceCount(); }
    int32_t GetFaceCount() override { return mesh_->FaceCount(); }
    int32_t GetMaxFaceCount() override { return mesh_->MaxFaceCount(); }
    void GetVertexRange(int32_t* least, int32_t* current, int32_t* most) override {
        mesh_->VertexCountRange(*least, *current, *most);
    }
    int32_t SetVertexCount(int32_t count) override { return mesh_->SetVertexCount(count); }
    int32_t GetMinVertexCount() override { return mesh_->MinVertexCount(); }
    int32_t GetMaxVertexCount() override { return mesh_->MaxVertexCount(); }
    void GetStepRange(int32_t* first, int32_t* current, int32_t* count) override {
        mesh_->SplitRange(*first, *current, *count);
    }
    int32_t SetStep(int32_t step) override { return mesh_->SetSplitPosition(step); }
    int32_t GetFirstStep() override { return mesh_->FirstSplit(); }
    int32_t GetStep() override { return mesh_->SplitPosition(); }
    int32_t GetStepCount() override { return mesh_->SplitCount(); }

  private:
    const std::vector<Vec3>& Normals() const;
    const std::vector<Vec2>& TexCoords() const;
    std::span<Face* const> GroupFaces(int32_t group);  // those at the current level of detail
    std::string NumberedName(int number);

    std::unique_ptr<DuTrans> mesh_;
    CCvkTexture texture_;
    CCvkMaterial material_;
    std::vector<CCvkTexture> groupTextures_;
    std::vector<CCvkMaterial> groupMaterials_;
};

}  // namespace kvo
