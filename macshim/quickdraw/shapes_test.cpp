#include <ctime>
#include <random>

#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/testing/world.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/testing/pascal_string.h"
#include "platform/testing/temporary_folder.h"

struct Shapes : QuickDrawTest {};

TEST_F(Shapes, LookRightInEveryVerbAndPen) {
    TestWorld world(420, 300);
    const RGBColor red = {0xDDDD, 0x3333, 0x2222}, paper = {0xEEEE, 0xEEEE, 0xDDDD}, white = {0xFFFF, 0xFFFF, 0xFFFF};
    for (int row = 0; row < 5; ++row) {
        PenNormal();
        if (row == 1) PenSize(4, 3);
        if (row == 2) PenSize(3, 6), PenPat(&kGrayPattern);
        RGBForeColor(&red);
        RGBBackColor(row == 3 ? &paper : &white);
        const auto place = [&](int column) {
            return Rect{int16_t(6 + row * 58), int16_t(6 + column * 68), int16_t(56 + row * 58),
                        int16_t(66 + column * 68)};
        };
        const PolyHandle star = OpenPoly();
        for (const Point pt : {Point{0, 30}, {50, 12}, {18, 58}, {18, 2}, {50, 48}, {0, 30}}) {
            if (pt == Point{0, 30} && PointCount(**star) == 0)
                MoveTo(pt.h, pt.v);
            else
                LineTo(pt.h, pt.v);
        }
        ClosePoly();
        OffsetPoly(star, place(4).left, place(4).top);
        Rect r[6];
        for (int i = 0; i < 6; ++i) r[i] = place(i);
        if (row < 3) {
            FrameRect(&r[0]), FrameOval(&r[1]), FrameRoundRect(&r[2], 24, 18), FrameArc(&r[3], 30, 250),
                FramePoly(star);
            MoveTo(r[5].left, r[5].top), LineTo(int16_t(r[5].right - 10), int16_t(r[5].bottom - 10));
            MoveTo(r[5].left, r[5].bottom - 10), Line(40, -30);
        } else if (row == 3) {
            for (const Rect& place : r) EraseRect(&place);
            PaintRect(&r[0]), PaintOval(&r[1]), PaintRoundRect(&r[2], 24, 18), PaintArc(&r[3], 30, 250),
                PaintPoly(star);
            FillOval(&r[5], &kLightGrayPattern);
        } else {
            PaintRect(&r[0]);
            InvertOval(&r[0]), InvertOval(&r[1]), InvertRoundRect(&r[2], 24, 18), InvertArc(&r[3], 30, 250),
                InvertPoly(star);
            FillRoundRect(&r[5], 30, 30, &kDarkGrayPattern);
        }
        KillPoly(star);
    }
    world.Save("quickdraw_shapes", 3);
    EXPECT_EQ(host::testing::DifferenceFromStored("quickdraw_shapes", world.Row(0), world.pixels.width,
                                                  world.pixels.height, world.pixels.rowBytes / 4),
              "");
}

TEST_F(Shapes, MixPixelsWhereAProgramWantsModesExact) {
    const auto middle = [](bool exact, int16_t mode) {
        SetLibraryOptions(kOptionFoldedWorlds, 0);  // a world of 32 bits
        TestWorld world(20, 20);
        SetLibraryOptions(kOptionFoldedWorlds, uint32_t(exact) * kOptionFoldedWorlds);
        const RGBColor blue = {0, 0, 0xFFFF}, half = {0x8000, 0x8000, 0x8000};
        RGBForeColor(&blue), OpColor(&half), PenMode(mode);
        const Rect r = {5, 5, 15, 15};
        PaintOval(&r);
        EXPECT_EQ(world.At(5, 5), 0xFFFFFFu) << "outside the oval";
        const uint32_t inOval = world.At(10, 10);
        const Rect corner = {16, 16, 20, 20};
        PaintRect(&corner);
        EXPECT_EQ(world.At(18, 18), inOval);
        PenSize(3, 3), MoveTo(0, 16), LineTo(10, 16);
        EXPECT_EQ(world.At(5, 17), inOval) << "lines, too";
        TextMode(mode), TextSize(20), MoveTo(0, 4), DrawChar('H');
        EXPECT_EQ(exact, world.Count(0x0000FF) == 0 || mode == adMin) << "and letters";
        return inOval;
    };
    EXPECT_EQ(middle(false, blend), 0x0000FFu);
    const uint32_t mixed = middle(true, blend);
    EXPECT_NEAR(int(mixed >> 16), 0x7F, 1);
    EXPECT_EQ(mixed & 0xFF, 0xFFu);
    EXPECT_EQ(middle(true, adMin), 0x0000FFu);
    SetLibraryOptions(kOptionFoldedWorlds, 0);
}

