// The avatar editor as an application: finds its data, opens the window, starts the world and gives it its frames.
#pragma once

#include "kelidra/shell/app/control_names.h"
#include "kelidra/shell/app/main_frame.h"

namespace kelidra {

// They come only as messages: the window has no menu.
enum EditorCommand {
    kCommandSaveAvatar = 32773,
    kCommandLoadAvatar = 32774,
    kCommandMergeAvatar = 32776,
    kCommandDumpTextures = 32782,
    kCommandNew = 57600,  // there are no documents, so it does nothing
    kCommandOpenScene = 57601,
    kCommandAbout = 57664,
};

class CEditorApp : public CApplication {
  public:
    CWorld world;

    void ParseParam(const std::string& text, bool isFlag) override;
    bool InitInstance() override;
    void ExitInstance() override;
    void PreTranslateMessage(const host::MSG& message) override;
    bool OnIdle() override;
    bool MayRest() override;
    void OnRested() override;

  private:
    void ReadSettingsFile();
    void OnCommand(int command);
    void RunOnChosenFile(host::FileDialog dialog, bool (*ask)(host::FileDialog&),
                         bool (CWorld::*run)(const std::string&));

    std::string dataFolder, dataFile;
    std::unique_ptr<CMainFrame> mainFrame;
    ControlNames controlNames;
    uint32_t lastMessageTime = 0;
};

}  // namespace kelidra
