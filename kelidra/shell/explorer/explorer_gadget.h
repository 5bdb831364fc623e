// Runs the interface that the scene file describes: it owns the four menus and the browser, hands each press to the
// right menu, and runs the options panel and the modal dialogs.
#pragma once

#include <memory>
#include <optional>

#include "kelidra/shell/explorer/file_dialogs.h"
#include "kelidra/shell/explorer/interface_config.h"

namespace kelidra {

class CAvatarMakerGadget;
class CBrowserGadget;
class CDialBox;

class CExplorerGadget : public CGadget {
  public:
    static constexpr const char* kName = "Explo";

    CExplorerGadget(CGadgetManager* manager, CScene& scene);
    ~CExplorerGadget() override;

    bool LoadConfig(CDPFile& sceneFile);  // false, after a warning, when a section that it needs is missing
    bool Start(const std::string& collectionsFolder);

    // explorer_dialogs.cpp. Each is refused while a dialog is open. A path comes as `data`, a C string. Messages and
    // questions may have a second line.
    bool ShowMessage(std::string_view title, std::string_view text, CGadget* asking, EventCode ok, EventCode cancel,
                     const void* data);
    bool AskYesNo(std::string_view title, std::string_view question, CGadget* asking, EventCode yes, EventCode no,
                  EventCode cancel, const void* data);
    bool AskSaveFile(std::string_view title, const std::string& path, CGadget* asking, EventCode accept,
                     EventCode cancel);
    bool AskOpenFile(std::string_view title, const OfferedFiles& offered, CGadget* asking, EventCode accept,
                     EventCode cancel);
    const DialogTexts& Texts() const { return texts; }
    bool IsWaiting() const;  // for an answer: to a dialog, the options or the first choices

    int Frame(uint32_t now) override;
    int HandleEvent(EventCode code, const void* data, void* object) override;
    void KeyUp(int key, int repeatCount, int flags) override;
    void Deactivate() override;  // only locks it: the dialogs still need its frames
    void Activate() override;

  private:
    static constexpr EventCode kEventTab = 0xDEC0D0, kEventOptionsPanel = 0xDEC0C0, kEventOption = 0xF00F0,
                               kEventQuitConfirmed = 0xDEADC0D, kEventNewConfirmed = 0xDEADC0E,
                               kEventOpenConfirmed = 0xDEADC0F;
    static constexpr uint32_t kQuestionPanelId = 0xCAB0, kMessagePanelId = 0xCAC0;  // also their events

    bool ReadLooks(CDPFile& file, CameraViews& views, TabCircle& circle);
    void CreateMenus(const TabCircle& circle);
    bool ReadTabs(CDPFile& file);
    std::array<CMenuGadget*, 3> ModelessMenus() const { return {tabMenu.get(), subMenu.get(), optionMenu.get()}; }
    CAvatarMakerGadget* AvatarMaker() const;
    bool OfferPress(CMenuGadget& menu, MouseButton button);
    void LeaveIntro();
    bool CanBePressed(const CSceneObject& object) const;
    void PressWindowCorner();
    void LoadChosenFile(const char* fileName, const char* folder);
    void PressEscape();
    void RandomisePanel();

    // explorer_options.cpp
    void ReadOptions(CDPFile& file);
    void HookOptions(const std::string& objectName, const std::string& partName);
    void ApplyStoredOptions();
    void ShowStripOff();
    void SwitchModel(CAvatarMakerGadget& maker, bool fine);
    void ChooseOption(const WidgetEvent& report);
    void FinishOption(EventCode code);
    void ToggleOptions(EventCode code, bool broadcast);
    void ShowOptionsPanel(bool open);
    void ResumeAfterOptions();
    void EndLoad();
    void BeginAnew();

    // explorer_dialogs.cpp
    struct Answer {
        CGadget* gadget = nullptr;
        EventCode yes = kNoEvent, no = kNoEvent, cancel = kNoEvent;
        const void* data = nullptr;
        const std::string* path = nullptr;  // in place of the data, for a dialog that makes one
    };
    void BuildDialogs();
    bool OpenDialog(CPanel* panel, const Answer& newAnswer);
    bool OpenTextDialog(uint32_t panelId, std::string_view title, std::string_view text, const Answer& newAnswer);
    void CloseDialog(EventCode Answer::*kind);
    void HandleDialogEvent(EventCode code, const WidgetEvent& report);
    void HandleDialogKey(int key);
    void AskToQuit();

    CScene& scene;
    CPointerGadget* pointer = nullptr;
    ObjectRef windowCorner;
    WidgetPresets presets;
    DialogTexts texts;

    std::unique_ptr<CMenuGadget> subMenu, modalMenu, tabMenu, optionMenu;
    std::unique_ptr<CBrowserGadget> browser;
    std::unique_ptr<CDialBox> dialogBox;
    CMenuGadget* lastPressedMenu = nullptr;
    bool locked = false;

    std::string optionsClosedCaption, optionsOpenCaption;
    bool optionsUnderPodium = false;  // which then rises to show them
    bool loadPending = false;

    CSaveFileDialog saveDialog;
    COpenFileDialog openDialog;
    std::optional<Answer> answer;  // while a dialog is open
};

// Owned by the manager; null when the configuration cannot be read.
CExplorerGadget* CreateExplorerGadget(CGadgetManager& manager, CScene& scene, CDPFile& sceneFile);

}  // namespace kelidra
