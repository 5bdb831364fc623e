#include "macshim/memory/memory_manager.h"
#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/pack_bits.h"
#include "macshim/quickdraw/testing/random_drawing.h"
#include "macshim/quickdraw/testing/world.h"
#include "macshim/session.h"
#include "platform/jpeg.h"

namespace {

struct Pictures : QuickDrawTest {};

std::vector<uint8_t> BytesOf(PicHandle picture) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(*picture);
    return {bytes, bytes + GetHandleSize(reinterpret_cast<Handle>(picture))};
}

PicHandle PictureOf(const std::vector<uint8_t>& bytes) {
    Handle handle = nullptr;
    PtrToHand(bytes.data(), &handle, Size(bytes.size()));
    return reinterpret_cast<PicHandle>(handle);
}

// A picture of 8 by 8 pixels with these opcodes and their data.
PicHandle PictureOfWords(const std::vector<int>& body) {
    std::vector<int> words = {0, 0, 0, 8, 8, 0x0011, 0x02FF, 0x0C00, 0xFFFF, 0xFFFF, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    words.insert(words.end(), body.begin(), body.end());
    words.insert(words.end(), {0x00FF, 0});
    std::vector<uint8_t> bytes;
    for (const int word : words) bytes.insert(bytes.end(), {uint8_t(word >> 8), uint8_t(word)});
    const PicHandle picture = PictureOf(bytes);
    (*picture)->picFrame = {0, 0, 8, 8};
    return picture;
}

void Play(const std::vector<int>& body) {
    const PicHandle picture = PictureOfWords(body);
    const Rect frame = {0, 0, 8, 8};
    DrawPicture(picture, &frame);
    KillPicture(picture);
}

// Something of everything.
void DrawScene() {
    const RGBColor red = {0xDDDD, 0x2222, 0x2222}, blue = {0x2222, 0x4444, 0xCCCC}, black = {};
    const Rect sky = {0, 0, 40, 100}, sun = {8, 60, 32, 84}, house = {30, 10, 60, 40}, window = {36, 16, 46, 26},
               arc = {30, 50, 70, 90}, round = {50, 44, 64, 74};
    RGBForeColor(&blue), PaintRect(&sky);
    RGBForeColor(&red), PaintOval(&sun);
    PenSize(2, 2), FrameRect(&house), PenNormal();
    FillRect(&window, &kGrayPattern);
    FrameArc(&arc, 270, 180);
    PaintRoundRect(&round, 8, 8);
    const PolyHandle roof = OpenPoly();
    MoveTo(8, 30), LineTo(25, 14), LineTo(42, 30), LineTo(8, 30);
    ClosePoly();
    PaintPoly(roof), KillPoly(roof);
    RGBForeColor(&black);
    MoveTo(4, 66), LineTo(96, 66), LineTo(96, 60);
    MoveTo(46, 76), TextSize(10);
    DrawString(reinterpret_cast<ConstStringPtr>("\005House"));
}

}  // namespace

TEST_F(Pictures, PlayBackWhatWasDrawn) {
    const Rect frame = {0, 0, 80, 100}, twice = {0, 0, 160, 200}, blank = {76, 0, 80, 4};
    TestWorld direct(100, 80);
    DrawScene();
    TestWorld recorder(100, 80);
    const PicHandle picture = OpenPicture(&frame);
    DrawScene();
    *toolboxGlobals.HiliteMode &= 0x7F;
    CopyBits(recorder.Bits(), recorder.Bits(), &blank, &blank, srcCopy, nullptr);
    EXPECT_TRUE(*toolboxGlobals.HiliteMode & 0x80) << "highlighting lasts for one call, recorded or not";
    ClosePicture();
    EXPECT_EQ(recorder.Count(0xFFFFFF), 8000) << "recording draws nothing";

    TestWorld played(100, 80), large(200, 160);
    SetPort(played.port);
    DrawPicture(picture, &frame);
    int different = 0;
    for (int y = 0; y < 80; ++y) {
        for (int x = 0; x < 100; ++x) different += played.At(x, y) != direct.At(x, y);
    }
    EXPECT_EQ(different, 0);
    SetPort(large.port);
    DrawPicture(picture, &twice);
    large.Save("quickdraw_picture", 3);
    EXPECT_NEAR(large.Count(0xDD2222), 4 * played.Count(0xDD2222), 300);
    for (const bool pushes : {true, false}) {
        MSH_AllowPictStatePush(pushes);
        TextSize(30);
        DrawPicture(picture, &frame);
        EXPECT_EQ(large.port->txSize, pushes ? 30 : 10);
    }
    KillPicture(picture);
}

