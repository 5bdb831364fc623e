// The view and the software driver together: what is seen, and what is picked.
#include "kelidra/engine/scene/view3d.h"

#include "kelidra/engine/testing/soft_device.h"
#include "platform/clock.h"

namespace kelidra {
namespace {

constexpr uint32_t kBlack = 0, kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF;

// 200 x 100 pixels and a field of 90 degrees: at z = 100 a unit is a pixel.
struct View : testing::Test, SoftDevice {
    View() : SoftDevice(200, 100) {
        host::SetTestClock(0);
        gPickView = &view;
    }
    ~View() override { host::UseRealClock(); }

    CMaterial& Coloured(uint32_t colour) {
        CMaterial& material = *gMaterialTable.Allocate();
        material.values.ambient = {1, float(colour >> 16) / 255, float(colour >> 8 & 255) / 255,
                                   float(colour & 255) / 255};
        return material;
    }

    // Of 2 x 2 texels: red and green above, blue and magenta below.
    CMaterial& Chequered(int filter) {
        CMaterial& material = Coloured(0xFFFFFF);
        material.SetTexture(PlainTexture(2, 2, {}));
        gDriver->R3DsetTextureFilter(material.texture->handle, filter, filter);
        const TextureLock lock(material.texture.get());
        std::ranges::copy(std::array<uint16_t, 4>{0xF800, 0x07E0, 0x001F, 0xF81F}, material.texture->Row<uint16_t>(0));
        return material;
    }

    // Corners: top left, bottom left, bottom right, top right.
    CSceneObject& Quad(const CMaterial& material, std::vector<CVector> corners, float repeats = 1) {
        auto mesh = std::make_shared<CMesh>();
        const int slot = gMaterialTable.IndexOf(&material);
        mesh->vertices = std::move(corners);
        mesh->faces = {{slot, 0, false, {0, 1, 2}, {{{0, 0}, {0, repeats}, {repeats, repeats}}}},
                       {slot, 0, false, {0, 2, 3}, {{{0, 0}, {repeats, repeats}, {repeats, 0}}}}};
        mesh->parts = {{.vertexCount = 4, .faceCount = 2}};
        return *scene.ObjectAt(scene.AddObject(CSceneObject::Create(mesh)));
    }
    CSceneObject& Square(const CMaterial& material, float radius, float z, float repeats = 1) {
        return Quad(material, {{-radius, radius, z}, {-radius, -radius, z}, {radius, -radius, z}, {radius, radius, z}},
                    repeats);
    }

