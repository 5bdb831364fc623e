#include "tavex/ui/editors/bump_map_maker.h"

#include "tavex/app/testing/open_program.h"
#include "tavex/interchange/image_file_request.h"
#include "tavex/scene/geometry/bump_slopes.h"

using BumpMapMaker = OpenProgram;

TEST_F(BumpMapMaker, APictureBecomesABumpMapBesideIt) {
    const host::TemporaryFolder folder;
    const std::vector<uint32_t> greys(64, 0xFF808080);
    const std::vector<uint8_t> picture = WritePng({greys.data(), 8, 8});
    folder.Write("wall.png", std::string(picture.begin(), picture.end()));
    for (const bool convert : {false, true}) {
        std::string path = host::WindowsPath(folder.Host("wall.png"));
        host::HostScript(convert ? "press \"Convert\"\nwait\n" : "press \"Cancel\"\nwait\n");
        EXPECT_EQ(MakeBumpMap(path), convert);
        EXPECT_EQ(path.ends_with(".bum"), convert);
        if (!convert) continue;
        CImageFileRequest request(std::make_unique<CImageAdapter>());
        ASSERT_EQ(request.ReadInfo(path), kImageDone);
        EXPECT_EQ(request.vitals.fileType, kBumpMapFile);
        ASSERT_EQ(request.Load(), kImageDone);
        EXPECT_TRUE(HoldsSlopes(static_cast<CImageAdapter&>(*request.adapter).image->PixelMap()));
    }
}
