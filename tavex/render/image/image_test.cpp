// Final images of the standard figure and of simple things.
#include "macshim/quickdraw/testing/world.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/render/context/testing/picture.h"
#include "tavex/render/image/quickdraw_preview.h"
#include "tavex/render/image/testing/image_fixture.h"
#include "tavex/render/pixel_colors.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/geometry/testing/test_meshes.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/services.h"
#include "tavex/scene/universe/universe.h"

namespace {

struct PictureReceiver : ImageReceiver {
    bool Begin(int width, int height) override {
        picture = TestPicture(width, height);
        return !isFull;
    }
    void StoreRow(int row, std::span<const uint32_t> pixels) override {
        std::copy(pixels.begin(), pixels.end(), &picture.At(0, row));
        ++rows;
    }
    void End(bool isComplete) override { complete = isComplete; }

    TestPicture picture{1, 1};
    int rows = 0;
    bool complete = false, isFull = false;
};

class FinalImage : public testing::Test {
  protected:
    FinalImage() : kept(std::exchange(gServices, {.cancelled = [] { return false; }})) {}
    ~FinalImage() override { gServices = kept; }

  private:
    const EngineServices kept;
};

// A square in the plane of x and y.
GeomMeshPtr Square(float side, float z) {
    const float half = side / 2;
    char text[400];
    std::snprintf(text, sizeof text,
                  "v %f %f %f\nv %f %f %f\nv %f %f %f\nv %f %f %f\nvt 0 0\nvt 1 0\nvt 1 1\nvt 0 1\nusemtl skin\nf 1/1 "
                  "2/2 3/3 4/4\n",
                  -half, -half, z, half, -half, z, half, half, z, -half, half, z);
    return MeshFromObj(text);
}

}  // namespace

TEST_F(FinalImage, ShowsTheFigureWithItsShadow) {
    FigureScene scene(480, 640);
    PictureReceiver receiver, again;
    const ImageFrame frame{.width = 480, .height = 640, .antialiasing = true, .background = {0.35f, 0.4f, 0.5f}};
    EXPECT_TRUE(MakeImage(scene.meshes, scene.Setup(), frame, receiver));
    receiver.picture.Save("final_image");
    EXPECT_TRUE(MakeImage(scene.meshes, scene.Setup(), frame, again));
    EXPECT_EQ(receiver.picture.pixels, again.picture.pixels) << "whichever processor makes a row";

    // On the floor, where the light passes the belly and where it passes by.
    const Vector3 way = MatrixTransformDirection({0, 0, 1}, scene.lights[0]->worldMatrix);
    const auto brightnessBehind = [&](const Vector3& point) {
        const Vector3 place = MatrixTransformPoint(point - way * ((point.y - scene.floor) / way.y), scene.eye.toPixels);
        return receiver.picture.At(int(place.x), int(place.y)) >> 8 & 255;
    };
    const uint32_t shaded = brightnessBehind(scene.centre), lit = brightnessBehind(scene.centre - Vector3{0.3f, 0, 0});
    EXPECT_LT(shaded, lit / 2);
}

// Under narrow and wide lamps, far and near ones: also of a slab that is only a few pixels of the depth map high.
TEST_F(FinalImage, ShadowsOfLampsBeginWhereThingsStand) {
    constexpr float kHalf = 0.1f;
    for (const auto& [width, distance] : {std::pair{0.5f, 5.0f}, {4.0f, 2.0f}, {4.0f, 20.0f}, {16.0f, 10.0f}}) {
        const float height = 4 * width / 512;
        char slab[600];
        std::snprintf(slab, sizeof slab,
                      "v -.1 0 -.1\nv .1 0 -.1\nv .1 0 .1\nv -.1 0 .1\nv -.1 %f -.1\nv .1 %f -.1\nv .1 %f .1\nv -.1 %f "
                      ".1\nusemtl stone\nf 1 2 3 4\nf 8 7 6 5\nf 1 5 6 2\nf 2 6 7 3\nf 3 7 8 4\nf 4 8 5 1\n",
                      height, height, height, height);
        const MaterialRecord stone{.name = "stone", .KsColor = {}};
        std::vector<Subject> subjects;
        subjects.emplace_back(MeshFromObj(slab), stone);
        subjects.emplace_back(MeshFromObj("v -9 0 -9\nv 9 0 -9\nv 9 0 9\nv -9 0 9\nusemtl stone\nf 4 3 2 1\n"), stone);
        const std::unique_ptr<light> lamp = LightFrom({-1, 1, 0}, 1, 1, 1);
        CastShadows(*lamp, subjects, {}, width, distance);
        lamp->PrepareForRender({});
        const auto lit = [&](float x, float y) {
            LightContribution onSurface, highlight;
            lamp->Illuminate({0, 1, 0}, {x, y, 0.013f}, &onSurface, &highlight, false, nullptr, 0);
            return onSurface.red > 30000;
        };
        SCOPED_TRACE(testing::Message() << width << " wide from " << distance);
        EXPECT_FALSE(lit(kHalf + height / 2, 0)) << "in its shadow";
        EXPECT_TRUE(lit(kHalf + 3 * height, 0));
        for (float x = -0.95f * kHalf; x < kHalf; x += 0.01f) EXPECT_TRUE(lit(x, height)) << x;
        for (float x = -width / 3; x < -kHalf - height; x += width / 50) EXPECT_TRUE(lit(x, 0)) << x;
    }
}

