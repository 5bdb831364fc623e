// A model of named parts. Seen from the front, x runs to the right, y up and z towards the viewer; faces run
// counter-clockwise.
#pragma once

#include <map>

#include "tools/mkavatars/kit/picture.h"

struct Uv {
    double u = 0, v = 0;  // from the top left of the texture
};

struct Corner {
    Vec point;
    Uv uv;
};

struct Triangle {
    std::array<Corner, 3> corners;
    std::string material;
};

struct Part {
    std::string name, parent;
    Vec pivot;  // in the model's space, like the points
    std::vector<Triangle> triangles;

    void AddFan(const std::vector<Corner>& outline, const std::string& material);
};

// The editor knows materials by their names across all models.
struct Material {
    Colour colour = kWhite;  // shows where there is no texture
    std::string texture;     // a file beside the model
    bool isTwoSided = false;
    bool isOfButton = false;  // lights up under the pointer
    bool isClear = false;     // cannot be seen, only clicked
};

struct Model {
    std::vector<Part> parts;  // one root, and parents before their children
    std::map<std::string, Material> materials;

    Part* Find(std::string_view name);
};

// The editor rounds coordinates to sixteenths and joins the points that become equal.
Vec Snapped(const Vec& point);

// The model as a 3D Studio file.
std::string FileOf(const Model& model);
