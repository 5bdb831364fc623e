#include <gtest/gtest.h>

#include "platform/testing/picture.h"

using namespace host;
using host::testing::TestCanvas;

namespace {

constexpr COLORREF kBlack = RGB(0, 0, 0), kWhite = RGB(255, 255, 255), kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255);

// Deletes what it holds and takes it out of the context first.
struct Selected {
    Selected(HDC dc, HGDIOBJ object) : dc(dc), object(object), before(SelectObject(dc, object)) {}
    ~Selected() {
        SelectObject(dc, before);
        DeleteObject(object);
    }
    HDC dc;
    HGDIOBJ object, before;
};

HBITMAP Section(int width, int height, int depth, void** bits, std::vector<uint32_t> colours = {}) {
    std::vector<uint8_t> info(sizeof(BITMAPINFOHEADER) + 1024);
    auto* header = reinterpret_cast<BITMAPINFO*>(info.data());
    header->bmiHeader = {.biWidth = width, .biHeight = height, .biBitCount = WORD(depth)};
    for (size_t i = 0; i < colours.size(); ++i) {
        header->bmiColors[i] = {BYTE(colours[i]), BYTE(colours[i] >> 8), BYTE(colours[i] >> 16), 0};
    }
    return CreateDIBSection(nullptr, header, DIB_RGB_COLORS, bits, nullptr, 0);
}

}  // namespace

// Bit 4P + 2S + D of an operation's table is the result, on every depth that can be drawn on.
TEST(Pixels, RasterOperationsFollowTheirTruthTable) {
    std::vector<uint32_t> greys(256);
    for (uint32_t i = 0; i < 256; ++i) greys[i] = i * 0x010101;
    struct Target {
        int depth;
        std::vector<uint32_t> colours;
    };
    for (const Target& target : {Target{1, {0, 0xFFFFFF}}, {8, greys}, {24, {}}, {32, {}}}) {
        void* bits;
        const HDC to = CreateCompatibleDC(nullptr), from = CreateCompatibleDC(nullptr);
        const HBITMAP toBitmap = Section(8, 1, target.depth, &bits, target.colours),
                      fromBitmap = Section(8, 1, target.depth, &bits, target.colours);
        SelectObject(to, toBitmap), SelectObject(from, fromBitmap);
        const auto put = [](HDC dc, int x, bool on) { PatBlt(dc, x, 0, 1, 1, on ? WHITENESS : BLACKNESS); };
        for (int table = 0; table < 256; ++table) {
            for (int x = 0; x < 8; ++x) put(to, x, x & 1), put(from, x, x & 2);
            SelectObject(to, GetStockObject(BLACK_BRUSH));
            BitBlt(to, 0, 0, 4, 1, from, 0, 0, DWORD(table) << 16);
            SelectObject(to, GetStockObject(WHITE_BRUSH));
            BitBlt(to, 4, 0, 4, 1, from, 4, 0, DWORD(table) << 16);
            for (int x = 0; x < 8; ++x) {
                EXPECT_EQ(GetPixel(to, x, 0), table >> x & 1 ? kWhite : kBlack)
                    << target.depth << " bits, table " << table << ", case " << x;
            }
        }
        DeleteDC(to), DeleteDC(from);
        DeleteObject(toBitmap), DeleteObject(fromBitmap);
    }
}

TEST(Pixels, BinaryOperationsMeanTheSameAsTheirTernaryTwins) {
    for (int code = R2_BLACK; code <= R2_WHITE; ++code) {
        for (int pen = 0; pen < 2; ++pen) {
            TestCanvas canvas(2, 1);
            PatBlt(canvas.dc, 0, 0, 1, 1, BLACKNESS);
            SelectObject(canvas.dc, GetStockObject(pen ? WHITE_BRUSH : BLACK_BRUSH));
            SelectObject(canvas.dc, GetStockObject(NULL_PEN));
            SetROP2(canvas.dc, code);
            Rectangle(canvas.dc, 0, 0, 3, 2);
            for (int x = 0; x < 2; ++x) {
                EXPECT_EQ(canvas.At(x, 0) != 0, (code - 1) >> (2 * pen + x) & 1) << code << " " << pen << " " << x;
            }
        }
    }
}

