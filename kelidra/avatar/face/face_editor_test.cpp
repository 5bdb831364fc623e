#include "kelidra/avatar/face/face_editor.h"

#include <random>

#include "kelidra/engine/files/sectioned_file.h"
#include "kelidra/shell/widgets/testing/widget_bench.h"

namespace kelidra {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

// One cell from (60, 100) to (120, 140), which is zone 2.
const std::string kGrid =
    "[TYPE]\rDeformer\r[Infos]\rnbVertices,4\rnbEdges,6\rnbFaces,2\r"
    "[Vertices]\r60,100,60,100\r120,100,120,100\r120,140,120,140\r60,140,60,140\r"
    "[Edges]\r0,1,1\r1,2,1\r2,0,1\r0,2,1\r2,3,1\r3,0,1\r[Faces]\r0,1,2,1\r3,4,5,1\r[Zones]\rZone,2,6,1\r0,1,2,3,4,5,5";

struct Grid : ::testing::Test {
    bool Read(const std::string& text) {
        folder.Write("a.grd", text);
        return grid.Read(folder.Windows("a.grd"));
    }
    std::string Corners() const {
        std::string text;
        for (const GridVertex& p : grid.vertices)
            text += std::to_string(std::lround(p.x)) + "," + std::to_string(std::lround(p.y)) + " ";
        return text;
    }

    host::TemporaryFolder folder;
    GridFitting fitting;
    CFaceGrid& grid = fitting.grid;
};

TEST_F(Grid, FollowsThePointer) {
    const struct {
        const char* what;
        bool quadMode;
        GridPoint from, to;
        const char* corners;
    } cases[] = {
        {"moved", true, {90, 120}, {100, 115}, "70,95 130,95 130,135 70,135 "},
        {"moved against the edge", true, {90, 120}, {1, 255}, "0,215 60,215 60,255 0,255 "},
        {"one corner", true, {118, 104}, {128, 94}, "60,100 130,90 120,140 60,140 "},
        {"a corner stays on the photo", true, {66, 104}, {1, 104}, "0,100 120,100 120,140 60,140 "},
        {"the box", false, {63, 137}, {83, 137}, "80,100 120,100 120,140 80,140 "},
        {"beside all zones: the outline", true, {20, 20}, {30, 30}, "60,100 120,100 120,140 60,140 "},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(Read(kGrid));
        fitting.Restart();
        fitting.quadMode = c.quadMode;
        fitting.PointerPressed({90, 120});
        fitting.PointerReleased();
        fitting.PointerPressed(c.from);
        fitting.PointerDragged({200, 200});
        fitting.PointerDragged(c.to);
        fitting.PointerReleased();
        EXPECT_EQ(Corners(), c.corners) << c.what;
    }
}

TEST_F(Grid, ADamagedFileChangesNothing) {
    ASSERT_TRUE(Read(kGrid));
    const std::string before = Corners();
    for (const auto& [good, bad] : {std::pair("[Infos]", "[Info]"),
                                    {"nbEdges,6", "nbEdges,2000000000"},
                                    {"2,3,1", "2,4,1"},
                                    {"3,4,5,1", "3,-1,5,1"}}) {
        EXPECT_FALSE(Read(std::string(kGrid).replace(kGrid.find(good), strlen(good), bad))) << bad;
        EXPECT_EQ(Corners(), before);
    }

    std::mt19937 random(1);
    const CImage photo = CImage::CImageSized(kPhotoSide, kPhotoSide);
    for (int round = 0; round < 200; ++round) {
        const char* const junk[] = {"-", "9999999999", "e30", ",", "\r", "0"};
        if (!Read(std::string(kGrid).insert(random() % kGrid.size(), junk[random() % std::size(junk)]))) continue;
        fitting.Restart();
        grid.WarpZone(2);
        WarpPhoto(photo, grid);
    }
}

// The panel's rows: the title, Reset and Apply, the mirror, the picture.
struct FaceEditor : ::testing::Test, WidgetBench {
    FaceEditor() {
        scene.dataFolder = logFolder.Windows() + "\\";
        logFolder.Write("face.grd", kGrid);
        logFolder.Write(
            "a.scn",
            "[TYPE]\rSCENE\r[PhotoEdit]\rTITLE,Photo\rGRID,face.GRD\rEXEC,Reset Apply\rTWIN,Off,Left,Right\rDISPLAY");
        CDPFile file;
        file.Read(logFolder.Windows("a.scn"));
        CPanel* tab = tabs->AddPanel("Face", 20, nullptr, kNoEvent);
        editor = CreateFaceEditor(gadgets, scene, file);
        owner->Activate();
        owner->picture = [this](const void* picture) {
            face.CopyFrom(*static_cast<const CImage*>(picture));
            return 0;
        };

        // Half as wide as high: red grows to the right.
        CImage photo = CImage::CImageSized(256, 512);
        for (size_t i = 0; i < photo.PixelCount(); ++i) photo.Red()[i] = i % 256;
        photo.SaveTga(logFolder.Windows("photo.tga"));
        tabs->OpenPanel(tab);
        Settle();
        Click({50, kPanelTop + kRow + 9});
        Settle();
        editor->HandleEvent(0xFACE0003, logFolder.Windows("photo.tga").c_str(), nullptr);
    }
    int RedAt(int x) const { return face.Red()[120 * kPhotoSide + x]; }
    bool Load() {
        CDPFile file;
        file.Read(savePath);
        return editor->LoadVisage(savePath, file);
    }
    void Save() {
        CDPFile file;
        file.Create(savePath, "T", "1", "me");
        setenv("TMPDIR", "/nowhere", 1);  // it takes no room but where it goes
        EXPECT_TRUE(editor->SaveVisage(savePath, file) && file.Write());
        unsetenv("TMPDIR");
    }

