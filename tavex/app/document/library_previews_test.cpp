// What is saved to the library gets a picture of the view.
#include "tavex/app/testing/open_program.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/interchange/preview_picture.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/services.h"

namespace {

struct LibraryPreviews : OpenProgram {
    static std::vector<uint32_t> PictureOf(const std::string& path) {
        const PicHandle picture = ReadPreviewPicture(path);
        CGWorldBuffer buffer;
        buffer.Create(kPreviewSize, kPreviewSize, CGWorldBuffer::kScreenDepth);
        buffer.BeginDrawing();
        const Rect frame = {0, 0, kPreviewSize, kPreviewSize};
        DrawPicture(picture, &frame);
        buffer.EndDrawing();
        KillPicture(picture);
        std::vector<uint32_t> pixels;
        for (int y = 0; y < kPreviewSize; ++y)
            for (int x = 0; x < kPreviewSize; ++x) pixels.push_back(*buffer.LockPixelMap()->At<uint32_t>(x, y));
        return pixels;
    }
};

TEST_F(LibraryPreviews, ShowThePoseThatWasSaved) {
    const host::TemporaryFolder folder;
    const std::string path = folder.Windows("Bow.tv2");
    // The resource file of the entry may hold more than the picture.
    CreateResFile(PString(folder.Windows("Bow.rsr")));
    int16_t file = OpenResFile(PString(folder.Windows("Bow.rsr")));
    AddResource(NewHandle(4), 'ACTR', 5, PString("mesh"));
    CloseResFile(file);

    const auto savedPicture = [&](float bend) {
        SetValue("abdomen", kRotateXId, bend);
        EXPECT_TRUE(document->currentFigure->WritePoseFile(path.c_str(), "", {.pathAsGiven = true, .noRange = true}));
        return PictureOf(path);
    };
    const std::vector<uint32_t> upright = savedPicture(0), bent = savedPicture(30);
    EXPECT_EQ(upright[2 * kPreviewSize + 2] >> 24, 255u) << "nothing in the corner";
    EXPECT_EQ(upright[40 * kPreviewSize + 45] >> 24, 0u) << "the figure in the middle";
    EXPECT_NE(upright, bent);

    // Nothing else is in the picture.
    actor* const part = gCurrentActor;
    Do(cmdCreateBox);
    document->SelectActor(part);
    document->display.horizon = document->display.headGuides = true;
    EXPECT_EQ(savedPicture(0), upright);

    file = OpenResFile(PString(folder.Windows("Bow.rsr")));
    EXPECT_EQ(Count1Resources('ACTR'), 1);
    EXPECT_EQ(Count1Resources('PICT'), 1);
    CloseResFile(file);
    EXPECT_EQ(questions, 0);
}

TEST_F(LibraryPreviews, ShowOnlyTheFaceOrHandThatWasSaved) {
    const host::TemporaryFolder folder;
    const auto covered = [&](const char* name) {
        gServices.savePreview(folder.Windows(name));
        return std::ranges::count_if(PictureOf(folder.Windows(name)), [](uint32_t pixel) { return pixel >> 24 == 0; });
    };
    const auto person = covered("person.tv2");
    EXPECT_GT(covered("face.fc2"), 2 * person) << "it fills the picture";
    EXPECT_GT(covered("hand.hd2"), person);
}

TEST_F(LibraryPreviews, ShowAllOfAnUprightView) {
    const host::TemporaryFolder folder;
    const auto covered = [&](int32_t width, int32_t height) {
        document->SetAspect(width, height);
        gServices.savePreview(folder.Windows("person.tv2"));
        return std::ranges::count_if(PictureOf(folder.Windows("person.tv2")),
                                     [](uint32_t pixel) { return pixel >> 24 == 0; });
    };
    SetValue("lShldr", kRotateZId, -80);
    SetValue("rShldr", kRotateZId, 80);
    const auto far = covered(600, 600);
    document->mainCamera->SetForGood(kScaleId, 1.1f);
    EXPECT_NEAR(covered(300, 600), far, 0.05 * far) << "from head to foot";
}

TEST_F(LibraryPreviews, AreLeftOutWhereTheViewShowsNothingOfTheEntry) {
    const host::TemporaryFolder folder;
    SetValue("BODY", kTranslateXId, 20);
    gServices.savePreview(folder.Windows("far.tv2"));
    EXPECT_EQ(PictureOf(folder.Windows("far.tv2")), PictureOf(folder.Windows("none.tv2")));
}

TEST_F(LibraryPreviews, ShowAPropWithoutTheHandlesThatShapeIt) {
    const host::TemporaryFolder folder;
    actor* const ball = document->AddBuiltinProp(cmdCreateBall);
    document->SelectActor(ball);
    Do(cmdCreateMagnet);
    actor* const magnet = gCurrentActor;
    ASSERT_TRUE(IsDeformerPart(*magnet));
    magnet->SetGeometry(CopyGeomMesh(ball->geometry));
    magnet->SetForGood(kTranslateXId, 0.3f);
    document->SelectActor(ball);
    const auto pictureWith = [&](bool handles) {
        document->ForEachActor(
            [&](actor* object) { object->SetMarked(object == ball || (IsDeformerPart(*object) && handles)); });
        gServices.savePreview(folder.Windows("ball.pp2"));
        return PictureOf(folder.Windows("ball.pp2"));
    };
    EXPECT_EQ(pictureWith(true), pictureWith(false));
}

}  // namespace