TEST(Pixels, TheSameSquareComesFromEveryShape) {
    const uint8_t stripes[16] = {0xAA, 0, 0x55, 0, 0xAA, 0, 0x55, 0, 0xAA, 0, 0x55, 0, 0xF0, 0, 0x0F, 0};
    const HBITMAP pattern = CreateBitmap(8, 8, 1, 1, stripes);
    TestCanvas reference(20, 20);
    for (int way = 0; way < 4; ++way) {
        TestCanvas canvas(20, 20);
        const Selected brush(canvas.dc, CreatePatternBrush(pattern));
        SelectObject(canvas.dc, GetStockObject(NULL_PEN));
        SetTextColor(canvas.dc, kRed), SetBkColor(canvas.dc, kBlue);
        const POINT square[] = {{0, 0}, {16, 0}, {16, 16}, {0, 16}};
        const HRGN region = CreateRectRgn(0, 0, 16, 16);
        if (way == 0) PatBlt(canvas.dc, 0, 0, 16, 16, PATCOPY);
        if (way == 1) Rectangle(canvas.dc, 0, 0, 17, 17);
        if (way == 2) Polygon(canvas.dc, square, 4);
        if (way == 3) PaintRgn(canvas.dc, region);
        DeleteObject(region);
        if (way == 0) {
            std::copy_n(canvas.pixels, 400, reference.pixels);
            EXPECT_EQ(canvas.At(0, 0), 0x0000FFu) << "a 1 bit takes the background colour";
            EXPECT_EQ(canvas.At(1, 0), 0xFF0000u);
            SetTextColor(canvas.dc, RGB(0, 255, 0));
            PatBlt(canvas.dc, 0, 0, 16, 16, PATCOPY);
            EXPECT_EQ(canvas.At(1, 0), 0x00FF00u) << "colours are taken when drawing";
        } else {
            EXPECT_TRUE(std::equal(canvas.pixels, canvas.pixels + 400, reference.pixels)) << way;
        }
    }
    DeleteObject(pattern);
}

TEST(Pixels, LinesLeaveOutTheirEndAndAreTheSameBothWays) {
    TestCanvas canvas(40, 40);
    MoveToEx(canvas.dc, 10, 5);
    LineTo(canvas.dc, 20, 5);
    LineTo(canvas.dc, 21, 5);
    EXPECT_EQ(canvas.Count(0), 11);
    EXPECT_EQ(canvas.At(10, 5), 0u);
    EXPECT_EQ(canvas.At(20, 5), 0u);
    LineTo(canvas.dc, 21, 5);
    EXPECT_EQ(canvas.Count(0), 11) << "a line of no length draws nothing";

    // Drawn there and back in exclusive-or, only the two ends are left.
    const POINT ends[] = {{3, 3}, {36, 11}, {9, 38}, {37, 36}, {2, 20}, {20, 2}};
    for (const POINT& a : ends) {
        for (const POINT& b : ends) {
            if (a == b) continue;
            TestCanvas twice(40, 40);
            SetROP2(twice.dc, R2_NOT);
            const auto draw = [&](POINT from, POINT to) {
                MoveToEx(twice.dc, from.x, from.y), LineTo(twice.dc, to.x, to.y);
            };
            draw(a, b);
            EXPECT_EQ(twice.Count(0), std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)));
            draw(b, a);
            EXPECT_EQ(twice.Count(0), 2);
            EXPECT_EQ(twice.At(a.x, a.y) | twice.At(b.x, b.y), 0u);
        }
    }
}

TEST(Pixels, OutlinesInExclusiveOrHaveNoGapsAndVanishAgain) {
    TestCanvas canvas(60, 60);
    SelectObject(canvas.dc, GetStockObject(NULL_BRUSH));
    SetROP2(canvas.dc, R2_NOT);
    const auto draw = [&] {
        const POINT corners[] = {{5, 5}, {50, 9}, {45, 50}, {5, 5}};
        Polyline(canvas.dc, corners, 4);
        Arc(canvas.dc, 10, 10, 40, 30, 0, 0, 0, 0);
        Rectangle(canvas.dc, 30, 30, 58, 58);
    };
    draw();
    EXPECT_GT(canvas.Count(0), 200);
    canvas.Save("host_outlines", 8);
    draw();
    EXPECT_EQ(canvas.Count(0xFFFFFF), 3600);
}