TEST_F(Shapes, FramesJoinThePolygonThatIsRecorded) {
    TestWorld world(20, 20);
    const Rect r = {2, 3, 12, 13};
    const PolyHandle poly = OpenPoly();
    FrameRect(&r);
    ClosePoly();
    EXPECT_EQ(world.Count(0), 0);
    PaintPoly(poly);
    EXPECT_EQ(world.Count(0), 100);
    KillPoly(poly);
}

TEST_F(Shapes, ScrollWithinTheirRectangle) {
    TestWorld world(20, 20);
    const Rect mark = {4, 4, 8, 8}, area = {0, 0, 10, 10};
    PaintRect(&mark);
    const RgnHandle uncovered = NewRgn();
    ScrollRect(&area, 4, -2, uncovered);
    EXPECT_EQ(world.Count(0x000000), 2 * 4) << "the rest went over the edge";
    EXPECT_EQ(world.At(8, 2), 0x000000u);
    EXPECT_EQ(world.At(9, 5), 0x000000u);
    EXPECT_EQ(world.At(10, 2), 0xFFFFFFu);
    EXPECT_TRUE(PtInRgn({5, 3}, uncovered) && PtInRgn({9, 9}, uncovered));
    EXPECT_FALSE(PtInRgn({5, 5}, uncovered));
    DisposeRgn(uncovered);
}

TEST_F(Shapes, IconsAreDrawnWhole) {
    TestWorld world(64, 64);
    const Handle icon = NewHandleClear(128);
    std::memset(*icon, 0xFF, 4);  // its top row
    const Rect twice = {0, 0, 64, 64};
    PlotIcon(&twice, icon);
    EXPECT_EQ(world.Count(0x000000), 2 * 64);
    EXPECT_EQ(world.At(63, 1), 0x000000u);

    const Handle cut = NewHandleClear(64);
    PlotIcon(&twice, cut);
    EXPECT_EQ(world.Count(0x000000), 2 * 64) << "a damaged icon draws nothing";
    DisposeHandle(icon), DisposeHandle(cut);
    const Rect empty = {};
    EXPECT_EQ(PlotIconID(&empty, 0, 0, 128), -1);
    EXPECT_EQ(PlotIconID(&twice, 0, 0, 128), -1000) << "there is no such icon";
}

