#include "tavex/render/sketch/sketch_renderer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <sstream>

#include "tavex/base/vlcore/PublicAPI/blitter.h"
#include "tavex/render/context/testing/picture.h"
#include "tavex/render/sketch/sketch_images.h"

namespace {

constexpr int kSize = 120;
constexpr uint32_t kWhite = 0xFFFFFFFF;

// A grey square on white, over which the strokes run the way that red and green say.
struct Scene {
    Scene(uint32_t grey, uint32_t direction) : shaded(kSize, kSize), light(kSize, kSize) {
        std::ranges::fill(shaded.pixels, kWhite);
        std::ranges::fill(light.pixels, 0xFF000000);
        for (int y = 30; y < 90; ++y)
            for (int x = 30; x < 90; ++x) shaded.At(x, y) = 0xFF000000 | grey * 0x010101, light.At(x, y) = direction;
        sketch.parms.background.density = 0;
        sketch.SetSourceImage(shaded.Map());
        sketch.SetEdgeSourceImage(shaded.Map());
        sketch.AddLightImage(light.Map());
        sketch.ComputeEdgeImage();
        sketch.SetOutputSize(kSize, kSize);
    }
    TestPicture Drawn() {
        EXPECT_TRUE(sketch.RenderAll());
        TestPicture picture(kSize, kSize);
        for (int y = 0; y < kSize; ++y) std::copy_n(sketch.Output().At<uint32_t>(0, y), kSize, &picture.At(0, y));
        return picture;
    }

    TestPicture shaded, light;
    CSketchRenderer sketch;
};
constexpr uint32_t kDownwards = 0xFFFF8000, kSideways = 0xFF80FF00;

// The mean of 1 - brightness in a square.
float Ink(TestPicture& picture, int left, int top, int size) {
    float sum = 0;
    for (int y = top; y < top + size; ++y)
        for (int x = left; x < left + size; ++x) sum += 1 - float(picture.At(x, y) >> 8 & 255) / 255;
    return sum / float(size * size);
}

// How much more a picture changes from column to column than from row to row.
float Uprightness(TestPicture& picture) {
    float across = 0, down = 0;
    for (int y = 40; y < 80; ++y) {
        for (int x = 40; x < 80; ++x) {
            const int here = Brightness(picture.At(x, y));
            across += float(std::abs(Brightness(picture.At(x + 1, y)) - here));
            down += float(std::abs(Brightness(picture.At(x, y + 1)) - here));
        }
    }
    return across / down;
}

}  // namespace

TEST(SketchRenderer, DrawsDarkSurfacesDarkerAlongTheirDirection) {
    Scene dark(30, kDownwards), mid(120, kSideways), bright(220, kDownwards);
    TestPicture darkest = dark.Drawn(), middle = mid.Drawn(), brightest = bright.Drawn();
    EXPECT_GT(Ink(darkest, 40, 40, 40), Ink(middle, 40, 40, 40) + 0.1f);
    EXPECT_GT(Ink(middle, 40, 40, 40), 0.02f);
    EXPECT_EQ(Ink(brightest, 40, 40, 40), 0) << "brighter than any stroke may start on";
    EXPECT_EQ(Ink(darkest, 0, 0, 25), 0) << "no strokes behind it";
    EXPECT_GT(Uprightness(darkest), 2);
    EXPECT_LT(Uprightness(middle), 0.5f);
    EXPECT_EQ(dark.Drawn().pixels, darkest.pixels) << "the same sketch again";

    mid.sketch.parms.foreground.crossHatch = 1;
    TestPicture crossed = mid.Drawn();
    EXPECT_GT(Uprightness(crossed), 0.5f);
    dark.sketch.parms.overBlack = true;
    TestPicture onBlack = dark.Drawn();
    EXPECT_GT(Ink(onBlack, 0, 0, 25), 0.99f);
    TVLImage paper(8, 8, 32, true, VLImageMemory::Plain);
    TVLBlitter().FillRect(paper.PixelMap(), nullptr, 0xFFF0F0F0);
    dark.sketch.SetBackgroundPicture(&paper);
    TestPicture onBlackPaper = dark.Drawn();
    EXPECT_GT(Ink(onBlackPaper, 0, 0, 25), 0.9f);
    dark.sketch.SetBackgroundPicture(nullptr);
    mid.sketch.parms.overBlack = true;
    TestPicture lighter = mid.Drawn();
    EXPECT_LT(Ink(lighter, 40, 40, 40), Ink(onBlack, 40, 40, 40)) << "no negative of the scene";
}

TEST(SketchRenderer, StrokesBehindTheFigureLeaveItAlone) {
    Scene scene(200, kDownwards);
    scene.sketch.parms.foreground = {
        .density = 1, .minRadius = 2, .maxRadius = 2, .britenessSegCutOff = 255, .coloredLines = true};
    const uint32_t surface = scene.Drawn().At(60, 60);
    scene.sketch.parms.background = {.density = 1, .minRadius = 2, .maxRadius = 2, .britenessSegCutOff = 255};
    std::ranges::fill(scene.shaded.pixels, 0xFF404040);
    for (int y = 30; y < 90; ++y) std::fill_n(&scene.shaded.At(30, y), 60, 0xFFC8C8C8);
    scene.sketch.SetSourceImage(scene.shaded.Map());
    TestPicture picture = scene.Drawn();
    EXPECT_GT(Ink(picture, 2, 2, 20), 0.5f);
    EXPECT_EQ(picture.At(60, 60), surface);

    scene.sketch.parms.bgStyle = 0;
    picture = scene.Drawn();
    EXPECT_EQ(Ink(picture, 2, 2, 20), 0);
}