TEST(Pixels, PolygonsFillEvenOddOrWinding) {
    TestCanvas canvas(40, 40);
    SelectObject(canvas.dc, GetStockObject(NULL_PEN));
    SelectObject(canvas.dc, GetStockObject(BLACK_BRUSH));
    SetPolyFillMode(canvas.dc, WINDING);
    const POINT pen[] = {{0, 2}, {0, 0}, {13, 0}, {13, 2}};
    Polygon(canvas.dc, pen, 4);
    EXPECT_EQ(canvas.Count(0), 26);

    SetPolyFillMode(canvas.dc, ALTERNATE);
    const POINT rings[] = {{10, 10}, {30, 10}, {30, 30}, {10, 30}, {15, 15}, {25, 15}, {25, 25}, {15, 25}};
    const int counts[] = {4, 4};
    PolyPolygon(canvas.dc, rings, counts, 2);
    EXPECT_EQ(canvas.Count(0), 26 + 400 - 100);
}

TEST(Pixels, BottomUpSectionsShowTheirRowsTheRightWay) {
    uint32_t* bits;
    const HBITMAP section = Section(4, 3, 32, reinterpret_cast<void**>(&bits));
    bits[0] = 0x7F112233;  // the first in memory is the left end of the bottom row
    TestCanvas canvas(4, 3);
    const HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, section);
    BitBlt(canvas.dc, 0, 0, 4, 3, dc, 0, 0, SRCCOPY);
    EXPECT_EQ(canvas.pixels[2 * 4], 0x7F112233u) << "all four bytes";

    // The lower half of a DIB is its first rows.
    std::vector<uint32_t> half(8 * 4);
    for (int i = 0; i < 32; ++i) half[size_t(i)] = i < 16 ? 0x0000FF : 0xFF0000;
    BITMAPINFO info{};
    info.bmiHeader = {.biWidth = 8, .biHeight = 4, .biBitCount = 32};
    StretchDIBits(canvas.dc, 0, 0, 4, 2, 0, 0, 8, 2, half.data(), &info, DIB_RGB_COLORS, SRCCOPY);
    EXPECT_EQ(canvas.At(0, 0), 0x0000FFu);
    SetDIBitsToDevice(canvas.dc, 0, 0, 4, 1, 0, 2, 0, 4, half.data(), &info, DIB_RGB_COLORS);
    EXPECT_EQ(canvas.At(3, 0), 0xFF0000u);

    // A bitmap read in two bands, first from the bottom.
    std::vector<uint32_t> read(12);
    info.bmiHeader = {.biWidth = 4, .biHeight = 3, .biBitCount = 32};
    EXPECT_EQ(GetDIBits(dc, section, 0, 2, read.data(), &info, DIB_RGB_COLORS), 2);
    EXPECT_EQ(GetDIBits(dc, section, 2, 5, read.data() + 8, &info, DIB_RGB_COLORS), 1);
    EXPECT_TRUE(std::equal(read.begin(), read.end(), bits));
    DeleteDC(dc);
    DeleteObject(section);
}

