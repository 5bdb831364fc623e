// How a large view is cut into pages: columns and rows of their own sizes, in the units of the printer.
#pragma once

#include <cstdint>
#include <vector>

#include "classlib/geometry.h"

struct PageCell {
    int row = 0, column = 0;  // from 1

    bool operator==(const PageCell&) const = default;
};

class PageGrid {
  public:
    bool IsPaginated() const { return !columnWidths.empty() && !rowHeights.empty(); }
    int Rows() const { return int(rowHeights.size()); }
    int Columns() const { return int(columnWidths.size()); }
    void ClearPagination() { columnWidths.clear(), rowHeights.clear(); }
    void SetUniform(int rows, int columns, int32_t pageWidth, int32_t pageHeight);

    // Columns and rows count from 1. One that is not there yet is added behind the last.
    void SetColumnWidth(int column, int32_t width) { SetSize(columnWidths, column, width); }
    void SetRowHeight(int row, int32_t height) { SetSize(rowHeights, row, height); }
    void SetAllColumnWidths(int32_t width) { std::ranges::fill(columnWidths, width); }
    void SetAllRowHeights(int32_t height) { std::ranges::fill(rowHeights, height); }
    // The column or row ends at this place of the view.
    void SetColumnBreak(int column, int32_t position) { SetColumnWidth(column, position - Sum(columnWidths, column)); }
    void SetRowBreak(int row, int32_t position) { SetRowHeight(row, position - Sum(rowHeights, row)); }

    // Pages count from 1, column by column or row by row; the grid must not be empty.
    void SetPageOrder(bool byColumns) { downFirst = byColumns; }
    PageCell PageToCell(int page) const;
    LongPt PageOrigin(int page) const;
    LongRect PageRect(int page) const;

  private:
    static void SetSize(std::vector<int32_t>& sizes, int number, int32_t size);
    static int32_t Sum(const std::vector<int32_t>& sizes, int number);  // of those before it

    std::vector<int32_t> columnWidths, rowHeights;
    bool downFirst = true;
};