// What a port knew before must not matter to the picture, nor the other way round.
TEST_F(Pictures, PlayBackAnySequenceOfCalls) {
    RandomDrawing draw(RandomDrawing::InColour);
    const Rect frame = {0, 0, 80, 80};
    for (uint32_t round = 0; round < 400; ++round) {
        TestWorld direct(80, 80);
        draw(round);
        TestWorld recorder(80, 80);
        const PicHandle picture = OpenPicture(&frame);
        draw(round);
        ClosePicture();
        TestWorld played(80, 80);
        DrawPicture(picture, &frame);
        KillPicture(picture);
        ASSERT_EQ(played.Pixels(), direct.Pixels()) << "round " << round;
    }
}

TEST_F(Pictures, KeepTheShapeOfTheClipRegion) {
    const Rect frame = {0, 0, 40, 40}, twice = {0, 0, 80, 80}, left = {0, 0, 40, 10}, foot = {30, 0, 40, 40},
               dot = {0, 30, 5, 35};
    const RgnHandle corner = NewRgn(), other = NewRgn();
    RectRgn(corner, &left), RectRgn(other, &foot), UnionRgn(corner, other, corner);
    TestWorld recorder(40, 40);
    const PicHandle picture = OpenPicture(&frame);
    SetClip(corner), PaintRect(&frame);
    ClipRect(&frame), PaintRect(&dot);  // the same box without the shape
    ClosePicture();

    TestWorld played(40, 40), large(80, 80);
    SetPort(played.port), DrawPicture(picture, &frame);
    EXPECT_EQ(played.Count(0), 400 + 300 + 25);
    EXPECT_EQ(played.At(20, 20), 0xFFFFFFu);
    SetPort(large.port), DrawPicture(picture, &twice);
    EXPECT_EQ(large.Count(0), 4 * 725);
    KillPicture(picture), DisposeRgn(corner), DisposeRgn(other);
}

TEST_F(Pictures, AreWrittenAsOthersReadThem) {
    TestWorld world(100, 100);
    const Rect frame = {0, 0, 100, 100}, r = {1, 2, 3, 4};
    PicHandle picture = OpenPicture(&frame);
    ClosePicture();
    EXPECT_EQ(BytesOf(picture).size(), 54u) << "an empty picture";
    KillPicture(picture);

    picture = OpenPicture(&frame);
    FrameRect(&r), FrameRect(&r);
    MoveTo(0, 0), LineTo(5, 5), LineTo(9, 9);
    ClosePicture();
    const std::vector<uint8_t> bytes = BytesOf(picture),
                               expected = {0x00, 0x30, 0, 1, 0,    2,   0, 3, 0, 4,  // a rectangle
                                           0x00, 0x38,                               // the same again
                                           0x00, 0x23, 5, 5,  // a short line from where the pen was
                                           0x00, 0x23, 4, 4, 0x00, 0xFF};
    EXPECT_TRUE(std::equal(expected.begin(), expected.end(), bytes.end() - ptrdiff_t(expected.size())));
    KillPicture(picture);
}

