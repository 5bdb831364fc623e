#include "macshim/quickdraw/quickdraw.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/actor/testing/view_of_figure.h"

namespace {

// How much of a picture is not background.
double Covered(const TestPicture& picture) {
    const uint32_t background = picture.pixels[0];
    const auto isDrawn = [&](uint32_t pixel) { return pixel != background; };
    return double(std::ranges::count_if(picture.pixels, isDrawn)) / double(picture.pixels.size());
}

}  // namespace

TEST(ActorDrawing, ShowsEveryStyle) {
    constexpr int kStyles[] = {kWireframe,    kEdgesOnly,  kSilhouette,    kHiddenLine,  kShaded,    kShadedOutline,
                               kSketchShaded, kFlatShaded, kTextureShaded, kSmoothLined, kFlatLined, kCartoonNoLine};
    constexpr int kWidth = 300, kHeight = 420;
    ViewOfFigure view(kWidth, kHeight);
    view.test.Turn("lShldr", 2, -50);
    view.test.Turn("rForeArm", 1, 70);
    TestPicture sheet(kWidth * 6, kHeight * 2);
    for (int i = 0; i < int(std::size(kStyles)); ++i) {
        view.Draw(kStyles[i]);
        EXPECT_GT(Covered(view.picture), kStyles[i] == kEdgesOnly ? 0.03 : 0.1) << kStyles[i];
        sheet.Insert(view.picture, i % 6 * kWidth, i / 6 * kHeight);
    }
    sheet.Save("actor_styles");
}

// Where a view has no render context, polygons are painted back to front with the pen of the port, and lines drawn.
TEST(ActorDrawing, ShowsEveryStyleWithoutARenderContext) {
    constexpr int kStyles[] = {kWireframe,    kEdgesOnly,  kSilhouette,    kHiddenLine,  kShaded,    kShadedOutline,
                               kSketchShaded, kFlatShaded, kTextureShaded, kSmoothLined, kFlatLined, kCartoonNoLine};
    constexpr int kWidth = 300, kHeight = 420;
    ViewOfFigure view(kWidth, kHeight);
    view.test.Turn("lShldr", 2, -50);
    view.test.Part("lForeArm")->SetDisplayEndPoint(true);
    CSceneRenderer renderer;
    const Restoring current(gSceneRenderer, &renderer);
    CGWorldBuffer buffer;
    ASSERT_TRUE(buffer.Create(kWidth, kHeight, CGWorldBuffer::kScreenDepth));
    TestPicture sheet(kWidth * 6, kHeight * 2);
    const auto draw = [&](int style) {
        const Restoring none(gCurrentRenderContext, static_cast<TVLRenderContext*>(nullptr));
        view.test.scene.displayStyle = style;
        buffer.BeginDrawing();
        const Rect frame = buffer.GetBounds();
        RGBBackColor(&gBackgroundColor);
        EraseRect(&frame);
        view.eye->RenderView();
        buffer.EndDrawing();
        TestPicture picture(kWidth, kHeight);
        const TVLPixelMap& pixels = *buffer.LockPixelMap();
        for (int y = 0; y < kHeight; ++y) std::copy_n(pixels.At<uint32_t>(0, y), kWidth, &picture.pixels[y * kWidth]);
        buffer.UnlockPixelMap();
        return picture;
    };
    view.Draw(kShaded);
    const std::vector<uint32_t> before = view.picture.pixels;
    for (int i = 0; i < int(std::size(kStyles)); ++i) {
        const TestPicture picture = draw(kStyles[i]);
        EXPECT_GT(Covered(picture), kStyles[i] == kEdgesOnly ? 0.008 : 0.1) << kStyles[i];
        sheet.Insert(picture, i % 6 * kWidth, i / 6 * kHeight);
    }
    sheet.Save("actor_styles_without_context");

    // The meshes know that they have left the world.
    view.test.scene.displayStyle = kShaded;
    view.context.Clear(nullptr);
    view.eye->RenderView();
    EXPECT_EQ(view.picture.pixels, before);
}

