#include "tavex/app/output/document_rendering.h"

#include "tavex/app/testing/open_program.h"
#include "tavex/base/offscreen_image.h"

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
        DrawPicture(*document, buffer, PictureStyle::AsDisplayed);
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
    EXPECT_FALSE(preview() == previewBefore) << "an entry of the library shows what it holds";
}
