#include "tavex/render/context/render_context.h"

#include <numeric>
#include <set>

#include "tavex/render/context/mesh_edges.h"
#include "tavex/render/context/testing/render_fixture.h"
#include "tavex/render/lines/line_renderer.h"

namespace {

// A checkered picture of 64 x 64.
TestPicture Checkers() {
    TestPicture texture(64, 64);
    for (int y = 0; y < 64; ++y) {
        for (int x = 0; x < 64; ++x) texture.At(x, y) = (x / 8 + y / 8) % 2 ? 0xE0C080 : 0x4060A0;
    }
    return texture;
}

constexpr Vector3 kRed{0.8f, 0.1f, 0.1f}, kGreen{0.2f, 0.7f, 0.3f};

int CountPixels(const TestPicture& picture, uint32_t colour) {
    return int(std::count_if(picture.pixels.begin(), picture.pixels.end(),
                             [colour](uint32_t pixel) { return (pixel & 0xFFFFFF) == colour; }));
}

}  // namespace

// One picture for each display mode: a ball and a box that cut into each other.
TEST(RenderContext, ShowsEveryDisplayMode) {
    const TestMesh ball = Sphere(40), box = Box(1.4f);
    TestPicture texture = Checkers();
    const TVLPixelMap map = texture.Map();
    TestPicture sheet(4 * 300, 3 * 240);
    std::set<uint64_t> looks;
    for (int mode = 0; mode < kModeCount; ++mode) {
        RenderFixture fixture(300, 240);
        fixture.context.MakeEnvironmentMap();
        fixture.context.SetTexture(&map);
        fixture.context.SetDisplayMode(mode);
        fixture.Begin();
        fixture.SetMesh(ball, 0.4f, 0.3f, {-0.4f, 0, 0});
        fixture.DrawMesh(ball, {0.8f, 0.4f, 0.2f});
        fixture.SetMesh(box, 0.5f, 0.4f, {0.6f, 0, 0});
        fixture.DrawMesh(box, {0.3f, 0.6f, 0.4f});
        sheet.Insert(fixture.picture, mode % 4 * 300, mode / 4 * 240);

        const int background = CountPixels(fixture.picture, 0x4C4C4C);
        const int drawn = 300 * 240 - background;
        const bool isSolid = mode != kModePick && mode != kModeWire && mode != kModeDots;
        EXPECT_TRUE(isSolid             ? std::abs(drawn - 28430) < 100
                    : mode == kModePick ? drawn == 0
                                        : drawn > 1000)
            << "mode " << mode << " drew " << drawn;
        looks.insert(std::accumulate(fixture.picture.pixels.begin(), fixture.picture.pixels.end(), uint64_t(0)));
    }
    EXPECT_EQ(looks.size(), size_t(kModeCount - 1)) << "only modes 0 and 5 look the same";
    sheet.Save("display_modes");
}

// A fine ball turns. Its triangles near the rim are far thinner than a pixel; none of them may show as a stray dot.
TEST(RenderContext, KeepsSmoothSurfacesSmooth) {
    const TestMesh ball = Sphere(200);
    for (int turn = 0; turn < 30; ++turn) {
        RenderFixture fixture(180, 180, 3);
        fixture.context.SetShadeMode(0);
        fixture.Begin({0, 0, 0});
        fixture.SetMesh(ball, turn * 0.13f, turn * 0.07f);
        fixture.DrawMesh(ball, {0.5f, 0.5f, 0.5f});
        // The rim lies where the sight touches the ball.
        const float radius = 180 * 1.2f / std::sqrt(3.0f * 3 - 1);
        int stray = 0;
        for (int y = 1; y < 179; ++y) {
            for (int x = 1; x < 179; ++x) {
                const auto red = [&](int column, int row) { return int(fixture.picture.At(column, row) >> 16 & 255); };
                const float distance = std::hypot(x + 0.5f - 90, y + 0.5f - 90);
                if (distance > radius + 0.6f) stray += red(x, y) != 0;
                if (distance < radius - 2) stray += std::abs(2 * red(x, y) - red(x - 1, y) - red(x + 1, y)) > 16;
            }
        }
        EXPECT_EQ(stray, 0) << turn;
    }
}

// The camera stands in a room: wherever it looks, walls fill the picture.
TEST(RenderContext, FillsThePictureFromInsideAMesh) {
    const TestMesh room = Sphere(12, 3), box = Box(1.5f);
    for (const int mode : {kModeSmooth, kModeFlat, kModeRamp, kModeLitTexture, kModeEnvMap}) {
        for (int turn = 0; turn < 40; ++turn) {
            RenderFixture fixture(160, 120, 0.3f);
            TestPicture texture = Checkers();
            const TVLPixelMap map = texture.Map();
            fixture.context.MakeEnvironmentMap();
            fixture.context.SetTexture(&map);
            fixture.context.SetBackfaceCulling(false);
            fixture.context.SetDisplayMode(mode);
            fixture.Begin({0, 0, 1});
            fixture.SetMesh(turn % 2 ? room : box, turn * 0.77f, turn * 0.41f);
            fixture.DrawMesh(turn % 2 ? room : box, kRed);
            ASSERT_TRUE(fixture.context.ClipNear());
            EXPECT_EQ(CountPixels(fixture.picture, 0x0000FF), 0) << "mode " << mode << ", turn " << turn;
        }
    }
}