TEST_F(FinalImage, MixesSurfacesAndBackground) {
    const std::unique_ptr<light> lights[] = {LightFrom({0, 0, 1}, 1, 1, 1)};
    const TestCamera eye({0, 0, 4}, {0, 0, 0}, 1, 80, 60);
    const auto colour = [](uint32_t pixel) {
        return Vector3{float(pixel >> 16 & 255), float(pixel >> 8 & 255), float(pixel & 255)};
    };
    const auto look = [](float red, float blue, float clear) {
        return MaterialRecord{
            .name = "skin", .KdColor = {red, 0, blue, 1}, .KsColor = {}, .tMin = clear, .tMax = clear};
    };
    MaterialRecord leaf = look(1, 0, 1);
    leaf.transparencyIndex = gImageMaps.AddTextureMap("hole", "hole");
    std::unique_ptr<TVLImage>& hole = gImageMaps.TextureMapAt(leaf.transparencyIndex)->image;
    hole = std::make_unique<TVLImage>(1, 1, 32, true, VLImageMemory::Plain);
    *hole->PixelMap().At<uint32_t>(0, 0) = 0;
    const struct {
        const char* what;
        MaterialRecord front, back;
        bool hasBack;
        Vector3 expected;
        uint32_t open;  // how much of the background shows
        bool usesMaps = false, isFloor = false;
    } cases[] = {
        {"opaque in front", look(1, 0, 0), look(0, 1, 0), true, {255, 0, 0}, 0},
        {"half clear in front of opaque", look(1, 0, 0.5f), look(0, 1, 0), true, {127, 0, 127}, 0},
        {"half clear in front of the background", look(1, 0, 0.5f), look(0, 1, 0), false, {127, 51, 0}, 127},
        {"cut out by a map that is left out", leaf, look(0, 1, 0), true, {0, 0, 255}, 0},
        {"a floor without its map", leaf, look(0, 1, 0), true, {255, 0, 0}, 0, false, true},
        {"cut out by a map", leaf, look(0, 1, 0), true, {0, 0, 255}, 0, true},
        {"a hole in the floor hides what is below", leaf, look(0, 1, 0), true, {0, 102, 0}, 255, true, true},
    };
    const auto looksTheSame = [&](uint32_t pixel, uint32_t background) {
        const uint32_t own = WithoutBackground(pixel, background);
        const float covered = float(own >> 24) / 255;
        return Length(colour(own) * covered + colour(background) * (1 - covered) - colour(pixel)) < 1.5f;
    };
    for (const auto& c : cases) {
        std::vector<Subject> subjects;
        if (c.hasBack) subjects.emplace_back(Square(2, 0), c.back);
        subjects.emplace_back(Square(2, 1), c.front);
        std::vector<ImageMesh> meshes;
        for (Subject& subject : subjects) meshes.push_back(subject.Seen(eye));
        meshes.back().isFloor = c.isFloor;
        PictureReceiver receiver;
        ShadingSetup setup = SetupFor(eye, lights);
        setup.useTexture = c.usesMaps;
        ASSERT_TRUE(MakeImage(meshes, setup, {.width = 80, .height = 60, .background = {0, 0.4f, 0}}, receiver));
        const uint32_t middle = receiver.picture.At(40, 30), corner = receiver.picture.At(0, 0);
        EXPECT_LT(Length(colour(middle) - c.expected), 4) << c.what;
        EXPECT_NEAR(middle >> 24, c.open, 1) << c.what;
        EXPECT_EQ(corner, 0xFF006600u) << c.what;
        EXPECT_EQ(receiver.background, 0x006600u);
        EXPECT_TRUE(looksTheSame(middle ^ 0xFF000000, receiver.background)) << c.what;
    }
    hole = nullptr;
    for (uint32_t covered = 0; covered < 256; covered += 5)
        EXPECT_TRUE(looksTheSame(covered << 24 | 0xFFB040, 0x20B0FF)) << "a highlight on clear glass, " << covered;
}

