// Buttons, check boxes, radio buttons and scroll bars, drawn by the host's theme in the port of their window.
//
// A control's rectangle counts from the port's origin as it stands at the call, so that panes with an origin of their
// own can hold controls.
#include "macshim/resources/resource_manager.h"
#include "macshim/toolboxui/appearance.h"
#include "macshim/toolboxui/internal.h"
#include "platform/clock.h"
#include "platform/ui/theme.h"

namespace {

constexpr int16_t kSilentControl = 257 * 16;  // its definition draws nothing and is never hit
constexpr uint8_t kDisabled = 255;

bool IsScrollBar(const ControlRecord& control) {
    return (control.procID & ~useWFont) == scrollBarProc;
}
bool IsSilent(const ControlRecord& control) {
    return control.procID >= kSilentControl;
}

constexpr int kEnd = 3;  // between a scroll bar's thumb and its ends

// Where the thumb lies along the bar, from its upper or left end.
struct Thumb {
    int from = 0, to = 0, room = 0;  // room: how far it can go
    bool vertical = true;
};

Thumb ThumbOf(const ControlRecord& control) {
    const Rect& r = control.contrlRect;
    Thumb thumb;
    thumb.vertical = Height(r) >= Width(r);
    constexpr int kShortest = 24;
    const int track = std::max(Width(r), Height(r)) - 2 * kEnd, range = control.contrlMax - control.contrlMin;
    if (range <= 0 || track <= kShortest) return thumb;
    // Classic scroll bars don't say how much is visible: a long range has a short thumb.
    const int length = std::clamp(track * track / (track + range), kShortest, track * 4 / 5);
    thumb.room = track - length;
    thumb.from = kEnd + host::MulDiv(thumb.room, control.contrlValue - control.contrlMin, range);
    thumb.to = thumb.from + length;
    return thumb;
}

int Along(const ControlRecord& control, Point local) {
    const Rect& r = control.contrlRect;
    return Height(r) >= Width(r) ? local.v - r.top : local.h - r.left;
}

void Redraw(ControlHandle control) {
    if ((*control)->contrlVis) Draw1Control(control);
}

void DragThumb(ControlHandle control, Point start, ControlActionProc action) {
    const Thumb first = ThumbOf(**control);
    const int16_t before = (*control)->contrlValue;
    const int range = (*control)->contrlMax - (*control)->contrlMin, grip = Along(**control, start) - first.from;
    for (bool isDown = true; isDown;) {
        isDown = StillDown();  // the place where the button goes up still counts
        Point place;
        GetMouse(&place);
        // Far away from the bar the thumb goes back to where it was.
        constexpr int16_t kReach = 120;
        Rect reach = (*control)->contrlRect;
        InsetRect(&reach, -kReach, -kReach);
        const int offset = std::clamp(Along(**control, place) - grip - kEnd, 0, first.room);
        const int16_t value =
            Contains(reach, place)
                ? int16_t((*control)->contrlMin + host::MulDiv(range, offset, std::max(1, first.room)))
                : before;
        if (value == (*control)->contrlValue) continue;
        SetControlValue(control, value);
        if (action) action(control, inThumb);
    }
}

}  // namespace

ControlHandle NewControl(WindowPtr window, const Rect* bounds, ConstStringPtr title, Boolean visible, int16_t value,
                         int16_t minimum, int16_t maximum, int16_t procID, intptr_t refCon) {
    const auto control = reinterpret_cast<ControlHandle>(NewHandleClear(sizeof(ControlRecord)));
    if (!control) return nullptr;
    ControlRecord& record = *new (*control) ControlRecord;
    record.contrlOwner = window;
    record.contrlRect = *bounds;
    record.contrlVis = visible ? 255 : 0;
    record.contrlMin = minimum;
    record.contrlMax = std::max(minimum, maximum);
    record.contrlValue = std::clamp(value, record.contrlMin, record.contrlMax);
    record.procID = procID;
    record.contrlRfCon = refCon;
    CopyText(TextIn(title), record.contrlTitle);
    record.nextControl = std::exchange(window->controlList, control);
    if (visible && window->visible) Draw1Control(control);
    return control;
}

