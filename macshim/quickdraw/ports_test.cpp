#include "macshim/quickdraw/dib_turns.h"
#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/testing/random_drawing.h"
#include "macshim/quickdraw/testing/world.h"
#include "macshim/quickdraw/wide_outlines.h"
#include "macshim/session.h"

namespace {

struct Ports : QuickDrawTest {};

}  // namespace

TEST_F(Ports, OneIsAlwaysCurrent) {
    GrafPort plain, colour;
    OpenPort(&plain);
    OpenCPort(&colour);
    GrafPtr port;
    GetPort(&port);
    EXPECT_EQ(port, &colour);
    EXPECT_TRUE(IsColorPort(&colour));
    EXPECT_FALSE(IsColorPort(&plain));
    ClosePort(&plain);
    GetPort(&port);
    EXPECT_EQ(port, &colour) << "another port was closed";
    CloseCPort(&colour);
    GetPort(&port);
    EXPECT_EQ(port, &ScreenPort);
    SetPort(&colour);
    GetPort(&port);
    EXPECT_EQ(port, &ScreenPort) << "a closed port cannot be drawn into";
}

TEST_F(Ports, ThereIsRoomFor256) {
    std::vector<std::unique_ptr<GrafPort>> ports;
    for (int i = 0; i < 256; ++i) OpenPort(ports.emplace_back(std::make_unique<GrafPort>()).get());
    EXPECT_EQ(ports.back()->patStretch, -1) << "one is the screen's";
    EXPECT_EQ(ports[254]->patStretch, 255);
    for (const auto& port : ports) ClosePort(port.get());
}

TEST_F(Ports, MapCoordinatesToTheirPixels) {
    TestWorld world(100, 100, 20, 10);
    EXPECT_EQ(MapPointToDevice({10, 20}), Point{});
    PortMapping& mapping = current.record->mapping;
    mapping = {.sourceOrigin = {0, 0}, .sourceExtent = {100, 100}, .deviceExtent = {300, 200}, .scaled = true};
    EXPECT_EQ(MapPointToDevice({10, 10}), (Point{30, 20}));
    EXPECT_EQ(MapPointToLocal({30, 20}), (Point{10, 10}));
    for (const int rotation : {0, 90, 180, 270}) {
        for (const int flips : {0, 1, 2}) {
            mapping = {.sourceOrigin = {3, 4},
                       .rotation = int16_t(rotation),
                       .flips = uint16_t(flips),
                       .rotationCentre = {5, 6}};
            EXPECT_EQ(MapPointToLocal(MapPointToDevice({17, 9})), (Point{17, 9})) << rotation << " " << flips;
        }
    }
    mapping = {.sourceOrigin = {10, 20}};
}

TEST_F(Ports, APenSweepsItsRectangle) {
    const std::vector<host::POINT> line = {{0, 2}, {0, 0}, {13, 0}, {13, 2}}, dot = {{9, 5}, {9, 7}, {6, 7}, {6, 5}};
    EXPECT_EQ(SweptOutline({{0, 0}, {0, 10}}, {2, 3}), line);
    EXPECT_EQ(SweptOutline({{5, 6}, {5, 6}}, {2, 3}), dot);
}

TEST_F(Ports, PenStatesComeBack) {
    TestWorld world(10, 10);
    const PixPatHandle pattern = NewPixPat();
    const RGBColor red = {0xFFFF, 0, 0};
    MakeRGBPat(pattern, &red);
    PenSize(3, 2), PenMode(50), PenPixPat(pattern), MoveTo(4, 5);
    PenState state;
    GetPenState(&state);
    PenNormal();
    SetPenState(&state);
    EXPECT_EQ(world.port->pnPixPat, pattern);
    EXPECT_EQ(world.port->pnMode, 42);
    EXPECT_EQ(world.port->pnSize, (Point{2, 3}));
    PenNormal();
    PenPixPat(pattern);
    const Rect r = {0, 0, 2, 2};
    PaintRect(&r);
    EXPECT_EQ(world.Count(0xFF0000), 4);
    PenPat(&kBlackPattern);
    DisposePixPat(pattern);
}

