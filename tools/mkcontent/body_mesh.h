// A figure's mesh: polygons with part and material, in centimetres of a figure 184 cm high.
#pragma once

#include <string>
#include <vector>

#include "tools/mkcontent/vectors.h"

// The place of a name in a list; a new one is added.
int NumberOfName(std::vector<std::string>& names, const std::string& name);

struct BodyMesh {
    struct Corner {
        int point = 0, texture = -1;
    };
    struct Face {
        std::vector<Corner> corners;
        int part = 0, material = 0;
    };

    std::vector<std::string> parts, materials;  // names
    std::vector<Vec> points;
    std::vector<std::array<double, 2>> textures;
    std::vector<Face> faces;

    int PartNumber(const std::string& name) { return NumberOfName(parts, name); }
    int MaterialNumber(const std::string& name) { return NumberOfName(materials, name); }
};

// Faces stand by part, in the order of the part names.
std::string WriteObj(const BodyMesh& mesh, double scale);
