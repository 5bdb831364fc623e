// The finished resource files, read as the programs read them.
#include "classlib/geometry.h"
#include "classlib/pictures.h"
#include "macshim/toolboxui/testing/program.h"
#include "platform/paths.h"
#include "platform/testing/picture.h"

namespace {

struct Resources : ProgramTest {
    Resources() : file(OpenResFile(PString(host::WindowsPath(DIST_FOLDER "/TAVEX.RSR")))) {
        EXPECT_GT(file, 0);
        SetResLoad(true);
    }
    ~Resources() override { CloseResFile(file); }

    const int16_t file;
};

// All pictures on the panel's colour, in the order of their numbers; large ones are cut.
TEST_F(Resources, PicturesDrawWithTheirAlpha) {
    constexpr int kCell = 40, kColumns = 24, kWidth = kColumns * kCell, kHeight = 1500;
    const Rect sheet{0, 0, kHeight, kWidth};
    GWorldPtr world = nullptr;
    ASSERT_EQ(NewGWorld(&world, 32, &sheet, nullptr, nullptr, 0), noErr);
    SetGWorld(world, nullptr);
    const RGBColor panel{0x3333, 0x3333, 0x3333};
    RGBForeColor(&panel);
    PaintRect(&sheet);

    int h = 0, v = 0, rowHeight = kCell;
    for (int16_t i = 1; i <= Count1Resources('PICT'); ++i) {
        int16_t id = 0;
        ResType type = 0;
        Str255 name;
        GetResInfo(Get1IndResource('PICT', i), &id, &type, name);
        const InterfacePicture picture = LoadInterfacePicture(id);
        ASSERT_TRUE(picture) << id;
        const int width = (std::min(picture.width, 160) + kCell) / kCell * kCell;
        if (h + width > kWidth) h = 0, v += std::exchange(rowHeight, kCell);
        const Rect clip{ToShort(v), ToShort(h), ToShort(v + 100), ToShort(h + width - 4)};
        ClipRect(&clip);
        DrawInterfacePicture(picture, h + 4, v + 4);
        h += width;
        rowHeight = std::max(rowHeight, std::min(picture.height, 92) + 8);
    }
    const host::PixelBlock pixels = GetWorldPixels(world);
    const auto* top = static_cast<const uint32_t*>(pixels.topRow);
    host::testing::SavePicture("interface_pictures", top, kWidth, kHeight, pixels.rowBytes / 4);

    const InterfacePicture move = LoadInterfacePicture(156);
    EXPECT_EQ(move.pixels[0], 0u) << "nothing in the corner";
    const uint32_t cross = move.pixels[12 * 24 + 12];
    EXPECT_EQ(cross & 0xFFFFFF, 0xE2E2E2u);
    EXPECT_GT(cross >> 24, 0xE0u);
    SetGWorld(nullptr, nullptr);
    DisposeGWorld(world);
}

}  // namespace
