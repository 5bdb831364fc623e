#include "macshim/quickdraw/testing/world.h"
#include "macshim/session.h"

namespace {

struct CopyBitsTest : QuickDrawTest {};

// An image in plain memory whose pixels can be set by colour.
struct Image : PixMap {
    Image(int width, int height, int depth, int16_t table = 8) : rows(size_t(ToolboxRowBytes(width, depth) * height)) {
        SetPixelFormat(*this, depth);
        baseAddr = rows.data();
        rowBytes = int16_t(ToolboxRowBytes(width, depth) | 0x8000);
        bounds = {0, 0, int16_t(height), int16_t(width)};
        if (depth <= 8) pmTable = GetCTable(depth == 1 ? 1 : depth == 4 ? 4 : table);
    }
    ~Image() { DisposeCTable(pmTable); }
    std::vector<char> rows;
};

constexpr uint32_t kRed = 0xFF0000, kGreen = 0x00FF00, kWhite = 0xFFFFFF, kBlack = 0;

void Paint(uint32_t colour, const Rect& r) {
    const RGBColor rgb = ColorOf(host::RGB(colour >> 16, colour >> 8, colour));
    RGBForeColor(&rgb);
    PenNormal();
    PaintRect(&r);
    ForeColor(blackColor);
}

}  // namespace

// There and back through each kind of pixels. The colours are in all standard tables.
TEST_F(CopyBitsTest, KeepsColoursThroughEveryDepth) {
    TestWorld world(32, 8);
    const uint32_t colours[] = {kWhite, kBlack, 0xDD0806, 0x0000D4};
    for (int i = 0; i < 4; ++i) Paint(colours[i], {0, int16_t(8 * i), 8, int16_t(8 * i + 8)});
    for (const int depth : {1, 4, 8, 16, 32}) {
        Image image(32, 8, depth);
        TestWorld back(32, 8);
        SetPort(world.port);
        CopyBits(world.Bits(), &image, &image.bounds, &image.bounds, srcCopy, nullptr);
        SetPort(back.port);
        CopyBits(&image, back.Bits(), &image.bounds, &image.bounds, srcCopy, nullptr);
        const int exact = depth == 1 ? 2 : 4, tolerance = depth == 8 ? 0x1A : depth == 16 ? 8 : 0;
        for (int i = 0; i < exact; ++i) {
            for (const int shift : {0, 8, 16}) {
                EXPECT_NEAR(int(back.At(8 * i + 3, 4) >> shift & 255), int(colours[i] >> shift & 255), tolerance)
                    << depth << " bits, colour " << i;
            }
        }
        EXPECT_TRUE(depth > 1 || back.At(30, 4) == kBlack) << "dark colours become black";
    }
}

// All greys and all colours of a table are found again on the way back.
TEST_F(CopyBitsTest, KeepsTheColoursOfATableExactly) {
    for (const int16_t table : {8, 40}) {
        Image source(256, 1, 8, table), back(256, 1, 8, table);
        for (int i = 0; i < 256; ++i) source.rows[size_t(i)] = char(i);
        TestWorld world(256, 1);
        CopyBits(&source, world.Bits(), &source.bounds, &source.bounds, srcCopy, nullptr);
        CopyBits(world.Bits(), &back, &source.bounds, &source.bounds, srcCopy, nullptr);
        EXPECT_EQ(back.rows, source.rows) << "table " << table;
    }
}

TEST_F(CopyBitsTest, KeepsGreysAsValuesForProgramsThatWorkInThem) {
    TestWorld world(2, 1);
    Paint(0x404040, {0, 0, 1, 1});
    MSH_SetFlags(kFlagGrey, kFlagGrey, 0, 0);
    Image image(2, 1, 8);
    CopyBits(world.Bits(), &image, &image.bounds, &image.bounds, srcCopy, nullptr);
    MSH_SetFlags(kFlagGrey, 0, 0, 0);
    EXPECT_EQ(image.rows, (std::vector<char>{0x40, char(0xFF)}));
}

// Their rows are longer than a record can say.
TEST_F(CopyBitsTest, CopiesFromVeryWideWorlds) {
    for (const int width : {4095, 4096, 9000}) {
        TestWorld wide(width, 4);
        Paint(kGreen, {0, int16_t(width / 2), 4, int16_t(width)});
        TestWorld narrow(40, 4);
        SetPort(narrow.port);
        const Rect all = {0, 0, 4, int16_t(width)}, target = {0, 0, 4, 40};
        CopyBits(*GetGWorldPixMap(wide.port), narrow.Bits(), &all, &target, srcCopy, nullptr);
        EXPECT_EQ(narrow.At(10, 2), kWhite) << width;
        EXPECT_EQ(narrow.At(30, 2), kGreen) << width;
    }
}