TEST(Pixels, BitsAndColoursTurnIntoEachOther) {
    TestCanvas picture(4, 1, kBlue), back(4, 1);
    PatBlt(picture.dc, 1, 0, 1, 1, BLACKNESS);
    const HDC bits = CreateCompatibleDC(nullptr);
    const HBITMAP mask = CreateBitmap(4, 1, 1, 1, nullptr);
    SelectObject(bits, mask);
    SetBkColor(picture.dc, kBlue);
    BitBlt(bits, 0, 0, 4, 1, picture.dc, 0, 0, SRCCOPY);
    uint8_t row[2];
    EXPECT_EQ(GetBitmapBits(mask, 2, row), 2);
    EXPECT_EQ(row[0], 0xB0) << "the background colour becomes 1";
    SetTextColor(back.dc, kRed), SetBkColor(back.dc, kWhite);
    BitBlt(back.dc, 0, 0, 4, 1, bits, 0, 0, SRCCOPY);
    EXPECT_EQ(back.At(0, 0), 0xFFFFFFu);
    EXPECT_EQ(back.At(1, 0), 0xFF0000u);
    DeleteDC(bits);
    DeleteObject(mask);

    // A surface whose two colours are nearly black and black: white text marks what it covers with 0 bits.
    uint8_t* coverage;
    const HBITMAP cover = Section(32, 16, 1, reinterpret_cast<void**>(&coverage), {0x010101, 0});
    std::fill_n(coverage, 64, uint8_t(0xFF));
    const HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, cover);
    SetBkMode(dc, TRANSPARENT);
    TextOutA(dc, 0, 0, "W", 1);
    EXPECT_EQ(std::count(coverage, coverage + 64, 0xFF), 64) << "black text leaves it empty";
    SetTextColor(dc, kWhite);
    TextOutA(dc, 0, 0, "W", 1);
    EXPECT_LT(std::count(coverage, coverage + 64, 0xFF), 60);
    DeleteDC(dc);
    DeleteObject(cover);
}

TEST(Pixels, AreasCopyOntoThemselvesInEveryDirection) {
    for (const bool holeInClip : {false, true}) {
        for (int dx = -1; dx <= 1; ++dx) {
            for (int dy = -1; dy <= 1; ++dy) {
                TestCanvas canvas(9, 9);
                std::vector<uint32_t> before(81);
                for (int i = 0; i < 81; ++i) before[size_t(i)] = canvas.pixels[i] = uint32_t(i) * 1000;
                const HRGN clip = CreateRectRgn(0, 0, 9, 9), hole = CreateRectRgn(4, 4, 5, 5);
                if (holeInClip) CombineRgn(clip, clip, hole, RGN_DIFF);
                EXPECT_EQ(SelectClipRgn(canvas.dc, clip), holeInClip ? COMPLEXREGION : SIMPLEREGION);
                BitBlt(canvas.dc, 1 + dx, 1 + dy, 7, 7, canvas.dc, 1, 1, SRCCOPY);
                for (int y = 1; y < 8; ++y) {
                    for (int x = 1; x < 8; ++x) {
                        const int toX = x + dx, toY = y + dy;
                        const bool kept = holeInClip && toX == 4 && toY == 4;
                        EXPECT_EQ(canvas.pixels[toY * 9 + toX], before[size_t(kept ? 40 : y * 9 + x)]) << dx << dy;
                    }
                }
                DeleteObject(clip), DeleteObject(hole);
            }
        }
    }
}

TEST(Pixels, ScalingTakesTheNearestPixelAndStopsAtTheSourcesEdge) {
    TestCanvas small(3, 1), large(12, 2);
    small.pixels[0] = 1, small.pixels[1] = 2, small.pixels[2] = 3;
    StretchBlt(large.dc, 0, 0, 6, 2, small.dc, 0, 0, 3, 1, SRCCOPY);
    const uint32_t doubled[] = {1, 1, 2, 2, 3, 3, 0xFFFFFF};
    EXPECT_TRUE(std::equal(std::begin(doubled), std::end(doubled), large.pixels + 12));
    StretchBlt(large.dc, 0, 0, 8, 1, small.dc, -1, 0, 4, 1, SRCCOPY);
    EXPECT_EQ(large.pixels[1], 1u) << "what lies outside the source is left alone";
    EXPECT_EQ(large.pixels[2], 1u);
    EXPECT_EQ(large.pixels[7], 3u);
    StretchBlt(large.dc, 2, 0, -3, 1, small.dc, 0, 0, 3, 1, SRCCOPY);
    EXPECT_EQ(large.pixels[0], 3u) << "mirrored";
}

