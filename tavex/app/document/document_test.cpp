#include "platform/movies.h"
#include "platform/paths.h"
#include "platform/testing/temporary_folder.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/output/render_window.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/interchange/image_engine.h"
#include "tavex/interchange/image_file_request.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/ui/panes/document_window.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/pascal_strings.h"

// A pose as old libraries keep it: its version, in the middle, tells how far its numbers go. Direction and order have
// to agree, or the last ones stay as they were.
TEST(ProgramResources, PosesAndBodiesSwapBothWays) {
    constexpr int kBodies = 2, kPoses = 3;
    const struct {
        int type, version, firstUnswapped, size;
    } cases[] = {{kPoses, 2, 486, 498}, {kPoses, 3, 498, 498}, {kBodies, 1, 606, 622}, {kBodies, 2, 622, 622}};
    for (const auto& c : cases) {
        std::vector<uint8_t> stored(c.size);
        for (int i = 0; i < c.size; ++i) stored[i] = uint8_t(i * 7 + 1);
        stored[256] = stored[257] = stored[258] = 0;
        stored[259] = uint8_t(c.version);

        std::vector<uint8_t> data = stored;
        SwapOwnResource(true, c.type, c.size, data.data());
        EXPECT_EQ(data[256], c.version);
        EXPECT_EQ(data[262], stored[265]);
        EXPECT_TRUE(std::equal(data.begin() + c.firstUnswapped, data.end(), stored.begin() + c.firstUnswapped));
        if (c.firstUnswapped == c.size) {
            EXPECT_EQ(data[c.size - 1], stored[c.size - 4]);
        }
        SwapOwnResource(false, c.type, c.size, data.data());
        EXPECT_EQ(data, stored) << c.type << " version " << c.version;

        data.resize(270);  // cut off in the middle
        SwapOwnResource(true, c.type, int32_t(data.size()), data.data());
    }
}

using Document = OpenProgram;

TEST_F(Document, ProductionFrameHasTheShapeOfTheImage) {
    const Restoring aspect(gOutputAspect, 2.0f);
    const struct {
        Rect view, frame;
    } cases[] = {
        {{0, 0, 400, 400}, {100, 0, 300, 400}},     // bars above and below
        {{10, 20, 110, 420}, {10, 120, 110, 320}},  // at the sides
        {{0, 0, 100, 200}, {0, 0, 100, 200}},
    };
    for (const auto& c : cases) {
        const Rect frame = FitProductionFrame(c.view);
        EXPECT_EQ(memcmp(&frame, &c.frame, sizeof frame), 0)
            << frame.top << " " << frame.left << " " << frame.bottom << " " << frame.right;
    }
}

TEST_F(Document, PlaysToItsEndAndReturns) {
    auto* animation = dynamic_cast<TUIAnimController*>(document->animController.get());
    ASSERT_TRUE(animation);
    animation->SetFrameCount(6, false, false);
    animation->GoToFrame(2);
    animation->loops = animation->followsClock = false;
    animation->Play();
    EXPECT_FALSE(animation->IsPlaying());
    EXPECT_FALSE(gAnimationPlaying);
    EXPECT_EQ(animation->CurrentFrame(), 2);
}

