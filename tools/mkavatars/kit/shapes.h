// Surfaces from rows of points.
#pragma once

#include "tools/mkavatars/kit/model.h"

constexpr double kFullTurn = 2 * std::numbers::pi;

// Quads between the corners of a grid. From the front, columns run to the right and rows downwards.
void AddGrid(Part& part, const std::string& material, int columns, int rows,
             const std::function<Corner(int column, int row)>& cornerAt);

void AddBall(Part& part, const std::string& material, const Vec& centre, double radius);

// The level direction at an angle from the front, towards x.
inline Vec Around(double radians) {
    return {std::sin(radians), 0, std::cos(radians)};
}
