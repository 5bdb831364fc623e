// Where a net is cut open to go on in another way: the sole below a shoe's upper, the turned edge of a sleeve.
#pragma once

#include <functional>

#include "tools/mkcontent/body_net.h"

// The border of some faces as a row of points, with these faces to its left.
struct Seam {
    std::vector<int> points;
    std::vector<int> parts;  // of the face at each edge
    bool isClosed = false;   // or it runs from the middle of the body to the middle

    size_t Edges() const { return parts.size(); }
    void Reverse();
};
std::vector<Seam> SeamsAround(const BodyNet& net, const std::function<bool(const NetFace&)>& isInside);

// The next row of a strip that grows from a seam; `place` says where each of its points lies.
std::vector<int> AddStrip(BodyNet& net, const Seam& seam, const std::vector<int>& row, int material,
                          const std::function<Vec(size_t)>& place);
void JoinStrip(BodyNet& net, const Seam& seam, const std::vector<int>& from, const std::vector<int>& to, int material);

// Closes a long, flat opening from side to side; the row runs as the seam does.
void CloseFlat(BodyNet& net, const Seam& seam, const std::vector<int>& row, int material);