TEST_F(Document, ASoundPlaysAlongAndStaysWithTheScene) {
    const host::TemporaryFolder folder;
    // One second of silence: 8000 samples of 8 bits.
    const auto number = [](uint32_t value, int bytes) { return std::string(reinterpret_cast<char*>(&value), bytes); };
    folder.Write("one.wav", "RIFF" + number(8036, 4) + "WAVEfmt " + number(16, 4) + number(1, 2) + number(1, 2) +
                                number(8000, 4) + number(8000, 4) + number(1, 2) + number(8, 2) + "data" +
                                number(8000, 4) + std::string(8000, '\x80'));
    folder.Write("none.wav", "no sound");
    const auto choose = [&](const char* name) {
        host::HostScript("file \"" + folder.Host(name) + "\"\n");
        Do(cmdAddSound);
    };
    auto* animation = dynamic_cast<TUIAnimController*>(document->animController.get());
    EXPECT_FALSE(IsOffered(cmdMuteSound));
    animation->SetFrameCount(40, false, false);
    choose("one.wav");
    EXPECT_EQ(animation->sound.endFrame, animation->framesPerSecond - 1);
    choose("none.wav");
    EXPECT_EQ(questions, 1);
    EXPECT_EQ(animation->sound.file, folder.Windows("one.wav"));

    animation->SetFramesPerSecond(60);
    EXPECT_EQ(questions, 2) << "the user hears that the sound keeps its speed";
    animation->SetFrameCount(120, false, false);
    EXPECT_EQ(animation->sound.endFrame, 59) << "still one second";
    animation->MoveSound(100, 200);
    animation->SetFrameCount(200, false, false);
    EXPECT_EQ(animation->sound.endFrame, 159);
    animation->MoveSound(0, 59);

    animation->SetFrameCount(4, false, false);
    animation->loops = false;
    animation->Play();
    Do(cmdMuteSound);
    animation->sound.endFrame = 500;
    ASSERT_TRUE(document->WriteFile(folder.Windows("scene.tv3").c_str()));
    Do(cmdClearSound);
    EXPECT_FALSE(IsOffered(cmdMuteSound));
    ASSERT_TRUE(document->ReadSceneFile(folder.Windows("scene.tv3")));
    EXPECT_EQ(animation->sound.file, folder.Windows("one.wav"));
    EXPECT_TRUE(animation->sound.muted);
    EXPECT_EQ(animation->sound.endFrame, 59) << "no longer than its file is now";
    EXPECT_TRUE(IsOffered(cmdClearSound));

    const host::TemporaryFolder moved;
    for (const char* name : {"one.wav", "scene.tv3"}) std::filesystem::rename(folder.Host(name), moved.Host(name));
    FSSpec spec;
    ASSERT_TRUE(SpecOfPath(moved.Windows("scene.tv3"), &spec));
    ASSERT_TRUE(document->OpenFile(spec, 'TV3F'));
    EXPECT_EQ(animation->sound.file, moved.Windows("one.wav")) << "it is found beside the scene";

    std::filesystem::remove(moved.Host("one.wav"));
    questions = 0;
    ASSERT_TRUE(document->ReadSceneFile(moved.Windows("scene.tv3")));
    EXPECT_EQ(questions, 1) << "it is told once that it is missing";
    moved.Write("one.wav", "no sound");
    ASSERT_TRUE(document->ReadSceneFile(moved.Windows("scene.tv3")));
    EXPECT_EQ(questions, 2) << "and that it cannot be played";
}

TEST_F(Document, FootageKeepsItsShapeInTheViewAndInFinalImages) {
    constexpr uint32_t kGreen = 0x00C000;
    const host::TemporaryFolder folder;
    const auto writer = host::MovieWriter::Create(folder.Windows("tall.avi").c_str(),
                                                  {.width = 330, .height = 440, .codec = host::FourCC("DIB ")});
    ASSERT_TRUE(writer->WriteFrame(std::vector<uint32_t>(330 * 440, kGreen).data()) && writer->Close());
    const auto choose = [&](int32_t toResizing) {
        answer = toResizing;
        host::HostScript("file \"" + folder.Host("tall.avi") + "\"\n");
        Do(cmdAddFootage);
    };
    const auto colourAt = [&](double across) {
        CGWorldBuffer& view = *document->drawingBuffer;
        return *view.LockPixelMap()->At<uint32_t>(int32_t(view.Width() * across), 2) & 0xFFFFFF;
    };
    choose(2);
    EXPECT_EQ(questions, 1);
    const uint32_t beside = colourAt(0.1);
    EXPECT_NE(beside, kGreen);
    EXPECT_EQ(colourAt(0.3), kGreen);
    Do(cmdRenderPlain);
    EXPECT_EQ(colourAt(0.3), kGreen);
    EXPECT_NEAR(colourAt(0.1) & 255, beside & 255, 1);

    choose(1);
    EXPECT_EQ(document->mainView->Width(), 330);
    EXPECT_EQ(document->mainView->Height(), 440);
    EXPECT_TRUE(document->DocumentWindow()->IsSizeLocked());
    Do(cmdClearFootage);
}

TEST_F(Document, InAnUncompressedMovieTheFigureIsOpaque) {
    const host::TemporaryFolder folder;
    document->animController->SetFrameCount(1, false, false);
    host::HostScript("wait\nkey return\nfile \"" + folder.Host("film.avi") +
                     "\"\nwait dialog \"Compression\"\npress \"Motion JPEG\"\nkey down\nkey return\npress \"OK\"\n");
    Do(cmdMakeMovie);
    const auto movie = host::MovieReader::Open(folder.Windows("film.avi").c_str());
    ASSERT_TRUE(movie);
    ASSERT_NE(movie->Info().codec, host::FourCC("MJPG"));
    const auto* pixels = static_cast<const uint32_t*>(host::PixelsOfDIB(movie->Frame(0)));
    const int width = movie->Info().width, height = movie->Info().height;
    EXPECT_EQ(pixels[height * 3 / 5 * width + width / 2] >> 24, 255u);
    EXPECT_EQ(pixels[(height - 1) * width] >> 24, 0u);
}

