#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "tavex/render/context/testing/picture.h"
#include "tavex/render/sketch/dab_renderer.h"
#include "tavex/render/sketch/stroke_context.h"

namespace {

constexpr uint32_t kWhite = 0xFFFFFFFF, kBlack = 0xFF000000;

// White paper that tells how many pixels of black ink it has got.
struct Paper {
    Paper() : picture(100, 100) {
        std::ranges::fill(picture.pixels, kWhite);
        context.SetTarget(picture.Map());
        context.SetColor(kBlack);
    }
    float Ink() const {
        float sum = 0;
        for (const uint32_t pixel : picture.pixels) sum += 1 - float(pixel & 255) / 255;
        return sum;
    }
    int Grey(int x, int y) { return int(picture.At(x, y) & 255); }

    TestPicture picture;
    TVLStrokeContext context;
};

using Context = TVLStrokeContext;

}  // namespace

TEST(Strokes, CoverTheAreaOfTheirShape) {
    const float pi = float(kPi);
    struct {
        const char* what;
        float radius;
        Context::Join join;
        Context::Cap cap;
        std::function<void(Context&)> path;
        float area;
    } cases[] = {
        {"a bar", 5, Context::Join::Bevel, Context::Cap::Butt, [](Context& c) { c.MoveTo(20, 50), c.LineTo(60, 50); },
         400},
        {"square ends", 5, Context::Join::Bevel, Context::Cap::Square,
         [](Context& c) { c.MoveTo(20, 50), c.LineTo(60, 50); }, 500},
        {"round ends", 5, Context::Join::Bevel, Context::Cap::Round,
         [](Context& c) { c.MoveTo(20, 50), c.LineTo(60, 50); }, 400 + 25 * pi},
        {"a mitred corner", 4, Context::Join::Miter, Context::Cap::Butt,
         [](Context& c) { c.MoveTo(20, 20), c.LineTo(60, 20), c.LineTo(60, 60); }, 8 * 80},
        {"a cut corner", 4, Context::Join::Bevel, Context::Cap::Butt,
         [](Context& c) { c.MoveTo(20, 20), c.LineTo(60, 20), c.LineTo(60, 60); }, 8 * 80 - 8},
        {"there and back is painted once", 4, Context::Join::Bevel, Context::Cap::Butt,
         [](Context& c) { c.MoveTo(20, 20), c.LineTo(60, 20), c.LineTo(20, 20); }, 320},
        {"a closed frame", 2, Context::Join::Miter, Context::Cap::Butt,
         [](Context& c) {
             c.MoveTo(20, 20), c.LineTo(60, 20), c.LineTo(60, 60), c.LineTo(20, 60), c.LineTo(20, 20), c.ClosePath();
         },
         44 * 44 - 36 * 36},
        {"half a circle of curves", 2, Context::Join::Round, Context::Cap::Butt,
         [](Context& c) {
             const float k = 20 * 0.5523f;
             c.MoveTo(30, 50);
             c.CurveTo({30, 50 - k}, {50 - k, 30}, {50, 30});
             c.CurveTo({50 + k, 30}, {70, 50 - k}, {70, 50});
         },
         pi * 20 * 4},
        {"a wedge", 5, Context::Join::Bevel, Context::Cap::Butt,
         [](Context& c) {
             c.MoveTo(20, 50), c.LineTo(60, 50), c.pointRadii = {0, 10};
         },
         400},
        {"given points, the control of a quadratic piece left out", 5, Context::Join::Bevel, Context::Cap::Butt,
         [](Context& c) {
             const Context::Point points[] = {{20, 50}, {40, 0}, {60, 50}};
             const uint8_t kinds[] = {Context::kMove, Context::kQuadratic, Context::kQuadratic};
             c.EndStroke(points, kinds);
         },
         400},
        {"stretched and far away", 5, Context::Join::Bevel, Context::Cap::Butt,
         [](Context& c) {
             VLScaleMatrix(c.pointTransform, {2, 1, 4});
             c.projection = Context::Projection{.offset = {0, 40}};
             c.MoveTo(20, 40), c.LineTo(60, 40);
         },
         200},
        {"snapped to whole pixels", 5, Context::Join::Bevel, Context::Cap::Butt,
         [](Context& c) { c.snaps = true, c.MoveTo(20.4f, 50), c.LineTo(22.6f, 50); }, 30},
        {"the round ends of a thin pen are squares", 1, Context::Join::Bevel, Context::Cap::Round,
         [](Context& c) { c.MoveTo(20, 50), c.LineTo(30, 50); }, 22},
        {"fainter where it is thinner than a pixel", 0.25f, Context::Join::Bevel, Context::Cap::Butt,
         [](Context& c) { c.MoveTo(20, 50), c.LineTo(60, 50); }, 20},
        {"half outside", 5, Context::Join::Bevel, Context::Cap::Butt,
         [](Context& c) { c.MoveTo(-500, 0), c.LineTo(500, 0); }, 500},
        {"far outside", 5, Context::Join::Round, Context::Cap::Round,
         [](Context& c) { c.MoveTo(-5e8f, 3e9f), c.LineTo(NAN, 50), c.LineTo(-1e9f, 3e9f); }, 0},
        {"a point", 5, Context::Join::Round, Context::Cap::Round,
         [](Context& c) { c.MoveTo(20, 50), c.LineTo(20, 50); }, 0},
    };
    for (const auto& c : cases) {
        Paper paper;
        paper.context.SetRadius(c.radius);
        paper.context.joinStyle = c.join;
        paper.context.capStyle = c.cap;
        paper.context.BeginStroke();
        c.path(paper.context);
        paper.context.EndStroke();
        EXPECT_NEAR(paper.Ink(), c.area, 2 + c.area * 0.02f) << c.what;
    }
}

