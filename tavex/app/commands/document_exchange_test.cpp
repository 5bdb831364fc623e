// What goes to other programs and comes back, chosen in the dialogs as a user would.
#include "tavex/app/testing/open_program.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/props/camera.h"
#include "tavex/ui/library/library_items.h"

namespace {

struct Exchange : OpenProgram {
    void DoWithFile(int32_t command, const std::string& name, const std::string& script = "") {
        EXPECT_TRUE(IsOffered(command));
        host::HostScript(("file \"" + folder.Host(name) + "\"\n" + script + "wait\n").c_str());
        Do(command);
        EXPECT_EQ(host::HostScriptFailure(), "") << name;
    }

    const host::TemporaryFolder folder;
};

TEST_F(Exchange, MotionComesBack) {
    CAnimController& time = *document->animController;
    time.SetFrameCount(5, false, false);
    const char* parts[] = {"hip", "chest", "lShldr", "lForeArm", "lHand", "rThigh", "rShin", "rFoot", "lIndex1"};
    const auto pose = [&](int frame) {
        time.SetCurrentFrame(float(frame), false, false);
        document->UpdateAndSolve();
    };
    std::vector<Vector3> places;
    for (int frame = 0; frame < 5; ++frame) {
        time.SetCurrentFrame(float(frame), false, false);
        for (size_t i = 0; i < std::size(parts); ++i) {
            actor* part = Part(parts[i]);
            part->FindChannelById(kRotateXId + int(i % 3))->SetValue(float(frame) * (8 + float(i)));
            part->KeyChannelsAtCurrentFrame(false);
        }
        pose(frame);
        for (const char* part : parts)
            places.push_back(MatrixTransformPoint(Part(part)->endPoint, Part(part)->displayMatrix));
    }
    DoWithFile(cmdExportMotion, "walk.bvh");
    ASSERT_NE(folder.Read("walk.bvh").find("Frames:     5"), std::string::npos);

    actor* const box = document->AddBuiltinProp(cmdCreateBox);
    box->SetForGood(kRotateYId, 40);
    for (const bool hangs : {false, true}) {
        for (actor* part : document->currentFigure->actors) part->ResetTransformChannels(true);
        time.GoToFrame(0);
        if (hangs) document->ChangeParent(*Part("lHand"), box, false);
        document->SelectActor(Part("chest"));
        DoWithFile(cmdImportMotion, "walk.bvh", "press \"Keep Axes\"\n");
        EXPECT_EQ(questions, 0) << "every joint has its part";
        float worst = 0;
        for (int frame = 0, i = 0; frame < 5; ++frame) {
            pose(frame);
            for (const char* part : parts)
                worst = std::max(
                    worst, Length(MatrixTransformPoint(Part(part)->endPoint, Part(part)->displayMatrix) - places[i++]));
        }
        EXPECT_LT(worst, 0.004f) << "a leg's chain may miss its foot by 0.0035; hand on a box: " << hangs;
    }
}

TEST_F(Exchange, MotionsOfOtherLimbsLeaveAHandOnWhatItHangsOn) {
    CAnimController& time = *document->animController;
    time.SetFrameCount(3, false, false);
    actor *const box = document->AddBuiltinProp(cmdCreateBox), *const hand = Part("lHand");
    document->ChangeParent(*hand, box, false);
    for (const int frame : {0, 2}) box->FindChannelById(kTranslateXId)->SetValueAtFrame(float(frame), frame);
    const auto place = [&] {
        time.GoToFrame(1);
        return MatrixTransformPoint(hand->origin, hand->displayMatrix);
    };
    const Vector3 before = place();
    time.GoToFrame(0);
    document->SelectActor(Part("chest"));
    folder.Write("leg.bvh",
                 "HIERARCHY\nROOT rShin\n{\nOFFSET 0 0 0\nCHANNELS 1 Xrotation\nEnd Site\n{\nOFFSET 0 1 0\n}\n}\n"
                 "MOTION\nFrames: 3\nFrame Time: 0.03\n10\n20\n30\n");
    DoWithFile(cmdImportMotion, "leg.bvh", "press \"Keep Axes\"\n");
    EXPECT_NE(Value("rShin", kRotateXId), 0);
    EXPECT_LT(Length(place() - before), 0.0004f);
}

TEST_F(Exchange, ClothesMoveAsTheirWearerDoes) {
    figure& wearer = *document->currentFigure;
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    document->currentFigure->ConformTo(&wearer);
    DoWithFile(cmdExportMotion, "walk.bvh");
    EXPECT_NE(folder.Read("walk.bvh").find("rShin"), std::string::npos) << "a shirt has none";
}

TEST_F(Exchange, ACutOffMotionIsToldAndReadAsFarAsItGoes) {
    folder.Write("cut.bvh",
                 "HIERARCHY\nROOT hip\n{\nOFFSET 0 0 0\nCHANNELS 3 Xrotation Yrotation Zrotation\nEnd Site\n{\n"
                 "OFFSET 0 1 0\n}\n}\nMOTION\nFrames: 40\nFrame Time: 0.03\n10 20 30\n10 20\n");
    DoWithFile(cmdImportMotion, "cut.bvh", "press \"Keep Axes\"\n");
    EXPECT_EQ(questions, 1);
    EXPECT_EQ(document->animController->FrameCount(), 2);
    EXPECT_NE(Value("hip", kRotateXId), 0);
}

TEST_F(Exchange, OnlyAMotionAsksForItsAxesAndEscapeLeavesTheSceneAlone) {
    folder.Write("none.bvh", "solid cube\n");
    DoWithFile(cmdImportMotion, "none.bvh");
    EXPECT_EQ(questions, 1) << "the message";
    folder.Write("short.bvh",
                 "HIERARCHY\nROOT hip\n{\nOFFSET 0 0 0\nCHANNELS 1 Xrotation\nEnd Site\n{\nOFFSET 0 1 0\n}\n}\n"
                 "MOTION\nFrames: 1\nFrame Time: 0.03\n10\n");
    DoWithFile(cmdImportMotion, "short.bvh", "wait dialog \"Swap Axes\"\nkey escape\n");
    EXPECT_EQ(Value("hip", kRotateXId), 0);
}

TEST_F(Exchange, AMotionThatCannotBeWrittenLeavesTheSceneUnchanged) {
    document->dirty = false;
    host::HostScript("file \"/proc/walk.bvh\"\nwait\n");
    Do(cmdExportMotion);
    EXPECT_EQ(questions, 1);
    EXPECT_FALSE(document->dirty);
}

TEST_F(Exchange, ImagesOfTheViewShowNoSelection) {
    document->SelectActor(Part("chest"));
    Do(cmdRedraw);
    DoWithFile(cmdSaveImage, "chest.png");
    document->SelectActor(Part("head"));
    Do(cmdRedraw);
    DoWithFile(cmdSaveImage, "head.png");
    EXPECT_TRUE(folder.Read("chest.png") == folder.Read("head.png"));
}

// The figure has to stand in the image of the renderer where it stands in the view.
TEST_F(Exchange, ARendererSeesWhatTheViewShows) {
    DoWithFile(cmdExportRib, "scene.rib");
    const std::string text = folder.Read("scene.rib");
    float screen[4] = {}, fov = 0;
    Matrix4 toEye;
    const auto numbers = [&](const char* keyword, float* values, int count) {
        const char* at = std::strstr(text.c_str(), keyword);
        ASSERT_TRUE(at) << keyword;
        at = std::strchr(at, '[') + 1;
        for (int i = 0; i < count; ++i) values[i] = std::strtof(at, const_cast<char**>(&at));
    };
    numbers("ScreenWindow", screen, 4);
    numbers("\"fov\"", &fov, 1);
    numbers("Transform [", toEye.m, 16);
    ViewRect view;
    document->GetViewRect(&view);
    const Vector3 hand = MatrixTransformPoint(Part("lHand")->endPoint, Part("lHand")->displayMatrix);
    const Vector3 seen = MatrixTransformPoint(hand, toEye), shown = MatrixTransformPoint(hand, document->viewMatrix);
    EXPECT_GT(seen.z, 0);
    const float across = seen.x / seen.z / std::tan(fov * float(kPi) / 360),
                up = seen.y / seen.z / std::tan(fov * float(kPi) / 360);
    EXPECT_NEAR((across - screen[0]) / (screen[1] - screen[0]) * float(view.Width()), shown.x, 1);
    EXPECT_NEAR((screen[3] - up) / (screen[3] - screen[2]) * float(view.Height()), shown.y, 1);
    for (const char* wanted : {"LightSource", "WorldBegin", "PointsGeneralPolygons", "FrameEnd"})
        EXPECT_NE(text.find(wanted), text.npos) << wanted;
}

}  // namespace
