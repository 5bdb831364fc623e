// How the program's events differ from the class library's: clicks in the menu bar, windows behind a dialog, the keys
// F1 to F4, and playing animations that leave no time for idling.
#pragma once

#include "classlib/application.h"
#include "platform/basics.h"

class CEventDispatcher : public CSwitchboard {
  public:
    bool ProcessEvent() override;
    void DoKeyEvent(const EventRecord& event) override;

  private:
    int depth = 0;      // above 1 in the loops of dialogs and of long work
    int idleTurns = 0;  // since the last event
};

class TUIDesktop : public CDesktop {
  public:
    void DispatchClick(const EventRecord& event) override;
    void SelectWindow(CWindow* window) override;
};

void UpdateMenusNow();
host::HWND ModalWindowHandle();  // null when no modal window is in front