TEST_F(CopyBitsTest, TransferModesCombineBlackAndWhiteAsPublished) {
    // What becomes of (source, destination) = (white, white), (white, black), (black, white), (black, black); 1 =
    // black.
    constexpr int kResults[8] = {0b0011, 0b0111, 0b0110, 0b0100, 0b1100, 0b1101, 0b1001, 0b0001};
    for (const int depth : {1, 8, 32}) {
        for (int mode = 0; mode < 16; ++mode) {  // a copy has no pattern: the upper half does the same
            Image source(4, 1, depth), destination(4, 1, depth);
            TestWorld world(4, 1);
            const auto fill = [&](Image& image, std::array<bool, 4> black) {
                for (int x = 0; x < 4; ++x)
                    Paint(black[size_t(x)] ? kBlack : kWhite, {0, int16_t(x), 1, int16_t(x + 1)});
                CopyBits(world.Bits(), &image, &image.bounds, &image.bounds, srcCopy, nullptr);
            };
            fill(source, {false, false, true, true}), fill(destination, {false, true, false, true});
            CopyBits(&source, &destination, &source.bounds, &source.bounds, int16_t(mode), nullptr);
            CopyBits(&destination, world.Bits(), &source.bounds, &source.bounds, srcCopy, nullptr);
            for (int x = 0; x < 4; ++x) {
                const bool black = kResults[mode % 8] >> (3 - x) & 1;
                EXPECT_EQ(world.At(x, 0), black ? kBlack : kWhite) << depth << " bits, mode " << mode << ", case " << x;
            }
        }
    }
}

TEST_F(CopyBitsTest, ArithmeticModesWorkOnComponents) {
    const RGBColor half = {0x8000, 0x8000, 0x8000}, white = {0xFFFF, 0xFFFF, 0xFFFF}, black = {};
    struct {
        int mode;
        RGBColor op;
        uint32_t source, destination, result;
    } cases[] = {
        {blend, half, 0xFF0000, 0x0000FF, 0x80007E},        {addPin, white, 0x804020, 0x90A0F0, 0xFFE0FF},
        {addOver, white, 0x804020, 0x904010, 0x108030},     {subPin, black, 0x804020, 0x90200F, 0x100000},
        {transparent, black, 0xFFFFFF, 0x123456, 0x123456}, {transparent, black, 0x010203, 0x123456, 0x010203},
        {addMax, black, 0x108030, 0x408010, 0x408030},      {adMin, black, 0x108030, 0x408010, 0x108010},
    };
    for (const auto& c : cases) {
        TestWorld source(2, 2), destination(2, 2);
        SetPort(source.port);
        Paint(c.source, {0, 0, 2, 2});
        SetPort(destination.port);
        Paint(c.destination, {0, 0, 2, 2});
        OpColor(&c.op);
        const Rect all = {0, 0, 2, 2};
        CopyBits(source.Bits(), destination.Bits(), &all, &all, int16_t(c.mode), nullptr);
        EXPECT_NEAR(int(destination.At(1, 1)), int(c.result), c.mode == blend ? 0x20002 : 0) << "mode " << c.mode;
    }
}

TEST_F(CopyBitsTest, ScalesClipsAndMasks) {
    TestWorld source(2, 2);
    Paint(kRed, {0, 0, 1, 1}), Paint(kGreen, {1, 1, 2, 2});
    TestWorld destination(20, 20, 100, 50);  // with an origin of its own
    const Rect from = {0, 0, 2, 2}, to = {52, 102, 68, 118}, clip = {50, 100, 62, 120}, hole = {56, 106, 60, 114};
    ClipRect(&clip);
    const RgnHandle mask = NewRgn(), inner = NewRgn();
    RectRgn(mask, &to), RectRgn(inner, &hole);
    DiffRgn(mask, inner, mask);
    for (const bool intoPipeline : {false, true}) {
        EraseRect(&(*destination.port->portPixMap)->bounds);
        CopyBits(source.Bits(), destination.Bits(), &from, &to, intoPipeline ? addMax : srcCopy, mask);
        if (intoPipeline) continue;  // on white nothing shows
        EXPECT_EQ(destination.At(2, 2), kRed);
        EXPECT_EQ(destination.At(9, 5), kRed);
        EXPECT_EQ(destination.At(10, 11), kGreen);
        EXPECT_EQ(destination.At(10, 12), kWhite) << "outside the clip";
        EXPECT_EQ(destination.At(7, 7), kWhite) << "not in the mask";
        EXPECT_EQ(destination.At(1, 5), kWhite);
    }
    DisposeRgn(mask), DisposeRgn(inner);
}