TEST(Strokes, AreTranslucentAndSmoothOnEveryKindOfPixel) {
    Paper paper;
    paper.context.SetOpacity(128);
    paper.context.SetRadius(3);
    paper.context.capStyle = Context::Cap::Butt;
    const auto cross = [](Context& context) {
        context.BeginStroke();
        context.MoveTo(10, 50.5f), context.LineTo(90, 50.5f);
        context.MoveTo(50, 10), context.LineTo(50, 90);
        context.EndStroke();
    };
    cross(paper.context);
    EXPECT_NEAR(paper.Grey(20, 50), 128, 2);
    EXPECT_EQ(paper.Grey(50, 50), paper.Grey(20, 50)) << "one stroke does not darken itself";
    EXPECT_NEAR(paper.Grey(20, 53), 185, 5) << "half covered";

    std::vector<uint16_t> deep(100 * 100, 0x7FFF);
    std::vector<uint8_t> mask(100 * 100);
    paper.context.SetOpacity(256);
    paper.context.SetTarget(
        TVLPixelMap({.base = deep.data(), .rowBytes = 200, .width = 100, .height = 100, .depth = 16}));
    cross(paper.context);
    EXPECT_EQ(deep[50 * 100 + 20], 0);
    EXPECT_EQ(deep[60 * 100 + 20], 0x7FFF);
    paper.context.SetTarget(
        TVLPixelMap({.base = mask.data(), .rowBytes = 100, .width = 100, .height = 100, .depth = 8}));
    cross(paper.context);
    EXPECT_EQ(mask[50 * 100 + 20], 255);
    EXPECT_EQ(mask[60 * 100 + 20], 0);
}

TEST(Dabs, StandAlongALineInTheSizeOfTheTip) {
    std::vector<uint8_t> tip(16 * 16, 255);
    const TVLPixelMap square({.base = tip.data(), .rowBytes = 16, .width = 16, .height = 16, .depth = 8});
    struct {
        const char* what;
        VLDabPlace from, to;
        float spacing, area;
    } cases[] = {
        {"one in its place", {50, 50, 1}, {50, 50, 1}, 4, 256},
        {"half the size", {50, 50, 0.5f}, {50, 50, 0.5f}, 4, 64},
        {"side by side", {30, 50, 0.5f}, {62, 50, 0.5f}, 16, 5 * 64},
        {"the other way round", {62, 50, 0.5f}, {30, 50, 0.5f}, 16, 5 * 64},
        {"over the border", {0, 0, 1}, {0, 0, 1}, 4, 64},
        {"outside", {-50, 50, 1}, {-50, 50, 1}, 4, 0},
    };
    for (const auto& c : cases) {
        Paper paper;
        TVLDabRenderer dabs;
        dabs.colour = kBlack;
        VLStampDabLine(paper.picture.Map(), square, dabs, c.from, c.to, c.spacing, 1);
        EXPECT_NEAR(paper.Ink(), c.area, 1) << c.what;
    }
}
