// Makes a mesh of shared vertices out of single triangles.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "plugins/host_interface/suite3d_records.h"

struct WeldedMesh {
    struct Triangle {
        int16_t edges = 0;
        int16_t photometry = 0;
        uint8_t smoothingGroup = 0;  // 0 to 31, of AssignSmoothingGroups
        bool wrapsInU = false, wrapsInV = false;
        std::array<int32_t, 3> vertices = {}, normals = {};
    };
    struct Vertex {
        Vector3 place;
        GeomTexVertex texture;
    };
    std::vector<Triangle> triangles;  // in the order of those given
    std::vector<Vertex> vertices;
    std::vector<Vector3> normals;
};

// Corners become one vertex when place, normal and texture coordinates agree. Textures repeat: 0.2 and 1.2 are the same
// place in them.
WeldedMesh BuildWeldedMesh(std::span<const ResolvedTriangle> triangles);
