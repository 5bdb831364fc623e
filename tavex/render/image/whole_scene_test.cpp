// Final images of whole scenes: actors hand their meshes over, lights make their depth maps, the camera asks for the
// image. The scene is the one that comes with the program, as far as it has been built.
#include "macshim/quickdraw/testing/world.h"
#include "tavex/fileformat/testing/shipped_view.h"

using WholeScene = QuickDrawTest;

TEST_F(WholeScene, TheStandardFigureStandsInItsShadow) {
    if (ShippedFolder().directory == 0) GTEST_SKIP() << "build the target dist first";
    ShippedView view(1024, 768);
    view.Open();
    TestPicture picture = view.FinalImage(512, 384);
    picture.Save("standard_scene");
    ASSERT_EQ(picture.width, 512);

    const auto brightness = [&](int x, int y) { return int(picture.At(x, y) >> 8 & 255); };
    EXPECT_GT(std::abs(brightness(300, 260) - brightness(300, 150)), 5)
        << "the ground stands out from what lies behind";
    const int lit = brightness(480, 240);
    int shaded = 0;
    for (int y = 240; y < 370; ++y)
        for (int x = 330; x < 500; ++x) shaded += brightness(x, y) < lit * 4 / 5;
    EXPECT_GT(shaded, 700) << "the shadow reaches from the feet to the head";
}

// While something is dragged in the finished picture, polygons drawn with the pen of the port stand in for it.
TEST_F(WholeScene, ADragShowsAQuickPicture) {
    if (ShippedFolder().directory == 0) GTEST_SKIP() << "build the target dist first";
    ShippedView view(640, 480);
    view.Open();
    CSceneRenderer renderer;
    renderer.scene = &view.scene;
    const Restoring current(gSceneRenderer, &renderer);
    const Restoring dragged(gAnimationPlaying, true);
    gCurrentActor = view.scene.currentCamera.Get();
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
    const Restoring overlay(gOverlayDraw, true);
    gCurrentActor = view.Part("chest");
    gCurrentActor->SetChangedForDisplay(true);
    EXPECT_EQ(gCurrentActor->Draw(gViewMatrix), 0);
    world.Save("quick_picture_selected");
    EXPECT_NE(pixels(), after);
}
