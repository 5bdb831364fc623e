// Takes a mesh apart vertex by vertex, always where it changes the shape least, and records every step.
#pragma once

#include <functional>
#include <optional>

#include "cvkwriter/simplify/contraction_recorder.h"

namespace kvo {

struct SimplifyOptions {
    // Vertices that are no farther apart than this are joined like neighbours. Negative: only along edges.
    float proximity = -1;
    std::function<void(int)> progress;  // hears how many pairs are left
    int progressInterval = 1000;        // contractions
};

struct SimplifiedMesh {
    IMESH mesh;  // at full detail, in the order of the history
    ContractionHistory history;
};

// Nothing for less than 3 vertices. Faces without area are left out. The same mesh gives the same result every time.
std::optional<SimplifiedMesh> SimplifyMesh(const IMESH& mesh, const SimplifyOptions& options);

}  // namespace kvo
