// The one order that triangles, corners and edges are brought into.
#pragma once

#include <algorithm>
#include <vector>

// Afterwards no record's key is greater than that of the next; equal ones keep their order.
template <typename Record, typename Key>
void SortRecords(std::vector<Record>& records, Key key) {
    std::ranges::stable_sort(records, {}, key);
}