TEST(SketchRenderer, OutlinesAreDrawnWhereThePictureHasEdges) {
    Scene scene(200, kDownwards);
    scene.sketch.parms.foreground.density = 0;
    scene.sketch.outlines = {
        {{30, 30, 0}, {30, 90, 0}}, {{60, 30, 0}, {60, 90, 0}}, {{200, 0, 0}, {300, 50, 0}}, {{5, 5, 0}}};
    TestPicture picture = scene.Drawn();
    EXPECT_GT(Ink(picture, 28, 50, 4), 0.1f);
    EXPECT_EQ(Ink(picture, 50, 50, 20), 0) << "hidden behind the surface";

    // The same few strokes on an outline as small as an eye.
    scene.sketch.parms.edge = {.density = 1, .lineLength = 100, .opacity = 0.1f};
    scene.sketch.outlines = {{{30, 50, 0}, {30, 54, 0}}};
    picture = scene.Drawn();
    EXPECT_GT(Ink(picture, 29, 51, 2), 0.02f);
    EXPECT_LT(Ink(picture, 29, 51, 2), 0.4f) << "a blot";

    // Light hair stays light between the outlines of its locks.
    scene.sketch.parms.edge = {.density = 0.12f, .lineLength = 22, .maxRadius = 0.4f, .opacity = 0.25f};
    scene.sketch.outlines = {{{30, 30, 0}, {30, 90, 0}}};
    const float ofOne = Ink(picture = scene.Drawn(), 28, 50, 5);
    for (float x = 28; x < 33; x += 0.25f) scene.sketch.outlines.push_back({{x, 30, 0}, {x, 90, 0}});
    const float ofMany = Ink(picture = scene.Drawn(), 28, 50, 5);
    EXPECT_GT(ofOne, 0.05f);
    EXPECT_LT(ofMany, 2.5f * ofOne) << ofOne;
}

TEST(SketchRenderer, AutomaticDensityFillsTheWholeSurface) {
    Scene scene(60, kDownwards);
    scene.sketch.parms.autoDensity = true;
    scene.sketch.parms.foreground = {.lineLength = 20, .minRadius = 1, .maxRadius = 1};
    TestPicture picture = scene.Drawn();
    for (int y = 35; y < 80; y += 5)
        for (int x = 35; x < 80; x += 5) EXPECT_GT(Ink(picture, x, y, 5), 0.3f) << x << ", " << y;
    EXPECT_EQ(Ink(picture, 0, 0, 25), 0);
}

TEST(RowTree, KeepsTheOrderOfItsKeysWhileRowsComeAndGo) {
    std::vector<SketchRow> rows(50);
    RowTree tree;
    for (uint32_t turn = 0; turn < 500; ++turn) {
        SketchRow& row = rows[turn * 7 % rows.size()];
        tree.RemoveRow(row);
        row.key = turn * turn % 23;
        if (turn % 5) tree.Insert(row);
        std::vector<uint32_t> keys;
        for (const SketchRow* each = tree.First(); each; each = RowTree::Next(*each)) keys.push_back(each->key);
        ASSERT_EQ(int32_t(keys.size()), tree.Count());
        ASSERT_TRUE(std::ranges::is_sorted(keys)) << turn;
    }
    EXPECT_EQ(tree.Count(), 40);
}

TEST(SketchRenderer, EndsWhenItIsStoppedOrHasNothingToDrawFrom) {
    Scene scene(30, kDownwards);
    int asked = 0;
    scene.sketch.SetProgressCallback([&] { return ++asked == 20; });
    EXPECT_FALSE(scene.sketch.RenderAll());
    EXPECT_EQ(asked, 20);
    scene.sketch.SetProgressCallback(nullptr);
    EXPECT_TRUE(scene.sketch.RenderAll());

    scene.sketch.SetOutputSize(kSize, kSize + 1);
    EXPECT_FALSE(scene.sketch.RenderAll()) << "pictures of another size";
    scene.sketch.SetOutputSize(kSize, kSize);
    scene.sketch.ClearLightImages();
    EXPECT_FALSE(scene.sketch.RenderAll());
}

TEST(SketchRenderer, WritesItsStrokesDown) {
    Scene scene(30, kDownwards);
    scene.sketch.parms.foreground.coloredLines = true;
    StrokeScript script;
    scene.sketch.script = &script;
    EXPECT_TRUE(scene.sketch.RenderAll());

    std::istringstream text(script.Text());
    std::vector<std::string> lines;
    for (std::string line; std::getline(text, line);) lines.push_back(line);
    ASSERT_GT(lines.size(), 100u);
    EXPECT_EQ(lines[2], "playback_reference_rectangle top 0 left 0 bottom 120 right 120");
    EXPECT_EQ(lines[3], "stroke_start");
    EXPECT_EQ(lines[4], "color red 30 green 30 blue 30");
    int time = 0;
    for (const std::string& line : lines) {
        float x, y, pressure;
        int at;
        if (std::sscanf(line.c_str(), "pnt x  %f y  %f time %d prs %f", &x, &y, &at, &pressure) != 4) continue;
        EXPECT_EQ(at, time);
        EXPECT_TRUE(x >= 28 && x <= 92 && pressure <= 1) << line;
        time += 10;
    }
    EXPECT_GT(time, 1000);
    EXPECT_EQ(lines.back(), "stroke_end");
}
