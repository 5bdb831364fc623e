// A shape that has been read, as triangles. It waits for the attributes that follow it in the file.
#pragma once

#include <optional>
#include <unordered_map>

#include "plugins/fmt3dmf/mf3d/library.h"
#include "plugins/host_interface/suite3d_records.h"
#include "plugins/kit/vector_math.h"

class PendingGeometry {
  public:
    void Convert3dmfMesh(const MF3DMesh& mesh);  // its holes are filled
    void Convert3dmfTriangle(const MF3DTriangle& triangle);
    void Convert3dmfTriGrid(const MF3DTriGrid& grid);

    // A list of sets for vertices, or of corners, says what the values behind it belong to, until its container ends.
    void BeginVertexSets(const MF3DAttributeSetList& list, size_t depth);
    void BeginCorners(const MF3DMeshCorners& corners, size_t depth);
    void BeginAttributeSet();
    void AddNormal(const Vector3& normal) { Add(normals, normal); }
    void AddUV(const MF3DUV& place) { Add(places, GeomTexVertex{place[0], place[1]}); }
    void EndContainer(size_t depth);

    size_t TriangleCount() const { return triangles.size(); }
    ResolvedTriangle Build3dmfTriangle(size_t index, const M4& matrix) const;

  private:
    struct Triangle {
        uint32_t vertices[3] = {};
        uint32_t face = 0;
    };
    using CornerNumbers = std::unordered_map<uint64_t, uint32_t>;  // by vertex and face

    template <typename Value>
    struct Attribute {
        std::vector<Value> ofVertices;
        std::vector<std::optional<Value>> ofCorners;
        std::shared_ptr<const CornerNumbers> corners;  // normals and texture coordinates may have different ones

        Value At(uint32_t vertex, uint32_t face) const;
    };
    template <typename Value>
    void Add(Attribute<Value>& attribute, const Value& value);

    std::vector<Vector3> points;
    std::vector<Triangle> triangles;
    Attribute<Vector3> normals;
    Attribute<GeomTexVertex> places;

    struct VertexSets {
        size_t depth = 0;
        bool excludes = false;
        std::vector<uint32_t> listed;
        size_t next = 0;           // in the list, or among all vertices when it excludes
        size_t vertex = SIZE_MAX;  // of the current set
    };
    std::optional<VertexSets> vertexSets;
    std::shared_ptr<const CornerNumbers> corners;
    size_t cornerDepth = 0, cornerSets = 0;  // each set belongs to the next corner, whatever it holds
};
