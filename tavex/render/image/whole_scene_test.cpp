// Final images of whole scenes: actors hand their meshes over, lights make their depth maps, the camera asks for the
// image. The scene is the one that comes with the program, as far as it has been built.
#include "macshim/quickdraw/testing/world.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/testing/shipped_view.h"
#include "tavex/scene/geometry/testing/test_meshes.h"

using WholeScene = QuickDrawTest;

TEST_F(WholeScene, TheStandardFigureStandsInItsShadow) {
    ASSERT_NE(ShippedFolder().directory, 0) << "build the target dist first";
    ShippedView view(1024, 768);
    view.Open();
    {
        const Restoring boxes(gBoxesAlways, true);
        TestPicture picture = view.FinalImage(512, 384);
        EXPECT_NE(picture.At(300, 260), picture.At(300, 150)) << "boxes stand on the ground, too";
    }
    TestPicture picture = view.FinalImage(512, 384);
    picture.Save("standard_scene");
    ASSERT_EQ(picture.width, 512);

    const auto brightness = [&](int x, int y) { return int(picture.At(x, y) >> 8 & 255); };
    EXPECT_GT(std::abs(brightness(300, 260) - brightness(300, 150)), 2)
        << "the ground stands out from what lies behind";
    const int lit = brightness(480, 240);
    int shaded = 0;
    for (int y = 240; y < 370; ++y)
        for (int x = 330; x < 500; ++x) shaded += brightness(x, y) < lit * 4 / 5;
    EXPECT_GT(shaded, 700) << "the shadow reaches from the feet to the head";
}

// Seen from near, where the eye is far from the place that it has in a view of everything.
TEST_F(WholeScene, SkinIsLitUpToItsHorizon) {
    ASSERT_NE(ShippedFolder().directory, 0) << "build the target dist first";
    ShippedView view(300, 300);
    view.Open();
    constexpr float kScale = 0.09f;
    const std::pair<int, float> settings[] = {
        {kScaleId, kScale}, {kRotateYId, 40}, {kTranslateXId, -0.12f / kScale}, {kTranslateYId, 0.585f / kScale}};
    for (const auto& [id, value] : settings) view.scene.mainCamera->SetForGood(id, value);
    view.scene.mainCamera->UpdateTransforms();
    view.Redraw();
    TestPicture picture = view.FinalImage(300, 300);
    EXPECT_LT(std::ranges::count_if(picture.pixels, [](uint32_t pixel) { return (pixel >> 16 & 255) < 72; }), 5);
}

// A plate whose left half rises to the right, and whose right half falls: the light finds the same on it wherever the
// camera stands.
TEST_F(WholeScene, BumpsStayWhereTheyAre) {
    ASSERT_NE(ShippedFolder().directory, 0) << "build the target dist first";
    ShippedView view(300, 300);
    view.Open();
    view.scene.currentFigure->SetDisplayOn(false);
    const GeomMeshPtr plate = MeshFromObj(
        "v 0 0.3 0.3\nv 0.3 0.3 0\nv 0.15 0.6 0\nv -0.15 0.6 0.3\nvt 0 0\nvt 1 0\nvt 1 1\nvt 0 1\nusemtl tin\n"
        "f 1/1 2/2 3/3 4/4\n");
    actor* object = view.scene.CreatePropFromGeometry(plate.get(), "plate");
    ASSERT_TRUE(object);
    const int map = gImageMaps.AddBumpMap("fold", "fold");
    auto image = std::make_unique<TVLImage>(2, 2, 32, true, VLImageMemory::Plain);
    for (int y = 0; y < 2; ++y)
        for (int x = 0; x < 2; ++x) *image->PixelMap().At<uint32_t>(x, y) = x ? 0x007F00 : 0xFF7F00;
    gImageMaps.BumpMapAt(map)->image = std::move(image);
    for (MaterialRecord* material = object->MaterialList(); material; material = material->next) {
        std::ranges::fill(material->KdColor, 1.0f);  // by chance otherwise
        std::ranges::fill(material->KsColor, 0.0f);
        material->bumpIndex = map;
    }

    std::vector<std::array<int, 2>> seen;
    for (const ObjectRef<camera>& eye : {view.scene.frontCamera, view.scene.leftCamera, view.scene.topCamera}) {
        view.scene.currentCamera = eye;
        view.Redraw();
        TestPicture picture = view.FinalImage(300, 300);
        const auto brightness = [&](float u) {
            const Vector3 place = MatrixTransformPoint(Vector3{0.3f * u - 0.075f, 0.45f, 0.3f - 0.3f * u}, gViewMatrix);
            return int(picture.At(int(place.x), int(place.y)) >> 8 & 255);
        };
        seen.push_back({brightness(0.1f), brightness(0.9f)});
    }
    for (const auto& [rising, falling] : seen) {
        EXPECT_GT(std::abs(rising - falling), 20);
        EXPECT_NEAR(rising, seen[0][0], 3);
        EXPECT_NEAR(falling, seen[0][1], 3);
    }
    gImageMaps.BumpMapAt(map)->image = nullptr;
}