namespace {

// The fields of a stored record, one after the other.
struct Record {
    template <typename... Values>
    Record& Add(Values... values) {
        (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
        return *this;
    }
    Record& AddPixMap(int16_t side, int32_t tableOffset) {
        return Add(int32_t(0), int16_t(side | 0x8000), Rect{0, 0, side, side}, int16_t(0), int16_t(0), int32_t(0),
                   Fixed(72 << 16), Fixed(72 << 16), int16_t(0), int16_t(8), int16_t(1), int16_t(8), int32_t(0),
                   tableOffset, int32_t(0));
    }
    Record& AddRedAndBlue() {
        return Add(int32_t(77), int16_t(0), int16_t(1), int16_t(0), RGBColor{0xFFFF, 0, 0}, int16_t(1),
                   RGBColor{0, 0, 0xFFFF});
    }
    Record& AddStripes(int side) {
        for (int i = 0; i < side * side; ++i) Add(int8_t(i / side % 2));
        return *this;
    }
    void Store(ResType type) const {
        Handle handle = nullptr;
        PtrToHand(bytes.data(), &handle, Size(bytes.size()));
        AddResource(handle, type, 1, nullptr);
    }

    std::string bytes;
};

}  // namespace

TEST_F(Shapes, IconsAndPatternsFromResourcesHaveTheirColours) {
    const host::TemporaryFolder folder;
    CreateResFile(PString(folder.Windows("icons")));
    const int16_t file = OpenResFile(PString(folder.Windows("icons")));
    Record icon, pattern;
    icon.AddPixMap(8, 0);
    for (int i = 0; i < 2; ++i) icon.Add(int32_t(0), int16_t(2), Rect{0, 0, 8, 8});
    icon.Add(int32_t(0));
    for (int i = 0; i < 8; ++i) icon.Add(uint16_t(0x003C));  // the four columns in the middle
    for (int i = 0; i < 8; ++i) icon.Add(uint16_t(0x003C));
    icon.AddRedAndBlue().AddStripes(8).Store('cicn');
    pattern.Add(int16_t(1), int32_t(28), int32_t(78), int32_t(0), int16_t(-1), int32_t(0), kGrayPattern);
    pattern.AddPixMap(16, 78 + 256).AddStripes(16).AddRedAndBlue().Store('ppat');

    TestWorld world(32, 32);
    const CIconHandle colours = GetCIcon(1);
    ASSERT_TRUE(colours);
    const Rect place = {4, 4, 12, 12}, all = {0, 0, 32, 32};
    PlotCIcon(&place, colours);
    EXPECT_EQ(world.Count(0xFF0000), 4 * 4);
    EXPECT_EQ(world.Count(0x0000FF), 4 * 4);
    EXPECT_EQ(world.At(6, 4), 0xFF0000u);
    DisposeCIcon(colours);

    const PixPatHandle stripes = GetPixPat(1);
    ASSERT_TRUE(stripes);
    FillCRect(&all, stripes);
    EXPECT_EQ(world.Count(0xFF0000), 16 * 32);
    EXPECT_EQ(world.At(9, 1), 0x0000FFu);
    DisposePixPat(stripes);

    // Cut short, they are no icons and no patterns.
    Record{icon.bytes.substr(0, 120)}.Store('cicn'), Record{pattern.bytes.substr(0, 90)}.Store('ppat');
    for (const ResType type : {ResType('cicn'), ResType('ppat')}) {
        const Handle whole = GetResource(type, 1);
        RemoveResource(whole), DisposeHandle(whole);
    }
    EXPECT_FALSE(GetCIcon(1));
    EXPECT_FALSE(GetPixPat(1));

    // Without a one-bit image, which has a size all the same, an icon has its colours.
    const size_t rowBytesOfImage = 50 + 14 + 4, rowsOfImage = 82 + 16;
    Record colourful{icon.bytes};
    colourful.bytes.erase(rowsOfImage, 16).replace(rowBytesOfImage, 2, 2, '\0');
    const auto removeAll = [] {
        for (Handle stored; (stored = GetResource('cicn', 1));) RemoveResource(stored), DisposeHandle(stored);
    };
    removeAll();
    colourful.Store('cicn');
    const CIconHandle plain = GetCIcon(1);
    EraseRect(&all), PlotCIcon(&place, plain), DisposeCIcon(plain);
    EXPECT_EQ(world.Count(0xFF0000), 4 * 4);
    removeAll();

    // Damaged, they are drawn somehow or not at all.
    std::mt19937 random(3);
    for (int round = 0; round < 500; ++round) {
        Record damaged{icon.bytes};
        for (int i = 0; i < 2; ++i) damaged.bytes[random() % 120] = char(random());
        damaged.Store('cicn');
        const CIconHandle drawn = GetCIcon(1);
        PlotCIcon(&place, drawn), DisposeCIcon(drawn);
        const Handle whole = GetResource('cicn', 1);
        RemoveResource(whole), DisposeHandle(whole);
    }
    CloseResFile(file);
}

// Shapes and copies may reach far beyond what can be seen: only that takes time.
TEST_F(Shapes, CostAsMuchAsIsSeenOfThem) {
    TestWorld world(40, 40);
    const std::clock_t start = std::clock();
    const Rect huge = {-16000, -16000, 16000, 16000}, all = {0, 0, 40, 40};
    const PolyHandle comb = OpenPoly();
    for (int16_t x = -16000; x < 16000; x += 40)
        MoveTo(x, -16000), LineTo(x, 16000), LineTo(x + 20, 16000), LineTo(x + 20, -16000);
    ClosePoly();
    PaintPoly(comb);
    EXPECT_EQ(world.Count(0), 20 * 40);
    PenMode(addMax), PaintPoly(comb), PenNormal();
    EraseRect(&all);
    PaintArc(&huge, 90, 90);
    EXPECT_EQ(world.Count(0), 40 * 40);
    EraseRect(&all);
    TestWorld source(8, 8);
    const Rect eight = {0, 0, 8, 8};
    PaintRect(&eight);
    SetPort(world.port);
    CopyBits(source.Bits(), world.Bits(), &eight, &huge, adMin, nullptr);
    EXPECT_EQ(world.Count(0), 40 * 40);
    KillPoly(comb);
    EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 2);
}

TEST_F(Shapes, ThinPensFramePolygonsAsThinAsLines) {
    TestWorld world(50, 50);
    const PolyHandle edge = OpenPoly();
    MoveTo(0, 0), LineTo(40, 40);
    ClosePoly();
    FramePoly(edge), KillPoly(edge);
    EXPECT_EQ(world.Count(0), 40);
}
