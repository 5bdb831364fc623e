#include "tavex/app/output/page_grid.h"

#include <gtest/gtest.h>

TEST(PageGrid, CutsAViewIntoPagesDownOrAcross) {
    PageGrid grid;
    EXPECT_FALSE(grid.IsPaginated());
    grid.SetUniform(2, 3, 100, 50);
    grid.SetColumnBreak(1, 80);
    grid.SetColumnBreak(2, 200);
    const struct {
        bool downFirst;
        int page;
        PageCell cell;
        LongRect part;  // top, left, bottom, right
    } cases[] = {
        {true, 3, {1, 2}, {0, 80, 50, 200}},
        {true, 4, {2, 2}, {50, 80, 100, 200}},
        {false, 3, {1, 3}, {0, 200, 50, 300}},
        {false, 4, {2, 1}, {50, 0, 100, 80}},
    };
    for (const auto& c : cases) {
        grid.SetPageOrder(c.downFirst);
        EXPECT_EQ(grid.PageToCell(c.page), c.cell) << c.page;
        EXPECT_EQ(grid.PageRect(c.page), c.part) << c.page;
    }
}
