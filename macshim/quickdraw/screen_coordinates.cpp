#include "macshim/quickdraw/screen_coordinates.h"

#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/ports.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/regions.h"
#include "macshim/quickdraw/shapes.h"
#include "macshim/session.h"
#include "platform/ui.h"

namespace {

// How the screen port stood before a window's context was lent to it. One loan at a time.
struct Loan {
    GrafPtr port = nullptr;
    host::HDC screenDC = nullptr;
    host::HWND screenWindow = nullptr;
    Rect screenRect;
    host::HGDIOBJ font = nullptr;
    host::UINT align = 0;
} loan;
int loans = 0;

Point ClientOrigin(host::HWND window) {
    host::POINT origin;
    if (window) host::ClientToScreen(window, &origin);
    return {int16_t(origin.y), int16_t(origin.x)};
}

}  // namespace

void GlobalToLocal(Point* pt) {
    SubPt(ClientOrigin(current.record->window), pt);
    *pt = MapPointToLocal(*pt);
}

void LocalToGlobal(Point* pt) {
    *pt = MapPointToDevice(*pt);
    AddPt(ClientOrigin(current.record->window), pt);
}

void MSH_ScreenToLocal(Point* pt) {
    SubPt(ClientOrigin(session.frameWindow), pt);
    GlobalToLocal(pt);
}

void MSH_LocalToScreen(Point* pt) {
    LocalToGlobal(pt);
    AddPt(ClientOrigin(session.frameWindow), pt);
}

void ScrollRect(const Rect* r, int16_t dh, int16_t dv, RgnHandle uncovered) {
    const host::RECT scroll = MapRectToDevice(ToRECT(*r));
    const Point by = current.record->mapping.scaled ? MapSizeToDevice({dv, dh}) : Point{dv, dh};
    const host::HRGN unknown = host::CreateRectRgn(0, 0, 0, 0);
    host::ScrollDC(current.dc, by.h, by.v, &scroll, &scroll, unknown, nullptr);
    if (!uncovered) {
        host::DeleteObject(unknown);
        return;
    }
    SetHostRegion(uncovered, unknown);
    MSH_IsRectRgn(uncovered);
    MapRgnToLocal(uncovered);
    if (!librarySettings[kSettingScrollWithoutErase]) EraseRgn(uncovered);
}

host::HWND MSH_SetWMgrPortDC(int32_t on, host::HWND window, host::HDC dc, const Rect* r) {
    PortRecord& screen = *RecordOf(&ScreenPort);
    if (!on) {
        if (loans == 0) return nullptr;
        --loans;
        ReleasePortObjects(screen);
        ScreenPort.portRect = loan.screenRect;
        screen.dc = loan.screenDC, screen.window = loan.screenWindow;
        SetPort(loan.port);
        if (dc) {
            host::SelectObject(dc, loan.font);
            host::SetTextAlign(dc, loan.align);
        }
        return window;
    }
    if (!window) {
        // One pixel inside the rectangle's corner, from wherever the context's own origin lies.
        window = host::WindowFromDC(dc);
        if (!window) window = host::WindowFromPoint({r->left + 1, r->top + 1});
    }
    if (loans++ == 0) {
        loan = {current.port, screen.dc, screen.window, ScreenPort.portRect};
        loan.font = host::GetCurrentObject(dc, host::ObjectKind::Font);
        loan.align = host::SetTextAlign(dc, host::TA_BASELINE);
    }
    screen.dc = dc, screen.window = window, screen.textDirty = true;
    SetPort(&ScreenPort);
    ScreenPort.portRect = *r;
    DropPortBrushes();
    return window;
}
