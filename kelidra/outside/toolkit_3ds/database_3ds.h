// The 3D Studio toolkit: what a .3ds file holds, as plain records in the file's own axes (z up), read and written.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kelidra {

struct Point3ds {
    float x = 0, y = 0, z = 0;
};
struct TexVertex3ds {
    float u = 0, v = 0;
};
struct Colour3ds {
    float red = 0, green = 0, blue = 0;
};

struct Material3ds {
    std::string name;
    Colour3ds ambient{1, 1, 1}, diffuse{1, 1, 1}, specular;
    float transparency = 0, selfIllumination = 0;  // 0 to 1
    int shading = 1;                               // 0 wire, 1 flat, above: smooth
    bool twoSided = false;
    std::string texture;
    float textureStrength = 1;
};

struct Face3ds {
    std::array<int, 3> vertices = {};
    uint16_t flags = 7;  // all edges visible
    uint32_t smoothingGroup = 0;
};
struct MaterialGroup3ds {
    std::string material;
    std::vector<int> faces;
};
struct Mesh3ds {
    std::string name;
    Point3ds origin;  // the translation of its matrix
    std::vector<Point3ds> vertices;
    std::vector<TexVertex3ds> texVertices;  // none, or one for each vertex
    std::vector<Face3ds> faces;
    std::vector<MaterialGroup3ds> groups;
};

struct Camera3ds {
    std::string name;
    Point3ds position, target;
    float roll = 0, fieldOfView = 45;  // degrees
};

struct PointKey3ds {
    int frame = 0;
    Point3ds value;
};
struct RotationKey3ds {  // the turn since the key before
    int frame = 0;
    float angle = 0;
    Point3ds axis{1, 0, 0};
};

constexpr char kDummyName3ds[] = "$$$DUMMY";

struct ObjectNode3ds {
    std::string name;      // of its mesh object, or kDummyName3ds
    std::string instance;  // may be empty
    std::string parent;    // "name" or "name.instance"; empty for a root
    uint16_t flags1 = 0, flags2 = 0, trackFlags = 0;
    Point3ds pivot;
    std::optional<std::array<Point3ds, 2>> bounds;
    std::vector<PointKey3ds> positions, scales;
    std::vector<RotationKey3ds> rotations;
    int morphKeyCount = 0;

    std::string FullName() const { return instance.empty() ? name : name + "." + instance; }
};

struct KeyframeSettings3ds {
    int length = 100;
    bool hasSegment = false;
    int segmentStart = 0, segmentEnd = 100;
};

struct Database3ds {
    std::vector<Material3ds> materials;
    std::vector<Mesh3ds> meshes;
    std::vector<Camera3ds> cameras;
    std::vector<ObjectNode3ds> nodes;
    KeyframeSettings3ds keyframes;

    const Material3ds* FindMaterial(std::string_view name) const;
    const Mesh3ds* FindMesh(std::string_view name) const;
};

// Nothing when the bytes are damaged. In a result all indices are in range and all numbers finite.
std::optional<Database3ds> ReadDatabase3ds(std::string_view bytes);

// What the format cannot hold adds a line to `errors`; the bytes are then of no use.
std::string WriteDatabase3ds(const Database3ds& database, std::vector<std::string>& errors);

}  // namespace kelidra