TEST_F(Document, TheCameraOfABodyPartStaysWithTheFigureAtWork) {
    const host::TemporaryFolder folder;
    const figure* first = document->currentFigure;
    Do(cmdPosingCamera);
    ASSERT_TRUE(document->WriteFile(folder.Windows("more.tv3").c_str()));
    host::HostScript("file \"" + folder.Host("more.tv3") + "\"\n");
    Do(cmdAddScene);
    ASSERT_NE(document->currentFigure, first);
    EXPECT_EQ(document->currentCamera->parent->figure, document->currentFigure);

    // Reading makes each figure of the file the current one in turn; the last of them was not at work.
    document->SetCurrentFigure(document->figures.GetFirst());
    for (const char* chosen : {"LIGHT1", "BODY", "head"}) {
        document->SelectActor(document->FindActor(chosen));
        ASSERT_TRUE(document->WriteFile(folder.Windows("both.tv3").c_str()));
        ASSERT_TRUE(document->ReadSceneFile(folder.Windows("both.tv3")));
        EXPECT_TRUE(document->currentActor->HasBaseName(chosen)) << document->currentActor->internalName;
        EXPECT_NE(document->currentFigure, document->figures.GetAt(document->figures.GetCount())) << chosen;
        EXPECT_EQ(document->currentCamera->parent->figure, document->currentFigure) << chosen;
    }
    host::HostScript("file \"" + folder.Host("both.tv3") + "\"\n");
    Do(cmdAddScene);
    EXPECT_EQ(document->currentActor->figure, document->currentFigure);
}

TEST_F(Document, OpensWithTheWearerAtWorkAndNotWithTheClothing) {
    const host::TemporaryFolder folder;
    figure* const wearer = document->currentFigure;
    ASSERT_TRUE(document->WriteFile(folder.Windows("more.tv3").c_str()));
    host::HostScript("file \"" + folder.Host("more.tv3") + "\"\n");
    Do(cmdAddScene);
    ASSERT_NE(document->currentFigure, wearer);
    document->currentFigure->ConformTo(wearer);
    document->SelectActor(document->FindActor("LIGHT1"));
    ASSERT_TRUE(document->WriteFile(folder.Windows("dressed.tv3").c_str()));
    ASSERT_TRUE(document->ReadSceneFile(folder.Windows("dressed.tv3")));
    EXPECT_FALSE(document->currentFigure->flags & kFigureConforming);

    host::HostScript("file \"" + folder.Host("more.tv3") + "\"\n");
    Do(cmdAddScene);
    for (const int place : {1, 3}) {
        document->SetCurrentFigure(document->figures.GetAt(place));
        document->SelectActor(document->mainCamera);
        ASSERT_TRUE(document->WriteFile(folder.Windows("several.tv3").c_str()));
        while (document->figures.GetCount()) document->DeleteCurrentFigure(FigureDeletion::AsItCame);
        ASSERT_TRUE(document->ReadSceneFile(folder.Windows("several.tv3")));
        EXPECT_EQ(document->figures.IndexOf(document->currentFigure), place);
    }
}

TEST_F(Document, ThePictureInANewWindowKeepsItsOwnShape) {
    const host::TemporaryFolder folder;
    const Restoring ownShape(newWinHasOwnShape, true);
    const Restoring width(newWinWidth, 500), height(newWinHeight, 500);
    ASSERT_TRUE(document->WriteFile(folder.Windows("square.tv3").c_str()));
    newWinHasOwnShape = false;
    ASSERT_TRUE(document->ReadSceneFile(folder.Windows("square.tv3")));
    EXPECT_TRUE(newWinHasOwnShape);
}

TEST_F(Document, WithoutItsEndASceneIsDrawnLikeANewOne) {
    const host::TemporaryFolder folder;
    const int style = document->displayStyle;
    const std::string path = folder.Windows("cut.tv3");
    ASSERT_TRUE(document->WriteFile(path.c_str()));
    const std::string whole = host::ReadWholeFile(path).value();
    folder.Write("cut.tv3", whole.substr(0, whole.rfind("\ndoc")));
    EXPECT_FALSE(document->ReadSceneFile(path));
    EXPECT_EQ(document->displayStyle, style);
}

