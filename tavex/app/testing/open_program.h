// The whole program with a new document, inside a test: commands are given to it, and the scene is looked at.
#pragma once

#include <filesystem>
#include <fstream>

#include "classlib/application.h"
#include "macshim/toolboxui/testing/program.h"
#include "platform/paths.h"
#include "platform/testing/temporary_folder.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/program_entry.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/alert_hook.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/fileformat/testing/shipped_folder.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/services.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/pascal_strings.h"

// One program for all tests, as its menus and resources can be read once.
struct ProgramEnvironment : testing::Environment {
    // False while the program's folder has not been built.
    bool Start() {
        if (application) return true;
        StartProgram();
        if (ShippedFolder().directory == 0) return false;
        InitMenus();
        InitDialogs(nullptr);
        static const ResType geometry[] = {'ACTR', 0};
        session.ownResourceTypes = geometry;
        session.swapCallback = reinterpret_cast<ProcPtr>(SwapOwnResource);
        const std::string program = host::ProgramPath();
        const std::string dist = program.substr(0, program.find_last_of('\\') + 1) + "dist\\";
        CopyProgramFolder(host::HostPath(dist));
        OpenResFile(PString(ownFolder.Windows("TAVEX.RSR")));
        SetResLoad(true);
        int16_t workingDirectory = 0;
        gProgramFolder.directory =
            MSH_DirIDFromPath((ownFolder.Windows() + "\\").c_str(), &gProgramFolder.volume, &workingDirectory);
        application = std::make_unique<TUIApp>();
        application->Init();
        return true;
    }
    void TearDown() override { application.reset(); }

    // What the program writes goes to a folder of the test's own: preferences, quick slots, the library and the
    // resource file that remembers it. The rest are links.
    void CopyProgramFolder(const std::filesystem::path& dist) {
        namespace fs = std::filesystem;
        const auto take = [&](const fs::path& from, const fs::path& to, std::initializer_list<const char*> notLinked) {
            fs::create_directories(to);
            for (const auto& entry : fs::directory_iterator(from))
                if (std::ranges::count(notLinked, entry.path().filename()) == 0)
                    fs::create_symlink(fs::absolute(entry), to / entry.path().filename());
        };
        const fs::path own = ownFolder.Host();
        take(dist, own, {"Preferences", "QuickSave", "Runtime", "TAVEX.RSR"});
        take(dist / "Runtime", own / "Runtime", {"libraries"});
        fs::copy(dist / "Runtime/libraries", own / "Runtime/libraries", fs::copy_options::recursive);
        fs::copy(dist / "TAVEX.RSR", own / "TAVEX.RSR");
        // Tests of the composited interface switch to it.
        fs::create_directory(own / "Preferences");
        std::ofstream(own / "Preferences/tavex.cfg") << "USE_VELM_UI 0\r\nPARM_DIALS_ON 1\r\n";
    }

    host::TemporaryFolder ownFolder;
    std::unique_ptr<TUIApp> application;
};
inline auto* const programEnvironment =
    static_cast<ProgramEnvironment*>(testing::AddGlobalTestEnvironment(new ProgramEnvironment));

// Each test gets a document of its own.
struct OpenProgram : testing::Test, AlertHook {
    void SetUp() override {
        ASSERT_TRUE(programEnvironment->Start()) << "build the target dist first";
        SetAlertHook(this);
        gServices.showAlert = [this](const std::string&, int32_t) { return ++questions, answer; };
        gShowLights = false;  // what the test before has chosen
        FlushEvents(everyEvent, 0);
        gTavex->CreateDocument();
        document = gTavex->document;
        ASSERT_TRUE(document);
        ASSERT_TRUE(document->currentFigure);
    }
    void TearDown() override {
        if (!document) return;
        document->skipSavePrompt = true;
        gTavex->CloseOpenDocument();
    }

    void OpenScene(const std::string& path) {  // in place of the present one
        SFReply reply = {.good = true, .fType = 'TV3F'};
        memcpy(reply.fName, ToolboxText(path).text, sizeof reply.fName);
        document->skipSavePrompt = true;
        questions = 0;
        gTavex->OpenDocument(reply);
        document = gTavex->document;
    }

    void Do(int32_t command) {  // as an event of its own
        document->DoCommand(command);
        if (gTavex->document) gTavex->EventDone();
    }
    bool IsOffered(int32_t command) {
        gBartender->UpdateAllMenus();
        return gBartender->IsEnabled(command);
    }

    actor* Part(std::string_view name) const { return document->currentFigure->PartNamed(name); }
    float Value(std::string_view part, int channelId) const {
        return Part(part)->FindChannelById(channelId)->GetValue();
    }
    void SetValue(std::string_view part, int channelId, float value) {
        Part(part)->FindChannelById(channelId)->SetValue(value);
        document->UpdateActor(Part(part));
    }

    // What the user answers to every question.
    int32_t ShowAlert(AlertKind, int32_t, int32_t, int32_t) override { return ++questions, answer; }
    int32_t ShowWarningText(const std::string&) override { return ++questions, 0; }

    TUIDoc* document = nullptr;
    int32_t answer = 1, questions = 0;
};
