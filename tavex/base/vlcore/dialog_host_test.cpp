#include "tavex/base/vlcore/PublicAPI/dialog_host.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/clipboard.h"
#include "tavex/base/vlcore/PublicAPI/memory.h"
#include "tavex/base/vlcore/platform_state.h"

using testing::ElementsAre;

namespace {

using host::HWND;

// A host with some windows that write down what they hear.
class DialogHost : public testing::Test {
  protected:
    DialogHost() {
        VLCoreOpen(nullptr, false);
        VLAllocSlot(TVLDialogHost::kSlot);
        VLSetSlotData(TVLDialogHost::kSlot, dialogs.get());
        host::SetScreenSize(800, 600);
        const host::WNDCLASSA description = {.lpfnWndProc = host::DefWindowProc, .lpszClassName = "DialogTestFrame"};
        host::RegisterClassA(&description);
        frame = host::CreateWindowExA(0, "DialogTestFrame", "", host::WS_OVERLAPPEDWINDOW, 0, 0, 0, 0, nullptr, nullptr,
                                      nullptr, nullptr);
    }
    ~DialogHost() override {
        dialogs.reset();
        VLSetSlotData(TVLDialogHost::kSlot, nullptr);
        host::DestroyWindow(frame);
        VLFreeSlot(TVLDialogHost::kSlot);
        VLCoreClose();
    }

    HWND Open(const std::string& name, HWND parent = nullptr, std::optional<VLDialogEntry::Listener> listener = {}) {
        const HWND window = dialogs->OpenDialogWindow(frame, 100, 80, 200, 120, TVLDialogHost::kTitle);
        EXPECT_TRUE(window);
        const auto callback = [this, name](VLEventKind kind, VLDialogEvent& event) {
            heard.push_back(name + " " + std::to_string(kind));
            last = event;
            return answer;
        };
        EXPECT_TRUE(dialogs->Register(
            {.window = window, .parentWindow = parent, .eventCallback = callback, .listener = listener}));
        return window;
    }
    intptr_t Send(HWND window, host::UINT message, host::WPARAM wParam = 0, host::LPARAM lParam = 0) {
        heard.clear();
        return host::SendMessage(window, message, wParam, lParam);
    }

    std::unique_ptr<TVLDialogHost> dialogs = std::make_unique<TVLDialogHost>();
    HWND frame = nullptr;
    std::vector<std::string> heard;
    VLDialogEvent last;
    bool answer = true;
};

TEST_F(DialogHost, WindowsHearEvents) {
    const HWND window = Open("A");
    TVLRect client;
    ASSERT_TRUE(VLGetWindowBounds(window, false, client));
    EXPECT_EQ(client, TVLRect(0, 0, 200, 120));

    Send(window, host::WM_LBUTTONDOWN, host::MK_CONTROL, host::MakeLong(30, 40));
    EXPECT_THAT(heard, ElementsAre("A 13"));
    EXPECT_EQ(last.event.x, 30);
    EXPECT_EQ(last.event.y, 40);
    EXPECT_TRUE(last.event.commandDown);
    EXPECT_FALSE(last.event.shiftDown);

    host::RECT proposed = {50, 50, 400, 300};
    Send(window, host::WM_SIZING, host::WMSZ_RIGHT, reinterpret_cast<host::LPARAM>(&proposed));
    EXPECT_EQ(proposed, host::RECT(50, 50, 400, 300)) << "the client area and the whole window belong together";
    EXPECT_LT(last.clientRect.Height(), 250);

    const auto dropped = host::MakeDroppedFiles({5, 6}, {"C:\\a.obj", "C:\\" + std::string(300, 'x'), "C:\\b.obj"});
    Send(window, host::WM_DROPFILES, reinterpret_cast<host::WPARAM>(dropped));
    EXPECT_EQ(last.dropPoint, TVLPoint(5, 6));
    ASSERT_EQ(last.droppedFiles.size(), 3u);
    EXPECT_EQ(last.droppedFiles[1].Text(), "");
    EXPECT_EQ(last.droppedFiles[2].Text(), "C:\\b.obj");
}

TEST_F(DialogHost, ListenersHearOfOtherWindows) {
    const HWND window = Open("A"), other = Open("B");
    Open("all", nullptr, VLDialogEntry::Listener{.targetWindow = window});
    const HWND timers = Open("timers", nullptr, VLDialogEntry::Listener{.timerOnly = true});
    Send(window, host::WM_TIMER, 1);
    EXPECT_THAT(heard, ElementsAre("all 2", "timers 2", "A 22", "all 3", "timers 3"));
    Send(window, host::WM_RBUTTONUP);
    EXPECT_THAT(heard, ElementsAre("all 2", "A 16", "all 3"));
    EXPECT_TRUE(dialogs->RemoveListener(timers));
    EXPECT_FALSE(dialogs->RemoveListener(timers));
    Send(other, host::WM_TIMER, 1);
    EXPECT_THAT(heard, ElementsAre("B 22"));
}

TEST_F(DialogHost, ClosedWindowsAreForgottenWithTheirChildren) {
    const HWND window = Open("A"), child = Open("B", window), grandchild = Open("C", child);
    Send(window, host::WM_CLOSE);
    EXPECT_TRUE(dialogs->Find(window)) << "the callback has dealt with it";

    answer = false;
    Send(window, host::WM_CLOSE);
    EXPECT_THAT(heard, ElementsAre("A 5", "C 6", "B 6", "A 6"));
    EXPECT_EQ(dialogs->Count(), 0u);
    EXPECT_FALSE(dialogs->Find(grandchild));
    EXPECT_FALSE(dialogs->Unregister(window));
}

}  // namespace
