#include "tavex/ui/manager/layout.h"

#include "tavex/ui/toolkit/canvas.h"

InterfaceLayout LayOutInterface(int32_t width, int32_t height, bool isLibraryOpen) {
    constexpr int32_t kGap = 4, kLeftColumn = 170, kViewTop = 66, kToolsWidth = 410, kToolsHeight = 40;
    constexpr int32_t kBars = 3, kBarWidth = 464, kBarHeight = 32;

    const int32_t left = kLeftColumn + kGap, right = width - kLibraryWidth - kGap, middle = (left + right) / 2;
    const int32_t barsInRow = std::clamp((right - left + kGap) / (kBarWidth + kGap), 1, kBars);
    const int32_t rows = (kBars + barsInRow - 1) / barsInRow, barsTop = height - rows * (kBarHeight + kGap);
    const auto bar = [&](int32_t index) {
        const int32_t row = index / barsInRow, count = std::min(barsInRow, kBars - row * barsInRow);
        const int32_t first = middle - (count * (kBarWidth + kGap) - kGap) / 2;
        return RectAt(first + index % barsInRow * (kBarWidth + kGap), barsTop + row * (kBarHeight + kGap), kBarWidth,
                      kBarHeight);
    };

    InterfaceLayout layout = {
        .camera = {kGap, 22, kLeftColumn, 198},
        .light = {kGap, 220, kLeftColumn, 352},
        .slots = {kGap, 374, kLeftColumn, 428},
        .dials = {width - kLibraryWidth, 22, width - kGap, height - kGap},
        .tools = RectAt(middle - kToolsWidth / 2, kGap, kToolsWidth, kToolsHeight),
        .selection = bar(0),
        .styles = bar(1),
        .animation = bar(2),
        .viewArea = {left, kViewTop, right, barsTop - kGap},
        .middle = middle,
    };
    // Where the view leaves room for them, the dials stand beside the library.
    const int32_t viewRight = middle + layout.viewArea.Height() * 4 / 3 / 2;
    if (isLibraryOpen && viewRight + kLibraryWidth <= layout.dials.left) {
        layout.dials.Offset(-kLibraryWidth - kGap, 0);
        layout.dials.bottom = layout.viewArea.bottom;
        layout.viewArea.right = layout.dials.left - kGap;
    }
    return layout;
}
