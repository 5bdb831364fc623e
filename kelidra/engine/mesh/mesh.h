// A model: a tree of named parts, each with a run of the vertices and a run of the triangles. A face may use the
// vertices of other parts: that is how skin stretches over a joint.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "kelidra/engine/math/vector_math.h"

namespace kelidra {

constexpr int kNoPart = -1;

// To the nearest sixteenth: a float of this size has no finer steps.
inline float SnapToSixteenths(float value) {
    constexpr float kLarge = 786432;
    return (value + kLarge) - kLarge;
}

struct TexCoord {
    float u = 0, v = 0;  // v = 0 is the picture's first row
};

struct MeshFace {
    int material = 0;  // slot of gMaterialTable
    int part = 0;
    bool hidden = false;               // neither drawn nor picked
    std::array<int, 3> vertices = {};  // into CMesh::vertices
    std::array<TexCoord, 3> uv = {};
};

struct MeshPart {
    std::string name;
    CVector position{0, 0, 0};      // absolute after an import, relative to the parent after MakeRelative
    CVector positionCopy{0, 0, 0};  // relative, as in the file; CMesh::GetBounds writes the absolute one here
    CQuaternion rotation{0, 0, 0, 1};
    CVector scale{1, 1, 1};
    int firstVertex = 0, vertexCount = 0;
    int firstFace = 0, faceCount = 0;
    int parent = kNoPart, firstChild = kNoPart, nextSibling = kNoPart;
};

// Empty until something is added.
struct CBox3 {
    static constexpr float kFar = 999999;
    float minX = kFar, maxX = -kFar, maxY = -kFar, minY = kFar, maxZ = -kFar, minZ = kFar;

    void Add(const CVector& point);
};

class CMesh;
using MeshPtr = std::shared_ptr<CMesh>;  // the objects that place a mesh keep it alive

class CMesh {
  public:
    static constexpr size_t kMaxMaterials = 32;

    std::string name;
    CVector offset{0, 0, 0};
    float scale = 1;
    std::vector<MeshPart> parts;
    std::vector<CVector> vertices;
    std::vector<int> materials;  // the slots that it uses
    std::vector<MeshFace> faces;

    std::span<CVector> VerticesOf(const MeshPart& part) {
        return std::span(vertices).subspan(part.firstVertex, part.vertexCount);
    }
    std::span<const CVector> VerticesOf(const MeshPart& part) const {
        return std::span(vertices).subspan(part.firstVertex, part.vertexCount);
    }
    std::span<MeshFace> FacesOf(const MeshPart& part) {
        return std::span(faces).subspan(part.firstFace, part.faceCount);
    }
    std::span<const MeshFace> FacesOf(const MeshPart& part) const {
        return std::span(faces).subspan(part.firstFace, part.faceCount);
    }
    int FindPart(std::string_view partName) const;  // in any case; kNoPart

    MeshPtr Clone() const { return std::make_shared<CMesh>(*this); }
    MeshPtr CloneCopy() const { return Clone(); }

    void LinkParts();  // makes the child and sibling links from the parents
    std::vector<int> PartsParentsFirst() const;
    void SetScale(float newScale);
    CBox3 GetBounds();  // of a relative mesh, with its roots at the origin
};

void MakeRelative(CMesh& mesh);  // vertices to their part, parts to their parent
void MakeAbsolute(CMesh& mesh);
CBox3 GetPartBounds(const CMesh& mesh, const MeshPart& part);

}  // namespace kelidra
