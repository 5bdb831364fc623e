// Turns the arrays of a program into a mesh object.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/public/cvk_interfaces.h"

namespace kvo {

class CCvkObjectBuilder : public ICvkObjectBuilder {
  public:
    void* QueryInterface(const CvkIdentifier*) override { return nullptr; }
    void SetPositions(const float* positions, int32_t count) override;
    void SetTriangles(const int32_t* triples, int32_t count) override;
    void SetTextureCoords(const float* coords, int32_t count) override;
    void SetNormals(const float* normals, int32_t count) override;
    void SetFlag7() override { data_.normalsByVertex = true; }
    void SetTriangleNormalIndices(const int32_t* triples) override;
    void SetCreaseAngle(float degrees) override { data_.creaseAngle = degrees; }
    void SetSmoothingGroups(const uint32_t* words) override;
    void SetTransform(const CvkTransform* transform) override;
    void SetVertexColours(const uint32_t*) override {}
    void SetFaceColours(const uint32_t*) override {}
    void SetTexture(ICvkTexture* texture) override { data_.texture = texture; }
    void SetMaterial(ICvkMaterial* material) override { data_.material = material; }
    void SetGroupCount(int32_t count) override;
    void SetGroupTriangles(int32_t group, const int32_t* triangles, int32_t count) override;
    void SetGroupTexCoordIndices(int32_t group, const int32_t* triples) override;
    void SetGroupTexture(int32_t group, ICvkTexture* texture) override;
    void SetGroupMaterial(int32_t group, ICvkMaterial* material) override;
    void SetFlag21() override { data_.progressive = true; }
    ICvkObject* Build(ICvkCallback* callback) override;
    void SetFlag23() override {}

    // The same without the object around it.
    std::unique_ptr<DuTrans> BuildMesh(ICvkCallback* callback);

  private:
    using Triple = std::array<int32_t, 3>;
    struct Group {
        std::vector<int32_t> triangles;
        std::vector<Triple> texCoordIndices;  // for each of them, or none
        ICvkTexture* texture = nullptr;
        ICvkMaterial* material = nullptr;
    };
    struct Data {
        std::vector<Vec3> positions, normals;
        std::vector<Triple> triangles, normalIndices;
        std::vector<Vec2> texCoords;
        std::vector<uint32_t> smoothingGroups;
        std::vector<Group> groups;
        std::optional<float> creaseAngle;
        XFormRecord transform;
        ICvkTexture* texture = nullptr;
        ICvkMaterial* material = nullptr;
        bool normalsByVertex = false, progressive = false;

        bool NeedsCreaseNormals() const {
            return creaseAngle || !smoothingGroups.empty() ||
                   (!normalIndices.empty() && !normals.empty() && !normalsByVertex);
        }
    };
    Group* FindGroup(int32_t group);
    // faceOf: the face of each triangle, null for those that make none
    static void FillCreaseNormals(const Data& data, DuTrans& mesh, const std::vector<Face*>& faceOf);
    static void FillMaterialGroups(const Data& data, DuTrans& mesh, const std::vector<Face*>& faceOf);

    Data data_;
};

}  // namespace kvo
