#include "macshim/quickdraw/testing/world.h"

namespace {

struct Regions : QuickDrawTest {};

// Disposes of itself.
struct Rgn {
    explicit Rgn(Rect r = {}) { RectRgn(handle, &r); }
    ~Rgn() { DisposeRgn(handle); }
    Rgn(const Rgn&) = delete;
    operator RgnHandle() const { return handle; }
    Rect Box() const { return (*handle)->rgnBBox; }
    RgnHandle handle = NewRgn();
};

int Pixels(RgnHandle region) {
    int count = 0;
    const Rect box = (*region)->rgnBBox;
    for (int16_t v = box.top; v < box.bottom; ++v) {
        for (int16_t h = box.left; h < box.right; ++h) count += PtInRgn({v, h}, region);
    }
    return count;
}

}  // namespace

TEST_F(Regions, CombineAndStayRectanglesWherePossible) {
    const Rgn a({0, 0, 10, 10}), b({5, 5, 15, 15}), result;
    struct {
        void (*combine)(RgnHandle, RgnHandle, RgnHandle);
        int pixels;
        Rect box;
        RegionForm form;
    } cases[] = {{SectRgn, 25, {5, 5, 10, 10}, RegionForm::Rectangle},
                 {UnionRgn, 175, {0, 0, 15, 15}, RegionForm::Host},
                 {DiffRgn, 75, {0, 0, 10, 10}, RegionForm::Host},
                 {XorRgn, 150, {0, 0, 15, 15}, RegionForm::Host}};
    for (const auto& c : cases) {
        c.combine(a, b, result);
        EXPECT_EQ(Pixels(result), c.pixels);
        EXPECT_EQ(result.Box(), c.box);
        EXPECT_EQ(FormOf(result), c.form);
    }
    SectRgn(result, a, a);
    UnionRgn(a, Rgn({5, 5, 10, 10}), a);
    EXPECT_EQ(FormOf(a), RegionForm::Rectangle) << "a rectangle again";
    DiffRgn(a, a, result);
    EXPECT_TRUE(EmptyRgn(result));
    EXPECT_EQ(result.Box(), Rect{});
}

TEST_F(Regions, MoveAndScaleWithTheirShape) {
    const Rgn ring({0, 0, 20, 20}), hole({5, 5, 15, 15});
    DiffRgn(ring, hole, ring);
    OffsetRgn(ring, 100, 50);
    EXPECT_EQ(ring.Box(), (Rect{50, 100, 70, 120}));
    EXPECT_FALSE(PtInRgn({60, 110}, ring));
    const Rect from = {50, 100, 70, 120}, to = {0, 0, 40, 60};
    MapRgn(ring, &from, &to);
    EXPECT_EQ(Pixels(ring), 40 * 60 - 20 * 30);
    const Rgn copy;
    CopyRgn(ring, copy);
    EXPECT_TRUE(EqualRgn(ring, copy));
    InsetRgn(copy, -5, -5);
    EXPECT_EQ(copy.Box(), (Rect{-5, -5, 45, 65}));
    const Rect empty = {20, 20, 20, 30}, inHole = {15, 20, 25, 40};
    EXPECT_FALSE(RectInRgn(&empty, ring));
    EXPECT_FALSE(RectInRgn(&inHole, ring));
}

TEST_F(Regions, AreRecordedFromLinesAndFrames) {
    TestWorld world(60, 60);
    const auto square = [](int16_t low, int16_t high) {
        MoveTo(low, low), LineTo(high, low), LineTo(high, high), LineTo(low, high), LineTo(low, low);
    };
    OpenRgn();
    square(0, 40), square(10, 30);
    for (int16_t i = 0; i < 25; ++i)
        square(int16_t(12 + i % 5 * 3), int16_t(13 + i % 5 * 3));  // many parts, each once more a hole
    const Rect frame = {50, 50, 55, 55};
    FrameRect(&frame);
    FrameArc(&frame, 0, 90);
    const Rgn region;
    CloseRgn(region);
    EXPECT_EQ(Pixels(region), 1600 - 400 + 25 + 5);
    EXPECT_EQ(world.Count(0), 0) << "nothing was drawn";
    PaintRgn(region);
    EXPECT_EQ(world.Count(0), 1600 - 400 + 25 + 5);
}

TEST_F(Regions, ComeFromOneBitImages) {
    uint8_t rows[] = {0x80, 0x00, 0xF0, 0x00};
    const BitMap bits = {reinterpret_cast<Ptr>(rows), 2, {10, 20, 12, 30}};
    const Rgn region, other({0, 0, 100, 21});
    EXPECT_EQ(BitMapToRegion(region, &bits), 0);
    EXPECT_EQ(region.Box(), bits.bounds);
    EXPECT_EQ(Pixels(region), 5);
    const Rgn copy;
    CopyRgn(region, copy);
    SectRgn(copy, other, copy);
    EXPECT_EQ(Pixels(copy), 2);
    PixMap deep;
    SetPixelFormat(deep, 8);
    deep.baseAddr = reinterpret_cast<Ptr>(rows), deep.rowBytes = int16_t(0x8002), deep.bounds = {0, 0, 2, 2};
    EXPECT_EQ(BitMapToRegion(region, &deep), -148);
    EXPECT_EQ(Pixels(region), 5) << "unchanged";
}

TEST_F(Regions, ClipWhatIsDrawn) {
    TestWorld world(20, 20);
    const Rect all = {0, 0, 20, 20};
    const Rgn ring(all), hole({5, 5, 15, 15});
    DiffRgn(ring, hole, ring);
    SetClip(ring);
    PaintRect(&all);
    EXPECT_EQ(world.Count(0), 300);
    const Rect nothing = {};
    ClipRect(&nothing);
    InvertRect(&all);
    EXPECT_EQ(world.Count(0), 300);
    SetOrigin(10, 10);
    const Rect moved = {10, 10, 12, 12};
    ClipRect(&moved);
    EraseRect(&all);
    EXPECT_EQ(world.Count(0), 296);
}
