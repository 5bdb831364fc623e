#include "kelidra/shell/explorer/dialog_box_gadget.h"

#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/shell/explorer/explorer_gadget.h"
#include "platform/files.h"

namespace kelidra {
namespace {

enum : EventCode { kEventPathChosen = 0xFEE0, kEventCancelled, kEventReplace, kEventKeepFile };

}  // namespace

CDialBox::CDialBox(CGadgetManager* manager)
    : CGadget(manager, kName), explorer(manager ? manager->Find<CExplorerGadget>() : nullptr) {}

bool CDialBox::AskSaveFile(std::string_view newTitle, const std::string& path, CGadget* asking, EventCode accept,
                           EventCode cancel) {
    if (!explorer || !explorer->AskSaveFile(newTitle, path, this, kEventPathChosen, kEventCancelled)) return false;
    title = newTitle;
    proposedPath = path;
    askingGadget = asking;
    acceptCode = accept;
    cancelCode = cancel;
    Activate();
    return true;
}

bool CDialBox::AskOpenFile(std::string_view newTitle, const OfferedFiles& offered, CGadget* asking, EventCode accept,
                           EventCode cancel) {
    return explorer && explorer->AskOpenFile(newTitle, offered, asking, accept, cancel);
}

bool CDialBox::ShowMessage(std::string_view newTitle, std::string_view text, CGadget* asking, EventCode ok,
                           EventCode cancel, const void* data) {
    return explorer && explorer->ShowMessage(newTitle, text, asking, ok, cancel, data);
}

int CDialBox::HandleEvent(EventCode code, const void* data, void*) {
    switch (code) {
        case kEventPathChosen: PathChosen(static_cast<const char*>(data)); break;
        case kEventReplace: Answer(acceptCode, chosenPath.c_str()); break;
        case kEventKeepFile: explorer->AskSaveFile(title, proposedPath, this, kEventPathChosen, kEventCancelled); break;
        case kEventCancelled: Answer(cancelCode, nullptr); break;
    }
    return 0;
}

void CDialBox::PathChosen(const char* path) {
    chosenPath = path;
    host::CreateDirectoryA(GetFileFolder(path).c_str(), nullptr);  // it may have got another name since the start
    if (!host::FileExists(path)) return Answer(acceptCode, chosenPath.c_str());
    explorer->AskYesNo(title, explorer->Texts().overwrite, this, kEventReplace, kEventKeepFile, kEventCancelled,
                       chosenPath.c_str());
}

void CDialBox::Answer(EventCode code, const void* data) {
    Deactivate();  // first: the answer may begin the next exchange
    if (askingGadget) manager->Send(askingGadget, code, data);
}

std::unique_ptr<CDialBox> CreateDialBox(CGadgetManager& manager) {
    return std::make_unique<CDialBox>(&manager);
}

void ReportFailure(CGadgetManager& manager, const std::string& title, const std::string& path,
                   const std::string& reason) {
    const std::string text = "Impossible: " + GetFileName(path);
    auto* dialogs = manager.Find<CDialBox>();
    if (!dialogs || !dialogs->ShowMessage(title, text + "\n" + reason)) ShowWarning({title, text, reason});
}

}  // namespace kelidra
