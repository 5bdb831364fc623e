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
    EXPECT_GT(std::abs(brightness(300, 260) - brightness(300, 150)), 5) << "the ground stands out from what lies behind";
    const int lit = brightness(480, 240);
    int shaded = 0;
    for (int y = 240; y < 370; ++y)
        for (int x = 330; x < 500; ++x) shaded += brightness(x, y) < lit * 4 / 5;
    EXPECT_GT(shaded, 700) << "the shadow reaches from the feet to the head";
}
