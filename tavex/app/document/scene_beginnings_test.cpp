// With what a scene begins: the user's own scene, and the picture behind it.
#include <fstream>

#include "classlib/files.h"
#include "tavex/app/shell/directory_stack.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/editors/preferences_dialog.h"
#include "tavex/ui/panes/document_window.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/file_chooser.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

struct SceneBeginnings : OpenProgram {
    std::string Windows(const char* name) const { return host::WindowsPath((folder / name).string()); }

    const host::TemporaryFolder own;
    const std::filesystem::path folder = own.Host();
};

}  // namespace

TEST_F(SceneBeginnings, ANewSceneBeginsWithTheUsersOwn) {
    const Restoring before(gPreferences, gPreferences);
    const std::filesystem::path preset = host::HostPath(PresetScenePath(kPreferredScene));
    ASSERT_FALSE(std::filesystem::exists(preset));
    EXPECT_FALSE(document->SaveToPresetPath(3));
    SetValue("lShldr", kRotateZId, 40);
    document->SelectActor(Part("lHand"));
    gPreferences.launchPreferred = true;
    {
        CTavex3Prefs dialog;
        dialog.Init(gTavex);
        EXPECT_FALSE(dialog.Item(dialog.kOwnScene).IsActive()) << "there is none yet";
        EXPECT_TRUE(dialog.IsOn(dialog.kStandardScene));
        dialog.DoCommand(cmdUseThisScene);
        EXPECT_TRUE(dialog.Item(dialog.kOwnScene).IsActive());
        EXPECT_TRUE(dialog.IsOn(dialog.kOwnScene));
    }
    ASSERT_TRUE(std::filesystem::exists(preset));
    EXPECT_FALSE(document->file) << "it is no file of the document";

    for (const bool own : {true, false}) {
        gPreferences.launchPreferred = own;
        document->skipSavePrompt = true;
        gTavex->CreateDocument();
        document = gTavex->document;
        EXPECT_NEAR(Value("lShldr", kRotateZId), own ? 40 : 0, 1e-3f);
        EXPECT_EQ(gCurrentActor.Get(), Part(own ? "lHand" : "chest"));
        EXPECT_FALSE(document->file);
    }

    std::ofstream(preset) << "{\nversion\n\t{\n\tnumber 4\n\t}\nactor";
    gPreferences.launchPreferred = true;
    gTavex->CreateDocument();
    document = gTavex->document;
    EXPECT_TRUE(document->currentFigure) << "of a damaged one there was nothing but the ground";
    std::filesystem::remove(preset);
}

TEST_F(SceneBeginnings, APictureBesideTheSceneStandsBehindIt) {
    const std::string scene = Windows("old.tv3");
    ASSERT_TRUE(document->WriteFile(scene.c_str()));
    const int16_t before = CurResFile();
    CreateResFile(ToolboxText(Windows("old.rsr")));
    const int16_t file = OpenResFile(ToolboxText(Windows("old.rsr")));
    ASSERT_NE(file, -1);
    {
        CGWorldBuffer canvas;
        ASSERT_TRUE(canvas.Create(80, 40, CGWorldBuffer::kScreenDepth));
        canvas.BeginDrawing();
        const Rect frame = {0, 0, 40, 80}, right = {0, 40, 40, 80};
        const PicHandle picture = OpenPicture(&frame);
        ForeColor(redColor);
        PaintRect(&right);
        ClosePicture();
        ForeColor(blackColor);
        canvas.EndDrawing();
        AddResource(Handle(picture), 'PICT', 128, nullptr);
    }
    CloseResFile(file);
    UseResFile(before);

    ASSERT_TRUE(document->ReadSceneFile(scene));
    EXPECT_EQ(CurResFile(), before);
    const CGWorldBuffer* picture = document->backgroundBuffer.get();
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->Width(), 80);
    EXPECT_EQ(gImageHeight, 40);
    uint16_t red = 0, green = 0, blue = 0;
    ASSERT_TRUE(picture->GetPixel(60, 20, red, green, blue));
    EXPECT_GT(red, green + 100);
    ASSERT_TRUE(picture->GetPixel(20, 20, red, green, blue));
    EXPECT_EQ(red, green);
}

TEST_F(SceneBeginnings, ABackgroundOfTheWindowsShapeKeepsItSo) {
    CConstrainedWindow& window = *document->DocumentWindow();
    window.SetConstrainProportions(false);
    const auto answer = [&] { host::HostScript(("file \"" + (folder / "view.png").string() + "\"\n").c_str()); };
    answer();
    Do(cmdSaveImage);
    questions = 0;
    answer();
    Do(cmdBackgroundPicture);
    EXPECT_EQ(questions, 0);
    EXPECT_TRUE(document->backgroundBuffer);
    EXPECT_TRUE(window.AreProportionsConstrained());
}

