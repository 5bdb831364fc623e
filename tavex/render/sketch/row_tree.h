// The rows of a picture in which strokes can still start, in the order of their random keys.
#pragma once

#include <cstdint>

struct SketchRow {
    uint32_t key = 0;
    int32_t darkest = 0, x = 0, y = 0;  // the value of its darkest pixel, and where that is
    SketchRow *parent = nullptr, *left = nullptr, *right = nullptr;
};

// Into the tree below a root that may be null. Behind an equal key the row comes before all that was there.
void RowTreeInsert(SketchRow& row, SketchRow*& root);

// Owns no row. Random keys keep it shallow without balancing.
class RowTree {
  public:
    void Insert(SketchRow& row);
    void RemoveRow(SketchRow& row);  // nothing for one that is not in it
    int32_t Count() const { return count; }

    SketchRow* First() const;  // null: there is none
    static SketchRow* Next(const SketchRow& row);

  private:
    SketchRow* root = nullptr;
    int32_t count = 0;
};