// Scaled, cut at the edges, masked, in any mode: a copy of black and white pixels looks alike in every depth.
TEST_F(CopyBitsTest, AllRoadsAgree) {
    uint32_t random = 3;
    const auto next = [&random](int low, int high) {
        random = random * 1664525 + 1013904223;
        return int16_t(low + int(random >> 8) % (high - low + 1));
    };
    const auto rect = [&next] {
        const int16_t top = next(-6, 20), left = next(-6, 20);
        return Rect{top, left, int16_t(top + next(1, 24)), int16_t(left + next(1, 24))};
    };
    const Rect all = {0, 0, 32, 32};
    for (int round = 0; round < 300; ++round) {
        TestWorld ground(32, 32), picture(32, 32);
        for (const TestWorld* world : {&ground, &picture}) {
            SetPort(world->port);
            for (int i = 0; i < 6; ++i) {
                const Rect r = rect();
                i % 2 ? EraseOval(&r) : PaintOval(&r);
            }
        }
        Rect from = rect(), to = rect(), hole = rect();
        OffsetRect(&from, -7, 12), OffsetRect(&to, 20, -3), OffsetRect(&hole, 20, -3);
        const int16_t mode = next(0, 7);
        const RgnHandle mask = next(0, 2) ? NewRgn() : nullptr;
        if (mask) OpenRgn(), FrameOval(&hole), CloseRgn(mask);

        std::vector<uint32_t> expected;
        for (const int depth : {32, 1, 4, 8, 16}) {
            Image source(32, 32, depth), destination(32, 32, depth == 1 ? 8 : depth);
            CopyBits(picture.Bits(), &source, &all, &all, srcCopy, nullptr);
            CopyBits(ground.Bits(), &destination, &all, &all, srcCopy, nullptr);
            // Each side has coordinates of its own.
            OffsetRect(&source.bounds, -7, 12), OffsetRect(&destination.bounds, 20, -3);
            CopyBits(&source, &destination, &from, &to, mode, mask);
            TestWorld result(32, 32);
            CopyBits(&destination, result.Bits(), &destination.bounds, &all, srcCopy, nullptr);
            if (expected.empty()) expected = result.Pixels();
            ASSERT_EQ(result.Pixels(), expected) << "round " << round << ", mode " << mode << ", " << depth << " bits";

            TestWorld port(32, 32, 20, -3);
            CopyBits(ground.Bits(), port.Bits(), &all, &destination.bounds, srcCopy, nullptr);
            CopyBits(&source, port.Bits(), &from, &to, mode, mask);
            ASSERT_EQ(port.Pixels(), expected) << "round " << round << ", mode " << mode << ", into a port";
            SetPort(picture.port);
        }
        DisposeRgn(mask);
    }
}

TEST_F(CopyBitsTest, BitsTakeThePortsColours) {
    uint16_t rows[2] = {0x00F0, 0x0000};  // 11110000 00000000
    const BitMap bits = {reinterpret_cast<Ptr>(rows), 2, {0, 0, 1, 8}};
    TestWorld world(8, 1);
    const RGBColor red = {0xFFFF, 0, 0}, green = {0, 0xFFFF, 0};
    RGBForeColor(&red), RGBBackColor(&green);
    CopyBits(&bits, world.Bits(), &bits.bounds, &bits.bounds, srcCopy, nullptr);
    EXPECT_EQ(world.At(0, 0), kRed);
    EXPECT_EQ(world.At(7, 0), kGreen);
}

