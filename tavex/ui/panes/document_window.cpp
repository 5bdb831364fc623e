#include "tavex/ui/panes/document_window.h"

#include "classlib/desktop.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"

void CConstrainedWindow::SetMargin(LongPt beside) {
    constexpr int32_t kLeastSide = 16;
    margin = beside;
    sizeLimits = {ToShort(kLeastSide + margin.v), ToShort(kLeastSide + margin.h), 32000, 32000};
}

float CConstrainedWindow::ViewAspect() const {
    const LongRect frame = GetFrame();
    return float(std::max(frame.right - margin.h, 1)) / float(std::max(frame.bottom - margin.v, 1));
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
            height = margin.v + int32_t(std::lround(float(width - margin.h) / aspect));
        } else {
            width = margin.h + int32_t(std::lround(float(height - margin.v) * aspect));
        }
    }
    CWindow::ChangeSize(width, height);
}

// A smaller view than the old room had space for was asked for: it keeps its size.
void CConstrainedWindow::SetRoom(const Rect& area, int32_t middle) {
    const bool filled = FillsRoom(), zoomed = IsZoomed();
    room = area;
    roomMiddle = middle;
    screen = {};
    if (EmptyRect(&room)) return;
    if (zoomed) return FillZoomedState();
    if (filled) return ScaleIntoRoom();
    FitToScreen();
    CentreInRoom();
}

// Without a room the view can be scrolled, but no part of the screen is larger.
LongPt CConstrainedWindow::LargestView() const {
    constexpr int32_t kWindowFrame = 15;
    if (!EmptyRect(&room)) return LongPt{room.bottom - room.top, room.right - room.left} - margin;
    const Rect whole = (*GetGrayRgn())->rgnBBox;
    return {whole.bottom - kWindowFrame, whole.right - kWindowFrame};
}

bool CConstrainedWindow::FillsRoom() const {
    constexpr int32_t kSpare = 4;  // left by exact proportions
    const LongRect frame = GetFrame(), area = ToLong(room);
    return !EmptyRect(&room) && (area.Width() - frame.right < kSpare || area.Height() - frame.bottom < kSpare);
}

// A view of about 4 : 3 has exactly these proportions afterwards, so that images come out in the usual sizes.
void CConstrainedWindow::ScaleIntoRoom() {
    constexpr float kUsual = 4.0f / 3, kTolerance = 0.004f;
    const int32_t across = room.right - room.left, down = room.bottom - room.top;
    const float shape = ViewAspect();
    int32_t width = std::min(across, int32_t(std::lround(float(down) * shape)));
    int32_t height = std::min(down, int32_t(std::lround(float(width) / shape)));
    if (std::abs(shape - kUsual) < kTolerance) {
        const int32_t unit = std::min(across / 4, down / 3);
        width = 4 * unit;
        height = 3 * unit;
    }
    if (!sizeLocked) CWindow::ChangeSize(width, height);
    CentreInRoom();
}

int32_t CConstrainedWindow::LeftInRoom(int32_t width) const {
    return std::clamp<int32_t>(roomMiddle - width / 2, room.left, std::max<int32_t>(room.left, room.right - width));
}

void CConstrainedWindow::CentreInRoom() {
    if (EmptyRect(&room)) return;
    const LongRect frame = GetFrame();
    Move(LeftInRoom(frame.right), room.top + std::max(room.bottom - room.top - frame.bottom, 0) / 2);
}

// Without what palettes at the right edge cover, where the boxes in its title are.
Rect CConstrainedWindow::FreeScreen() const {
    constexpr int16_t kGap = 4;
    const Rect whole = CWindow::ZoomedState();
    Rect free = whole;
    for (const CWindow* palette : gDesktop->floatingWindows) {
        const Rect place = palette->GetBounds();
        const bool isAtEdge = whole.right - place.right < (place.right - place.left) / 2;
        if (palette->IsVisible() && isAtEdge && place.left > (whole.left + whole.right) / 2)
            free.right = std::min<int16_t>(free.right, place.left - kGap);
    }
    return free;
}

// The largest size within another one that its proportions allow.
LongPt CConstrainedWindow::SizeWithin(LongPt size) const {
    if (!constrained) return size;
    const LongPt view = size - margin;
    const int32_t width = std::min(view.h, int32_t(std::lround(float(view.v) * aspect)));
    return margin + LongPt{std::min(view.v, int32_t(std::lround(float(width) / aspect))), width};
}

Rect CConstrainedWindow::ZoomedState() const {
    const LongRect area = ToLong(EmptyRect(&room) ? FreeScreen() : room);
    const LongPt size = SizeWithin({area.Height(), area.Width()});
    const int32_t top = area.top + (area.Height() - size.v) / 2;
    const int32_t left = EmptyRect(&room) ? area.left + (area.Width() - size.h) / 2 : LeftInRoom(size.h);
    return ToRect({top, left, top + size.v, left + size.h});
}

void CConstrainedWindow::Zoom(int16_t part) {
    if (sizeLocked) return;
    CWindow::Zoom(part);
    FitToScreen();  // which may have become smaller
}

void CConstrainedWindow::RestoreIfMaximized() {
    if (IsZoomed()) Zoom(0);
}

void CConstrainedWindow::LeaveToPalettes() {
    if (IsZoomed()) FillZoomedState();
}

// It comes back to its place when there is room for it again.
void CConstrainedWindow::FollowScreen() {
    const Rect now = (*GetGrayRgn())->rgnBBox, before = std::exchange(screen, now);
    if (EmptyRect(&before) || before == now) return;
    if (IsZoomed()) return FillZoomedState();
    if (GetBounds() != fittedBounds) wantedBounds = GetBounds();
    const LongRect wanted = ToLong(wantedBounds), free = ToLong(FreeScreen());
    const LongPt size = SizeWithin({std::min(wanted.Height(), free.Height()), std::min(wanted.Width(), free.Width())});
    Move(std::clamp(wanted.left, free.left, free.right - size.h),
         std::clamp(wanted.top, free.top, std::max(free.top, free.bottom - size.v)));
    ChangeSize(size.h, size.v);
    fittedBounds = GetBounds();
}

void CConstrainedWindow::FitToScreen() {
    if (!EmptyRect(&room)) {
        const LongRect bounds = ToLong(GetBounds()), area = ToLong(room);
        if (bounds.Width() > area.Width() || bounds.Height() > area.Height()) return ScaleIntoRoom();
        return bounds.Common(area) == bounds ? void() : CentreInRoom();
    }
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