TEST_F(Pictures, CarryImagesOfEveryDepth) {
    TestWorld source(37, 9);
    for (int16_t i = 0; i < 37; ++i) {
        const RGBColor colour = {uint16_t(i * 1700), uint16_t(65535 - i * 1700), uint16_t(i % 3 * 20000)};
        SetCPixel(i, i % 9, &colour);
    }
    const Rect all = {0, 0, 9, 37}, part = {2, 5, 8, 30};
    for (const int depth : {1, 2, 4, 8, 16, 32}) {
        PixMap image;
        SetPixelFormat(image, depth);
        std::vector<char> rows(size_t(ToolboxRowBytes(37, depth) * 9));
        image.baseAddr = rows.data(), image.rowBytes = int16_t(ToolboxRowBytes(37, depth) | 0x8000), image.bounds = all;
        if (depth <= 8) image.pmTable = GetCTable(depth == 1 ? 1 : depth == 8 ? 8 : 4);
        SetPort(source.port);
        CopyBits(source.Bits(), &image, &all, &all, srcCopy, nullptr);

        TestWorld expected(37, 9), played(37, 9);
        SetPort(expected.port);
        CopyBits(&image, expected.Bits(), &part, &part, srcCopy, nullptr);
        SetPort(played.port);
        const PicHandle picture = OpenPicture(&all);
        CopyBits(&image, played.Bits(), &part, &part, srcCopy, nullptr);
        ClosePicture();
        DrawPicture(picture, &all);
        int different = 0;
        for (int y = 0; y < 9; ++y) {
            for (int x = 0; x < 37; ++x) different += played.At(x, y) != expected.At(x, y);
        }
        EXPECT_EQ(different, 0) << depth << " bits";
        KillPicture(picture);
        DisposeCTable(image.pmTable);
    }
}

// Cut anywhere and with any byte changed, a picture is drawn up to the damage. The sanitizers watch.
TEST_F(Pictures, DamagedOnesStopAtTheDamage) {
    TestWorld world(100, 80);
    const Rect frame = {0, 0, 80, 100};
    const PicHandle picture = OpenPicture(&frame);
    DrawScene();
    CopyBits(world.Bits(), world.Bits(), &frame, &frame, srcCopy, nullptr);
    ClosePicture();
    const std::vector<uint8_t> bytes = BytesOf(picture);
    KillPicture(picture);
    uint32_t random = 1;
    for (size_t i = 0; i < 600; ++i) {
        std::vector<uint8_t> damaged = bytes;
        random = random * 1664525 + 1013904223;
        const size_t place = 10 + random % (bytes.size() - 10);
        if (i % 3 == 0) {
            damaged.resize(place);
        } else {
            damaged[place] = uint8_t(random >> 24);
        }
        const PicHandle handle = PictureOf(damaged);
        DrawPicture(handle, &frame);
        KillPicture(handle);
    }
    const Rect all = {0, 0, 80, 100};
    EraseRect(&all);
    EXPECT_EQ(world.Count(0xFFFFFF), 8000) << "the port still works";
}

TEST_F(Pictures, OfVersionOneHaveShortOpcodes) {
    TestWorld world(20, 20);
    const PicHandle picture = PictureOf({0,    0,    0,    0, 0,  0, 20, 0, 20, 0,  // size and frame, machine order
                                         0x11, 0x01, 0x01, 0, 10, 0, 0,  0, 0,  0,   20, 0, 20,  // version, clip
                                         0x31, 0,    2,    0, 3,  0, 7,  0, 9,  0xFF});          // paint a rectangle
    const Rect to = {0, 0, 20, 20};
    DrawPicture(picture, &to);
    EXPECT_EQ(world.Count(0), 5 * 6);
    EXPECT_EQ(world.At(3, 2), 0u);
    KillPicture(picture);
}