// A wide picture behind the scene keeps its shape in the view and in images of any other size, as it does while the
// scene is posed.
TEST_F(WholeScene, ThePictureBehindKeepsItsShape) {
    ASSERT_NE(ShippedFolder().directory, 0) << "build the target dist first";
    ShippedView view(200, 200);
    view.Open();
    view.scene.FindActor("GROUND")->SetVisible(false);
    view.scene.backgroundBuffer = std::make_unique<CGWorldBuffer>();
    ASSERT_TRUE(view.scene.backgroundBuffer->Create(80, 40, 32));
    const TVLPixelMap& picture = *view.scene.backgroundBuffer->LockPixelMap();
    for (int y = 0; y < 40; ++y) std::fill_n(picture.At<uint32_t>(0, y), 80, 0x2040E0u);
    CSceneRenderer renderer;
    renderer.scene = &view.scene;
    renderer.renderOver = RenderOver::Picture;
    const Restoring current(gSceneRenderer, &renderer);
    const Restoring finished(gCustomRendered, true);
    for (const int size : {0, 200}) {
        view.scene.pictureSize = {size, size};
        TestWorld world(200, 200);
        view.scene.currentCamera->RenderView();
        EXPECT_EQ(world.At(5, 60), 0x2040E0u) << size;
        EXPECT_EQ(world.At(195, 140), 0x2040E0u) << size;
        EXPECT_EQ(world.At(5, 40), world.At(195, 160)) << "the colour above and below";
        EXPECT_NE(world.At(5, 40), 0x2040E0u) << size;
    }
}

// While something is dragged in the finished picture, polygons drawn with the pen of the port stand in for it.
TEST_F(WholeScene, ADragShowsAQuickPicture) {
    ASSERT_NE(ShippedFolder().directory, 0) << "build the target dist first";
    ShippedView view(640, 480);
    view.Open();
    CSceneRenderer renderer;
    renderer.scene = &view.scene;
    const Restoring current(gSceneRenderer, &renderer);
    const Restoring dragged(gAnimationPlaying, true);
    view.scene.onlyViewMoves = true;
    TestWorld world(640, 480);
    const auto pixels = [&world] {  // row by row: they may lie upside down in memory
        std::vector<uint32_t> all;
        for (int y = 0; y < 480; ++y) all.insert(all.end(), world.Row(y), world.Row(y) + 640);
        return all;
    };
    const auto draw = [&](const char* name) {
        const Restoring finished(gCustomRendered, true);
        RGBBackColor(&gBackgroundColor);
        EraseRect(&world.port->portRect);
        view.scene.UpdateAndSolve();
        view.scene.currentCamera->RenderView();
        world.Save(name);
        return pixels();
    };
    const std::vector<uint32_t> before = draw("quick_picture");
    EXPECT_GT(std::count_if(before.begin(), before.end(), [&](uint32_t pixel) { return pixel != before[0]; }), 10000);
    view.scene.currentCamera->FindChannelById(kFocalId)->SetValue(80);
    const std::vector<uint32_t> after = draw("quick_picture_moved");
    EXPECT_NE(after, before) << "the picture follows the camera";

    // The selected part once more, as lines on top.
    view.scene.onlyViewMoves = false;
    const Restoring overlay(gOverlayDraw, true);
    actor* const chest = view.Part("chest");
    chest->SetChangedForDisplay(true);
    EXPECT_EQ(chest->Draw(gViewMatrix), 0);
    world.Save("quick_picture_selected");
    EXPECT_NE(pixels(), after);
}