// Depth cue, boxes, markers, the overlay of the selected part, a highlighted group, parallel projection.
TEST(ActorDrawing, ShowsWhatTheViewAdds) {
    constexpr int kWidth = 300, kHeight = 420;
    TestPicture sheet(kWidth * 6, kHeight);
    const auto show = [&](int column, auto prepare) {
        ViewOfFigure view(kWidth, kHeight);
        prepare(view);
        view.Draw(kShaded);
        EXPECT_GT(Covered(view.picture), 0.04) << column;
        sheet.Insert(view.picture, column * kWidth, 0);
    };
    show(0, [](ViewOfFigure& view) {
        gDepthCue = true;
        view.test.Turn("chest", 0, 60);
    });
    gDepthCue = false;
    show(1, [](ViewOfFigure&) { gBoxesAlways = true; });
    gBoxesAlways = false;
    show(2, [](ViewOfFigure& view) {
        view.test.Part("chest")->SetDisplayOrigin(true, true);
        view.test.Part("lForeArm")->SetDisplayEndPoint(true);
    });
    show(3, [](ViewOfFigure& view) {
        GroupSelection& group = view.test.scene.group;
        actor* chest = view.test.Part("chest");
        for (int i = 0; i < chest->geometry->numbElems / 3; ++i) GeomAddElementToGroup(chest->geometry, "upper", i);
        group.owner = chest;
        group.bit = GeomFindGroupBit(chest->geometry, "upper", &group.word);
        group.picked = true;
    });
    show(4, [](ViewOfFigure& view) { view.eye->FindChannelById(kFocalId)->SetValue(0); });
    ViewOfFigure view(kWidth, kHeight);
    view.Draw(kShaded);
    {
        const Restoring overlay(gOverlayDraw, true);
        actor* const chest = view.test.Part("chest");
        chest->SetChangedForDisplay(true);
        EXPECT_EQ(chest->Draw(gViewMatrix), 0);
    }
    sheet.Insert(view.picture, 5 * kWidth, 0);
    sheet.Save("actor_view_aids");
}

TEST(ActorDrawing, LeavesMarkersOutOfImages) {
    ViewOfFigure view(300, 420);
    view.Draw(kShaded);
    const std::vector<uint32_t> plain = view.picture.pixels;
    view.test.Part("chest")->SetDisplayOrigin(true, true);
    view.Draw(kShaded);
    EXPECT_NE(view.picture.pixels, plain);
    const Restoring image(gOffscreenOutput, true);
    view.Draw(kShaded);
    EXPECT_EQ(view.picture.pixels, plain);
}

TEST(ActorDrawing, LaysTheShoulderGuideOnTopOfTheChest) {
    constexpr int kWidth = 300, kHeight = 420;
    ViewOfFigure view(kWidth, kHeight);
    view.Draw(kShaded);
    const std::vector<uint32_t> plain = view.picture.pixels;
    view.test.scene.display.hipShoulder = true;
    view.test.scene.currentFigure->root = view.test.Part("hip");
    view.Draw(kShaded);
    const auto changed = std::ranges::mismatch(plain, view.picture.pixels).in1 - plain.begin();

    const actor* chest = view.test.Part("chest");
    Vector3 least, top, centre;
    GeomBounds(chest->geometry, &least, &top, &centre);
    const Vector3 back = {0, top.y, -0.03f}, front = {0, top.y, 0.03f};
    const auto row = [&](const Vector3& point) {
        return MatrixTransformPoint(MatrixTransformPoint(point, chest->displayMatrix), gViewMatrix).y;
    };
    EXPECT_NEAR(double(changed / kWidth), std::min(row(back), row(front)), 1.5);
}