TEST_F(Ports, SelectionsChangeColoursBothWays) {
    TestWorld world(10, 10);
    const RGBColor red = {0xFFFF, 0, 0}, highlight = {0x1F1F, 0x7A7A, 0x8787};
    const Rect all = {0, 0, 10, 10}, dot = {2, 2, 4, 4};
    RGBForeColor(&red), PaintRect(&dot), HiliteColor(&highlight);
    for (const uint32_t ground : {0x1F7A87u, 0xFFFFFFu}) {
        *toolboxGlobals.HiliteMode &= 0x7F;
        InvertRect(&all);
        EXPECT_EQ(world.At(0, 0), ground);
        EXPECT_EQ(world.At(2, 2), 0xFF0000u) << "only the background takes part";
    }
    InvertRect(&all);
    EXPECT_EQ(world.At(2, 2), 0x00FFFFu) << "it lasts for one call";
}

TEST_F(Ports, SelectionsOfFewColoursAreMarkedAndUnmarked) {
    const HighlightValues values = {5, 7, 9};
    for (const int depth : {8, 16}) {
        struct : host::BITMAPINFO {
            host::RGBQUAD otherColours[255];
        } info{};
        info.bmiHeader = {.biWidth = 4, .biHeight = -1, .biBitCount = host::WORD(depth)};
        void* bits = nullptr;
        const host::HBITMAP bitmap = host::CreateDIBSection(nullptr, &info, host::DIB_RGB_COLORS, &bits, nullptr, 0);
        ASSERT_TRUE(bitmap);
        const auto row = [&] {
            std::vector<int> found;
            for (int x = 0; x < 4; ++x) found.push_back(static_cast<uint8_t*>(bits)[x * depth / 8]);
            return found;
        };
        for (int x = 0; x < 4; ++x) static_cast<uint8_t*>(bits)[x * depth / 8] = std::array<uint8_t, 4>{5, 0, 3, 5}[x];
        *toolboxGlobals.HiliteMode |= 0x40;
        SwapPixelValues(bitmap, values);
        EXPECT_EQ(row(), (std::vector{7, 9, 3, 7})) << depth;
        *toolboxGlobals.HiliteMode &= ~0x40;
        for (int again = 0; again < 2; ++again) {
            SwapPixelValues(bitmap, values);
            EXPECT_EQ(row(), (std::vector{5, 0, 3, 5})) << depth;
        }
        host::DeleteObject(bitmap);
    }
}

TEST_F(Ports, ProgramsOwnPixelsAreDrawnInto) {
    GrafPort port;
    OpenPort(&port);
    uint8_t rows[8 * 2] = {};
    const BitMap bits = {reinterpret_cast<Ptr>(rows), 2, {0, 0, 8, 16}};
    SetPortBits(&bits);
    const Rect r = {1, 3, 3, 9};
    PaintRect(&r);
    EXPECT_EQ(rows[2], 0x1F);
    EXPECT_EQ(rows[3], 0x80);
    EXPECT_EQ(rows[6], 0);
    ClosePort(&port);
}

TEST_F(Ports, DrawAlikeIntoPixelsOfEveryDepth) {
    RandomDrawing draw(RandomDrawing::BlackAndWhite);
    const Rect all = {0, 0, 80, 80};
    for (uint32_t round = 0; round < 200; ++round) {
        TestWorld expected(80, 80);
        draw(round);
        for (const int depth : {1, 8, 16}) {
            std::vector<char> rows(size_t(ToolboxRowBytes(80, depth) * 80));
            PixMap map;
            SetPixelFormat(map, depth);
            map.baseAddr = rows.data(), map.bounds = all;
            map.rowBytes = int16_t(ToolboxRowBytes(80, depth) | (depth > 1 ? 0x8000 : 0));
            map.pmTable = depth == 8 ? GetCTable(8) : nullptr;
            GrafPort port;
            if (depth == 1) {
                OpenPort(&port);
                SetPortBits(&map);
            } else {
                OpenCPort(&port);
                PixMap* pixels = &map;
                const PixMapHandle own = port.portPixMap;
                SetPortPix(&pixels);
                port.portPixMap = own;  // the port's own again when it closes
            }
            EraseRect(&all);
            draw(round);
            depth == 1 ? ClosePort(&port) : CloseCPort(&port);
            TestWorld result(80, 80);
            CopyBits(&map, result.Bits(), &all, &all, srcCopy, nullptr);
            ASSERT_EQ(result.Pixels(), expected.Pixels()) << "round " << round << ", " << depth << " bits";
            DisposeCTable(map.pmTable);
        }
    }
}

