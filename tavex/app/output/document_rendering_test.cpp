#include "tavex/app/output/document_rendering.h"

#include "tavex/app/testing/open_program.h"
#include "tavex/base/offscreen_image.h"

using Rendering = OpenProgram;

TEST_F(Rendering, PicturesAndMoviesShowNoHelpers) {
    const auto picture = [&] {
        CGWorldBuffer buffer;
        EXPECT_TRUE(buffer.Create(320, 240, CGWorldBuffer::kWithRenderContext));
        DrawPicture(*document, buffer, PictureStyle::AsDisplayed);
        const TVLPixelMap& map = *buffer.LockPixelMap();
        std::vector<uint32_t> pixels;
        for (int y = 0; y < map.height; ++y) std::copy_n(map.At<uint32_t>(0, y), map.width, back_inserter(pixels));
        return pixels;
    };
    const std::vector<uint32_t> before = picture();
    for (const int32_t helper : {cmdCreateMagnet, cmdCreateCurve}) {
        Do(helper);
        EXPECT_TRUE(picture() == before) << helper;
    }
}