TEST(Pixels, ClipAndOrigins) {
    TestCanvas canvas(20, 20);
    const HRGN empty = CreateRectRgn(10, 10, 5, 20);
    EXPECT_EQ(SelectClipRgn(canvas.dc, empty), NULLREGION);
    PatBlt(canvas.dc, 0, 0, 20, 20, BLACKNESS);
    EXPECT_EQ(canvas.Count(0), 0);
    SetRectRgn(empty, 5, 5, 10, 10);
    SelectClipRgn(canvas.dc, empty);
    SetViewportOrgEx(canvas.dc, 3, 0);
    RECT box;
    EXPECT_EQ(GetClipBox(canvas.dc, &box), SIMPLEREGION);
    EXPECT_EQ(box, (RECT{2, 5, 7, 10})) << "the clip stays, logical coordinates move";
    EXPECT_EQ(IntersectClipRect(canvas.dc, 0, 0, 5, 20), SIMPLEREGION);
    PatBlt(canvas.dc, 0, 0, 20, 20, BLACKNESS);
    EXPECT_EQ(canvas.Count(0), 3 * 5);
    SaveDC(canvas.dc);
    SelectClipRgn(canvas.dc, nullptr);
    RestoreDC(canvas.dc, -1);
    EXPECT_EQ(GetClipBox(canvas.dc, &box), SIMPLEREGION);
    DeleteObject(empty);
}

TEST(Pixels, DamagedDIBsAreRefused) {
    TestCanvas canvas(4, 4);
    const uint32_t bits[16] = {};
    struct {
        const char* what;
        BITMAPINFOHEADER header;
    } cases[] = {
        {"compressed", {.biWidth = 4, .biHeight = 4, .biBitCount = 8, .biCompression = 1}},
        {"no width", {.biWidth = 0, .biHeight = 4, .biBitCount = 32}},
        {"a height beyond reason", {.biWidth = 4, .biHeight = INT32_MIN, .biBitCount = 32}},
        {"an unknown depth", {.biWidth = 4, .biHeight = 4, .biBitCount = 5}},
        {"too many colours", {.biWidth = 4, .biHeight = 4, .biBitCount = 8, .biClrUsed = 100000}},
    };
    for (const auto& c : cases) {
        BITMAPINFO info{c.header, {}};
        EXPECT_EQ(StretchDIBits(canvas.dc, 0, 0, 4, 4, 0, 0, 4, 4, bits, &info, 0, SRCCOPY), 0) << c.what;
        EXPECT_FALSE(CreateDIBSection(nullptr, &info, 0, nullptr, nullptr, 0)) << c.what;
    }
}

TEST(Screen, WindowContextsFollowTheirWindow) {
    SetScreenSize(100, 80);
    static POINT place;
    static RECT seen;
    SetWindowPlaceFinder([](HWND, WindowPart, POINT* origin, HRGN visible) {
        *origin = place;
        SetRectRgn(visible, seen.left, seen.top, seen.right, seen.bottom);
        return true;
    });
    place = {10, 10}, seen = {10, 10, 30, 30};
    const HWND window = reinterpret_cast<HWND>(&place);
    const HDC dc = GetDC(window), screen = GetDC(nullptr);
    PatBlt(screen, 0, 0, 100, 80, BLACKNESS);
    TakeScreenDamage(nullptr);
    PatBlt(dc, 0, 0, 50, 50, WHITENESS);
    EXPECT_EQ(GetPixel(screen, 29, 29), kWhite);
    EXPECT_EQ(GetPixel(screen, 30, 29), kBlack) << "hidden by a window in front";
    RECT damage;
    EXPECT_TRUE(TakeScreenDamage(&damage));
    EXPECT_EQ(damage, seen);
    EXPECT_FALSE(TakeScreenDamage(&damage));

    place = {50, 40}, seen = {50, 40, 90, 80};
    WindowPlacesChanged();
    PatBlt(dc, 1, 1, 1, 1, WHITENESS);
    EXPECT_EQ(GetPixel(screen, 51, 41), kWhite);

    // Scrolling: what comes from outside is unknown.
    RECT unknown;
    const HRGN region = CreateRectRgn(0, 0, 0, 0);
    ScrollDC(dc, 5, 0, nullptr, nullptr, region, &unknown);
    EXPECT_EQ(GetPixel(screen, 56, 41), kWhite);
    EXPECT_EQ(unknown, (RECT{0, 0, 5, 40}));
    DeleteObject(region);
    ReleaseDC(window, dc), ReleaseDC(nullptr, screen);
    SetWindowPlaceFinder(nullptr);
}