TEST_F(Ports, OffscreenDrawingShowsWhenItIsFinished) {
    TestWorld world(20, 20);
    const Rect part = {5, 5, 15, 15}, inner = {7, 7, 9, 9};
    EXPECT_EQ(MSH_BeginOffScreen(true, &part), 1);
    EXPECT_EQ(MSH_BeginOffScreen(true, &part), 0) << "one at a time";
    PaintRect(&inner);
    EXPECT_EQ(world.Count(0), 0);
    MSH_EndOffScreen(true, false, srcCopy);
    EXPECT_EQ(world.Count(0), 4);
    EXPECT_EQ(world.At(7, 7), 0u);
    MSH_BeginOffScreen(true, &part);
    PaintRect(&part);
    MSH_EndOffScreen(false, false, srcCopy);
    EXPECT_EQ(world.Count(0), 4) << "thrown away";
}

TEST_F(Ports, BitmapsTurnPackAndUnpack) {
    TestWorld world(6, 4);
    const Rect corner = {0, 0, 1, 2};
    PaintRect(&corner);
    const PixMapHandle pixels = MSH_NewDDBPixMap(MSH_CopyBM((*world.port->portPixMap)->pmBitmap), nullptr);
    const auto blackAt = [](PixMapHandle image, int x, int y) {
        host::PixelBlock block;
        host::GetBitmapPixels((*image)->pmBitmap, &block);
        uint32_t pixel;
        std::memcpy(&pixel, static_cast<char*>(block.topRow) + y * block.rowBytes + x * 4, 4);
        return (pixel & 0xFFFFFF) == 0;
    };
    EXPECT_EQ(MSH_OffScreenRotate(pixels, 90), 1);
    EXPECT_EQ((*pixels)->bounds, (Rect{0, 0, 6, 4}));
    EXPECT_TRUE(blackAt(pixels, 3, 0) && blackAt(pixels, 3, 1));
    EXPECT_EQ(MSH_OffScreenFlip(pixels, 1), 1);
    EXPECT_TRUE(blackAt(pixels, 0, 0) && !blackAt(pixels, 3, 0));
    const Handle packed = MSH_PackPixMap(pixels);
    const PixMapHandle again = MSH_UnpackPixMap(packed);
    ASSERT_TRUE(again);
    EXPECT_TRUE(blackAt(again, 0, 1) && !blackAt(again, 1, 1));
    SetHandleSize(packed, GetHandleSize(packed) - 1);
    EXPECT_FALSE(MSH_UnpackPixMap(packed)) << "cut short";
    DisposeHandle(packed), DisposePixMap(pixels), DisposePixMap(again);
}

TEST_F(Ports, ColoursFindTheirPlaceInATable) {
    const CTabHandle table = GetCTable(8);
    const RGBColor black = {}, exact = {0xFFFF, 0x9999, 0x3333};
    EXPECT_EQ(FindColorIndex(table, black), 255);
    EXPECT_EQ((*table)->ctTable[FindColorIndex(table, exact)].rgb, exact);
    EXPECT_FALSE(GetCTable(2));
    DisposeCTable(table);
    for (const RGBColor colour : {exact, RGBColor{0x1234, 0x8888, 0xFEDC}, RGBColor{0xFFFF, 0, 0}}) {
        HSVColor hsv;
        RGBColor back;
        RGB2HSV(&colour, &hsv), HSV2RGB(&hsv, &back);
        EXPECT_NEAR(back.red, colour.red, 40);
        EXPECT_NEAR(back.green, colour.green, 40);
        EXPECT_NEAR(back.blue, colour.blue, 40);
    }
}