// Black and white pixels of a one-bit image in each mode, over yellow: in the port's colours, on every road.
TEST_F(CopyBitsTest, BitsInThePortsColoursCombineAlikeInEveryDepth) {
    constexpr uint32_t kInk = 0xDD0806, kPaper = 0x0000D4, kYellow = 0xFCF305;  // in the colour table, too
    struct {
        int mode;
        uint32_t black, white;
    } cases[] = {{srcCopy, kInk, kPaper},   {notSrcCopy, kPaper, kInk}, {srcOr, kInk, kYellow},
                 {srcBic, kPaper, kYellow}, {notSrcOr, kYellow, kInk},  {notSrcBic, kYellow, kPaper}};
    uint8_t row[2] = {0xF0, 0};
    const BitMap bits = {reinterpret_cast<Ptr>(row), 2, {0, 0, 1, 8}};
    for (const int depth : {4, 32}) {
        for (const auto& c : cases) {
            Image image(8, 1, depth);
            TestWorld world(8, 1);
            Paint(kYellow, bits.bounds);
            CopyBits(world.Bits(), &image, &bits.bounds, &bits.bounds, srcCopy, nullptr);
            const RGBColor ink = ColorOf(host::RGB(0xDD, 0x08, 0x06)), paper = ColorOf(host::RGB(0, 0, 0xD4));
            RGBForeColor(&ink), RGBBackColor(&paper);
            CopyBits(&bits, &image, &bits.bounds, &bits.bounds, int16_t(c.mode), nullptr);
            CopyBits(&image, world.Bits(), &bits.bounds, &bits.bounds, srcCopy, nullptr);
            EXPECT_EQ(world.At(1, 0), c.black) << "mode " << c.mode << ", " << depth << " bits";
            EXPECT_EQ(world.At(6, 0), c.white) << "mode " << c.mode << ", " << depth << " bits";
        }
    }
}

TEST_F(CopyBitsTest, DitheringKeepsTheBrightness) {
    TestWorld world(32, 32);
    Paint(0x808080, {0, 0, 32, 32});
    Image image(32, 32, 1);
    CopyBits(world.Bits(), &image, &image.bounds, &image.bounds, ditherCopy, nullptr);
    int black = 0;
    for (const char byte : image.rows) black += __builtin_popcount(uint8_t(byte));
    EXPECT_NEAR(black, 512, 40);
}

TEST_F(CopyBitsTest, AProcedureOfThePortGetsEveryTransfer) {
    static int calls;
    calls = 0;
    TestWorld world(8, 8);
    CQDProcs procs;
    SetStdCProcs(&procs);
    procs.bitsProc = [](const BitMap* bits, const Rect* from, const Rect* to, int16_t mode, RgnHandle mask) {
        ++calls;
        StdBits(bits, from, to, mode, mask);
    };
    world.port->grafProcs = &procs;
    Image image(8, 8, 32);
    CopyBits(&image, world.Bits(), &image.bounds, &image.bounds, srcCopy, nullptr);
    EXPECT_EQ(calls, 1) << "and is not called again by what it calls";
    EXPECT_EQ(world.At(3, 3), kBlack);
    world.port->grafProcs = nullptr;
}

TEST_F(CopyBitsTest, MasksComeFromOutlines) {
    const auto rows = [](std::initializer_list<const char*> drawn) {
        std::vector<uint8_t> bits;
        for (const char* row : drawn) {
            for (int byte = 0; byte < 2; ++byte) {
                int value = 0;
                for (int bit = 0; bit < 8; ++bit) value = value << 1 | (row[8 * byte + bit] == '#');
                bits.push_back(uint8_t(value));
            }
        }
        return bits;
    };
    const auto outline =
        rows({"................", ".######...####..", ".#....#...#..#..", ".#....#...#.....", ".######...####.."});
    const auto filled =
        rows({"................", ".######...####..", ".######...#..#..", ".######...#.....", ".######...####.."});
    std::vector<uint8_t> mask(outline.size());
    CalcMask(outline.data(), mask.data(), 2, 2, 5, 1);
    EXPECT_EQ(mask, filled) << "an open outline is only itself";

    // Through the mask, a red square leaves what lies outside.
    TestWorld source(16, 5);
    Paint(kRed, {0, 0, 5, 16});
    TestWorld world(16, 5);
    const BitMap bits = {reinterpret_cast<Ptr>(mask.data()), 2, {0, 0, 5, 16}};
    CopyMask(source.Bits(), &bits, world.Bits(), &bits.bounds, &bits.bounds, &bits.bounds);
    EXPECT_EQ(world.Count(kRed), 24 + 4 + 2 + 1 + 4);
    EXPECT_EQ(world.At(3, 3), kRed);
    EXPECT_EQ(world.At(0, 0), kWhite);
}