TEST(ActorDrawing, LeavesTheLinesOfTheOverlayInTheLineMask) {
    constexpr int kWidth = 150, kHeight = 210;
    CGWorldBuffer buffer;
    ASSERT_TRUE(buffer.Create(kWidth, kHeight, CGWorldBuffer::kScreenDepth));
    const CLineMask& mask = buffer.LineMask();
    ViewOfFigure view(kWidth, kHeight);
    view.Draw(kShaded);
    view.context.Clear(nullptr);
    view.test.scene.drawingBuffer = &buffer;
    const Restoring overlay(gOverlayDraw, true);
    actor* const chest = view.test.Part("chest");
    chest->SetChangedForDisplay(true);
    EXPECT_EQ(chest->Draw(gViewMatrix), 0);

    int masked = 0, seen = 0;  // seen: also drawn in the picture, one column to the right
    for (int y = 0; y < kHeight; ++y) {
        for (int x = 1; x < kWidth; ++x) {
            if (!mask.At(x - 1, y)) continue;
            ++masked;
            seen += view.picture.At(x, y) != view.picture.pixels[0];
        }
    }
    EXPECT_GT(masked, 50);
    EXPECT_GT(seen, masked * 9 / 10);
}

TEST(ActorDrawing, TellsWhatLiesUnderTheMouse) {
    ViewOfFigure view(300, 420);
    view.Draw(kShaded);
    const auto pick = [&](const Vector3& point, int pass) {
        const Vector3 pixel = MatrixTransformPoint(point, gViewMatrix);
        const int x = int(pixel.x), y = int(pixel.y);
        view.context.ClearHitList();
        view.context.SetClipRect(x, y, x + 1, y + 1);
        const Restoring picking(view.test.scene.drawingState, pass);
        view.eye->RenderView();
        const std::span<const TVLHit> hits = view.context.SortHits(true);
        return hits.empty() ? TVLHit{} : hits.back();
    };
    actor *chest = view.test.Part("chest"), *hand = view.test.Part("lForeArm");
    const TVLHit hit = pick(chest->geometryCentre, 2);
    EXPECT_EQ(hit.tag, reinterpret_cast<intptr_t>(chest));
    EXPECT_STREQ(reinterpret_cast<const MaterialRecord*>(hit.id)->name, "skin");
    EXPECT_EQ(pick(hand->geometryCentre, 3).tag, reinterpret_cast<intptr_t>(hand));
    EXPECT_EQ(pick({0, 0.9f, 0}, 2).tag, 0);
}

// The meshes go to the renderer of final images, with normals that are alike on both sides of a seam.
TEST(ActorDrawing, HandsMeshesToTheImageRenderer) {
    ViewOfFigure view(300, 420);
    CSceneRenderer renderer;
    const Restoring current(gSceneRenderer, &renderer);
    const Restoring final(gCustomRendered, true);
    for (const char* name : {"abdomen", "chest"}) {
        view.test.Part(name)->SetChangedForDisplay(true);
        EXPECT_EQ(view.test.Part(name)->Draw(gViewMatrix), 0);
    }
    const actor *chest = view.test.Part("chest"), *abdomen = view.test.Part("abdomen");
    ASSERT_TRUE(chest->vertexNormals);
    int onSeam = 0;
    for (int i = 0; i < chest->geometry->numbVerts; ++i) {
        const int other = chest->weldMaps[0][i];
        if (other < 0) continue;
        ++onSeam;
        EXPECT_EQ((*chest->vertexNormals)[i], (*abdomen->vertexNormals)[other]);
        EXPECT_EQ(chest->displayMesh->positions2[i], abdomen->displayMesh->positions2[other]);
    }
    EXPECT_GT(onSeam, 20);
}