ControlHandle GetNewControl(int16_t id, WindowPtr window) {
    const Handle data = GetResource('CNTL', id);
    constexpr Size kTitle = 22;
    if (!data || !*data || GetHandleSize(data) < kTitle) return nullptr;
    int16_t words[11];
    std::memcpy(words, *data, sizeof words);
    int32_t refCon;
    std::memcpy(&refCon, *data + 18, sizeof refCon);
    Str255 title = {};
    if (const Size rest = GetHandleSize(data) - kTitle - 1; rest >= 0) {
        CopyText({*data + kTitle + 1, size_t(std::min<Size>(uint8_t((*data)[kTitle]), rest))}, title);
    }
    const Rect bounds{words[0], words[1], words[2], words[3]};
    return NewControl(window, &bounds, title, (*data)[10], words[4], words[7], words[6], words[8], refCon);
}

void DisposeControl(ControlHandle control) {
    if (!IsHandle(control)) return;
    const WindowPtr window = (*control)->contrlOwner;
    for (ControlHandle* link = &window->controlList; *link; link = &(**link)->nextControl) {
        if (*link != control) continue;
        *link = (*control)->nextControl;
        break;
    }
    DisposeHandle(reinterpret_cast<Handle>(control));
}

void KillControls(WindowPtr window) {
    while (window->controlList) DisposeControl(window->controlList);
}

// ---- Drawing ------------------------------------------------------------------------------------------------------

void Draw1Control(ControlHandle control) {
    const ControlRecord& record = **control;
    if (!record.contrlVis || IsSilent(record) || !record.contrlOwner->visible) return;
    const InPort port(record.contrlOwner);
    EraseRect(&record.contrlRect);
    const host::HDC dc = PortContext();
    const host::RECT place = OnDevice(record.contrlRect);
    const std::string title = WindowsText(TextIn(record.contrlTitle));
    // Scripts press buttons by their titles. Dialogs note all their items themselves.
    if (!title.empty() && record.contrlOwner->windowKind != dialogKind)
        host::HostNoteText(MSH_GethWnd(record.contrlOwner), title, place);
    const host::look::ControlState state{.pressed = record.contrlHilite && record.contrlHilite < kTakesKeys,
                                         .on = record.contrlValue != 0,
                                         .disabled = record.contrlHilite == kDisabled,
                                         .focused = record.contrlHilite == kTakesKeys};
    switch (record.procID & ~useWFont) {
        case pushButProc:
            host::look::DrawButtonFace(dc, place, title, {.pressed = state.pressed, .disabled = state.disabled});
            break;
        case checkBoxProc: host::look::DrawCheck(dc, place, title, state); break;
        case radioButProc: host::look::DrawRadio(dc, place, title, state); break;
        case scrollBarProc: {
            const Thumb thumb = ThumbOf(record);
            const int start = thumb.vertical ? place.top : place.left;
            const bool empty = thumb.from == thumb.to;
            host::look::DrawScrollBar(dc, place, empty ? 0 : start + thumb.from, empty ? 0 : start + thumb.to,
                                      {.pressed = record.contrlHilite == inThumb, .disabled = state.disabled});
            break;
        }
    }
}

void DrawControls(WindowPtr window) {
    std::vector<ControlHandle> controls;  // the first one made is drawn first
    for (ControlHandle control = window->controlList; control; control = (*control)->nextControl)
        controls.push_back(control);
    std::for_each(controls.rbegin(), controls.rend(), Draw1Control);
}

void UpdateControls(WindowPtr window, RgnHandle region) {
    for (ControlHandle control = window->controlList; control; control = (*control)->nextControl) {
        if (RectInRgn(&(*control)->contrlRect, region)) Draw1Control(control);
    }
}

void ShowControl(ControlHandle control) {
    if ((*control)->contrlVis) return;
    (*control)->contrlVis = 255;
    Draw1Control(control);
}

void HideControl(ControlHandle control) {
    if (!(*control)->contrlVis) return;
    (*control)->contrlVis = 0;
    const InPort port((*control)->contrlOwner);
    EraseRect(&(*control)->contrlRect);
    InvalRect(&(*control)->contrlRect);
}

static void Place(ControlHandle control, const Rect& place) {
    if (place == (*control)->contrlRect) return;
    const bool visible = (*control)->contrlVis;
    HideControl(control);
    (*control)->contrlRect = place;
    if (visible) ShowControl(control);
}
void MoveControl(ControlHandle control, int16_t h, int16_t v) {
    const Rect& r = (*control)->contrlRect;
    Place(control, {v, h, int16_t(v + Height(r)), int16_t(h + Width(r))});
}
void SizeControl(ControlHandle control, int16_t width, int16_t height) {
    const Rect& r = (*control)->contrlRect;
    Place(control, {r.top, r.left, int16_t(r.top + height), int16_t(r.left + width)});
}

