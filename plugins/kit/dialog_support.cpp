#include "plugins/kit/dialog_support.h"

#include <charconv>
#include <cstring>

#include "macshim/files/paths_and_volumes.h"
#include "macshim/memory/memory_manager.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/utilities/system.h"

namespace {

struct Item {
    Item(DialogPtr dialog, int number) { GetDialogItem(dialog, int16_t(number), &type, &handle, &box); }

    int16_t type = 0;
    Handle handle = nullptr;
    Rect box;
};

Rect MainScreen() {
    Rect main, other;
    bool hasOther = false;
    GetScreenBounds(&main, &other, &hasOther);
    return main;
}

// Digits and blanks, with minus signs before the first digit.
std::optional<int16_t> NumberIn(std::string text) {
    std::erase(text, ' ');
    const size_t signs = std::min(text.find_first_not_of('-'), text.size());
    const char* const last = text.data() + text.size();
    int16_t number = 0;
    const auto [end, error] = std::from_chars(text.data() + (signs ? signs - 1 : 0), last, number);
    if (error != std::errc() || end != last) return std::nullopt;
    return number;
}

}  // namespace

void GetScreenBounds(Rect* main, Rect* other, bool* hasOther) {
    *hasOther = false;
    for (GDHandle device = GetDeviceList(); device; device = GetNextDevice(device)) {
        const bool isMain = device == GetMainDevice();
        *(isMain ? main : other) = (*device)->gdRect;
        *hasOther |= !isMain;
    }
}

DialogPtr NewDialogAtPercent(int16_t id, void* storage, WindowPtr behind, int16_t percent) {
    const DialogPtr dialog = GetNewDialog(id, storage, behind);
    if (!dialog) return nullptr;
    const Rect screen = MainScreen(), own = dialog->portRect;
    const int top = screen.top + GetMBarHeight();
    const int freeWidth = screen.right - screen.left - (own.right - own.left);
    const int freeHeight = screen.bottom - top - (own.bottom - own.top);
    MoveWindow(dialog, int16_t(screen.left + freeWidth / 2), int16_t(top + freeHeight * percent / 100), true);
    return dialog;
}

DialogPtr NewDialogCentred(int16_t id, void* storage, WindowPtr behind) {
    return NewDialogAtPercent(id, storage, behind, 50);
}

void CentreAlert(int16_t id) {
    const Handle alert = GetResource('ALRT', id);
    if (!alert || !*alert || GetHandleSize(alert) < Size(sizeof(Rect))) return;
    Rect place;
    std::memcpy(&place, *alert, sizeof place);
    const Rect screen = MainScreen();
    const int freeWidth = screen.right - screen.left - (place.right - place.left);
    const int freeHeight = screen.bottom - screen.top - (place.bottom - place.top);
    OffsetRect(&place, int16_t(screen.left + freeWidth / 2 - place.left),
               int16_t(screen.top + freeHeight / 3 - place.top));
    std::memcpy(*alert, &place, sizeof place);
}

bool DragDialogEvent(const EventRecord& event, DialogPtr dialog) {
    WindowPtr window = nullptr;
    if (event.what == mouseDown && FindWindow(event.where, &window) == inDrag) {
        if (window == dialog) {
            const Rect screen = MainScreen();
            DragWindow(dialog, event.where, &screen);
            DrawDefaultButtonOutline(dialog, 0);
        } else {
            SysBeep(1);
        }
    }
    if (dialog != FrontWindow() || !dialog->hilited) SelectWindow(dialog);
    return true;
}

void SetForeColorHex(uint32_t colour) {
    const auto part = [&](int shift) { return uint16_t((colour >> shift & 0xFF) * 0x101); };
    const RGBColor wide = {part(16), part(8), part(0)};
    RGBForeColor(&wide);
}

void DrawTitledFrame(DialogPtr dialog, const Rect& frame, int16_t item) {
    SetPort(dialog);
    SetForeColorHex(0);
    FrameRect(&frame);
    Str255 title = {};
    GetDialogItemText(Item(dialog, item + 1).handle, title);
    const Rect gap = {int16_t(frame.top - 6), int16_t(frame.left + 6), int16_t(frame.top + 6),
                      int16_t(frame.left + 12 + StringWidth(title))};
    EraseRect(&gap);
    MoveTo(int16_t(frame.left + 9), int16_t(frame.top + 4));
    DrawString(title);
}

void DrawTitledFrameItem(DialogPtr dialog, int16_t item) {
    DrawTitledFrame(dialog, Item(dialog, item).box, item);
}

void DrawDefaultButtonOutline(DialogPtr dialog, int16_t) {
    constexpr int16_t kThickness = 3, kDistance = 4, kRounding = 16;
    Item button(dialog, 1);
    if (button.type != ctrlItem + btnCtrl) return;
    SetPort(dialog);
    PenSize(kThickness, kThickness);
    InsetRect(&button.box, -kDistance, -kDistance);
    FrameRoundRect(&button.box, kRounding, kRounding);
    PenNormal();
}

bool GetNumericItem(Handle item, int16_t* number, int16_t minimum, int16_t maximum) {
    Str255 text = {};
    GetDialogItemText(item, text);
    const std::optional<int16_t> value = NumberIn(std::string(TextOf(text)));
    const bool hasRange = minimum <= maximum;
    if (value && (!hasRange || (*value >= minimum && *value <= maximum))) {
        *number = *value;
        return true;
    }
    if (hasRange) SysBeep(3);
    return false;
}

void SetNumericItem(Handle item, int16_t number) {
    Str255 text;
    CopyName(std::to_string(number), text);
    SetDialogItemText(item, text);
}
