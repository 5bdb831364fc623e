#include "tavex/scene/dragging/drag_trail.h"

#include <gtest/gtest.h>

namespace {

// Ten strides to the right, then ten up.
DragTrail Corner() {
    DragTrail trail;
    for (int i = 0; i <= 10; ++i) trail.Add({{float(i), 0, 0}, {}, {}});
    for (int i = 1; i <= 10; ++i) trail.Add({{10, float(i), 0}, {}, {}});
    return trail;
}

TEST(DragTrail, LeadsBackStrideByStride) {
    DragTrail trail = Corner();
    for (float y = 9; y > 0; --y) {
        ASSERT_TRUE(trail.GoBackTo({10.1f, y - 0.1f, 0}, 1)) << "no stride is left out, or a part would leap";
        EXPECT_EQ(trail.Last().place.y, y);
    }
}

TEST(DragTrail, TellsWhoComesBackFromWhoGoesOn) {
    const struct {
        const char* what;
        Vector3 from, next, last;
    } cases[] = {
        {"goes on", {10, 10, 0}, {10, 11, 0}, {10, 10, 0}},
        {"crosses the way", {5, 1, 0}, {5, 0, 0}, {5, 1, 0}},
        {"comes back to the way", {6, 0.5f, 0}, {5, 0.4f, 0}, {5, 0, 0}},
        {"comes to the start from another side", {0, 1.5f, 0}, {0, 0.5f, 0}, {0, 0, 0}},
    };
    for (const auto& c : cases) {
        DragTrail trail = Corner();
        if (c.from != trail.Last().place) trail.Add({c.from, {}, {}});
        trail.GoBackTo(c.next, 1);
        EXPECT_EQ(trail.Last().place, c.last) << c.what;
    }
}

TEST(DragTrail, MovesToWhereTheEndWas) {
    DragTrail trail;
    trail.Add({{1, 0, 0}, {}, {}});
    trail.Add({{5, 0, 0}, {2, 0, 0}, {}});
    for (int i = 0; i < 2; ++i) trail.MoveToEnds();
    EXPECT_EQ(trail.First().place.x, 1);
    EXPECT_EQ(trail.Last().place.x, 3);
}

}  // namespace