// A saved picture loses its empty background, not what stands in the fog.
TEST_F(FinalImage, KeepsWhatFadesInTheFog) {
    const std::unique_ptr<light> lights[] = {LightFrom({0, 0, 1}, 1, 1, 1)};
    const TestCamera eye({0, 0, 4}, {0, 0, 0}, 1, 80, 60);
    Subject near(Square(0.2f, 1), {.name = "skin", .KdColor = {1, 0, 0, 1}, .KsColor = {}});
    Subject far(Square(1, 0), {.name = "skin", .KdColor = {1, 0, 0, 1}, .KsColor = {}});
    const std::vector<ImageMesh> meshes = {near.Seen(eye), far.Seen(eye)};
    PictureReceiver receiver;
    ShadingSetup setup = SetupFor(eye, lights);
    setup.depthCue = true;
    ASSERT_TRUE(MakeImage(meshes, setup, {.width = 80, .height = 60, .background = {0, 0, 1}}, receiver));
    EXPECT_EQ(receiver.picture.At(40, 30), 0x00FF0000u);
    EXPECT_EQ(receiver.picture.At(40, 22), 0x001900E5u);
    EXPECT_EQ(receiver.picture.At(0, 0), 0xFF0000FFu);
}

// A film would flash.
TEST_F(FinalImage, ChangesItsFogLittleByLittleWhenSomethingNearLeavesThePicture) {
    const std::unique_ptr<light> lights[] = {LightFrom({0, 0, 1}, 1, 1, 1)};
    const TestCamera eye({0, 0, 4}, {0, 0, 0}, 1, 8, 6);
    Subject far(Square(1, 0), {.name = "skin", .KdColor = {1, 0, 0, 1}, .KsColor = {}});
    Subject farther(Square(9, -9), far.material);
    const auto redBehind = [&](const Vector3& place) {
        Subject near(Square(0.2f, 0), far.material);
        for (Vector3& corner : near.mesh->Vertices()) corner += place;
        const std::vector<ImageMesh> meshes = {near.Seen(eye), far.Seen(eye), farther.Seen(eye)};
        PictureReceiver receiver;
        ShadingSetup setup = SetupFor(eye, lights);
        setup.depthCue = true;
        EXPECT_TRUE(MakeImage(meshes, setup, {.width = 8, .height = 6}, receiver));
        return int(receiver.picture.At(4, 3) >> 16 & 255);
    };
    const Vector3 ways[][2] = {{{0.7f, 0, 2}, {0.05f, 0, 0}}, {{0.7f, 0, 2}, {0, 0, 0.05f}}};  // aside, past the eye
    for (const auto& [start, step] : ways) {
        int last = redBehind(start);
        for (int i = 1; i < 50; ++i) {
            const int now = redBehind(start + step * float(i));
            EXPECT_NEAR(now, last, 40) << i;
            last = now;
        }
        EXPECT_EQ(last, 255);
    }
}

// Seen from below, the floor hides nobody.
TEST_F(FinalImage, ShowsTheFrontOfTheFloorOnly) {
    Subject floor(Square(2, 0), {.name = "skin", .KaColor = {1, 1, 1, 1}});
    for (const uint8_t turnsAway : {0, 1}) {
        const TestCamera eye({0, 0, turnsAway ? -4.0f : 4.0f}, {0, 0, 0}, 1, 80, 60);
        ImageMesh mesh = floor.Seen(eye);
        mesh.isFloor = true;
        mesh.backFaceFlags = &turnsAway;
        PictureReceiver receiver;
        ASSERT_TRUE(MakeImage({&mesh, 1}, SetupFor(eye, {}), {.width = 80, .height = 60}, receiver));
        EXPECT_EQ(receiver.picture.At(40, 30), turnsAway ? 0xFF000000u : 0x00FFFFFFu);
    }
}

