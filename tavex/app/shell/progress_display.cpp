#include "tavex/app/shell/progress_display.h"

#include <chrono>

#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/render/image/cancel_check.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/port_keeper.h"

namespace {

constexpr int16_t kDialog = 99, kMarkerItem = 3;
constexpr int32_t kAll = 65535, kLatestToShow = 49151;
using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds kBeforeShown{1500}, kBetweenLooks{50};

bool isPending = false, isCancelled = false;
DialogPtr progressDialog = nullptr;
Clock::time_point started, lastLook;
int32_t reached = 0;

int MarkerOffset() {
    constexpr int kWay = 201, kMargin = 5;
    return kMargin + reached * kWay / (kAll + 1);
}

// A diamond in a frame.
void DrawMarker(DialogPtr dialog, int16_t item) {
    constexpr int kRadius = 3;
    int16_t type = 0;
    Handle procedure = nullptr;
    Rect box;
    GetDialogItem(dialog, item, &type, &procedure, &box);
    EraseRect(&box);
    FrameRect(&box);
    for (int row = -kRadius; row <= kRadius; ++row) {
        const int half = kRadius - std::abs(row), x = box.left + MarkerOffset(), y = box.bottom - kRadius - 2 + row;
        MoveTo(int16_t(x - half), int16_t(y));
        LineTo(int16_t(x + half), int16_t(y));
    }
}

void ShowDisplay() {
    constexpr int kPercentDown = 25;
    isPending = false;
    progressDialog = CenteredDialog(kDialog, nullptr, kInFront, kPercentDown);
    if (!progressDialog) return;
    int16_t type = 0;
    Handle procedure = nullptr;
    Rect box;
    GetDialogItem(progressDialog, kMarkerItem, &type, &procedure, &box);
    SetDialogItem(progressDialog, kMarkerItem, type, reinterpret_cast<Handle>(UserItemProc(DrawMarker)), &box);
    ShowWindow(progressDialog);
}

}  // namespace

uint32_t BeginProgress(const std::string& message) {
    EndProgress();
    isCancelled = false;
    isPending = true;
    reached = 0;
    ParamText(nullptr, nullptr, nullptr, ToolboxText(message));
    started = Clock::now();
    return TickCount();
}

bool UpdateProgress(int32_t value) {
    if (CheckCancel()) return true;
    const int before = MarkerOffset();
    reached = std::clamp(value, reached, kAll);
    const bool isDue = isPending && Clock::now() - started > kBeforeShown && value <= kLatestToShow;
    if (!isDue && (!progressDialog || MarkerOffset() == before)) return false;
    const PortKeeper port;
    if (isDue) ShowDisplay();
    if (!progressDialog) return false;
    BeginUpdate(progressDialog);  // all of it is drawn anyway
    EndUpdate(progressDialog);
    DrawDialog(progressDialog);
    return false;
}

void EndProgress() {
    isPending = false;
    if (!progressDialog) return;
    const PortKeeper port;
    DisposeDialog(std::exchange(progressDialog, nullptr));
}

bool CheckCancel() {
    // Work asks at each of its small steps, and a look at the events is dear.
    if (isCancelled || Clock::now() - lastLook < kBetweenLooks) return isCancelled;
    lastLook = Clock::now();
    return isCancelled = UserCancelled();
}