// Recorded with a font of other widths: words that touched still touch, words with a gap keep it.
TEST_F(Pictures, TextGoesOnWhereTheTextBeforeEnded) {
    TestWorld world(200, 40);
    TextSize(12);
    const int16_t width = TextWidth("ab", 0, 2);
    for (const int gap : {-3, 0, 8}) {
        const Rect all = {0, 0, 40, 200};
        EraseRect(&all);
        const PicHandle picture = PictureOf({0,    0,
                                             0,    0,
                                             0,    0,
                                             40,   0,
                                             200,  0,  // header
                                             0x11, 0x01,
                                             0x0D, 0,
                                             12,  // text size
                                             0x28, 0,
                                             20,   0,
                                             10,   2,
                                             'a',  'b',  // at (10, 20)
                                             0x29, uint8_t(width + gap),
                                             2,    'c',
                                             'd',  0xFF});
        DrawPicture(picture, &all);
        KillPicture(picture);
        TestWorld expected(200, 40);
        TextSize(12), MoveTo(10, 20), DrawText("ab", 0, 2);
        Move(int16_t(std::max(gap, 0)), 0), DrawText("cd", 0, 2);
        int different = 0;
        for (int y = 0; y < 40; ++y) {
            for (int x = 0; x < 200; ++x) different += world.At(x, y) != expected.At(x, y);
        }
        EXPECT_EQ(different, 0) << gap;
        SetPort(world.port);
    }
}

TEST_F(Pictures, StretchTextWithThePictureWhenAsked) {
    TestWorld world(400, 40);
    const Rect frame = {0, 0, 40, 100}, wide = {0, 0, 40, 400};
    const PicHandle picture = OpenPicture(&frame);
    TextSize(20), MoveTo(2, 30), DrawText("HHHH", 0, 4);
    ClosePicture();
    const auto lastInk = [&](bool stretches) {
        librarySettings[kSettingPictureTextScaling] = stretches;
        EraseRect(&wide);
        DrawPicture(picture, &wide);
        for (int x = 399; x > 0; --x) {
            if (world.At(x, 25) != 0xFFFFFF) return x;
        }
        return 0;
    };
    const int plain = lastInk(false), stretched = lastInk(true);
    librarySettings[kSettingPictureTextScaling] = 0;
    EXPECT_NEAR(stretched, 4 * (plain - 6), 30);
    KillPicture(picture);
}

TEST_F(Pictures, RowsUnpackToWhatWasPacked) {
    uint32_t random = 7;
    for (const size_t unit : {1, 2}) {
        for (int length = 0; length < 300; length += 2) {
            std::vector<uint8_t> row(static_cast<size_t>(length));
            for (uint8_t& byte : row) random = random * 1664525 + 1013904223, byte = uint8_t(random >> 30);
            std::vector<uint8_t> back(row.size());
            UnpackRow(PackRow(row, unit), back, unit);
            EXPECT_EQ(back, row);
        }
    }
}

TEST_F(Pictures, ForTheClipboardHoldABitmap) {
    for (const uint32_t grey : {0u, uint32_t(kFlagGrey)}) {
        MSH_SetFlags(kFlagGrey, grey, 0, 0);
        TestWorld world(12, 6);
        const Rect left = {0, 0, 6, 5}, all = {0, 0, 6, 12};
        PaintRect(&left);
        const PicHandle picture = MSH_OpenScrapPict(&all);
        EXPECT_EQ(BytesOf(picture).size(), grey ? 50 + 1024 + 6 * 12u : 50 + 6 * 36u);
        CopyBits(world.Bits(), world.Bits(), &all, &all, srcCopy, nullptr);
        ClosePicture();
        TestWorld other(24, 12);
        const Rect twice = {0, 0, 12, 24};
        DrawPicture(picture, &twice);
        EXPECT_EQ(other.Count(0), 120);
        KillPicture(picture);
    }
    MSH_SetFlags(kFlagGrey, 0, 0, 0);
}

TEST_F(Pictures, HoldLongTextsWhole) {
    const std::string text(400, 'i');
    TestWorld world(3000, 20);
    const Rect all = {0, 0, 20, 3000};
    const PicHandle picture = OpenPicture(&all);
    MoveTo(2, 15), DrawText(text.data(), 0, 400);
    ClosePicture();
    DrawPicture(picture, &all);
    const int played = world.Count(0);
    EraseRect(&all);
    MoveTo(2, 15), DrawText(text.data(), 0, 400);
    EXPECT_EQ(played, world.Count(0));
    KillPicture(picture);
}