// The shadow lies straight below: a box that stands on the ground covers its own, a raised one shows it.
TEST(ActorDrawing, ShowsTheShadowBelowARaisedBox) {
    ViewOfFigure view(300, 420);
    CUniverse& scene = view.test.scene;
    for (actor* part : scene.currentFigure->actors) part->SetVisible(false);
    actor* box = NewObject<actor>(kPropType, &scene);
    box->Reset();
    scene.AddActor(box, false);
    box->SetInternalName("box");
    const auto shadowPixels = [&](float height, const char* faces) {
        std::string text;
        for (const float y : {height, height + 0.1f})
            for (const auto& [x, z] : {std::pair{-0.05f, 0.05f}, {0.05f, 0.05f}, {0.05f, -0.05f}, {-0.05f, -0.05f}})
                text += "v " + std::to_string(x) + " " + std::to_string(y) + " " + std::to_string(z) + "\n";
        box->SetGeometry(MeshFromObj(text + faces).release());
        scene.UpdateAll();
        const Restoring shadows(gGroundShadows, false);
        view.Draw(kShaded);
        const std::vector<uint32_t> without = view.picture.pixels;
        gGroundShadows = true;
        view.Draw(kShaded);
        int count = 0;
        for (size_t i = 0; i < without.size(); ++i) count += without[i] != view.picture.pixels[i];
        return count;
    };
    constexpr char kBox[] = "f 4 3 2 1\nf 5 6 7 8\nf 1 2 6 5\nf 2 3 7 6\nf 3 4 8 7\nf 4 1 5 8\n";
    EXPECT_EQ(shadowPixels(0, kBox), 0);
    EXPECT_EQ(shadowPixels(0, "f 1 2 3 4\n"), 0) << "a carpet";
    EXPECT_GT(shadowPixels(0.1f, kBox), 300);
    EXPECT_EQ(shadowPixels(-0.2f, kBox), 0) << "the floor hides it";
    EXPECT_GT(shadowPixels(0.1f, "l 1 2 3 4 1\n"), 50) << "of lines, too";
    view.eye->SetForGood(kRotateXId, 60);
    EXPECT_EQ(shadowPixels(0.1f, kBox), 0) << "from below it would hide the box";
}

// Of whatever is in the scene before it. Nothing of the floor shows through.
TEST(ActorDrawing, ShadowsFallOnALawn) {
    ViewOfFigure view(300, 420);
    CUniverse& scene = view.test.scene;
    for (actor* part : scene.currentFigure->actors) part->SetVisible(false);
    const auto addSquare = [&](float size, float height) {
        actor* square = NewObject<actor>(kPropType, &scene);
        square->Reset();
        scene.AddActor(square, false);
        std::string text;
        for (const auto& [x, z] : {std::pair{-size, size}, {size, size}, {size, -size}, {-size, -size}})
            text += "v " + std::to_string(x) + " " + std::to_string(height) + " " + std::to_string(z) + "\n";
        square->SetGeometry(MeshFromObj(text + "f 1 2 3 4\n").release());
    };
    constexpr float kRoundedHeight = 1e-9f;  // as after Drop to Floor
    addSquare(0.1f, 0.3f);
    addSquare(50, kRoundedHeight);
    addSquare(0.1f, 0.2f);
    view.eye->SetForGood(kRotateXId, -25);  // from above
    view.eye->SetForGood(kTranslateYId, 0.6f);
    scene.UpdateAll();

    std::vector<uint32_t> with[2], without[2];
    for (const int i : {0, 1}) {
        const Restoring background(gBackgroundColor, i ? RGBColor{0xF000, 0, 0} : RGBColor{0, 0, 0xF000});
        view.Draw(kShaded);
        with[i] = view.picture.pixels;
        const Restoring shadows(gGroundShadows, false);
        view.Draw(kShaded);
        without[i] = view.picture.pixels;
    }
    int shaded = 0, seenThrough = 0;
    for (size_t i = 0; i < with[0].size(); ++i) {
        shaded += with[0][i] != without[0][i];
        seenThrough += without[0][i] == without[1][i] && with[0][i] != with[1][i];
    }
    EXPECT_GT(shaded, 300);
    EXPECT_EQ(seenThrough, 0);
}

