#include "tavex/app/output/page_grid.h"

#include <algorithm>
#include <numeric>

void PageGrid::SetUniform(int rows, int columns, int32_t pageWidth, int32_t pageHeight) {
    columnWidths.assign(size_t(std::max(columns, 0)), pageWidth);
    rowHeights.assign(size_t(std::max(rows, 0)), pageHeight);
}

void PageGrid::SetSize(std::vector<int32_t>& sizes, int number, int32_t size) {
    if (number < 1) return;
    if (number > int(sizes.size()))
        sizes.push_back(size);
    else
        sizes[size_t(number - 1)] = size;
}

int32_t PageGrid::Sum(const std::vector<int32_t>& sizes, int number) {
    const auto end = sizes.begin() + std::clamp(number - 1, 0, int(sizes.size()));
    return std::accumulate(sizes.begin(), end, 0);
}

PageCell PageGrid::PageToCell(int page) const {
    const int before = page - 1;
    return downFirst ? PageCell{before % Rows() + 1, before / Rows() + 1}
                     : PageCell{before / Columns() + 1, before % Columns() + 1};
}

LongPt PageGrid::PageOrigin(int page) const {
    const PageCell cell = PageToCell(page);
    return {Sum(rowHeights, cell.row), Sum(columnWidths, cell.column)};
}

LongRect PageGrid::PageRect(int page) const {
    const PageCell cell = PageToCell(page);
    const LongPt origin = PageOrigin(page);
    return {origin.v, origin.h, Sum(rowHeights, cell.row + 1), Sum(columnWidths, cell.column + 1)};
}