// Most of it turns away, one corner doesn't. Dark spots would show along the rims of bodies.
TEST_F(FinalImage, LightsABentPolygonFromItsFront) {
    const std::unique_ptr<light> lights[] = {LightFrom({0, 0, 1}, 1, 1, 1)};
    const TestCamera eye({0, 0, 4}, {0, 0, 0}, 1, 80, 80);
    Subject bent(MeshFromObj("v -1 -1 0\nv -1 1 0\nv 1 1 0\nv -0.2 0.4 1\nusemtl skin\nf 1 2 3 4\n"),
                 {.name = "skin", .KdColor = {1, 1, 1, 1}, .KsColor = {}});
    ImageMesh mesh = bent.Seen(eye);
    const uint8_t turnsAway = 1;
    mesh.backFaceFlags = &turnsAway;
    mesh.vertexNormals = std::make_shared<std::vector<Vector3>>(4, Vector3{0, 0, 1});
    PictureReceiver receiver;
    ASSERT_TRUE(MakeImage({&mesh, 1}, SetupFor(eye, lights), {.width = 80, .height = 80}, receiver));
    EXPECT_EQ(receiver.picture.At(32, 32) & 0xFFFFFF, 0xFFFFFFu);
}

// A carpet covers the floor, near and far, although both lie in one plane.
TEST_F(FinalImage, WhatLiesFlatOnTheFloorCoversIt) {
    std::vector<Subject> subjects;
    subjects.emplace_back(MeshFromObj("v -9 0 -9\nv 9 0 -9\nv 9 0 9\nv -9 0 9\nusemtl floor\nf 4 3 2 1\n"),
                          MaterialRecord{.name = "floor", .KaColor = {0, 0, 1, 1}});
    subjects.emplace_back(
        MeshFromObj("v -0.7 0 -0.3\nv 0.7 0 -0.4\nv 0.6 0 0.5\nv -0.7 0 0.3\nusemtl carpet\nf 4 3 2 1\n"),
        MaterialRecord{.name = "carpet", .KaColor = {1, 0, 0, 1}});
    for (const float steepness : {0.1f, 0.5f, 3.0f}) {
        for (const float distance : {0.9f, 3.0f, 8.0f}) {
            const TestCamera eye({0.1f, distance * steepness, distance}, {0, 0, 0}, 1.5f, 200, 150);
            std::vector<ImageMesh> meshes{subjects[0].Seen(eye), subjects[1].Seen(eye)};
            meshes[0].isFloor = true;
            PictureReceiver alone, together;
            ASSERT_TRUE(MakeImage({&meshes[1], 1}, SetupFor(eye, {}), {.width = 200, .height = 150}, alone));
            ASSERT_TRUE(MakeImage(meshes, SetupFor(eye, {}), {.width = 200, .height = 150}, together));
            const auto carpet = [](const TestPicture& picture) {
                return std::ranges::count(picture.pixels, 0x00FF0000u);
            };
            EXPECT_GT(carpet(alone.picture), 20);
            EXPECT_EQ(carpet(together.picture), carpet(alone.picture)) << steepness << " " << distance;
        }
    }
}

// The camera stands in a tent: no matter how much of it lies behind the eye, it fills the image.
TEST_F(FinalImage, ClipsWhatLiesBehindTheEye) {
    std::vector<Subject> subjects;
    subjects.emplace_back(MeshFromObj("v -3 -1 -3\nv 3 -1 -3\nv 3 -1 3\nv -3 -1 3\nv 0 2 0\nusemtl cloth\nf 1 2 3 4\nf "
                                      "1 2 5\nf 2 3 5\nf 3 4 5\nf 4 1 5\n"),
                          MaterialRecord{.name = "cloth", .KaColor = {1, 1, 1, 1}});
    for (int turn = 0; turn < 12; ++turn) {
        const TestCamera eye({0.1f, 0, 0}, {std::sin(turn * 0.6f), turn * 0.2f - 1, std::cos(turn * 0.6f)}, 0.7f, 64,
                             48);
        const ImageMesh mesh = subjects[0].Seen(eye);
        PictureReceiver receiver;
        ASSERT_TRUE(MakeImage({&mesh, 1}, SetupFor(eye, {}), {.width = 64, .height = 48}, receiver));
        EXPECT_EQ(std::count(receiver.picture.pixels.begin(), receiver.picture.pixels.end(), 0x00FFFFFFu), 64 * 48)
            << turn;
    }
}