// It has no file of its own, so the scene has to keep it.
TEST_F(SceneBeginnings, ABackgroundTakenFromTheViewStaysWithTheScene) {
    const std::string scene = Windows("room.tv3");
    const auto save = [&] {
        document->file = std::make_unique<CDataFile>();
        FSSpec spec;
        ASSERT_TRUE(SpecOfPath(scene, &spec));
        document->file->Specify(spec);
        ASSERT_TRUE(document->Save());
    };
    const auto open = [&] {
        document->skipSavePrompt = true;
        gTavex->CreateDocument();
        document = gTavex->document;
        ASSERT_TRUE(document->ReadSceneFile(scene));
    };
    Do(cmdBackgroundFromView);
    ASSERT_TRUE(document->backgroundBuffer);
    const int width = document->backgroundBuffer->Width(), height = document->backgroundBuffer->Height();
    std::vector<uint32_t> before;
    for (int y = 0; y < height; y += 7)
        for (int x = 0; x < width; x += 7)
            before.push_back(*document->backgroundBuffer->LockPixelMap()->At<uint32_t>(x, y) & 0xFFFFFF);
    save();
    open();
    const CGWorldBuffer* kept = document->backgroundBuffer.get();
    ASSERT_TRUE(kept);
    ASSERT_EQ(kept->Width(), width);
    size_t different = 0, i = 0;
    for (int y = 0; y < height; y += 7)
        for (int x = 0; x < width; x += 7)
            different += (*kept->LockPixelMap()->At<uint32_t>(x, y) & 0xFFFFFF) != before[i++];
    EXPECT_EQ(different, 0u);
    EXPECT_TRUE(document->display.bgPicOn);
    EXPECT_EQ(gSceneRenderer->renderOver, RenderOver::Picture) << "final images show it as well";

    Do(cmdClearBackground);
    save();
    open();
    EXPECT_FALSE(document->backgroundBuffer) << "a removed one does not come back";
    EXPECT_FALSE(std::filesystem::exists(folder / "room.rsr"));
}

TEST_F(SceneBeginnings, OfTwoAnimationsTheLongerOneCounts) {
    CAnimController& time = *document->animController;
    for (const int length : {60, 30}) {
        time.SetFrameCount(length, false, false);
        ASSERT_TRUE(document->WriteFile(Windows((std::to_string(length) + ".tv3").c_str()).c_str()));
    }
    for (const char* added : {"60.tv3", "30.tv3"}) {  // to one of 30, and of 60 frames
        host::HostScript("file \"" + (folder / added).string() + "\"\n");
        Do(cmdAddScene);
        EXPECT_EQ(time.FrameCount(), 60) << added;
        EXPECT_EQ(time.CurrentFrame(), 29) << added;
    }
    EXPECT_EQ(document->figures.GetCount(), 3);
    EXPECT_FALSE(document->file) << "it keeps its own name";
}

TEST_F(SceneBeginnings, ExportsBeginWhereTheLastOneWent) {
    std::filesystem::create_directory(folder / "exports");
    const auto answer = [&](const std::string& file) { host::HostScript("file \"" + file + "\"\n"); };
    answer((folder / "exports/first.rib").string());
    Do(cmdExportRib);
    answer((folder / "scene.tv3").string());
    Do(cmdSaveAs);
    answer("second.rib");
    Do(cmdExportRib);
    EXPECT_TRUE(std::filesystem::exists(folder / "exports/second.rib"));
}

TEST_F(SceneBeginnings, AChosenFileIsRememberedWithItsFolder) {
    std::ofstream(folder / "box.obj") << "v 0 0 0\n";
    CFileChooser chooser({'OBJ '});
    host::HostScript("file \"" + (folder / "box.obj").string() + "\"\n");
    ASSERT_TRUE(chooser.AskOpenFile("Sound"));
    EXPECT_EQ(host::HostPath(chooser.ChosenPath()), folder / "box.obj");
    EXPECT_EQ(chooser.ChosenType(), 'OBJ ');
    FSSpec spec;
    ASSERT_TRUE(SpecOfPath(chooser.ChosenPath(), &spec));
    EXPECT_EQ(chooser.GetChosenFolder(), (FolderPlace{spec.vRefNum, spec.parID}));

    host::HostScript("key escape\n");
    EXPECT_FALSE(chooser.AskOpenFile("Sound"));
    EXPECT_EQ(host::HostPath(chooser.ChosenPath()), folder / "box.obj");
}

TEST_F(SceneBeginnings, TheCurrentFolderComesBack) {
    const auto current = [] {
        char path[260] = "";
        host::GetCurrentDirectoryA(sizeof path, path);
        return std::string(path);
    };
    const std::string start = current();
    CDirectoryStack stack;
    stack.Pop();
    EXPECT_EQ(current(), start);

    stack.Push();
    ASSERT_TRUE(GetProgramFolderPath(":Runtime:libraries:"));
    EXPECT_TRUE(current().ends_with("\\libraries")) << current();
    stack.Push(Windows(""));
    EXPECT_FALSE(GetProgramFolderPath(":no such folder:"));
    stack.Pop();
    EXPECT_EQ(host::HostPath(current()), folder);
    stack.Pop();
    EXPECT_EQ(current(), start);
}
