// The records that travel through the 3D suite. Names are zero-terminated; colours are 0x00RRGGBB.
#pragma once

#include <cstdint>

#include "tavex/base/math_types.h"
#include "tavex/scene/geometry/mesh.h"

constexpr int kMaxSuiteObjects = 240;

struct ExportHeader {
    uint32_t creator = 0;  // out
    char creatorText[256] = {};
    int32_t layout = 0;        // in: 3 asks for polygons, anything else for triangles
    int32_t isFirstFrame = 0;  // out
    int32_t plugInFlag = 0;    // echoed
    int32_t useMaterials = 0;  // in: one photometry for each material instead of one for each object
    float scale = 0;           // out: inches in one unit of the scene
};
constexpr int32_t kPolygonLayout = 3;

struct ImportHeader {
    int32_t kind = 0;         // out: 3
    int32_t keepWinding = 0;  // in: triangles are not turned against their normals
    int32_t plugInFlag = 0;   // echoed
    int32_t reserved = 0;
};

struct Extents {
    float xlo = 0, xhi = 0, ylo = 0, yhi = 0, zlo = 0, zhi = 0;
};

struct ObjectRecord {
    int16_t photometry = 0;  // from 1
    uint8_t selected = 0, hasExtents = 0;
    Extents extents;
    int16_t textureMap[5] = {-1, -1, -1, -1, -1};
    int16_t textureVector[5] = {-1, -1, -1, -1, -1};
    uint8_t textureSelected[5] = {};
    char name[256] = {};
};

struct PhotometryRecord {
    float diffuse = 0.6f, specular = 0.4f, reflection = 0;
    uint32_t colour = 0xFFFFFF;
    char name[256] = {};
};

struct ViewportRecord {
    int16_t height = 0, width = 0, top = 0, left = 0;
};

struct ViewRecord {
    float width = 1;
    Vector3 gaze{0, 0, -1}, eye, up{0, 1, 0};
};

struct AmbientRecord {
    float red = 0.01f, green = 0.01f, blue = 0.01f, exposure = 1;
};

struct LightRecord {
    float brightness = 1;
    Vector3 direction{0, 0, 1}, colour{1, 1, 1};
    int32_t concentration = 4;
};

struct TextureMapRecord {
    int16_t map = -1, hasAccuracy = -1, kind = -1, spare = 0;
};

struct TexturePlacementRecord {
    Vector3 centre, xAxis{1, 0, 0}, yAxis{0, 1, 0}, zAxis{0, 0, 1};
    float scale = 1, scale2 = 1;
    GeomTexVertex offset;
};

struct TextureWrapRecord {
    int16_t x = 1, y = 1, z = 1;
};

struct BackgroundRecord {
    uint32_t colour = 0;
    int16_t shown = 0, method = 2, xOffset = 0, yOffset = 0;
};

struct MeshCountsRecord {
    int32_t triangles = 0;  // polygons in the polygon layout
    int32_t coordinates = 0, normals = 0, textureCoordinates = 0;
    int32_t largestPolygon = 3;  // 3 starts an import of indexed triangles
    int32_t reserved = 0;
};

// Indices count from 0 into the arrays of the whole mesh.
struct IndexedTriangle {
    int16_t object = 0;  // from 1
    int16_t edges = 7;
    int32_t coordinates[3] = {}, normals[3] = {}, textureCoordinates[3] = {};
    int16_t photometry = 0;  // from 1; 0 in an import: that of its object
};

struct ResolvedTriangle {
    int16_t object = 0;
    int16_t edges = 7;
    Vector3 coordinates[3], normals[3];
    GeomTexVertex textureCoordinates[3];
    int16_t photometry = 0;
};

// How a program can give out the triangles of an export, beside one by one.
enum MeshForm : uint8_t {
    kSharesVertices = 1,  // indexed, object after object
    kPacksMesh = 2,       // all in one block
};

// Followed by the triangles, and by the coordinates, normals and texture coordinates that they count into.
struct PackedMesh {
    int32_t triangles = 0, coordinates = 0, normals = 0, textureCoordinates = 0;
};
struct PackedTriangle {
    uint32_t objectAndEdges = 0;  // 16 bits for the object, the highest 3 for the edges; no edges are all
    int32_t coordinates[3] = {}, normals[3] = {}, textureCoordinates[3] = {};
};

// The lists belong to the caller.
struct PolygonRecord {
    int16_t object = 0, count = 0;
    int32_t* coordinates = nullptr;
    int32_t* normals = nullptr;
    int32_t* textureCoordinates = nullptr;
    int32_t photometry = 0;
};

struct MeshViewFace {
    int32_t count = 3;
    const int32_t* coordinates = nullptr;
    const int32_t* normals = nullptr;
    const int32_t* textureCoordinates = nullptr;
};

// One object of an export with arrays of its own: every index counts from the object's first entry.
struct ObjectMeshView {
    int16_t selected = 0;
    int16_t photometry = 0;
    Extents extents;
    int16_t textureMap[5] = {}, textureVector[5] = {};
    int32_t kind = 2;  // indexed triangles, the only kind made
    uint8_t object = 0, edges = 7;
    int32_t numFaces = 0, numVertices = 0, numNormals = 0, numTextureCoordinates = 0;
    const MeshViewFace* faces = nullptr;
    const Vector3* vertices = nullptr;
    const Vector3* normals = nullptr;
    const GeomTexVertex* textureCoordinates = nullptr;
};

// Pixels of an object's texture. The program has none to give: the pointer is null.
struct ObjectExtraInfo {
    uint32_t width = 0, height = 0, rowBytes = 0;
    uint32_t pixelSize = 0, pixelType = 0, bitOrder = 0, byteOrder = 0;
    const void* pixels = nullptr;
};
