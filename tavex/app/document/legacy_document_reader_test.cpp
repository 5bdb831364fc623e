#include "tavex/app/document/legacy_document_reader.h"

#include "tavex/app/testing/open_program.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

// Two frames: each parameter has two values, its limits and its value at rest.
const std::string kOldScene =
    "FILE_VERSION 1.2\r\n"
    "MOVIE_DATA\r\nFRAMES 2\r\nLOOP_END 1\r\nEND_MOVIE_DATA\r\n"
    "WIDTH_AND_HEIGHT 400 300\r\n"
    "SHADED_DISPLAY\r\nOPTION_USE_LIMITS 1\r\nOPTION_DEPTHCUE 1\r\nOPTION_GROUND 0\r\n"
    "CURRENTCAMERA TOP_CAMERA\r\n"
    "HID_LINE_RESOLVER_DATA KD 0.25 END_HID_LINE_DATA\r\n"
    "FIGURE man 0 1078\r\n"
    "MTL_INFO_KDCOLOR 0.5 0.25 0 1\r\n"
    "ACTOR lForeArm\r\n2\r\n"
    "PARM yrot\r\n-25 -30 -500 500 0\r\nPARM forgotten\r\n1 2 3 4 5\r\n"
    "ACTOR somebody\r\n1\r\nPARM xrot\r\n7 7 -500 500 0\r\n"
    "PROP_TYPE 8\r\nprop box\r\n1\r\nPARM ytran\r\n0.5 0.5 -100 100 0\r\n"
    "SOMETHING_NEW 5\r\n";

struct LegacyDocument : OpenProgram {
    // As the user does it: by its name.
    void Open(const std::string& text) {
        folder.Write("old.tv3", text);
        SFReply reply{};
        reply.good = true;
        reply.fType = 'TV3F';
        memcpy(reply.fName, ToolboxText(folder.Windows("old.tv3")).text, sizeof reply.fName);
        document->skipSavePrompt = true;
        gTavex->OpenDocument(reply);
        document = gTavex->document;
    }

    const host::TemporaryFolder folder;
};

}  // namespace

TEST_F(LegacyDocument, OpensWithItsFigureItsPoseAndItsSettings) {
    const Vector3 abdomen = Part("abdomen")->WorldBounds().minimum;
    Open(kOldScene);
    EXPECT_EQ(questions, 0);
    ASSERT_TRUE(document->currentFigure);
    EXPECT_EQ(document->figures.GetCount(), 1);
    EXPECT_EQ(document->animController->FrameCount(), 2);
    EXPECT_EQ(document->displayStyle, kFlatShaded);
    EXPECT_EQ(document->currentCamera, document->topCamera);
    EXPECT_TRUE(gUseLimits && gDepthCue);
    EXPECT_FALSE(document->display.groundDisplay);
    EXPECT_EQ(gSceneRenderer->Kd, 0.25f);
    EXPECT_EQ(document->currentFigure->baseMaterial.KdColor[1], 0.25f);

    EXPECT_NEAR(Value("lForeArm", kRotateYId), -25, 1e-3f);
    EXPECT_EQ(Part("abdomen")->parent, Part("hip"));
    EXPECT_LT(Length(Part("abdomen")->WorldBounds().minimum - abdomen), 1e-3f) << "it stays in its place";
    actor* box = document->actors.Find([](const actor* object) { return object->HasBaseName("Box_1"); });
    ASSERT_TRUE(box);
    EXPECT_NEAR(box->FindChannelById(kTranslateYId)->GetValue(), 0.5f, 1e-5f);
}

TEST_F(LegacyDocument, IsAsLongAsItsValuesWhateverItTells) {
    for (const char* length : {"FRAMES 1", "FRAMES 9"}) {
        std::string text = kOldScene;
        Open(text.replace(text.find("FRAMES 2"), 8, length));
        EXPECT_EQ(questions, 0);
        EXPECT_EQ(document->animController->FrameCount(), 2);
        EXPECT_NEAR(Value("lForeArm", kRotateYId), -25, 1e-3f);
    }
}

TEST_F(LegacyDocument, FourViewsLastUntilACameraIsChosen) {
    Open(kOldScene + "FOURCAMERAS_ON\r\n");
    EXPECT_TRUE(gFourViews);
    Do(cmdMainCamera);
    EXPECT_FALSE(gFourViews);
}

TEST_F(LegacyDocument, ADamagedOneLeavesTheOpenDocument) {
    SetValue("lForeArm", kRotateYId, -12);
    const TUIDoc* before = document;
    const std::string& whole = kOldScene;
    const auto cutBehind = [&](std::string_view text) { return whole.substr(0, whole.find(text) + text.size()); };
    const std::string damaged[] = {
        cutBehind("FRAMES 2"),
        cutBehind("WIDTH_AND_HEIGHT 400"),
        cutBehind("KD"),
        cutBehind("PARM yrot\r\n-25 -30 -500 500 0\r\nPARM forgotten\r\n1 2"),
        cutBehind("PROP_TYPE 8\r\nprop box\r\n1"),
        "FILE_VERSION 1.2 MOVIE_DATA FRAMES 2 END_MOVIE_DATA ACTOR lForeArm 1 PARM yrot 1 2 ACTOR",
        "FILE_VERSION 1.2 MTL_INFO_NS shiny",
    };
    for (const std::string& text : damaged) {
        questions = 0;
        Open(text);
        EXPECT_EQ(questions, 1) << text;
        ASSERT_EQ(document, before) << text;
        EXPECT_NEAR(Value("lForeArm", kRotateYId), -12, 1e-3f);
    }

    // Added to a scene of another length its values would reach the wrong frames.
    const Restoring importing(gImportingScene, true);
    EXPECT_FALSE(document->ReadSceneFile(folder.Windows("old.tv3")));
    folder.Write("old.tv3", kOldScene);
    EXPECT_FALSE(document->ReadSceneFile(folder.Windows("old.tv3")));
    EXPECT_EQ(document->figures.GetCount(), 1);
}
