#include "tools/mkavatars/kit/shapes.h"

void AddGrid(Part& part, const std::string& material, int columns, int rows,
             const std::function<Corner(int, int)>& cornerAt) {
    std::vector<Corner> corners;
    for (int row = 0; row <= rows; ++row)
        for (int column = 0; column <= columns; ++column) corners.push_back(cornerAt(column, row));
    const auto at = [&](int column, int row) { return corners[size_t(row * (columns + 1) + column)]; };
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            part.AddFan({at(column, row), at(column, row + 1), at(column + 1, row + 1), at(column + 1, row)}, material);
}

void AddBall(Part& part, const std::string& material, const Vec& centre, double radius) {
    constexpr int kColumns = 20, kRows = 10;
    AddGrid(part, material, kColumns, kRows, [&](int column, int row) {
        const double down = kFullTurn / 2 * row / kRows;
        return Corner{centre +
                      (Around(kFullTurn * column / kColumns) * std::sin(down) + Vec{0, std::cos(down), 0}) * radius};
    });
}
