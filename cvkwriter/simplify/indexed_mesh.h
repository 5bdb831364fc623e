// A flat mesh on its way through the simplification. It also knows which vertices and faces it was made from.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "cvkwriter/mesh/vectors.h"

namespace kvo {

struct Face;
struct Vertex;

struct ImeshFaceAttributes {
    int32_t material = 0;
    int32_t smoothingGroup = 0;
    int32_t texCoords[3] = {}, normals[3] = {};  // of the corners
};

struct ImeshMaterial {
    std::string name;
    bool hasColours = false;  // and shininess
    float colours[3][3] = {};
    float shininess = 0;  // 0 to 10
    bool textured = false;
    std::string textureFile;  // "In Memory": the texture comes with the object
};

// What each vertex, or face, was made from; or nothing at all.
template <typename Record>
using ImeshTable = std::vector<Record*>;

struct IMESH {
    // What the current level of detail uses: the first so many of each list.
    int vertexCount = 0, faceCount = 0, texCoordCount = 0, normalCount = 0;

    std::vector<Vec3> vertices;
    std::vector<std::array<int32_t, 3>> faces;
    std::vector<Vec2> texCoords;
    std::vector<Vec3> normals;
    std::vector<ImeshFaceAttributes> faceAttributes;  // for each face, or none at all
    std::vector<ImeshMaterial> materials;
    ImeshTable<Vertex> sourceVertices;
    ImeshTable<Face> sourceFaces;
};

}  // namespace kvo
