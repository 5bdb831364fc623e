#include "macshim/quickdraw/rectangles.h"

#include <gtest/gtest.h>

TEST(Rectangles, IntersectAndInset) {
    Rect a = {0, 0, 10, 10}, b = {10, 0, 20, 10}, both = {1, 1, 1, 1};
    EXPECT_FALSE(SectRect(&a, &b, &both)) << "they only touch";
    EXPECT_EQ(both, Rect{});
    b = {5, -5, 20, 5};
    EXPECT_TRUE(SectRect(&a, &b, &b)) << "into one of them";
    EXPECT_EQ(b, (Rect{5, 0, 10, 5}));
    InsetRect(&a, 6, 6);
    EXPECT_EQ(a, (Rect{6, 6, 4, 4})) << "turned inside out, not emptied";
    EXPECT_TRUE(EmptyRect(&a));
}

TEST(Rectangles, MapRoundsToTheNearest) {
    const Rect from = {0, 0, 10, 10}, to = {0, 0, 3, 3}, line = {0, 0, 0, 10}, moved = {7, 0, 7, 3};
    struct {
        int16_t h, mapped;
    } cases[] = {{5, 2}, {15, 5}, {-5, -2}, {0, 0}, {10, 3}};
    for (const auto& c : cases) {
        Point pt = {0, c.h};
        MapPt(&pt, &from, &to);
        EXPECT_EQ(pt.h, c.mapped) << c.h;
    }
    Point pt = {5, 5};
    MapPt(&pt, &line, &moved);
    EXPECT_EQ(pt.v, 7) << "no height to no height";
}

TEST(Rectangles, AnglesCountClockwiseFromTheTop) {
    const Rect r = {0, 0, 100, 200};
    struct {
        Point pt;
        int angle;
    } cases[] = {{{50, 200}, 90}, {{0, 100}, 0}, {{50, 100}, 270}, {{100, 100}, 180}, {{0, 200}, 45}, {{0, 0}, 315}};
    for (const auto& c : cases) {
        int16_t angle;
        PtToAngle(&r, c.pt, &angle);
        EXPECT_EQ(angle, c.angle) << c.pt.h << "," << c.pt.v;
    }
}

TEST(Rectangles, HexDigitsFillBytes) {
    uint8_t bytes[3] = {9, 9, 9};
    const uint8_t text[] = "\005aB12f";
    StuffHex(bytes, text);
    EXPECT_EQ(bytes[0], 0xAB);
    EXPECT_EQ(bytes[1], 0x12);
    EXPECT_EQ(bytes[2], 0xF0) << "an odd digit leaves the low half 0";
}