// Whatever they fall on: a dark floor or photograph gets darker, too, and lines that are there already stay.
TEST(ActorDrawing, ShadowsOnlyDarken) {
    constexpr RGBColor kPale = {0x6000, 0x6000, 0x6000}, kShadow = {0x4000, 0x4000, 0x4000},
                       kNight = {0x1000, 0x2000, 0x5000};
    const Restoring colour(gShadowColor, kShadow);
    for (const RGBColor& ground : {kPale, kNight}) {
        const Restoring background(gBackgroundColor, ground);
        ViewOfFigure view(300, 420);
        view.eye->SetForGood(kRotateXId, -25);  // from above
        view.eye->SetForGood(kTranslateYId, 0.6f);
        view.test.scene.UpdateAll();
        for (const int style : {kShaded, kWireframe, kEdgesOnly}) {
            view.Draw(style);
            const std::vector<uint32_t> with = view.picture.pixels;
            const Restoring shadows(gGroundShadows, false);
            view.Draw(style);
            const uint32_t plain = view.picture.pixels[0];
            const auto green = [](uint32_t pixel) { return int(pixel >> 8 & 255); };
            int darker = 0, lighter = 0, lost = 0;
            for (size_t i = 0; i < with.size(); ++i) {
                const uint32_t before = view.picture.pixels[i];
                darker += green(with[i]) < green(before);
                lighter += green(with[i]) > green(before);
                lost += green(before) > green(plain) + 80 && green(with[i]) <= green(plain);
            }
            EXPECT_GT(darker, 300) << style;
            EXPECT_EQ(lighter, 0) << style;
            EXPECT_EQ(lost, 0) << style;
        }
    }
}

// The nearest parts keep their colour, in whatever scale the camera looks.
TEST(ActorDrawing, DepthCueLeavesWhatIsNear) {
    ViewOfFigure view(300, 420);
    const auto brightest = [&] {
        view.Draw(kSilhouette);
        return int(std::ranges::max(view.picture.pixels, {}, [](uint32_t pixel) { return pixel >> 8 & 255; }) >> 8 &
                   255);
    };
    for (const float scale : {1.0f, 2.5f}) {
        view.eye->SetForGood(kScaleId, scale);
        view.test.scene.UpdateAll();
        const int plain = brightest();
        const Restoring cue(gDepthCue, true);
        EXPECT_GT(brightest(), plain * 9 / 10) << scale;
    }
}

// Whoever goes in with the camera sees less of the scene, and that larger.
TEST(ActorDrawing, AParallelViewShowsWhatIsBehindTheCamera) {
    ViewOfFigure view(300, 420);
    view.eye->SetForGood(kFocalId, 0);
    for (const float scale : {1.0f, 0.2f, 0.05f}) {
        view.eye->Zoom(scale);
        view.test.scene.UpdateAll();
        view.Draw(kShaded);
        const std::vector<uint32_t> before = view.picture.pixels;
        EXPECT_GT(Covered(view.picture), 0.04) << scale;
        view.eye->SetForGood(kTranslateZId, -6 / scale);
        view.test.scene.UpdateAll();
        view.Draw(kShaded);
        EXPECT_EQ(view.picture.pixels, before) << scale;
        view.eye->SetForGood(kTranslateZId, 0);
    }
}

// A view without a render context gets the lock signs as one picture.
TEST(ActorDrawing, RecordsLockSigns) {
    ViewOfFigure view(300, 420);
    CGWorldBuffer buffer;
    ASSERT_TRUE(buffer.Create(300, 420, CGWorldBuffer::kScreenDepth));
    const Restoring none(gCurrentRenderContext, static_cast<TVLRenderContext*>(nullptr));
    const Restoring tool(gCurrentTool, 6);
    buffer.BeginDrawing();
    for (const char* name : {"chest", "head"}) {
        view.test.Part(name)->dynamicsLock = true;
        EXPECT_EQ(view.test.Part(name)->Draw(gViewMatrix), 0);
        ASSERT_TRUE(gLockMarkerPicture) << name;
    }
    actor::FinishWithoutContext(&view.test.scene);
    buffer.EndDrawing();
    EXPECT_TRUE(gLockMarkers.empty());
    KillPicture(std::exchange(gLockMarkerPicture, nullptr));
}
