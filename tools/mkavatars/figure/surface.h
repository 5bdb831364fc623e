// Skin, cloth and hair while they are being made: triangles in centimetres, with the arms spread and the palms down.
// x is the figure's left, y up, z its front.
#pragma once

#include <optional>

#include "tools/mkavatars/kit/model.h"

constexpr int kTextureSize = 256;

enum Detail { kFine, kCoarse, kDetails };

struct Spot {
    Vec point;
    Uv uv;
    Vec normal;
    Vec home;  // what the painter goes by: for cloth the place on the skin below it
};
Spot Between(const Spot& a, const Spot& b, double share);

struct Patch {
    std::array<Spot, 3> spots;
    std::string member, material;
};
using Surface = std::vector<Patch>;

// The material of what cannot be seen, only clicked.
inline const std::string kClear = "clear";

// For maps of the points that patches have in common.
using PointKey = std::array<double, 3>;
inline PointKey KeyOf(const Vec& p) {
    return {p.x, p.y, p.z};
}

// Triangles without an area are left out.
void AddPolygon(Surface& surface, const std::vector<Spot>& outline, const std::string& member,
                const std::string& material);
// Seen from outside, columns run to the right and rows downwards.
void AddSheet(Surface& surface, const std::string& member, const std::string& material, int columns, int rows,
              const std::function<Spot(int column, int row)>& spotAt);
// A round tube along a line, closed where its radius is 0.
void AddTube(Surface& surface, const std::string& member, const std::string& material, const std::vector<Vec>& line,
             const std::vector<double>& radii, int sides);

// Adds the right half to the left one. It has the other half of each texture, and the members that end in -d for -g.
void AddMirrorImage(Surface& surface);
void SmoothNormals(Surface& surface);

// Gives an open surface a dark inside. The lowest rows of its texture are taken for that.
constexpr double kAboveLining = 0.96;
void AddLining(Surface& surface);
void PaintLining(Picture& texture);

// The texture of a material, from what the spot of each texel looks like; clear where no patch lies.
Picture Bake(const Surface& surface, const std::string& material, const std::function<Texel(const Spot&)>& paint,
             int size = kTextureSize);
