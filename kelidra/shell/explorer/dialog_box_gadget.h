// The go-between for gadgets that need a file name or have something to tell: it runs the explorer's dialogs, asks
// before a file is replaced, and answers with the events that it was given. A path comes as `data`, a C string.
#pragma once

#include <string>

#include "kelidra/shell/explorer/file_dialogs.h"
#include "kelidra/shell/gadgets/gadget_manager.h"

namespace kelidra {

class CExplorerGadget;

class CDialBox : public CGadget {
  public:
    static constexpr const char* kName = "DialBox";

    explicit CDialBox(CGadgetManager* manager);

    // The asking gadget has to be active to get its answer. False, and no answer, while another dialog is open.
    bool AskSaveFile(std::string_view newTitle, const std::string& path, CGadget* asking, EventCode accept,
                     EventCode cancel);
    bool AskOpenFile(std::string_view newTitle, const OfferedFiles& offered, CGadget* asking, EventCode accept,
                     EventCode cancel);
    bool ShowMessage(std::string_view newTitle, std::string_view text, CGadget* asking = nullptr,
                     EventCode ok = kNoEvent, EventCode cancel = kNoEvent, const void* data = nullptr);

    int HandleEvent(EventCode code, const void* data, void* object) override;

  private:
    void PathChosen(const char* path);
    void Answer(EventCode code, const void* data);

    CExplorerGadget* explorer = nullptr;
    std::string title, proposedPath, chosenPath;
    CGadget* askingGadget = nullptr;
    EventCode acceptCode = kNoEvent, cancelCode = kNoEvent;
};

std::unique_ptr<CDialBox> CreateDialBox(CGadgetManager& manager);

// Tells which file could not be read or written. The reason is the host's sentence, or empty.
void ReportFailure(CGadgetManager& manager, const std::string& title, const std::string& path,
                   const std::string& reason);

}  // namespace kelidra
