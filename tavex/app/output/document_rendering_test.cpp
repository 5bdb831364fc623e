#include "tavex/app/output/document_rendering.h"

#include "tavex/app/testing/open_program.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/movie_size.h"
#include "tavex/ui/panes/document_window.h"

using Rendering = OpenProgram;

TEST_F(Rendering, PicturesAndMoviesShowNoHelpers) {
    const auto pixelsOf = [](CGWorldBuffer& buffer) {
        const TVLPixelMap& map = *buffer.LockPixelMap();
        std::vector<uint32_t> pixels;
        for (int y = 0; y < map.height; ++y) std::copy_n(map.At<uint32_t>(0, y), map.width, back_inserter(pixels));
        return pixels;
    };
    const auto picture = [&] {
        CGWorldBuffer buffer;
        EXPECT_TRUE(buffer.Create(320, 240, CGWorldBuffer::kWithRenderContext));
        gRenderIncomplete = true;  // the picture before found no memory
        EXPECT_TRUE(DrawPicture(*document, buffer, PictureStyle::AsDisplayed));
        return pixelsOf(buffer);
    };
    const auto preview = [&] {
        return pixelsOf(*document->RenderOffscreen(320, 240, CGWorldBuffer::kWithRenderContext));
    };
    const std::vector<uint32_t> before = picture(), previewBefore = preview();
    for (const int32_t helper : {cmdCreateMagnet, cmdCreateCurve}) {
        Do(helper);
        EXPECT_TRUE(picture() == before) << helper;
    }
    document->BeginGroupPick();
    document->group.showOnlyOwner = true;
    SceneDisplaySettings& shown = document->display;
    shown.cameraLabels = shown.headGuides = shown.horizon = shown.canonGuide = shown.lightDisplay = true;
    EXPECT_TRUE(picture() == before) << "groups, guides and names";
    EXPECT_TRUE(preview() == previewBefore);
    const Restoring entry(gPicturesEntry, true);
    EXPECT_FALSE(preview() == previewBefore) << "an entry of the library shows what it holds";
}

TEST_F(Rendering, LinesGrowWithThePicture) {
    document->DocumentWindow()->SetViewSize(400, 300);
    const auto shareOfInk = [&](int scale) {
        CGWorldBuffer buffer;
        EXPECT_TRUE(buffer.Create(400 * scale, 300 * scale, CGWorldBuffer::kWithRenderContext));
        DrawPicture(*document, buffer, PictureStyle::AsDisplayed);
        const TVLPixelMap& map = *buffer.LockPixelMap();
        const auto green = [&](int x, int y) { return int(*map.At<uint32_t>(x, y) >> 8 & 255); };
        double ink = 0;
        for (int y = 0; y < map.height; ++y)
            for (int x = 0; x < map.width; ++x) ink += std::abs(green(x, y) - green(0, 0));
        return ink / map.width / map.height;
    };
    for (const int32_t command : {cmdGroundDisplay, cmdGroundShadows, cmdOutline}) Do(command);
    EXPECT_NEAR(shareOfInk(4) / shareOfInk(1), 0.5, 0.1) << "twice as thick where the sides are four times as long";
}

TEST_F(Rendering, TheImageInANewWindowTurnsWithTheView) {
    const Restoring width(newWinWidth, 1200), height(newWinHeight, 850);
    const Restoring ownShape(newWinHasOwnShape, true);
    document->SetAspect(600, 400);
    EXPECT_EQ(newWinWidth, 1200);
    document->SetAspect(300, 400);
    EXPECT_EQ(newWinWidth, 850);
    EXPECT_EQ(newWinHeight, 1200);

    newWinHasOwnShape = false;
    document->DocumentWindow()->SetViewSize(400, 200);
    EXPECT_EQ(SizeInNewWindow().height, 425) << "without a shape of its own it takes that of the view";
}

TEST_F(Rendering, TheImageInANewWindowKeepsWhatWasTypedOrStored) {
    const struct {
        const char* what;
        int viewWidth, viewHeight, width, height, expectedWidth, expectedHeight;
    } cases[] = {
        {"the height was typed, the width followed", 300, 400, 637, 850, 637, 850},
        {"the view is a pixel off", 401, 300, 640, 480, 640, 480},
        {"the view has got another shape", 400, 200, 640, 480, 640, 320},
        {"an image that is no larger than one may ask for", 300, 700, 4000, 3000, 1753, 4090},
    };
    const Restoring width(newWinWidth, 0), height(newWinHeight, 0);
    const Restoring ownShape(newWinHasOwnShape, false);
    for (const auto& c : cases) {
        document->DocumentWindow()->SetViewSize(c.viewWidth, c.viewHeight);
        newWinWidth = c.width, newWinHeight = c.height;
        EXPECT_EQ(SizeInNewWindow().width, c.expectedWidth) << c.what;
        EXPECT_EQ(SizeInNewWindow().height, c.expectedHeight) << c.what;
    }

    // Of a scene, the view tells whether the image follows it.
    const host::TemporaryFolder folder;
    for (const int stored : {300, 480}) {
        folder.Write("scene.tv3",
                     "{\ndoc\n{\ndimensions 400 300\n}\nrenderDefaults\n{\nnewWinWidth 640\nnewWinHeight " +
                         std::to_string(stored) + "\n}\n}\n");
        OpenScene(folder.Windows("scene.tv3"));
        EXPECT_EQ(SizeInNewWindow().height, stored);
        document->SetAspect(400, 200);
        EXPECT_EQ(SizeInNewWindow().height, stored == 480 ? 320 : stored);
    }

    const std::string wide = folder.Windows("wide.tv3");
    folder.Write("wide.tv3",
                 "{\ndoc\n{\ndimensions 400 200\n}\n"
                 "renderDefaults\n{\nnewWinWidth 640\nnewWinHeight 480\n}\n}\n");
    OpenScene(wide);
    EXPECT_EQ(SizeInNewWindow().height, 320) << "nobody has chosen the size of a new scene";
    newWinHasOwnShape = true;
    ASSERT_TRUE(document->WriteFile(wide.c_str()));
    OpenScene(wide);
    EXPECT_EQ(SizeInNewWindow().height, 480) << "somebody has";
}
