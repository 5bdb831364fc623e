#include "tavex/app/shell/event_dispatcher.h"

#include "classlib/dialog.h"
#include "classlib/text.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/session.h"
#include "macshim/toolboxui/toolboxui.h"
#include "macshim/utilities/system.h"
#include "platform/locale.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/shell/event_pump.h"
#include "tavex/app/shell/frame_window.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/shell/waiting_requests.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/arrays.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/panes/sketch_pane.h"

namespace {

constexpr int64_t kMemoryForMore = 307200;  // with so much free again, memory counts as there
constexpr int kTurnsToSettle = 3;
constexpr uint32_t kRestingSleep = 60 * 60;  // ticks; whatever happens ends it at once

bool IsPlaying() {
    return gCurrentAnimController && gCurrentAnimController->IsPlaying();
}

// At the frame where playing began, as a key does.
void StopPlaying() {
    if (auto* player = dynamic_cast<TUIAnimController*>(gCurrentAnimController)) player->Stop(true);
}

// The cursor says what a click would do; buttons that are down keep theirs. What waits may be a menu item that has
// covered a button and opens a dialog: the button would stay lit behind it.
void FollowPointer() {
    if (Button() || IsPlaying()) return;
    EventRecord now;
    if (OSEventAvail(mDownMask, &now)) return;
    gDesktop->DispatchCursor(now.where, nullptr);
    InterfaceEvent pointer;
    TranslateInterfaceEvent(now, pointer);
    if (gTavex->document && gTavex->document->mainView) gTavex->document->mainView->EndHoverOutside(pointer);
    CVeskPane::FinishTurn();
}

}  // namespace

bool CEventDispatcher::ProcessEvent() {
    const Restoring nested(depth, depth + 1);
    if (AreRequestsWaiting() && IsPlaying()) return StopPlaying(), true;
    if (AreRequestsWaiting() && depth == 1 && !gDesktop->FrontWindowIsModal()) return ServeWaitingRequests(), true;
    if (gInterfaceManager && gPumping == 0) gInterfaceManager->Idle();
    FollowPointer();
    if (std::exchange(gMemoryFailed, false)) gMemoryFailed = !MemoryAvailable(kMemoryForMore);

    EventRecord event;
    if (GetEvent(event)) {
        idleTurns = 0;
        if (event.what == mouseDown && IsPlaying()) {
            const bool isTaken = gInterfaceManager ? gInterfaceManager->HandleEvent(event)
                                                   : gAnimPalette && gAnimPalette->HandleClickWhilePlaying(event);
            if (isTaken) return true;
            if (WindowPtr under = nullptr; FindWindow(event.where, &under) == inMenuBar) DispatchEvent(event);
            if (IsPlaying()) StopPlaying();
            return true;
        }
        DispatchEvent(event);
    } else if (!IsPlaying()) {
        const uint32_t usualSleep = gSleepTime;
        Idle();
        // Idle turns may leave work for the next ones. Once they have settled, only a blinking caret needs them soon,
        // and what has asked for them.
        const bool isAskedFor = gSleepTime != usualSleep || dynamic_cast<CEditText*>(gGopher);
        if (++idleTurns > kTurnsToSettle && !isAskedFor) gSleepTime = kRestingSleep;
    }
    return true;
}

// Save or Quit while a value is being typed in place: it is taken first, as by a click elsewhere, and the command comes
// after it. False for the commands of the text itself.
static bool EndsEditing(const EventRecord& event) {
    constexpr std::string_view kOfText = "zxcva.";
    constexpr int16_t kEnter = 3;
    const char character = char(event.message);
    auto* editor = dynamic_cast<CDialogDirector*>(gDesktop->currentRegular->Director());
    if (!editor || character <= ' ' || kOfText.find(host::LowerCase(character)) != kOfText.npos) return false;
    editor->DoKeyDown(kEnter, 0, nullptr);
    EvQElPtr again = nullptr;
    if (editor->DismissedBy() && PPostEvent(event.what, event.message, &again) == noErr)
        again->evtQModifiers = event.modifiers;
    return true;
}

void CEventDispatcher::DoKeyEvent(const EventRecord& event) {
    static constexpr struct {
        uint8_t key;
        int32_t command;
    } kEditKeys[] = {{kKeyF1, cmdUndo}, {kKeyF2, cmdCut}, {kKeyF3, cmdCopy}, {kKeyF4, cmdPaste}};

    if (event.what == keyDown && event.modifiers & cmdKey && gDesktop->inPlaceEditing && EndsEditing(event)) return;
    const int code = event.message >> 8 & 0xFF;
    if (event.what == keyDown && !(event.modifiers & cmdKey)) {
        for (const auto& each : kEditKeys) {
            if (each.key != code) continue;
            gBartender->UpdateAllMenus();
            if (gBartender->IsEnabled(each.command)) return gGopher->DoCommand(each.command);
            if (code == kKeyF1) host::PostMessage(session.frameWindow, host::WM_COMMAND, kHelpCommand, 0);
            return;
        }
    }
    CSwitchboard::DoKeyEvent(event);
}

void TUIDesktop::DispatchClick(const EventRecord& event) {
    WindowPtr under = nullptr;
    const int16_t part = FindWindow(event.where, &under);
    if (part == inMenuBar) {
        const int32_t choice = MenuSelect(event.where);
        HiliteMenu(0);
        if (choice) gGopher->DoCommand(gBartender->CommandOf(choice));
        return;
    }
    if (FrontWindowIsModal() && WindowObject(under) != currentRegular) {
        constexpr int16_t kEnter = 3;
        if (inPlaceEditing) return currentRegular->Director()->DoKeyDown(kEnter, 0, &event);
        SysBeep(3);
        return;
    }
    CDesktop::DispatchClick(event);
}

// A click back gives the keys back to a document or picture that was never left.
void TUIDesktop::SelectWindow(CWindow* window) {
    const bool wasCurrent = window == currentRegular || window == currentFloating;
    CDesktop::SelectWindow(window);
    CDirector* director = wasCurrent ? window->Director() : nullptr;
    if (director && director->firstReceiver) director->firstReceiver->BecomeGopher(true);
}

void UpdateMenusNow() {
    if (gBartender) gBartender->UpdateAllMenus();
}

host::HWND ModalWindowHandle() {
    if (!gDesktop || !gDesktop->FrontWindowIsModal()) return nullptr;
    return (*gDesktop->currentRegular->MacWindow()->dataHandle)->window;
}