TEST_F(Ports, CursorsAreConvertedOnce) {
    InitCursorTable();
    EXPECT_EQ(GetStandardCursor(kCrossCursor)->hotSpot, (Point{-1, 0x02FF}));
    Cursor cursor;
    cursor.data[0] = 0x80, cursor.mask[0] = 0xC0;
    cursor.hotSpot = {3 << 8, 5 << 8};  // as stored
    const host::HCURSOR made = MSH_DrovixCursor(1, 0, &cursor, 1, 1);
    EXPECT_EQ(made->hotSpot, (host::POINT{5, 3}));
    EXPECT_EQ(made->pixels[0], 0xFF000000u);
    EXPECT_EQ(made->pixels[1], 0xFFFFFFFFu);
    EXPECT_EQ(made->pixels[2], 0u);
    EXPECT_EQ(cursor.hotSpot.v & 0xFF00, 0xFF00) << "the record stands for it now";

    Cursor copy = cursor;
    MSH_DrovixCursor(1, 0, &copy, 0, 1);
    EXPECT_EQ(copy.hotSpot, (Point{3 << 8, 5 << 8})) << "back to the stored form";
    MSH_DrovixCursor(0, 0, &cursor, 0, 0);
    FreeCursors();
}

TEST_F(Ports, WorldsLeaveTheColoursOfTheMainDevice) {
    const Rect bounds = {0, 0, 4, 4};
    const CTabHandle colours = MainDeviceColors();
    const Size size = GetHandleSize(reinterpret_cast<Handle>(colours));
    const GDHandle other = NewGDevice(-1, 0);
    for (const bool folded : {true, false}) {
        SetLibraryOptions(kOptionFoldedWorlds, uint32_t(folded) * kOptionFoldedWorlds);
        GWorldPtr world = nullptr;
        ASSERT_EQ(NewGWorld(&world, 8, &bounds, nullptr, other, 0), noErr);
        SetGWorld(world, nullptr);
        DisposeGWorld(world);
        SetGDevice(GetMainDevice());
        ASSERT_EQ(GetHandleSize(reinterpret_cast<Handle>(colours)), size) << folded;
    }
    DisposeGDevice(other);
}

TEST_F(Ports, PalettesThatAProgramGaveToAWorldOutliveIt) {
    const Rect bounds = {0, 0, 4, 4};
    const CTabHandle colours = GetCTable(4);
    const PaletteHandle own = NewPalette(4, colours, pmTolerant, 0);
    GWorldPtr world;
    ASSERT_EQ(NewGWorld(&world, 32, &bounds, colours, nullptr, 0), noErr);
    SetPalette(world, own, true);
    DisposeGWorld(world);
    EXPECT_TRUE(IsHandle(own));
    DisposePalette(own), DisposeCTable(colours);
}

TEST_F(Ports, TheFrontWindowFollowsAWorldThatGoes) {
    static GrafPort front;
    OpenPort(&front);
    const auto before = std::exchange(windowHooks.frontWindow, []() -> GrafPtr { return &front; });
    const Rect bounds = {0, 0, 4, 4};
    GWorldPtr world;
    ASSERT_EQ(NewGWorld(&world, 32, &bounds, nullptr, nullptr, 0), noErr);
    SetGWorld(world, nullptr);
    DisposeGWorld(world);
    EXPECT_EQ(*toolboxGlobals.thePort, &front);
    windowHooks.frontWindow = before;
    ClosePort(&front);
}

TEST_F(Ports, LeaveRoomForTheFrameOfTheWindowUnlessToldOtherwise) {
    for (const bool whole : {false, true}) {
        QuickDrawShutdown();
        session.flags = kFlagQuickDraw * whole;
        InitGraf(nullptr);
        EXPECT_EQ((**GetMainDevice()).gdRect.bottom == 480, whole);
        EXPECT_EQ(ScreenPort.portRect.bottom == 480, whole);
    }
    session.flags = 0;
}

TEST_F(Ports, GetTheirDepthBackWithTheirOwnBits) {
    GrafPort port;
    OpenPort(&port);
    const int depth = RecordOf(&port)->depth;
    char rows[16] = {};
    const BitMap own = port.portBits, given = {rows, 2, {0, 0, 8, 8}};
    SetPortBits(&given);
    EXPECT_EQ(RecordOf(&port)->depth, 1);
    SetPortBits(&own);
    EXPECT_EQ(RecordOf(&port)->depth, depth);
    ClosePort(&port);
}