TEST_F(Document, AFinishedImageIsShownOnceAfterOpening) {
    const host::TemporaryFolder folder;
    {
        const Restoring finished(gCustomRendered, true);
        ASSERT_TRUE(document->WriteFile(folder.Windows("scene.tv3").c_str()));
    }
    OpenScene(folder.Windows("scene.tv3"));
    EXPECT_TRUE(document->renderShown);
    EXPECT_FALSE(document->dirty);
    Do(cmdRightCamera);
    EXPECT_FALSE(document->renderShown);
    EXPECT_FALSE(gCustomRendered);
}

TEST_F(Document, WhereAMissingImageIsNowCanBeSaved) {
    const host::TemporaryFolder folder, elsewhere;
    document->backgroundFile = folder.Windows("behind.png");
    ASSERT_TRUE(document->WriteFile(folder.Windows("scene.tv3").c_str()));
    std::string text = folder.Read("scene.tv3");
    const std::string_view shipped = ":Runtime:textures:eye.png";
    for (size_t at; (at = text.find(shipped)) != text.npos;)
        text.replace(at, shipped.size(), folder.Windows("eye.png"));
    folder.Write("scene.tv3", text);
    for (const char* moved : {"eye.png", "behind.png"})
        std::filesystem::copy_file(host::HostPath(ProgramFilePath(shipped)), elsewhere.Host(moved));

    host::HostScript("file \"" + elsewhere.Host("eye.png") + "\"\n");
    OpenScene(folder.Windows("scene.tv3"));
    EXPECT_TRUE(document->dirty);
    Do(cmdSave);
    OpenScene(folder.Windows("scene.tv3"));
    EXPECT_EQ(questions, 0) << "it is found at once";
    EXPECT_TRUE(document->backgroundBuffer);
    EXPECT_FALSE(document->dirty);

    std::filesystem::remove(elsewhere.Host("behind.png"));
    host::HostScript("key escape\n");
    OpenScene(folder.Windows("scene.tv3"));
    Do(cmdClearBackground);
    EXPECT_EQ(document->backgroundFile, "") << "nobody asks for it again";
}

TEST_F(Document, AMissingImageIsNotThatOfAnotherScene) {
    const host::TemporaryFolder first, second;
    for (const host::TemporaryFolder* folder : {&first, &second})
        folder->Write("scene.tv3", "{\nprop box\n{\nmaterial wood\n{\ntextureMap \"" + folder->Windows("wood.png") +
                                       "\"\n0 0\n}\n}\n}\n");
    std::filesystem::copy_file(host::HostPath(ProgramFilePath(":Runtime:textures:eye.png")), first.Host("wood.png"));
    const auto isMissedIn = [&](const host::TemporaryFolder& folder) {
        host::HostScript("file \"" + folder.Host("scene.tv3") + "\"\nwait\nkey escape\n");
        questions = 0;
        Do(cmdAddScene);
        return questions > 0;
    };
    EXPECT_FALSE(isMissedIn(first));
    EXPECT_TRUE(isMissedIn(second));
    OpenScene(first.Windows("scene.tv3"));
    EXPECT_TRUE(isMissedIn(second)) << "it lies beside the scene that was opened";
}

TEST_F(Document, TexturesInTheProgramsOwnFolderAreFoundOnceOneWasShownThere) {
    const host::TemporaryFolder folder;
    const std::string wanted = "D:\\models\\wood.png";
    host::SetProgramPath(folder.Host("tavex"));
    ResetFavoriteFolders();
    std::filesystem::create_directories(folder.Host("Runtime/textures"));
    folder.Write("Runtime/textures/wood.png");
    AddFavoriteFolder(folder.Windows("Runtime\\textures"));  // as by a texture that was chosen there
    EXPECT_EQ(FindInFavoriteFolders(wanted), "") << "somebody else's is another one";
    const Restoring asking(gAskForMissingImages, true);
    host::HostScript("file \"" + folder.Host("Runtime/textures/wood.png") + "\"\n");
    EXPECT_NE(LocateImage("D:\\models\\oak.png"), "");
    EXPECT_NE(FindInFavoriteFolders(wanted), "");
    host::SetProgramPath("");
    ResetFavoriteFolders();
}