TEST_F(Pictures, HoldImagesOfAnyWidthAndRefuseThoseWithoutColours) {
    // One row of indices, not packed, all of the table's only colour.
    const auto image = [](int opcode, int width) {
        std::vector<int> words = {opcode};
        if (opcode == picture::kDirectBitsRect) words.insert(words.end(), {0, 0xFF});
        words.insert(words.end(),
                     {0x8000 | width, 0, 0, 1, width, 0, 1, 0, 0, 72, 0, 72, 0, 0, 8, 1, 8, 0, 0, 0, 0, 0, 0});
        if (opcode != picture::kDirectBitsRect) words.insert(words.end(), {0, 0, 0, 0, 0, 0xFFFF, 0, 0});
        words.insert(words.end(), {0, 0, 1, width, 0, 0, 8, 8, srcCopy});
        words.resize(words.size() + size_t(width / 2));
        return words;
    };
    for (const int width : {4094, 4096, 8190, 8192}) {
        TestWorld world(8, 8);
        Play(image(picture::kBitsRect, width));
        EXPECT_EQ(world.Count(0xFF0000), 64) << width;
    }
    TestWorld world(8, 8);
    Play(image(picture::kDirectBitsRect, 8));
    EXPECT_EQ(world.Count(0xFFFFFF), 64);

    TestWorld wide(5000, 2);
    const Rect all = {0, 0, 2, 5000}, end = {0, 4990, 2, 5000};
    PaintRect(&end);
    const PicHandle picture = OpenPicture(&all);
    CopyBits(wide.Bits(), wide.Bits(), &all, &all, srcCopy, nullptr);
    ClosePicture();
    TestWorld played(5000, 2);
    DrawPicture(picture, &all), KillPicture(picture);
    EXPECT_EQ(played.Pixels(), wide.Pixels()) << "a copy that is wider than a row may be";
}

// As cameras and photo programs wrote them. The black picture behind it is for those who know no JPEG.
TEST_F(Pictures, ShowJpegImagesInTheirPlace) {
    std::vector<uint32_t> colours(64);  // green at the right, red at the left
    for (size_t i = 0; i < 64; ++i) colours[i] = i % 8 < 4 ? 0xFFFF0000 : 0xFF00FF00;
    std::vector<uint8_t> jpeg = host::EncodeJpeg({8, 8}, colours.data(), 8, 90, host::JpegColours::Sharp);
    // The camera was turned, but the place is that of the image as it is stored.
    const uint8_t notes[] = {0xFF, 0xE1, 0,    34, 'E', 'x', 'i', 'f', 0, 0, 'I', 'I', 42, 0, 8, 0, 0, 0,
                             1,    0,    0x12, 1,  3,   0,   1,   0,   0, 0, 6,   0,   0,  0, 0, 0, 0, 0};
    jpeg.insert(jpeg.begin() + 2, std::begin(notes), std::end(notes));
    std::vector<int> words = {0, 1, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0x4000, 0};  // drawn as large as it is
    words.insert(words.end(), {0, 0, 0, 0, 0, 0, srcCopy, 0, 0, 8, 8, 0, 0, 0, 0});
    std::vector<int> description = {0, 86, 'jp', 'eg'};
    description.resize(43);
    words.insert(words.end(), description.begin(), description.end());
    for (size_t i = 0; i < jpeg.size(); i += 2) words.push_back(jpeg[i] << 8 | (i + 1 < jpeg.size() ? jpeg[i + 1] : 0));
    words.insert(words.begin(), {picture::kCompressedImage, 0, int(words.size() * 2)});
    words.insert(words.end(), {picture::kBitsRect, 2, 0, 0, 8, 8, 0, 0, 8, 8, 0, 0, 8, 8, 0});
    words.insert(words.end(), 8, 0xFFFF);
    TestWorld world(8, 8);
    Play(words);
    EXPECT_EQ(world.Count(0xFFFFFF) + world.Count(0), 0);
    for (const int y : {0, 7}) EXPECT_GT(int(world.At(7, y) >> 8 & 0xFF), 0xC0) << "green";
    // Its own words stand on it, unlike those that say what is needed to see it.
    const auto withText = [&](const std::string& text) {
        std::vector<int> more(words.begin(), words.end() - 23);
        more.insert(more.end(), {picture::kLongText, 7, 0, int(text.size()) << 8 | text[0]});
        for (size_t i = 1; i < text.size(); i += 2)
            more.push_back(text[i] << 8 | (i + 1 < text.size() ? text[i + 1] : 0));
        Play(more);
        return world.Count(0) > 0;
    };
    EXPECT_TRUE(withText("MMM"));
    EXPECT_FALSE(withText("MMM are needed to see this picture."));
    words[3 + 34 + 2] = 'ra';
    Play(words);
    EXPECT_EQ(world.Count(0), 64) << "other kinds are left to what follows them";
}

