#include "tavex/app/shell/startup_screen.h"

#include "classlib/application.h"
#include "macshim/toolbox.h"
#include "macshim/utilities/system.h"
#include "platform/clock.h"
#include "platform/ui/paint.h"
#include "tavex/app/shell/waiting_requests.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/port_keeper.h"
#include "tavex/ui/support/program_version.h"

namespace {

constexpr int16_t kScreen = 2000;
constexpr uint32_t kLeastMilliseconds = 500, kMostTicks = 250, kTicksOfPass = 20;

}  // namespace

void CStartupScreen::Init() {
    picture = GetPicture(kScreen);
    if (!picture) return;
    SetNextWindowLayer(WindowLayer::Modal);
    window = GetNewCWindow(kScreen, nullptr, kInFront);
    if (!window) return;
    const Rect size = (*picture)->picFrame, screen = (*GetGrayRgn())->rgnBBox;
    const int width = size.right - size.left, height = size.bottom - size.top;
    SizeWindow(window, int16_t(width), int16_t(height), true);
    MoveWindow(window, int16_t((screen.right - width) / 2), int16_t((screen.bottom - height) / 3), true);
    ShowWindow(window);
    Draw();
    host::Sleep(kLeastMilliseconds);
}

void CStartupScreen::Draw() const {
    const PortKeeper port;
    SetPort(window);
    const Rect frame = window->portRect;
    DrawPicture(picture, &frame);
    const RGBColor grey = {0xA9A9, 0xA9A9, 0xA9A9}, black = {};
    RGBForeColor(&grey);
    MoveTo(288, 215);
    TextSize(14);
    DrawText(kProgramVersion, 0, sizeof kProgramVersion - 1);
    TextSize(12);
    constexpr int16_t kFirstLine = 233, kLineHeight = 15;
    for (int16_t i = 0; i < 2; ++i) {
        MoveTo(288, int16_t(kFirstLine + i * kLineHeight));
        DrawString(ToolboxText(lines[i]));
    }
    RGBForeColor(&black);
}

void CStartupScreen::ShowText(const std::string& text, const std::string& below) {
    lines[0] = text;
    lines[1] = below;
    if (!window) return;
    Draw();
    host::PresentScreen(true);
}

void CStartupScreen::UpdateWindows() const {
    for (EventRecord event; GetNextEvent(updateMask, &event);) {
        const auto changed = reinterpret_cast<WindowPtr>(event.message);
        if (CWindow* other = WindowObject(changed)) {
            other->Update();
            continue;
        }
        BeginUpdate(changed);
        if (changed == window) Draw();
        EndUpdate(changed);
    }
}

void CStartupScreen::Wait(bool timed) {
    const uint32_t start = TickCount();
    EventRecord event;
    while (!AreRequestsWaiting() &&
           !WaitNextEvent(mDownMask | keyDownMask, &event, timed ? 0 : kTicksOfPass, nullptr)) {
        UpdateWindows();
        if (!timed) continue;
        if (TickCount() - start >= kMostTicks) return;
        Delay(1, nullptr);
    }
}

void CStartupScreen::Dispose() {
    if (window) DisposeWindow(std::exchange(window, nullptr));
    ForceNextPrepare();
}
