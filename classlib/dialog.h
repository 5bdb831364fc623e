// Dialogs built from view resources, and the director that runs them.
#pragma once

#include <string_view>

#include "classlib/commands.h"
#include "classlib/director.h"
#include "macshim/toolboxui/toolboxui.h"

class CButton;

class CDialog : public CWindow {
  public:
    CButton* DefaultButton();  // the one that sends OK
};

class CDialogDirector : public CDirector {
  public:
    void BuildFrom(std::string_view view);

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void CloseWindow(CWindow* closing) override;

    // The texts in item order; the first refusal keeps the dialog.
    virtual bool Validate();

    // Runs until a command ends the dialog, and answers it.
    virtual int32_t RunModal(int32_t defaultCommand = cmdOK);
    void BeginModal();
    void EndModal();
    void EndDialog(int32_t command, bool validate);
    int32_t DismissedBy() const { return dismissedBy; }  // 0 while it runs

  protected:
    virtual void FinishValues(int32_t command) {}

    int32_t dismissedBy = 0;
    int32_t defaultCommand = cmdOK;

  private:
    CBureaucrat* gopherBefore = nullptr;
};

// Dialogs whose items are known by plain numbers.
class CDLOGDirector : public CDialogDirector {
  public:
    void Build(int16_t number);
};

// The keys of alerts: Escape refuses, or closes a message that has nothing to refuse.
Boolean AlertFilter(DialogPtr alert, EventRecord* event, int16_t* item);
