// Where meshes are open, and the skin goes on from one to the other.
#pragma once

#include <array>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "tavex/scene/geometry/mesh.h"

// The edges at which a mesh ends, in the direction of their faces, and their points. One that was cut out of a larger
// model goes on there in its neighbour; boxes that stand on one another only touch.
struct Openings {
    using Place = std::array<long, 3>;

    std::vector<std::pair<Place, Place>> edges;
    std::set<Place> points;
};
Openings OpeningsOf(const GeomMesh& mesh);

struct Seam {
    Vector3 middle;
    float radius;
    Vector3 normal;  // out of the opening, to either side; nothing when it is no more than a line
};
// Nothing between rods that are put together: they may have two or three points in common, too.
std::optional<Seam> SeamBetween(const Openings& part, const Openings& other);
