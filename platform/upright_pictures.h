// Pictures of cameras that were held on their side.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>

namespace host {

// Where the stored pixels go in the upright picture. Orientations count from 1, upright, the eight ways in which stored
// rows and columns can run; from 5 on rows are columns, and the sides change places.
struct UprightPlaces {
    uint32_t* first;
    ptrdiff_t nextInRow = 1, nextRow;

    // The step leads from a row of the upright picture to the one below it.
    UprightPlaces(uint32_t* top, ptrdiff_t step, int orientation, ptrdiff_t storedWidth, ptrdiff_t storedHeight)
        : first(top), nextRow(step) {
        const bool fromRight = orientation == 2 || orientation == 3 || orientation >= 7;
        const bool fromBottom = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
        if (orientation >= 5) std::swap(nextInRow, nextRow);
        if (fromRight) first += (storedWidth - 1) * nextInRow, nextInRow = -nextInRow;
        if (fromBottom) first += (storedHeight - 1) * nextRow, nextRow = -nextRow;
    }
};

}  // namespace host