void HiliteControl(ControlHandle control, int16_t state) {
    if ((*control)->contrlHilite == uint8_t(state)) return;
    (*control)->contrlHilite = uint8_t(state);
    Redraw(control);
}

// ---- Values -------------------------------------------------------------------------------------------------------

int16_t GetControlValue(ControlHandle control) {
    return (*control)->contrlValue;
}
int16_t GetControlMinimum(ControlHandle control) {
    return (*control)->contrlMin;
}
int16_t GetControlMaximum(ControlHandle control) {
    return (*control)->contrlMax;
}

void SetControlValue(ControlHandle control, int16_t value) {
    ControlRecord& record = **control;
    value = std::clamp(value, record.contrlMin, std::max(record.contrlMin, record.contrlMax));
    if (std::exchange(record.contrlValue, value) != value) Redraw(control);
}
void SetControlMinimum(ControlHandle control, int16_t value) {
    if (std::exchange((*control)->contrlMin, value) == value) return;
    (*control)->contrlValue = std::max((*control)->contrlValue, value);
    Redraw(control);
}
void SetControlMaximum(ControlHandle control, int16_t value) {
    if (std::exchange((*control)->contrlMax, value) == value) return;
    (*control)->contrlValue = std::max((*control)->contrlMin, std::min((*control)->contrlValue, value));
    Redraw(control);
}
void SetControlTitle(ControlHandle control, ConstStringPtr title) {
    CopyText(TextIn(title), (*control)->contrlTitle);
    Redraw(control);
}
void GetControlTitle(ControlHandle control, StringPtr title) {
    CopyText(TextIn((*control)->contrlTitle), title);
}
intptr_t GetControlReference(ControlHandle control) {
    return (*control)->contrlRfCon;
}
void SetControlReference(ControlHandle control, intptr_t value) {
    (*control)->contrlRfCon = value;
}
void SetControlAction(ControlHandle control, ControlActionProc action) {
    (*control)->contrlAction = action;
}

// ---- The mouse ----------------------------------------------------------------------------------------------------

int16_t TestControl(ControlHandle control, Point local) {
    const ControlRecord& record = **control;
    if (!record.contrlVis || record.contrlHilite == kDisabled || IsSilent(record) ||
        !Contains(record.contrlRect, local))
        return 0;
    if (!IsScrollBar(record)) return (record.procID & ~useWFont) == pushButProc ? inButton : inCheckBox;
    const Thumb thumb = ThumbOf(record);
    if (thumb.from == thumb.to) return 0;
    const int place = Along(record, local);
    return place < thumb.from ? inPageUp : place >= thumb.to ? inPageDown : inThumb;
}

int16_t FindControl(Point local, WindowPtr window, ControlHandle* found) {
    *found = nullptr;
    for (ControlHandle control = window->controlList; control; control = (*control)->nextControl) {
        if (const int16_t part = TestControl(control, local)) {
            *found = control;
            return part;
        }
    }
    return 0;
}

int16_t TrackControl(ControlHandle control, Point start, ControlActionProc action) {
    const InPort port((*control)->contrlOwner);
    const int16_t part = TestControl(control, start);
    if (!part) return 0;
    if (action == reinterpret_cast<ControlActionProc>(-1)) action = (*control)->contrlAction;
    HiliteControl(control, part);
    bool inside = true;
    if (part == inThumb) {
        DragThumb(control, start, action);
    } else {
        // Held down, a part repeats: after a while, then quickly.
        constexpr uint32_t kFirst = 16, kNext = 3;
        uint32_t due = TickCount();
        uint32_t pause = kFirst;
        do {
            Point place;
            GetMouse(&place);
            inside = TestControl(control, place) == part;
            HiliteControl(control, inside ? part : int16_t(0));
            if (action && inside && int32_t(TickCount() - due) >= 0) {
                action(control, part);
                due = TickCount() + std::exchange(pause, kNext);
            }
        } while (StillDown());
    }
    HiliteControl(control, 0);
    return inside ? part : int16_t(0);
}