    const host::POINT reset = InRow(1, 50), apply = InRow(1, 200), mirror = InRow(2, 50);
    const std::string savePath = logFolder.Windows("me.SAV");
    CFaceEditorGadget* editor = nullptr;
    CImage face;
};

TEST_F(FaceEditor, ThePartOfThePhotoUnderTheGridLandsOnTheFaceAndSurvivesSaving) {
    Mouse(host::HostInput::Down, InRow(3, 90, 120));
    Frames();
    Mouse(host::HostInput::Move, InRow(3, 130, 120));
    Frames(1);  // the last step counts, however soon the button is up
    Mouse(host::HostInput::Up, InRow(3, 130, 120));
    Mouse(host::HostInput::Move, InRow(3, 200, 180));  // in the same frame
    Frames();
    EXPECT_EQ(panels->OpenedPanel()->caption, "Photo*");
    Click(mirror);
    EXPECT_TRUE(face.IsEmpty()) << "nothing is sent before Apply";
    Click(apply);
    EXPECT_EQ(panels->OpenedPanel()->caption, "Photo");
    const int expected = 2 * (130 - 64);
    EXPECT_NEAR(RedAt(90), expected, 4);
    EXPECT_EQ(RedAt(255 - 90), RedAt(90));
    const uint32_t tint = 0xFF102030;
    gadgets.Send(editor, kEventFaceTinted, &tint);
    Save();

    Click(mirror);
    EXPECT_EQ(RedAt(90), 0) << "the empty right half, at once";
    Click(reset);
    ASSERT_TRUE(Load());
    EXPECT_NEAR(RedAt(255 - 90), expected, 6);
    EXPECT_EQ(owner->reports.back().colour.green, 0x20);

    Click(reset);
    Click(apply);
    EXPECT_NEAR(RedAt(90), 2 * (90 - 64), 6) << "the configured grid, not the saved one";

    CImage::CImageSized(256, 256).SaveTga(logFolder.Windows("other.tga"));
    editor->HandleEvent(0xFACE0003, logFolder.Windows("other.tga").c_str(), nullptr);
    Save();
    ASSERT_TRUE(Load());
    EXPECT_NEAR(RedAt(90), 2 * (90 - 64), 6) << "a photo that was not applied is not saved";
    EXPECT_TRUE(messages.texts.empty());
}

TEST_F(FaceEditor, AFaceThatTheAvatarCannotWearIsNotApplied) {
    const auto wears = std::exchange(owner->picture, [](const void*) { return kFaceRefused; });
    Click(apply);
    EXPECT_FALSE(editor->HasFace());
    EXPECT_EQ(panels->OpenedPanel()->caption, "Photo*");
    owner->picture = wears;
    Click(apply);
    EXPECT_TRUE(editor->HasFace());
}

TEST_F(FaceEditor, ADamagedPhotoIsNamedAndNotPainted) {
    Click(apply);
    Save();
    logFolder.Write("me.JPG", "no picture");
    face.Free();
    EXPECT_FALSE(Load());
    EXPECT_TRUE(face.IsEmpty() && !editor->HasFace());
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("me.JPG")));
}

}  // namespace
}  // namespace kelidra
