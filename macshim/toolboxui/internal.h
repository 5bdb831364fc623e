// What the managers of the user interface share.
#pragma once

#include <string_view>

#include "macshim/memory/memory_manager.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/session.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/ui.h"

// ---- Text ---------------------------------------------------------------------------------------------------------

inline std::string_view TextIn(ConstStringPtr string) {
    return string ? std::string_view(reinterpret_cast<const char*>(string) + 1, string[0]) : std::string_view();
}
void CopyText(std::string_view text, StringPtr string);  // cut to 255 characters
std::string WindowsText(std::string_view macText);
std::string MacText(std::string_view windowsText);

// ---- Ports --------------------------------------------------------------------------------------------------------

// Makes a port current for as long as this lives.
class InPort {
  public:
    explicit InPort(GrafPtr port) {
        GetPort(&before);
        if (before != port) SetPort(port);
    }
    ~InPort() { SetPort(before); }
    InPort(const InPort&) = delete;

  private:
    GrafPtr before = nullptr;
};

// For faces drawn by the host's theme in the current port, whatever its origin.
host::HDC PortContext();
host::RECT OnDevice(const Rect& local);
Point ToGlobal(Point local);
Rect ToGlobal(const Rect& local);

constexpr bool Contains(const Rect& r, Point pt) {
    return pt.h >= r.left && pt.h < r.right && pt.v >= r.top && pt.v < r.bottom;
}
inline Point PointOf(host::POINT pt) {
    return {int16_t(pt.y), int16_t(pt.x)};
}

// ---- Events -------------------------------------------------------------------------------------------------------

EvQElPtr QueueEvent(int16_t what, intptr_t message, uint16_t modifiers, Point where);
uint16_t ModifiersNow(bool asOfLastMessage);
int MacKeyCode(int virtualKeyPosition);
// As WaitNextEvent, but with update events of one window only; null: of all.
Boolean NextEvent(int16_t mask, EventRecord* event, uint32_t sleep, RgnHandle mouseRegion, WindowPtr updatesOf);
void TakeMenuChoice(int32_t choice);  // a fetched mouse-down stands for it
bool IsQuitWaiting();
int32_t QuitChoice();  // the File menu's last item
int32_t MenuChoiceOf(uint16_t command);

// ---- Windows ------------------------------------------------------------------------------------------------------

bool IsWindowOpen(const void* window);
WindowPtr NextWindowToUpdate();       // the first visible one with something to draw
void ResizePortOf(WindowPtr window);  // to the host's window
void ForgetDialog(WindowPtr window);  // before a dialog's window goes
