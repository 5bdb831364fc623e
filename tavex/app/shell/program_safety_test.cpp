#include <filesystem>
#include <fstream>

#include "classlib/files.h"
#include "platform/testing/full_disk.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/base/arrays.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/fileformat/whole_reading.h"
#include "tavex/interchange/preview_picture.h"
#include "tavex/scene/actor/prop.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/stoppable_change.h"
#include "tavex/ui/library/library_items.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

std::string Contents(const std::string& path) {
    std::ifstream in(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

}  // namespace

using host::FullDisk;
using ProgramSafety = OpenProgram;

TEST_F(ProgramSafety, AFullDiskCostsNeitherTheFileNorTheDocument) {
    const host::TemporaryFolder folder;
    const std::string path = folder.Host("scene.tv3");
    FSSpec spec;
    ASSERT_TRUE(SpecOfPath(host::WindowsPath(path), &spec));
    document->file = std::make_unique<CDataFile>();
    document->file->Specify(spec);
    ASSERT_TRUE(document->Save());
    const std::string saved = Contents(path);
    ASSERT_GT(saved.size(), 100000u);

    SetValue("lShldr", kRotateZId, 40);
    Do(cmdSceneChanged);
    questions = 0;
    {
        const FullDisk full(50000);
        EXPECT_FALSE(document->Save());
    }
    EXPECT_EQ(questions, 1) << "the user has to know";
    EXPECT_TRUE(document->dirty);
    EXPECT_EQ(Contents(path), saved);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Host()), {}), 1) << "nothing is left beside it";

    // Nor does memory that runs out while the text is made.
    struct Greedy : prop {
        using prop::prop;
        void Write(SceneWriter&) override { throw std::bad_alloc(); }
    };
    auto* const greedy = new Greedy(kPropType, document, nullptr);
    document->AddActor(greedy, true);
    EXPECT_FALSE(document->Save());
    delete greedy;
    EXPECT_EQ(questions, 2);
    EXPECT_EQ(Contents(path), saved);

    // With room again the same command succeeds.
    EXPECT_TRUE(document->Save());
    EXPECT_FALSE(document->dirty);
    EXPECT_NE(Contents(path), saved);
}

TEST_F(ProgramSafety, AFileThatMemoryDoesNotSufficeForLeavesTheSceneAsItWas) {
    const actor* const chosen = gCurrentActor;
    const int figures = document->figures.GetCount(), actors = document->actors.GetCount();
    const auto read = [&] {
        Do(cmdCreateBall);
        document->ReadFile(":Runtime:scripts:newScene", {kNewObjectsIO});
        document->animController->SetFrameCount(90, false, false);
        throw std::bad_alloc();
    };
    questions = 0;
    EXPECT_FALSE(ReadWhollyOrNot(*document, "large.tv3", read));
    EXPECT_EQ(questions, 1);
    EXPECT_FALSE(gMemoryFailed) << "the next file may fit";
    EXPECT_EQ(document->figures.GetCount(), figures);
    EXPECT_EQ(document->actors.GetCount(), actors);
    EXPECT_EQ(document->animController->FrameCount(), 1);
    EXPECT_EQ(gCurrentActor, chosen);
}

TEST_F(ProgramSafety, WhatWasOpenComesBackWhenMemoryDoesNotSufficeForAnother) {
    struct LittleMemory : AlertHook {
        int32_t ShowAlert(AlertKind, int32_t, int32_t, int32_t) override { return 1; }
        int32_t ShowWarningText(const std::string&) override { return gMemoryFailed = !alerts++, 0; }
        int alerts = 0;
    };
    const host::TemporaryFolder folder;
    SetValue("head", kRotateYId, 30);
    ASSERT_TRUE(document->WriteFile(folder.Windows("small.tv3").c_str()));
    folder.Write("large.tv3", "{\nversion\n{\nnumber 99\n}\n}\n");  // the reader tells that it is newer
    for (const bool wasSaved : {true, false}) {
        if (wasSaved) OpenScene(folder.Windows("small.tv3"));
        if (!wasSaved) document->file.reset();
        LittleMemory memory;
        SetAlertHook(&memory);
        OpenScene(folder.Windows("large.tv3"));
        SetAlertHook(this);
        EXPECT_EQ(memory.alerts, 2);
        ASSERT_TRUE(document && document->currentFigure);
        EXPECT_EQ(document->FileName(), wasSaved ? "small.tv3" : "Untitled.tv3");
        EXPECT_EQ(Value("head", kRotateYId), wasSaved ? 30 : 0);
    }

    // A scene that the user has closed stays closed.
    OpenScene(folder.Windows("small.tv3"));
    gTavex->CloseOpenDocument();
    LittleMemory memory;
    SetAlertHook(&memory);
    SFReply reply = {.good = true, .fType = 'TV3F'};
    memcpy(reply.fName, ToolboxText(folder.Windows("large.tv3")).text, sizeof reply.fName);
    gTavex->OpenDocument(reply);
    SetAlertHook(this);
    document = gTavex->document;
    EXPECT_FALSE(document);
}