    uint32_t Seen(int x, int y) {
        gPick.x = static_cast<float>(x) + 0.51f, gPick.y = static_cast<float>(y) + 0.47f;
        view.RenderFrame();
        return PixelAt(x, y);
    }
};

TEST_F(View, ShowsAndPicksTheNearestAndOfEqualsTheFirst) {
    CSceneObject& back = Square(Coloured(kRed), 80, 200);
    CSceneObject& front = Square(Coloured(kGreen), 20, 100);
    Square(Coloured(kBlue), 20, 100);
    for (int offset = 0; offset < 40; ++offset)
        ASSERT_EQ(Seen(80 + offset, 30 + offset), kGreen) << "a crack on the diagonal";
    EXPECT_EQ(gPick.object, &front);
    EXPECT_NEAR(gPick.depth, 100, 1e-3);
    EXPECT_EQ(Seen(120, 50), kRed);
    EXPECT_EQ(gPick.object, &back);

    back.notPickable = true;
    EXPECT_EQ(Seen(120, 50), kRed);
    EXPECT_EQ(gPick.object, nullptr);
    back.Root().hidden = true;
    EXPECT_EQ(Seen(120, 50), kBlack);
}

TEST_F(View, ShowsAndPicksABackOnlyWhenItIsTwoSided) {
    CMaterial& material = Coloured(kRed);
    Square(material, 20, 100).SetScaleXYZ(-1, 1, 1);
    EXPECT_EQ(Seen(105, 50), kBlack);
    EXPECT_FALSE(gPick.object);
    material.Set(kMaterialTwoSided, true);
    EXPECT_EQ(Seen(105, 50), kRed);
    EXPECT_TRUE(gPick.object);
}

TEST_F(View, PicksWhatIsClearWithoutShowingIt) {
    CMaterial& glass = Coloured(kGreen);
    glass.Set(kMaterialTransparent, true);
    glass.values.factor = 0.5f;
    CSceneObject& pane = Square(glass, 20, 100);
    Square(Coloured(kRed), 80, 200);
    EXPECT_EQ(Seen(100, 50), kGreen);
    glass.values.factor = 1;
    EXPECT_EQ(Seen(100, 50), kRed);
    EXPECT_EQ(gPick.object, &pane);
}

TEST_F(View, CutsAFloorAtBothPlanesAndTexturesItInPerspective) {
    Quad(Chequered(R3D_TEXFILTER_NEAREST),
         {{-9000, -600, 9000}, {-9000, -600, -3000}, {9000, -600, -3000}, {9000, -600, 9000}});
    EXPECT_EQ(Seen(90, 58), kBlack) << "beyond 6000";
    EXPECT_EQ(Seen(90, 68), kRed);
    EXPECT_EQ(Seen(90, 71), kBlue) << "the middle of the texture lies at z = 3000";
    EXPECT_EQ(Seen(90, 99), kBlue);

    scene.Clear();
    Quad(Chequered(R3D_TEXFILTER_LINEAR), {{-50, -25, 150}, {-50, -25, 50}, {50, -25, 50}, {50, -25, 150}});
    Seen(124, 74);
    EXPECT_NEAR(gPick.GetTexCoord().u, 0.75, 0.01);
    EXPECT_NEAR(gPick.GetTexCoord().v, 0.48, 0.01);
}

TEST_F(View, FiltersRepeatsTintsAndKeysTextures) {
    CMaterial& material = Chequered(R3D_TEXFILTER_LINEAR);
    CSceneObject* square = &Square(material, 40, 100);
    EXPECT_EQ(Seen(61, 11), kRed) << "clamped at the border";
    EXPECT_NEAR(Seen(99, 11) >> 16, 130, 3);
    material.values.ambient.red = 0.5f;
    EXPECT_EQ(Seen(61, 11), 0x800000u);
    material.Set(kMaterialSmooth, false);

    material.Set(kMaterialColourKey, true);
    gDriver->R3DsetColorKey(material.texture->handle, kColourKey);
    EXPECT_EQ(Seen(130, 80), kBlack);
    EXPECT_EQ(Seen(98, 88), kBlue) << "the key colour does not bleed";

    square->Release();
    gDriver->R3DsetTextureFilter(material.texture->handle, 0, 0);
    Square(material, 40, 100, 2);
    EXPECT_EQ(Seen(110, 60), kRed);
    EXPECT_EQ(Seen(130, 60), kGreen);
}

TEST_F(View, FollowsPaintingAndSmoothsWhatStandsStill) {
    CMaterial& material = Coloured(0xFFFFFF);
    material.SetTexture(PlainTexture(1, 1, {255, 0, 0}));
    Square(material, 20.6f, 100);
    EXPECT_EQ(Seen(79, 50), kRed);
    if (const TextureLock lock(material.texture.get()); lock) *material.texture->Row<uint16_t>(0) = 0x001F;
    EXPECT_EQ(Seen(79, 50), kBlue);
    host::Sleep(100);
    EXPECT_EQ(Seen(79, 50), 0x000080u);
}

TEST_F(View, APressPicksWithoutChangingThePicture) {
    CSceneObject& square = Square(Coloured(kRed), 20, 100);
    view.pickOnlyFrame = true;
    EXPECT_EQ(Seen(100, 50), kBlack);
    EXPECT_EQ(gPick.object, &square);
    EXPECT_EQ(Seen(100, 50), kRed);
    square.Release();
    EXPECT_EQ(gPick.object, nullptr);
}

TEST_F(View, ParentsAreUpToDateEvenWhenHiddenAndTheSurroundFollowsTheCamera) {
    CSceneObject &child = Square(Coloured(kRed), 5, 100), &hook = Square(Coloured(kGreen), 5, 100);
    child.Root().SetParent(&hook.Root());
    scene.HideObject(&hook);
    hook.Root().position.x = 50;
    EXPECT_EQ(Seen(150, 50), kRed);

    scene.surround = &Square(Coloured(kBlue), 5, 100);
    scene.cameras[0].position.x = 5000;
    EXPECT_EQ(Seen(100, 50), kBlue);
}

TEST_F(View, TheSkyTurnsWithTheCamera) {
    scene.sky = gMaterialTable.IndexOf(&Chequered(R3D_TEXFILTER_NEAREST));
    scene.cameras[0].SetAngles(1000, 0, 0);
    EXPECT_EQ(Seen(199, 99), kRed);
    scene.cameras[0].SetAngles(1000, 2048, 0);
    EXPECT_EQ(Seen(100, 99), kGreen);
}

}  // namespace

}  // namespace kelidra
