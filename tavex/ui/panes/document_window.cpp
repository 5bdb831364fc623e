#include "tavex/ui/panes/document_window.h"

#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"

void CConstrainedWindow::SetBarHeight(int32_t height) {
    barHeight = height;
    aspect = ViewAspect();
}

float CConstrainedWindow::ViewAspect() const {
    const LongRect frame = GetFrame();
    return float(std::max(frame.right, 1)) / float(std::max(frame.bottom - barHeight, 1));
}

void CConstrainedWindow::SetConstrainProportions(bool on) {
    constrained = on;
    aspect = ViewAspect();
}

// The side that was changed more leads, the other one follows.
void CConstrainedWindow::ChangeSize(int32_t width, int32_t height) {
    if (sizeLocked) return;
    if (constrained) {
        const LongRect now = GetFrame();
        if (std::abs(width - now.right) >= std::abs(height - now.bottom)) {
            height = barHeight + int32_t(std::lround(float(width) / aspect));
        } else {
            width = int32_t(std::lround(float(height - barHeight) * aspect));
        }
    }
    CWindow::ChangeSize(width, height);
}

void CConstrainedWindow::FitToScreen() {
    constexpr int32_t kTitle = 20;
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    const int32_t top = std::max<int32_t>(screen.top, GetMBarHeight()) + kTitle;
    const LongRect frame = GetFrame();
    const int32_t width = std::min<int32_t>(frame.right, screen.right - screen.left);
    const int32_t height = std::min<int32_t>(frame.bottom, screen.bottom - top);
    const Rect bounds = GetBounds();
    Move(std::clamp<int32_t>(bounds.left, screen.left, std::max<int32_t>(screen.left, screen.right - width)),
         std::clamp<int32_t>(bounds.top, top, std::max(top, screen.bottom - height)));
    if (width != frame.right || height != frame.bottom) ChangeSize(width, height);
}