TEST_F(ProgramSafety, APictureThatMemoryDoesNotSufficeForIsNotOffered) {
    struct Greedy : prop {
        using prop::prop;
        int Draw(const Matrix4&) override { throw std::bad_alloc(); }
    };
    auto* const greedy = new Greedy(kPropType, document, nullptr);
    document->AddActor(greedy, true);
    const host::TemporaryFolder folder;
    host::HostScript("file \"" + folder.Host("view.png") + "\"\n");
    Do(cmdSaveImage);
    host::HostScript("");
    EXPECT_FALSE(std::filesystem::exists(folder.Host("view.png")));

    static int told = 0;
    SetMemoryFailureHandler([](MemoryFailure) { return ++told, 0; });
    document->animController->backgroundMovie.shown = true;
    Do(cmdBackgroundFromView);
    EXPECT_FALSE(document->backgroundBuffer);
    EXPECT_TRUE(document->animController->backgroundMovie.shown);
    const int before = told;
    host::HostScript(("wait dialog \"Print\"\nkey return\nfile \"" + folder.Host("view.pdf") + "\"\n").c_str());
    Do(cmdPrint);
    EXPECT_EQ(host::HostScriptFailure(), "");
    host::HostScript("");
    EXPECT_FALSE(std::filesystem::exists(folder.Host("view.pdf")));
    EXPECT_EQ(told, before + 1) << "also when the view has told it before";
    SetMemoryFailureHandler(nullptr);
    delete greedy;
}

// The ground is there already, and takes the values of the other one before anything is added.
TEST_F(ProgramSafety, ASceneOfWhichNothingCanBeAddedLeavesTheGroundAsItWas) {
    const host::TemporaryFolder folder;
    folder.Write("cut.tv3", "{\nversion\n{\nnumber 4\n}\nprop GROUND\n{\nmaterial Preview\n{\nNsExponent 77\n}\n}\n");
    const auto shine = [&] { return document->FindActor("GROUND")->materials->NsExponent; };
    const float before = shine();
    host::HostScript("file \"" + folder.Host("cut.tv3") + "\"\n");
    document->dirty = false;
    Do(cmdAddScene);
    EXPECT_GT(questions, 0);
    EXPECT_EQ(shine(), before);
    EXPECT_FALSE(document->dirty);
}

// The angles of a pose and its chains are two blocks of one file.
TEST_F(ProgramSafety, AFullDiskKeepsThePoseThatWasToBeReplaced) {
    LibraryEntry entry{LibraryKind::Pose, "Everyday"};
    const auto save = [&] {
        host::HostScript("wait\ntext \"Kept\"\nkey return");
        return SaveLibraryEntry(*document, entry);
    };
    ASSERT_TRUE(save());
    const std::string path = programEnvironment->ownFolder.Host("Runtime/libraries/pose/Everyday/Kept.tv2");
    const std::string saved = Contents(path);
    SetValue("lShldr", kRotateZId, 40);
    {
        const FullDisk full(saved.size() * 3 / 4);  // room for the first block
        EXPECT_FALSE(save());
    }
    EXPECT_EQ(Contents(path), saved);
    EXPECT_TRUE(save());
    EXPECT_NE(Contents(path), saved);
}

TEST_F(ProgramSafety, PreferencesThatCannotBeWrittenAreToldOnce) {
    const FullDisk full(10);
    for (int i = 0; i < 2; ++i) KeepPreferences();
    EXPECT_EQ(questions, 1);
    EXPECT_FALSE(WritePreviewPicture(programEnvironment->ownFolder.Windows("Runtime\\libraries\\pose\\none.tv2")));
}

TEST_F(ProgramSafety, ALongChangeThatIsStoppedLeavesTheSceneAsItWas) {
    CAnimController& time = *document->animController;
    const int frames = time.FrameCount();
    const float before = Value("lShldr", kRotateZId);
    document->dirty = false;
    PPostEvent(keyDown, 27, nullptr);  // Escape
    int done = 0;
    const auto change = [&] {
        time.SetFrameCount(100, false, false);
        for (; done < 100 && GoesOn(done, 100); ++done) SetValue("lShldr", kRotateZId, 40);
        SetValue("lShldr", kRotateZId, 50);
    };
    EXPECT_FALSE(RunStoppable(*document, "Long", change));
    EXPECT_LT(done, 100);
    EXPECT_EQ(Value("lShldr", kRotateZId), before);
    EXPECT_EQ(time.FrameCount(), frames);
    EXPECT_FALSE(document->dirty);
    EXPECT_TRUE(RunStoppable(*document, "Long", [&] { SetValue("lShldr", kRotateZId, 40); }));
    EXPECT_EQ(Value("lShldr", kRotateZId), 40);
}

// A bug or a lack of memory inside of a command is told, and the program goes on.
TEST_F(ProgramSafety, AnExceptionInsideACommandIsReported) {
    struct Thrower : CBureaucrat {
        void DoKeyDown(int16_t, int16_t, const EventRecord*) override { throw std::runtime_error("no such thing"); }
    } thrower;
    const Restoring phase(gTavex->phase, CApplication::Phase::Running);
    {
        const Restoring<CBureaucrat*> target(gGopher, &thrower);
        PPostEvent(keyDown, 'x', nullptr);
        host::HostScript("wait dialog \"no such thing\"\npress \"OK\"");
        for (int i = 0; i < 3; ++i) gTavex->ProcessOneEvent();
    }
    EXPECT_TRUE(host::HostScriptDone());
    EXPECT_EQ(host::HostScriptFailure(), "");
    EXPECT_TRUE(IsOffered(cmdRender)) << "the document is still there";
}