// Whatever is drawn stays in the clip rectangle, in windows of any size.
TEST(RenderContext, DrawsOnlyInsideTheClipRectangle) {
    const TestMesh ball = Sphere(16);
    for (const auto& [width, height] : {std::pair{1, 1}, {2, 3}, {3, 1}, {17, 5}, {200, 150}, {4096, 4096}}) {
        const TVLRect clip{width / 4, height / 5, width - width / 8, height - height / 7};
        RenderFixture fixture(width, height, 2.2f);
        const auto drawn = [&](int x, int y) { return std::exchange(fixture.picture.At(x, y), 0) != 0; };
        for (const int mode : {kModeSmooth, kModeWire, kModeDots, kModeFlat}) {
            fixture.context.NextFrameDepth();
            fixture.context.SetDisplayMode(mode);
            fixture.context.SetClipRect(clip.left, clip.top, clip.right, clip.bottom);
            fixture.SetMesh(ball);
            fixture.DrawMesh(ball, kRed);
            int outside = 0, inside = 0;
            for (int y = 0; y < height; ++y) {
                for (int x = 0; x < width; ++x) (clip.Contains({x, y}) ? inside : outside) += drawn(x, y);
            }
            EXPECT_EQ(outside, 0) << width << " x " << height << ", mode " << mode;
            EXPECT_TRUE(inside > 0 || width < 20) << width << " x " << height << ", mode " << mode;
        }
    }
}

// Each frame's depths lie above those of the frames before, so that nothing has to be cleared in between.
TEST(RenderContext, ForgetsTheDepthsOfEarlierFrames) {
    RenderFixture fixture(80, 60);
    const TestMesh nearBall = Sphere(16), farBall = Sphere(16, 0.8f);
    for (int frame = 0; frame < 20; ++frame) {
        const bool isNear = frame % 2;
        fixture.Begin();
        fixture.SetMesh(isNear ? nearBall : farBall, 0, 0, {0, 0, isNear ? 1.0f : -1.0f});
        fixture.context.SetDisplayMode(kModeFlat);
        fixture.DrawMesh(isNear ? nearBall : farBall, isNear ? kRed : kGreen);
        EXPECT_EQ(fixture.picture.At(40, 30), isNear ? 0xCC1919u : 0x33B34Cu) << frame;
    }
}

TEST(RenderContext, TellsWhatLiesUnderTheMouse) {
    RenderFixture fixture(200, 150);
    const TestMesh ball = Sphere(16);
    fixture.Begin();
    fixture.context.SetDisplayMode(kModePick);
    fixture.context.SetClipRect(99, 74, 102, 77);
    for (const int object : {1, 2, 3}) {
        fixture.SetMesh(ball, 0, 0, {object == 3 ? 2.5f : 0, 0, object * 0.5f});
        fixture.context.SetLineParams(object, 10 * object);
        fixture.DrawMesh(ball, kRed);
    }
    fixture.context.SetLineParams(4, 40);
    fixture.context.LineRenderer()->DrawLine({10, 75, 0.001f}, {190, 76, 0.001f});
    fixture.context.LineRenderer()->DrawLine({10, 85, 0.001f}, {190, 86, 0.001f});
    EXPECT_EQ(fixture.context.SortHits(false).back().tag, 40) << "lines count as well";
    const int lineHits = int(std::ranges::count(fixture.context.SortHits(false), 4, &TVLHit::id));
    EXPECT_EQ(lineHits, 1) << "the other line passes by";

    const auto hits = fixture.context.SortHits(true);
    ASSERT_FALSE(hits.empty());
    EXPECT_EQ(hits.back().id, 2) << "the nearest comes last";
    EXPECT_EQ(hits.back().tag, 20);
    EXPECT_EQ(hits.front().id, 4);
    for (const TVLHit& hit : hits) EXPECT_NE(hit.id, 3) << "stands beside the mouse";
    fixture.context.ClearHitList();
    EXPECT_EQ(fixture.context.HitCount(), 0);
}

// A red and a blue corner in front of the camera; the third may lie behind it.
TEST(RenderContext, OutlinesNearTheEyeChangeTheirColourOnTheWay) {
    const Vector3 colours[] = {{0.9f, 0, 0}, {0, 0, 0.9f}, {0, 0.9f, 0}};
    for (const bool isNear : {false, true}) {
        RenderFixture fixture(120, 90);
        fixture.context.SetBackfaceCulling(false);
        fixture.context.SetDisplayMode(kModeWire);
        fixture.context.SetShadeMode(2);
        fixture.context.SetColorArray(colours, 3);
        const TestMesh triangle{.points = {{-1, 0, 0}, {1, 0, 0}, {0, 1, isNear ? 6.0f : 0.0f}},
                                .normals = std::vector(3, Vector3{0, 0, 1}),
                                .texCoords = std::vector<float>(6),
                                .triangles = {{0, 1, 2}}};
        fixture.Begin({0, 0, 0});
        fixture.SetMesh(triangle);
        fixture.DrawMesh(triangle, kRed);
        EXPECT_EQ(fixture.context.ClipNear(), isNear);
        const uint32_t middle = fixture.picture.At(60, 45);
        EXPECT_GT(middle >> 16 & 255, 40u);
        EXPECT_EQ((middle & 255) > 40, isNear);
    }
}

TEST(RenderContext, DrawsAKeptMeshAgain) {
    RenderFixture fixture(120, 90);
    const TestMesh ball = Sphere(16), box = Box(1);
    fixture.Begin();
    fixture.SetMesh(ball, 0.3f);
    fixture.DrawMesh(ball, kRed);
    const std::vector<uint32_t> expected = fixture.picture.pixels;

    std::unique_ptr<TVLRenderState> kept;
    fixture.context.SaveState(kept);
    fixture.Begin();
    fixture.SetMesh(box, 0.3f);
    fixture.context.RestoreState(*kept);
    fixture.DrawMesh(ball, kRed);
    EXPECT_EQ(fixture.picture.pixels, expected);
}
