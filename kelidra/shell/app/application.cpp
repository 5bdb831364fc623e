#include "kelidra/shell/app/application.h"

#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "platform/clock.h"
#include "platform/locale.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "platform/ui/script.h"

namespace kelidra {

using namespace host;

namespace {

std::string Setting(const char* key, const char* otherwise) {
    char text[128];
    GetPrivateProfileStringA("Gorrin", key, otherwise, text, sizeof text, ".\\gorrin.ini");
    return text;
}

}  // namespace

void CEditorApp::ReadSettingsFile() {
    dataFolder = FullPath(Setting("DataPath", "."));
    if (!dataFolder.ends_with('\\')) dataFolder += '\\';
    dataFile = Setting("DataFile", "Mibu.scn");
}

void CEditorApp::ParseParam(const std::string& text, bool isFlag) {
    if (isFlag && EqualIgnoringCase(text, "Ask")) world.askForDevice = true;
}

bool CEditorApp::InitInstance() {
    ReadSettingsFile();
    SetRegistryKey("Tereve");
    mainFrame = std::make_unique<CMainFrame>(world, [this](int command) { OnCommand(command); });
    SetWindowTextA(mainFrame->Handle(), kApplicationTitle);
    SetCursor(LoadSystemCursor(IDC_ARROW));
    if (!world.Start(dataFolder + dataFile)) return false;
    mainFrame->OnSize();
    const CWaitCursor wait;
    return world.LoadGadgets(dataFolder + dataFile);
}

void CEditorApp::ExitInstance() {
    world.Teardown();
    mainFrame.reset();
}

bool CEditorApp::OnIdle() {
    world.Step();
    if (IsScriptGiven()) controlNames.Announce(*world.View(), mainFrame->Handle());
    return !world.IsPaused();
}

bool CEditorApp::MayRest() {
    constexpr int kQuietTime = 1000;  // milliseconds
    return world.View()->StillTime() > kQuietTime && GetTickCount() - lastMessageTime > kQuietTime &&
           !world.Gadgets().ButtonsHeld();
}

// Or the first key would move things by all the time that has passed.
void CEditorApp::OnRested() {
    world.Gadgets().SkipTicksUntil(GetTickCount());
}

void CEditorApp::PreTranslateMessage(const MSG& message) {
    lastMessageTime = GetTickCount();
    CGadgetManager* gadgets = world.CurrentGadgets();
    if (!gadgets) return;
    switch (message.message) {
        case WM_LBUTTONDOWN:
        case WM_RBUTTONDOWN:
            world.View()->pickOnlyFrame = true;
            gadgets->ButtonDown(message.message == WM_LBUTTONDOWN ? kLeftButtonBit : kRightButtonBit);
            break;
        case WM_LBUTTONUP:
        case WM_RBUTTONUP: gadgets->ButtonUp(message.message == WM_LBUTTONUP ? kLeftButtonBit : kRightButtonBit); break;
        default: return;
    }
    if (auto* pointer = gadgets->Find<CPointerGadget>()) pointer->ButtonChangedAt(message.pt);
}

void CEditorApp::OnCommand(int command) {
    const auto avatarDialog = [&](const char* title) {
        return FileDialog{title, ".Mib", dataFolder, {{"Mibus (*.Mib)", {"Mib"}}}};
    };
    switch (command) {
        case kCommandOpenScene:
            return RunOnChosenFile({"Open", dataFile, dataFolder, {{"Scenes (*.scn)", {"scn"}}}}, AskForFileToOpen,
                                   &CWorld::LoadGadgets);
        case kCommandSaveAvatar:
            return RunOnChosenFile(avatarDialog("Save Current Mibu As ..."), AskForFileToSave, &CWorld::SaveAvatar);
        case kCommandLoadAvatar:
            return RunOnChosenFile(avatarDialog("Load a Mib"), AskForFileToOpen, &CWorld::LoadAvatar);
        case kCommandMergeAvatar:
            return RunOnChosenFile(avatarDialog("MERGE a Mib"), AskForFileToOpen, &CWorld::MergeAvatar);
        case kCommandDumpTextures: std::fputs(gMaterialTable.Report().c_str(), stdout); break;
        case kCommandAbout: ShowMessageBox("Kelidra, the avatar editor", MB_OK | MB_ICONINFORMATION); break;
    }
}

void CEditorApp::RunOnChosenFile(FileDialog dialog, bool (*ask)(FileDialog&), bool (CWorld::*run)(const std::string&)) {
    if (!ask(dialog)) return;
    dataFolder = GetFileFolder(dialog.path);
    const CWaitCursor wait;
    (world.*run)(dialog.path);
}

}  // namespace kelidra
