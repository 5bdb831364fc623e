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

    Corner AddCorner(const Vec& point, const std::array<double, 2>& texture);
    // Quads between rows of as many corners: they face the one who sees the rows run to the right and follow upwards.
    void AddStrip(const std::vector<Corner>& below, const std::vector<Corner>& above, int part, int material);
    void Add(const BodyMesh& other);
    bool HasFacesOf(const std::string& part) const;

    int PartNumber(const std::string& name) { return NumberOfName(parts, name); }
    int MaterialNumber(const std::string& name) { return NumberOfName(materials, name); }
};

// Faces stand by part, in the order of the part names.
std::string WriteObj(const BodyMesh& mesh, double scale);