TEST_F(Pictures, PackIndicesWhateverTheirKindOfPackingSays) {
    for (const int packType : {0, 1, 2}) {
        TestWorld world(8, 8);
        Play({picture::kPackBitsRect,
              0x8008,
              0,
              0,
              1,
              8,
              0,
              packType,
              0,
              0,
              72,
              0,
              72,
              0,
              0,
              8,
              1,
              8,
              0,
              0,
              0,
              0,
              0,
              0,
              0,
              0,
              0,
              0,
              0,
              0xFFFF,
              0,
              0,  // one colour
              0,
              0,
              1,
              8,
              0,
              0,
              8,
              8,
              srcCopy,  // all over the picture
              0x02F9,
              0x0000});  // two bytes: eight zeros
        EXPECT_EQ(world.Count(0xFF0000), 64) << packType;
    }
}

// Each draws the same when it is played, whatever stands between two shapes of one size.
TEST_F(Pictures, PlayEachCallWhereItWasMade) {
    static const Rect all = {0, 0, 40, 40}, r = {2, 2, 12, 12}, other = {20, 20, 38, 38};
    static uint16_t rows[8] = {0xFFFF, 0, 0xFFFF, 0, 0xFFFF, 0, 0xFFFF, 0};
    static const BitMap stripes = {reinterpret_cast<Ptr>(rows), 2, {0, 0, 8, 16}};
    static const RGBColor red = {0xFFFF, 0, 0};
    struct {
        const char* what;
        void (*draw)();
    } cases[] = {{"an arc", [] { PaintRect(&r), PaintArc(&other, 0, 90), InvertRect(&r); }},
                 {"another origin", [] { PaintRect(&r), SetOrigin(-9, -9), InvertRect(&r); }},
                 {"bits in the port's colour",
                  [] { RGBForeColor(&red), StdBits(&stripes, &stripes.bounds, &r, srcOr, nullptr); }},
                 {"a copy through a mask", [] {
                      CopyMask(&stripes, &stripes, &(*toolboxGlobals.thePort)->portBits, &stripes.bounds,
                               &stripes.bounds, &other);
                  }}};
    for (const auto& c : cases) {
        TestWorld direct(40, 40);
        RGBBackColor(&red), EraseRect(&all), BackColor(whiteColor);
        c.draw();
        TestWorld recorder(40, 40);
        const PicHandle picture = OpenPicture(&all);
        c.draw();
        ClosePicture();
        TestWorld played(40, 40);
        RGBBackColor(&red), EraseRect(&all), BackColor(whiteColor);
        DrawPicture(picture, &all);
        KillPicture(picture);
        EXPECT_EQ(played.Pixels(), direct.Pixels()) << c.what;
    }
}

TEST_F(Pictures, PlayShapesAsTheOrdinaryCallsDo) {
    TestWorld world(8, 8);
    Play({picture::kHiliteMode, picture::kRect + 3, 0, 0, 2, 8, picture::kRGBFgCol, 0xFFFF, 0, 0, picture::kRect + 1, 4,
          0, 8, 8});
    EXPECT_EQ(world.Count(0xFF0000), 32) << "only the next shape is highlighted";

    static int calls;
    calls = 0;
    CQDProcs procs;
    SetStdCProcs(&procs);
    procs.rectProc = procs.ovalProc = [](int16_t, const Rect*) { ++calls; };
    world.port->grafProcs = &procs;
    Play({picture::kRect + 1, 0, 0, 8, 8, picture::kOval + 4, 0, 0, 8, 8});
    world.port->grafProcs = nullptr;
    EXPECT_EQ(calls, 2);
}