// Another copy of the program has saved in the same file.
TEST_F(Document, AsksBeforeItReplacesTheWorkOfOthers) {
    const host::TemporaryFolder folder;
    const std::string path = folder.Windows("scene.tv3");
    SFReply reply;
    MSH_DosFSpec2MacSFReply(0, 0, 0, 0, 0, path.c_str(), &reply);
    ASSERT_TRUE(document->SaveFileAs(reply));
    ASSERT_TRUE(document->Save()) << "what it has written itself";

    folder.Write("scene.tv3", "theirs");
    host::HostScript("wait\npress \"No\"\n");
    EXPECT_FALSE(document->Save());
    EXPECT_EQ(host::ReadWholeFile(path), "theirs");
    host::HostScript("wait\npress \"Yes\"\n");
    EXPECT_TRUE(document->Save());
    EXPECT_NE(host::ReadWholeFile(path), "theirs");
    EXPECT_EQ(host::HostScriptFailure(), "");
}

TEST_F(Document, SelectingKeepsThePopupsAndRemembersTheBodyPart) {
    document->SelectActor(Part("lHand"));
    document->SelectActor(document->currentCamera.Get());
    EXPECT_EQ(gLastBodyPart, Part("lHand"));
    document->SelectActor(Part("BODY"));
    EXPECT_EQ(gLastBodyPart, Part("lHand"));
    EXPECT_EQ(gCurrentActor, Part("BODY"));
    document->SelectActor(nullptr);
    EXPECT_EQ(document->currentActor, nullptr);
}

TEST_F(Document, PropsMayBeCalledLikeWhatTheProgramFindsByName) {
    const host::TemporaryFolder folder;
    constexpr const char* kNames[] = {"BODY", "GROUND", "UNIVERSE"};
    for (const char* name : kNames) document->CreatePropFromGeometry(Part("lHand")->geometry, name);
    for (int times = 0; times < 2; ++times) {
        for (const char* name : kNames) {
            actor* const made = document->FindActorByDisplayName(name);
            ASSERT_TRUE(made && made->IsKindOf(kAnyProp) && made->geometry) << name;
            document->SelectActor(made);
            EXPECT_EQ(gCurrentActor, made) << name;
            EXPECT_TRUE(document->CanBeDeleted(*made)) << name;
        }
        ASSERT_TRUE(document->WriteFile(folder.Windows("named.tv3").c_str()));
        OpenScene(folder.Windows("named.tv3"));
    }
}

TEST_F(Document, UndoIsForWhatWasDoneLastOrForNothing) {
    const auto pose = [&] {
        CChannel* bend = Part("lForeArm")->FindChannelById(kRotateXId);
        ChangePose(*document, [&] { bend->SetValue(bend->GetValue() + 5); });
        gTavex->EventDone();
        EXPECT_TRUE(IsOffered(cmdUndo));
    };
    const struct {
        const char* what;
        int32_t command;
        bool isPoseOffered;
    } cases[] = {
        {"only shown otherwise", cmdWireframe, true},
        {"a picture", cmdRenderPlain, true},
        {"another frame", cmdStepForward, true},
        {"what Undo does not know", cmdAutoBalance, false},
    };
    for (const auto& [what, command, isPoseOffered] : cases) {
        pose();
        Do(command);
        EXPECT_EQ(IsOffered(cmdUndo), isPoseOffered) << what;
    }

    pose();
    std::filesystem::create_directories(programEnvironment->ownFolder.Host("QuickSave"));
    ASSERT_TRUE(document->SaveQuickSlot(1));
    gTavex->EventDone();
    EXPECT_TRUE(IsOffered(cmdUndo)) << "a pose that is kept";

    document->SelectActor(document->posingCamera);
    gTavex->EventDone();
    EXPECT_TRUE(IsOffered(cmdUndo)) << "a camera that begins to follow somebody";

    Do(cmdUndo);
    EXPECT_TRUE(IsOffered(cmdUndo)) << "to make it again";
    Do(cmdSketchDesigner);
    EXPECT_FALSE(IsOffered(cmdUndo)) << "behind another window";
    gGopher->DoCommand(cmdUVSpaceOn);  // a change there is not for Undo
    gTavex->EventDone();
    gGopher->DoCommand(cmdClose);
    EXPECT_TRUE(IsOffered(cmdUndo));

    const Restoring inWindow(gSceneRenderer->toNewWindow, true);
    Do(cmdRenderPlain);
    EXPECT_FALSE(IsOffered(cmdUndo)) << "behind a finished picture";
    gRenderWindow->dirty = false;
    gRenderWindow->Close(false);
    EXPECT_TRUE(IsOffered(cmdUndo));
}