TEST_F(FinalImage, OfNothingIsAllBackground) {
    const TestCamera eye({0, 0, 4}, {0, 0, 0}, 1, 8, 6);
    PictureReceiver receiver;
    EXPECT_TRUE(MakeImage({}, SetupFor(eye, {}), {.width = 8, .height = 6, .background = {0, 0.4f, 0}}, receiver));
    EXPECT_EQ(std::ranges::count(receiver.picture.pixels, 0xFF006600u), 8 * 6);
}

TEST_F(FinalImage, StopsWhenTheUserWantsIt) {
    std::vector<Subject> subjects;
    subjects.emplace_back(Square(2, 0), MaterialRecord{.name = "skin"});
    const TestCamera eye({0, 0, 4}, {0, 0, 0}, 1, 100, 200);
    const ImageMesh mesh = subjects[0].Seen(eye);
    std::vector<int> progress;
    gServices.showProgress = [&](int done, int) { progress.push_back(done); };
    gServices.cancelled = [&] { return progress.size() == 3; };
    PictureReceiver receiver, full;
    EXPECT_FALSE(MakeImage({&mesh, 1}, SetupFor(eye, {}), {.width = 100, .height = 200}, receiver));
    EXPECT_FALSE(receiver.complete);
    EXPECT_EQ(receiver.rows, progress.back());
    EXPECT_LT(receiver.rows, 200);
    full.isFull = true;
    EXPECT_FALSE(MakeImage({&mesh, 1}, SetupFor(eye, {}), {.width = 100, .height = 200}, full));
    EXPECT_EQ(full.rows, 0);

    struct ShortOfMemory : PictureReceiver {
        void StoreRow(int, std::span<const uint32_t>) override { throw std::bad_alloc(); }
        void End(bool) override { isEnded = true; }
        bool isEnded = false;
    } shortOfMemory;
    EXPECT_THROW(MakeImage({&mesh, 1}, SetupFor(eye, {}), {.width = 100, .height = 200}, shortOfMemory),
                 std::bad_alloc);
    EXPECT_TRUE(shortOfMemory.isEnded) << "its window would stay open";
}

// A red square in front of a large green one, with a floor that reaches behind the eye.
TEST_F(QuickDrawTest, QuickPicturesDrawTheNearestPolygonLast) {
    const TestCamera eye({0, 0, 4}, {0, 0, 0}, 1, 80, 80);
    std::vector<Subject> subjects;
    subjects.emplace_back(Square(1, 1), MaterialRecord{.name = "skin", .KdColor = {1, 0, 0, 1}});
    subjects.emplace_back(Square(3, 0), MaterialRecord{.name = "skin", .KdColor = {0, 1, 0, 1}});
    subjects.emplace_back(MeshFromObj("v -9 -1 -9\nv 9 -1 -9\nv 9 -1 9\nv -9 -1 9\nusemtl skin\nf 4 3 2 1\n"),
                          MaterialRecord{.name = "skin", .KdColor = {0, 0, 1, 1}});
    std::vector<ImageMesh> meshes;
    for (Subject& subject : subjects) meshes.push_back(subject.Seen(eye));

    CUniverse scene(nullptr, nullptr);
    const Restoring fades(gDepthCue, false);
    const Restoring ink(gForegroundColor, RGBColor{0, 0, 0});
    const Restoring paper(gBackgroundColor, RGBColor{0xFFFF, 0xFFFF, 0});
    const struct {
        int style;
        bool fades;
        uint32_t near, rim, far;  // in the middle of the red one, at its left side, and beside it on the green one
    } cases[] = {
        {kSilhouette, false, 0, 0, 0},
        {kHiddenLine, false, 0xFFFF00, 0, 0xFFFF00},
        {kShaded, false, 0xFF0000, 0xFF0000, 0x00FF00},
        {kShaded, true, 0xFF0000, 0xFF0000, 0xE6FF00},
        {kShadedOutline, false, 0xFFFF00, 0xFF0000, 0xFFFF00},
    };
    for (const auto& c : cases) {
        TestWorld world(80, 80);
        gDepthCue = c.fades;
        scene.displayStyle = c.style;
        DrawDepthTree(meshes, scene);
        EXPECT_EQ(world.At(40, 40), c.near) << c.style;
        EXPECT_EQ(world.At(26, 40), c.rim) << c.style;
        EXPECT_EQ(world.At(24, 40), c.far) << c.style;
        EXPECT_EQ(world.At(2, 78), 0xFFFFFFu) << c.style;
    }
}