// Numbers of fonts differ from one machine to the next: a name that is not known here must not become another font.
TEST_F(Pictures, WriteInTheSystemFontWhereTheirOwnIsMissing) {
    TestWorld world(8, 8);
    int16_t courier;
    GetFNum(reinterpret_cast<ConstStringPtr>("\013Courier New"), &courier);
    const std::vector<int> useIt = {0x0003, courier};
    std::vector<int> nameIt = {0x002C, 10, courier, 7 << 8 | 'n', 'o' << 8 | 't', 'h' << 8 | 'i', 'n' << 8 | 'g'};
    nameIt.insert(nameIt.end(), useIt.begin(), useIt.end());
    Play(useIt);
    EXPECT_EQ(world.port->txFont, courier);
    Play(nameIt);
    EXPECT_EQ(world.port->txFont, 0);
}

TEST_F(Pictures, BringTheirPatternsToPlainPorts) {
    GrafPort port;
    OpenPort(&port);
    uint8_t rows[8 * 2] = {};
    const BitMap bits = {reinterpret_cast<Ptr>(rows), 2, {0, 0, 8, 16}};
    SetPortBits(&bits);
    const Rect frame = {0, 0, 8, 16}, left = {0, 0, 8, 8};
    for (const bool isSwapped : {false, true}) {
        PenPat(isSwapped ? &kWhitePattern : &kBlackPattern), BackPat(isSwapped ? &kBlackPattern : &kWhitePattern);
        const PicHandle picture = OpenPicture(&frame);
        PaintRect(&frame), EraseRect(&left);
        ClosePicture();
        PenPat(&kGrayPattern), BackPat(&kGrayPattern);
        DrawPicture(picture, &frame);
        EXPECT_EQ(rows[0], isSwapped ? 0xFF : 0x00);
        EXPECT_EQ(rows[1], isSwapped ? 0x00 : 0xFF);
        KillPicture(picture);
    }
    ClosePort(&port);
}

TEST_F(Pictures, LeaveThePortsOwnPatternsAlone) {
    TestWorld world(8, 8);
    const std::vector<int> red = {picture::kPnPixPat, 2, 0, 0, 0, 0, 0xFFFF, 0, 0},
                           white = {picture::kPnPat, 0, 0, 0, 0};
    std::vector<int> body;
    for (const auto& opcode : {red, white, red}) {
        body.insert(body.end(), opcode.begin(), opcode.end());
        Play(body);
        const Rect all = {0, 0, 8, 8};
        EraseRect(&all), PaintRect(&all);
        ASSERT_EQ(world.Count(0), 64) << body.size();
    }
}

TEST_F(Pictures, RecordTheReturnToAColourPattern) {
    TestWorld world(8, 8);
    const Rect all = {0, 0, 8, 8};
    const RGBColor colour = {0xFFFF, 0, 0};
    const PixPatHandle red = NewPixPat();
    MakeRGBPat(red, &colour);
    const PicHandle picture = OpenPicture(&all);
    FillCRect(&all, red), FillRect(&all, &kBlackPattern), FillCRect(&all, red);
    ClosePicture();
    DrawPicture(picture, &all);
    EXPECT_EQ(world.Count(0xFF0000), 64);
    KillPicture(picture), DisposePixPat(red);
}

TEST_F(Pictures, ForTheScrapCountFromTheirCorner) {
    TestWorld world(60, 60);
    const Rect square = {30, 30, 50, 50}, corner = {0, 0, 20, 20};
    PaintRect(&square);
    const PicHandle picture = MSH_OpenScrapPict(&square);
    CopyBits(world.Bits(), world.Bits(), &square, &square, srcCopy, nullptr);
    ClosePicture();
    TestWorld other(20, 20);
    DrawPicture(picture, &corner);
    EXPECT_EQ(other.Count(0), 400);
    KillPicture(picture);
}
