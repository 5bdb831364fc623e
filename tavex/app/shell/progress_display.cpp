#include "tavex/app/shell/progress_display.h"

#include "macshim/toolboxui/toolboxui.h"
#include "tavex/render/image/cancel_check.h"
#include "tavex/ui/panes/status_bar.h"

namespace {

std::unique_ptr<CTavexStatusBar> display;
int32_t reached = 0;
bool isCancelled = false;

}  // namespace

uint32_t BeginProgress(const std::string& message) {
    isCancelled = false;
    reached = 0;
    display = std::make_unique<CTavexStatusBar>(nullptr);
    display->SetText(message);
    return TickCount();
}

bool UpdateProgress(int32_t value) {
    constexpr float kAll = 65535;
    if (CheckCancel()) return true;
    if (!display || value <= reached) return false;
    reached = value;
    display->SetProgress(float(value) / kAll);
    return false;
}

void EndProgress() {
    display = nullptr;
}

bool CheckCancel() {
    return isCancelled = isCancelled || UserCancelled();
}
