#include "tavex/app/shell/startup_screen.h"

#include "classlib/application.h"
#include "macshim/toolbox.h"
#include "tavex/ui/support/centred_alerts.h"

namespace {

constexpr int16_t kScreen = 2000;
constexpr int16_t kPlainAlert = 6;
constexpr char kVersion[] = "4.0.0 .86";

void DrawScreen(WindowPtr window, PicHandle picture) {
    GrafPtr port;
    GetPort(&port);
    SetPort(window);
    const Rect frame = window->portRect;
    DrawPicture(picture, &frame);
    const RGBColor grey = {0xA9A9, 0xA9A9, 0xA9A9}, black = {};
    RGBForeColor(&grey);
    MoveTo(288, 215);
    TextSize(14);
    DrawText(kVersion, 0, sizeof kVersion - 1);
    TextSize(12);
    RGBForeColor(&black);
    SetPort(port);
}

}  // namespace

void ShowAboutScreen() {
    const PicHandle picture = GetPicture(kScreen);
    SetNextWindowLayer(WindowLayer::Modal);
    const WindowPtr window = picture ? GetNewCWindow(kScreen, nullptr, kInFront) : nullptr;
    if (!window) {
        ShowAlert(kPlainAlert, AlertSign::Note, std::string("Tavex ") + kVersion);
        return;
    }
    const Rect size = (*picture)->picFrame, screen = (*GetGrayRgn())->rgnBBox;
    const int width = size.right - size.left, height = size.bottom - size.top;
    SizeWindow(window, int16_t(width), int16_t(height), true);
    MoveWindow(window, int16_t((screen.right - width) / 2), int16_t((screen.bottom - height) / 3), true);
    ShowWindow(window);
    DrawScreen(window, picture);
    for (EventRecord event; event.what != mouseDown && event.what != keyDown;) {
        if (!WaitNextEvent(mDownMask | keyDownMask | updateMask, &event, 30, nullptr) || event.what != updateEvt)
            continue;
        const auto changed = reinterpret_cast<WindowPtr>(event.message);
        if (CWindow* other = WindowObject(changed)) {
            other->Update();
        } else {
            BeginUpdate(changed);
            if (changed == window) DrawScreen(window, picture);
            EndUpdate(changed);
        }
    }
    DisposeWindow(window);
    FlushEvents(mDownMask | mUpMask | keyDownMask | keyUpMask | autoKeyMask, 0);
    ForceNextPrepare();
}