// Red, green and blue in one place: the second is the last.
TEST_F(QuickDrawTest, QuickPicturesHaveAnOrderForPolygonsAtOneDepth) {
    const TestCamera eye({0, 0, 4}, {0, 0, 0}, 1, 80, 80);
    std::vector<Subject> subjects;
    std::vector<ImageMesh> meshes;
    for (int i = 0; i < 3; ++i) {
        MaterialRecord paint{.name = "skin", .KdColor = {0, 0, 0, 1}};
        paint.KdColor[i] = 1;
        subjects.emplace_back(Square(1, 1), paint);
    }
    for (Subject& subject : subjects) meshes.push_back(subject.Seen(eye));
    TestWorld world(80, 80);
    CUniverse scene(nullptr, nullptr);
    scene.displayStyle = kShaded;
    DrawDepthTree(meshes, scene);
    EXPECT_EQ(world.At(40, 40), 0x00FF00u);
}

TEST_F(QuickDrawTest, QuickPicturesLeaveTheirOutlinesInTheLineMask) {
    const TestCamera eye({0, 0, 4}, {0, 0, 0}, 1, 80, 80);
    Subject square(Square(1, 1), MaterialRecord{.name = "skin", .KdColor = {1, 0, 0, 1}});
    const std::vector<ImageMesh> meshes = {square.Seen(eye)};
    CGWorldBuffer buffer;
    ASSERT_TRUE(buffer.Create(80, 80, CGWorldBuffer::kScreenDepth));
    CUniverse scene(&buffer, nullptr);
    scene.displayStyle = kShaded;
    TestWorld world(80, 80);

    DrawDepthTree(meshes, scene);
    EXPECT_FALSE(buffer.HasLineMask()) << "nobody asked for it";
    const CLineMask& mask = buffer.LineMask();
    const Restoring offscreen(gUseOffscreen, false);
    DrawDepthTree(meshes, scene);
    EXPECT_EQ(mask.At(25, 40), 0) << "the view does not draw into its buffer";
    gUseOffscreen = true;
    DrawDepthTree(meshes, scene);
    EXPECT_EQ(mask.At(25, 40), 255) << "left side";
    EXPECT_EQ(mask.At(40, 40), 0) << "the surface itself";
    EXPECT_EQ(mask.At(20, 40), 0) << "beside it";
}

TEST(SceneRenderer, ReadsTheSettingsOfOldScenes) {
    const struct {
        const char *what, *text;
        int result;
        float Kd;
        bool antialiasing, useBump;
    } cases[] = {
        {"a whole block", "KD 0.5 FOO ANTIALIASING 1\nUSE_BUMP 0 END_HID_LINE_DATA KD 3", 0, 0.5f, true, false},
        {"only the low byte counts", "ANTIALIASING 256 USE_BUMP 2 END_HID_LINE_DATA", 0, 1, false, true},
        {"to the end of the file", "KD 0.25", 0, 0.25f, false, true},
        {"a missing value", "KD 0.25 KS", -1, 0.25f, false, true},
        {"no number", "KD much END_HID_LINE_DATA", -1, 1, false, true},
    };
    for (const auto& c : cases) {
        std::string text = c.text;
        std::FILE* file = fmemopen(text.data(), text.size(), "r");
        CSceneRenderer renderer;
        EXPECT_EQ(renderer.ReadHiddenLineData(file), c.result) << c.what;
        std::fclose(file);
        EXPECT_EQ(renderer.Kd, c.Kd) << c.what;
        EXPECT_EQ(renderer.antialiasing, c.antialiasing) << c.what;
        EXPECT_EQ(renderer.useBump, c.useBump) << c.what;
    }
}