TEST_F(CopyBitsTest, TheCurrentWorldGivesAMaskOfItself) {
    TestWorld world(20, 9, 7, 3);
    const Rect frame = {4, 9, 10, 17};
    FrameRect(&frame);
    for (const bool filled : {false, true}) {
        const auto region = reinterpret_cast<RgnHandle>(MSH_CreateMask(world.Bits(), filled, true));
        ASSERT_TRUE(region);
        EXPECT_TRUE(PtInRgn({4, 9}, region));
        EXPECT_EQ(PtInRgn({6, 12}, region), filled) << "inside the frame";
        EXPECT_FALSE(PtInRgn({11, 12}, region));
        DisposeRgn(region);
    }
}

TEST_F(CopyBitsTest, BlackAndWhiteBecomeThePortsColoursInIndexedPixels) {
    TestWorld world(3, 1);
    const Rect all = {0, 0, 1, 3}, first = {0, 0, 1, 1}, last = {0, 2, 1, 3};
    PaintRect(&first);
    const RGBColor red = {0xFFFF, 0, 0}, green = {0, 0xFFFF, 0}, blue = {0, 0, 0xFFFF};
    RGBForeColor(&green), PaintRect(&last);
    RGBForeColor(&red), RGBBackColor(&blue);

    uint8_t row[4];
    PixMap map;
    SetPixelFormat(map, 8);
    map.baseAddr = reinterpret_cast<Ptr>(row), map.rowBytes = int16_t(0x8004), map.bounds = all;
    map.pmTable = GetCTable(8);
    const RGBColor white = {0xFFFF, 0xFFFF, 0xFFFF};
    struct {
        int16_t mode;
        RGBColor ofBlack, ofWhite;
    } cases[] = {{srcCopy, red, blue},    {srcOr, red, white},    {srcBic, blue, white},
                 {notSrcCopy, blue, red}, {notSrcOr, white, red}, {srcXor, {}, white}};
    for (auto& c : cases) {
        std::memset(row, 0, sizeof row);  // white
        CopyBits(world.Bits(), &map, &all, &all, c.mode, nullptr);
        EXPECT_EQ((*map.pmTable)->ctTable[row[0]].rgb, c.ofBlack) << c.mode;
        EXPECT_EQ((*map.pmTable)->ctTable[row[1]].rgb, c.ofWhite) << c.mode;
        if (c.mode == srcCopy) {
            EXPECT_EQ((*map.pmTable)->ctTable[row[2]].rgb, green);
        }
    }
    DisposeCTable(map.pmTable);
}

TEST_F(CopyBitsTest, BitmapsUnfoldIntoPackedRows) {
    const uint32_t colours[] = {0x010203, 0x040506};
    const host::HBITMAP bitmap = host::CreateCompatibleBitmap(nullptr, 1, 2);
    host::SetBitmapBits(bitmap, sizeof colours, colours);
    const PixMapHandle source = MSH_NewDDBPixMap(bitmap, nullptr);
    PixMap packed;
    packed.rowBytes = int16_t(0x8000);
    ASSERT_TRUE(MSH_UnfoldPixMap(*source, &packed, nullptr, nullptr, kUnfoldPacked));
    EXPECT_EQ(std::tuple(packed.packType, packed.cmpCount, packed.packSize, packed.hRes),
              std::tuple(2, 3, 6, 72 << 16));
    EXPECT_EQ(std::string(packed.baseAddr, 6), "\3\2\1\6\5\4");
    DisposePtr(packed.baseAddr), DisposePixMap(source);
}

TEST_F(CopyBitsTest, ImagesWithAColourTableUnfoldInTheReverseOrder) {
    struct {
        host::BITMAPINFOHEADER header{.biWidth = 4, .biHeight = 1, .biBitCount = 8};
        uint32_t colours[256] = {0xFFFFFF, 0x112233};  // white first, black last
        uint8_t row[4] = {0, 1, 255, 0};
    } dib;
    const PixMapHandle source = MSH_NewDIBPixMap(&dib);
    PixMap plain;
    plain.rowBytes = int16_t(0x8000);
    ASSERT_TRUE(MSH_UnfoldPixMap(*source, &plain, nullptr, nullptr, kUnfoldEightBits));
    EXPECT_EQ((*plain.pmTable)->ctTable[255].rgb, (RGBColor{0xFFFF, 0xFFFF, 0xFFFF}));
    EXPECT_EQ((*plain.pmTable)->ctTable[254].rgb, (RGBColor{0x1111, 0x2222, 0x3333}));
    EXPECT_EQ(uint8_t(plain.baseAddr[0]), 255);
    EXPECT_EQ(uint8_t(plain.baseAddr[1]), 254);
    DisposePtr(plain.baseAddr), DisposeCTable(plain.pmTable), DisposePixMap(source);
}
