// A ball, a textured box and the standard figure, as the main view shows them in every style.
#include <png.h>

#include "macshim/quickdraw/testing/world.h"
#include "tavex/fileformat/testing/shipped_view.h"

namespace {

constexpr int kWidth = 480, kHeight = 400;

// As PNG, like all pictures that come with the program.
TVLImage* ReadPicture(const std::string& path) {
    png_image header{};
    header.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_file(&header, host::HostPath(path).c_str())) return nullptr;
    header.format = PNG_FORMAT_BGRA;
    auto* image = new TVLImage(int(header.width), int(header.height), 32, true, VLImageMemory::Plain);
    png_image_finish_read(&header, nullptr, image->PixelMap().Row(0), int(header.width) * 4, nullptr);
    return image;
}

}  // namespace

TEST_F(QuickDrawTest, EveryStyleOfTheViewLooksRight) {
    ASSERT_NE(ShippedFolder().directory, 0) << "build the target dist first";
    const EngineServices services = gServices;
    gServices.readImage = ReadPicture;
    ShippedView view(kWidth, kHeight);
    view.Open();
    const auto add = [&](const std::string& name, const Vector3& place) {
        EXPECT_EQ(view.scene.ReadFile((":Runtime:libraries:prop:Basic Props:" + name).c_str(), {kNewObjectsIO}), 0);
        actor* object = view.scene.actors.GetFirst();
        for (int axis = 0; axis < 3; ++axis) object->FindChannelById(kTranslateXId + axis)->SetValue(place[axis]);
        return object;
    };
    add("Ball.pp2", {0.33f, 0.3f, 0.05f});
    actor* box = add("Box.pp2", {-0.33f, 0, 0.05f});
    const int map = gImageMaps.AddTextureMap("squares", "squares");
    auto squares = std::make_unique<TVLImage>(256, 256, 32, true, VLImageMemory::Plain);
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x)
            *squares->PixelMap().At<uint32_t>(x, y) = (x / 32 + y / 32) % 2 ? 0xE8D0A0 : 0x8090C0;
    gImageMaps.TextureMapAt(map)->image = std::move(squares);
    for (MaterialRecord* material = box->MaterialList(); material; material = material->next)
        material->textureIndex = map;

    constexpr int kStyles[] = {kSilhouette,    kEdgesOnly,     kWireframe,     kHiddenLine,
                               kFlatShaded,    kFlatLined,     kShaded,        kSmoothLined,
                               kShadedOutline, kTextureShaded, kCartoonNoLine, kSketchShaded};
    TestPicture sheet(4 * kWidth, 3 * kHeight);
    for (int i = 0; i < int(std::size(kStyles)); ++i) {
        view.scene.displayStyle = kStyles[i];
        view.scene.InvalidateAllForDisplay();
        view.Redraw();
        sheet.Insert(view.Shown(), i % 4 * kWidth, i / 4 * kHeight);
    }
    sheet.Save("every_style");

    // From all sides: each style covers the same pixels, and between its polygons and parts no background shows.
    const Restoring shadows(gGroundShadows, false);
    const Restoring background(gBackgroundColor, RGBColor{0xFFFF, 0, 0xFFFF});
    view.scene.FindActor("GROUND")->SetVisible(false);
    for (int turn = 0; turn < 6; ++turn) {
        view.scene.currentFigure->root->FindChannelById(kRotateYId)->SetValue(float(turn * 61));
        std::vector<bool> first;
        for (const int style : {kSilhouette, kFlatShaded, kShaded, kTextureShaded, kCartoonNoLine}) {
            view.scene.displayStyle = style;
            view.scene.InvalidateAllForDisplay();
            view.Redraw();
            const TestPicture picture = view.Shown();
            std::vector<bool> open;
            for (const uint32_t pixel : picture.pixels) open.push_back(pixel == picture.pixels[0]);
            int cracks = 0;
            for (size_t i = kWidth; i < open.size() - kWidth; ++i)
                cracks += open[i] && !open[i - 1] && !open[i + 1] && !open[i - kWidth] && !open[i + kWidth];
            EXPECT_LE(cracks, 8) << "between the fingers, style " << style << ", turn " << turn;
            if (first.empty()) first = open;
            EXPECT_TRUE(first == open) << "style " << style << ", turn " << turn;
        }
    }
    gServices = services;
}
