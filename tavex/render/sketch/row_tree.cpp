#include "tavex/render/sketch/row_tree.h"

namespace {

SketchRow* Outermost(SketchRow* row, SketchRow* SketchRow::*side) {
    while (row && row->*side) row = row->*side;
    return row;
}

void Hang(SketchRow* row, SketchRow*& link, SketchRow* parent) {
    link = row;
    if (row) row->parent = parent;
}

}  // namespace

void RowTreeInsert(SketchRow& row, SketchRow*& root) {
    SketchRow *parent = nullptr, **link = &root;
    while (*link) {
        parent = *link;
        link = row.key < parent->key ? &parent->left : &parent->right;
        if (row.key == parent->key) break;
    }
    Hang(*link, row.right, &row);
    Hang(&row, *link, parent);
}

void RowTree::Insert(SketchRow& row) {
    RowTreeInsert(row, root);
    ++count;
}

void RowTree::RemoveRow(SketchRow& row) {
    if (&row != root && !row.parent) return;
    if (SketchRow* before = Outermost(row.left, &SketchRow::right)) Hang(row.right, before->right, before);
    SketchRow*& link = !row.parent ? root : row.parent->left == &row ? row.parent->left : row.parent->right;
    Hang(row.left ? row.left : row.right, link, row.parent);
    row.parent = row.left = row.right = nullptr;
    --count;
}

SketchRow* RowTree::First() const {
    return Outermost(root, &SketchRow::left);
}

SketchRow* RowTree::Next(const SketchRow& row) {
    if (row.right) return Outermost(row.right, &SketchRow::left);
    const SketchRow* below = &row;
    while (below->parent && below->parent->right == below) below = below->parent;
    return below->parent;
}
