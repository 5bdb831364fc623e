// Dialogs made from item lists, the loop in which they are answered, and alerts.
#include "macshim/resources/resource_manager.h"
#include "macshim/toolboxui/internal.h"
#include "macshim/utilities/system.h"
#include "macshim/utilities/trap_patches.h"
#include "platform/ui/theme.h"

namespace {

struct Item {
    int16_t type = userItem;
    Rect box;
    Handle handle = nullptr;  // text, control, icon or picture; a user item's procedure
    bool hidden = false;
    int16_t Kind() const { return int16_t(type & ~itemDisable); }
    bool IsControl() const { return Kind() >= ctrlItem && Kind() < statText; }
    bool Ends() const { return !(type & itemDisable); }
};

struct Dialog {
    WindowPtr window = nullptr;
    std::vector<Item> items;
    int16_t defaultItem = 1;
    int16_t editItem = 0;  // the one that takes the keys
    TEHandle edit = nullptr;
    bool isAlert = false;
    bool defaultIsChosen = false;  // the user has moved it by keys
    std::optional<host::look::Glyph> sign;
};

std::vector<std::unique_ptr<Dialog>> dialogs;
std::string parameters[4];

Dialog* FindDialog(const void* window) {
    for (const auto& dialog : dialogs) {
        if (dialog->window == window) return dialog.get();
    }
    return nullptr;
}

Item* FindItem(DialogPtr window, int16_t number) {
    Dialog* dialog = FindDialog(window);
    return dialog && number >= 1 && size_t(number) <= dialog->items.size() ? &dialog->items[size_t(number) - 1]
                                                                           : nullptr;
}

std::string_view TextOfHandle(Handle text) {
    return text && *text ? std::string_view(*text, size_t(GetHandleSize(text))) : std::string_view();
}

// Texts are put in as they are: a "%" or "^" in them means nothing.
std::string WithParameters(std::string_view text) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '^' && i + 1 < text.size() && text[i + 1] >= '0' && text[i + 1] <= '3') {
            result += parameters[text[++i] - '0'];
        } else {
            result += text[i];
        }
    }
    return result;
}

// ---- Making -------------------------------------------------------------------------------------------------------

void MakeItem(WindowPtr window, Item& item, const ItemTemplate& from) {
    item.type = from.type;
    item.box = from.box;
    switch (item.Kind()) {
        case ctrlItem + btnCtrl:
        case ctrlItem + chkCtrl:
        case ctrlItem + radCtrl: {
            Str255 title;
            CopyText(from.text, title);
            item.handle = reinterpret_cast<Handle>(
                NewControl(window, &item.box, title, true, 0, 0, 1, int16_t(item.Kind() - ctrlItem), 0));
            break;
        }
        case ctrlItem + resCtrl:
            item.handle = reinterpret_cast<Handle>(GetNewControl(from.resourceID, window));
            if (item.handle) (*reinterpret_cast<ControlHandle>(item.handle))->contrlRect = item.box;
            break;
        case statText:
        case editText: PtrToHand(from.text.data(), &item.handle, Size(from.text.size())); break;
        case iconItem: item.handle = GetResource('ICON', from.resourceID); break;
        case picItem: item.handle = GetResource('PICT', from.resourceID); break;
    }
}

void FocusOn(Dialog& dialog, int16_t number);

DialogPtr MakeDialog(void* storage, const Rect& bounds, ConstStringPtr title, bool visible, int16_t procID,
                     WindowPtr behind, bool goAway, intptr_t refCon, const std::vector<ItemTemplate>& items) {
    ++DialogNestingCount;  // the port takes the colours of controls
    SetNextWindowLayer(WindowLayer::Modal);
    const WindowPtr window = NewCWindow(storage, &bounds, title, false, procID, behind, goAway, refCon);
    if (window) {
        window->windowKind = dialogKind;
        dialogs.push_back(std::make_unique<Dialog>());
        Dialog& dialog = *dialogs.back();
        dialog.window = window;
        const InPort port(window);
        const RGBColor back = ColorOf(host::GetSysColor(host::COLOR_BTNFACE)),
                       fore = ColorOf(host::GetSysColor(host::COLOR_BTNTEXT));
        RGBBackColor(&back);
        RGBForeColor(&fore);
        MSH_DialogFontMode(window, true);
        dialog.items.resize(items.size());
        for (size_t i = 0; i < items.size(); ++i) MakeItem(window, dialog.items[i], items[i]);
        for (size_t i = 0; i < items.size() && !dialog.editItem; ++i) {
            if (dialog.items[i].Kind() == editText) FocusOn(dialog, int16_t(i + 1));
        }
        if (visible) ShowWindow(window);
    }
    --DialogNestingCount;
    return window;
}

// Editable texts stand on the ground of a field.
class InField {
  public:
    explicit InField(WindowPtr window) : port(window) {
        GetBackColor(&before);
        const RGBColor ground = ColorOf(host::look::kSunken);
        RGBBackColor(&ground);
    }
    ~InField() { RGBBackColor(&before); }
    InField(const InField&) = delete;

  private:
    InPort port;
    RGBColor before;
};

// ---- Editable texts -----------------------------------------------------------------------------------------------

Rect TextInside(const Rect& box) {
    return {int16_t(box.top + 4), int16_t(box.left + 6), int16_t(box.bottom - 2), int16_t(box.right - 4)};
}

void StoreEdit(Dialog& dialog) {
    const Item* item = FindItem(dialog.window, dialog.editItem);
    if (!item || !dialog.edit) return;
    const Size length = (*dialog.edit)->teLength;
    SetHandleSize(item->handle, length);
    std::memcpy(*item->handle, *(*dialog.edit)->hText, size_t(length));
}

void DropEdit(Dialog& dialog) {
    if (!dialog.edit) return;
    StoreEdit(dialog);
    TEDispose(std::exchange(dialog.edit, nullptr));
    dialog.editItem = 0;
}

void FocusOn(Dialog& dialog, int16_t number) {
    const int16_t before = dialog.editItem;
    DropEdit(dialog);
    const Item* item = FindItem(dialog.window, number);
    if (!item || item->Kind() != editText) return;
    const InField port(dialog.window);
    const Rect inside = TextInside(item->box);
    dialog.editItem = number;
    dialog.edit = TENew(&inside, &inside);
    (*dialog.edit)->crOnly = -1;
    const std::string_view text = TextOfHandle(item->handle);
    TESetText(text.data(), int32_t(text.size()), dialog.edit);
    TESetSelect(0, 32767, dialog.edit);
    TEActivate(dialog.edit);
    for (const int16_t changed : {before, number}) {
        if (const Item* each = FindItem(dialog.window, changed)) InvalRect(&each->box);
    }
}

void FocusNext(Dialog& dialog) {
    const int count = int(dialog.items.size());
    for (int i = 1; i <= count; ++i) {
        const int number = (dialog.editItem - 1 + i) % count + 1;
        if (dialog.items[size_t(number) - 1].Kind() == editText) return FocusOn(dialog, int16_t(number));
    }
}

// ---- Drawing ------------------------------------------------------------------------------------------------------

// The first sentence of an alert says what happens, the rest explains.
void DrawStaticText(const Dialog& dialog, const Item& item) {
    using namespace host::look;
    const std::string text = WindowsText(WithParameters(TextOfHandle(item.handle)));
    const host::RECT box = OnDevice(item.box);
    const size_t split = dialog.isAlert ? FirstSentence(text) : 0;
    int y = box.top;
    const auto draw = [&](std::string_view part, host::COLORREF colour, bool strong) {
        std::string lines(part);
        std::replace(lines.begin(), lines.end(), '\r', '\n');
        lines.erase(0, lines.find_first_not_of(' '));
        if (lines.empty()) return;
        for (const std::string& line : WrapLabel(lines, box.right - box.left, strong)) {
            DrawLabel(PortContext(), {box.left, y, box.right, y + kTextLine}, line, colour, Align::Left,
                      TextSize::Normal, strong);
            y += kTextLine;
        }
    };
    draw(std::string_view(text).substr(0, split), kText, true);
    draw(std::string_view(text).substr(split), dialog.isAlert ? kTextSecondary : kText, false);
}

void DrawItem(Dialog& dialog, size_t index) {
    const Item& item = dialog.items[index];
    const int16_t number = int16_t(index + 1);
    if (item.hidden) return;
    switch (item.Kind()) {
        case userItem:
            if (item.handle) reinterpret_cast<UserItemProc>(item.handle)(dialog.window, number);
            return;
        case statText: DrawStaticText(dialog, item); return;
        case editText: {
            const bool focused = number == dialog.editItem;
            const InField port(dialog.window);
            host::look::DrawFieldFrame(PortContext(), OnDevice(item.box), {.focused = focused});
            if (focused) {
                TEUpdate(&item.box, dialog.edit);
            } else {
                const Rect inside = TextInside(item.box);
                const std::string_view text = TextOfHandle(item.handle);
                TETextBox(text.data(), int32_t(text.size()), &inside, teFlushDefault);
            }
            return;
        }
        case iconItem:
            if (item.handle) PlotIcon(&item.box, item.handle);
            return;
        case picItem:
            if (item.handle) DrawPicture(reinterpret_cast<PicHandle>(item.handle), &item.box);
            return;
    }
    if (item.handle) Draw1Control(reinterpret_cast<ControlHandle>(item.handle));
}

void OutlineDefault(const Dialog& dialog) {
    const Item* item = FindItem(dialog.window, dialog.defaultItem);
    if (!item || item->Kind() != ctrlItem || item->hidden) return;
    DrawDefaultOutline(&item->box);
}

void NoteTexts(const Dialog& dialog) {
    const host::HWND window = MSH_GethWnd(dialog.window);
    host::HostForgetTexts(window);
    for (const Item& item : dialog.items) {
        if (item.hidden) continue;
        std::string text;
        if (item.IsControl() && item.handle)
            text = TextIn((*reinterpret_cast<ControlHandle>(item.handle))->contrlTitle);
        if (item.Kind() == statText) text = WithParameters(TextOfHandle(item.handle));
        if (!text.empty()) host::HostNoteText(window, WindowsText(text), OnDevice(item.box));
    }
}

// ---- Answering ----------------------------------------------------------------------------------------------------

// A button that is chosen by a key is seen to go down.
void FlashButton(const Item& item) {
    if (item.Kind() != ctrlItem || !item.handle) return;
    const auto control = reinterpret_cast<ControlHandle>(item.handle);
    HiliteControl(control, inButton);
    uint32_t unused;
    Delay(8, &unused);
    HiliteControl(control, 0);
}

bool PressItem(Dialog& dialog, Point local, bool extend, int16_t* hit) {
    const int16_t index = FindDialogItem(dialog.window, local);
    if (index < 0) return false;
    const Item& item = dialog.items[size_t(index)];
    if (item.IsControl()) {
        if (!item.handle || !TrackControl(reinterpret_cast<ControlHandle>(item.handle), local, nullptr)) return false;
    } else if (item.Kind() == editText) {
        if (dialog.editItem != index + 1) FocusOn(dialog, int16_t(index + 1));
        const InField port(dialog.window);
        TEClick(local, extend, dialog.edit);
        StoreEdit(dialog);
    }
    *hit = int16_t(index + 1);
    return item.Ends();
}

bool TypeInto(Dialog& dialog, const EventRecord& event, int16_t* hit) {
    const uint8_t character = uint8_t(event.message), code = uint8_t(event.message >> 8);
    if (!dialog.edit || event.modifiers & cmdKey) return false;
    if (character == '\t') {
        FocusNext(dialog);
        return false;
    }
    if (code == kKeyReturn || code == kKeyEnter || code == kKeyEscape) return false;
    const InField port(dialog.window);
    TEKey(character, dialog.edit);
    StoreEdit(dialog);
    *hit = dialog.editItem;
    return FindItem(dialog.window, dialog.editItem)->Ends();
}

// True when the event has hit an item that ends the dialog.
bool HandleEvent(Dialog& dialog, const EventRecord& event, int16_t* hit) {
    switch (event.what) {
        case updateEvt: {
            const auto window = reinterpret_cast<WindowPtr>(event.message);
            if (window != dialog.window) return false;
            BeginUpdate(window);
            DrawDialog(window);
            EndUpdate(window);
            return false;
        }
        case mouseDown: {
            WindowPtr window;
            const int16_t part = FindWindow(event.where, &window);
            if (window != dialog.window) {
                if (part != inMenuBar) SysBeep(3);
                return false;
            }
            if (part == inDrag) DragWindow(window, event.where, nullptr);
            if (part != inContent) return false;
            const InPort port(window);
            Point local = event.where;
            GlobalToLocal(&local);
            return PressItem(dialog, local, event.modifiers & shiftKey, hit);
        }
        case keyDown:
        case autoKey: return TypeInto(dialog, event, hit);
        case nullEvent:
            if (dialog.edit) {
                const InField port(dialog.window);
                TEIdle(dialog.edit);
            }
            return false;
    }
    return false;
}

bool IsReturn(const EventRecord& event) {
    const int code = int(event.message >> 8 & 0xFF);
    return event.what == keyDown && (code == kKeyReturn || code == kKeyEnter);
}

// In an alert Tab and the arrows move the outline from button to button, as they stand on the screen.
bool MovesDefault(Dialog& dialog, const EventRecord& event) {
    constexpr char kLeftArrow = 28, kRightArrow = 29;
    const char key = char(event.message);
    if (!dialog.isAlert || event.what != keyDown || (key != '\t' && key != kLeftArrow && key != kRightArrow))
        return false;
    std::vector<int16_t> buttons;
    for (size_t i = 0; i < dialog.items.size(); ++i)
        if (dialog.items[i].Kind() == ctrlItem && !dialog.items[i].hidden) buttons.push_back(int16_t(i + 1));
    if (buttons.empty()) return false;
    const int direction = key == kLeftArrow || event.modifiers & shiftKey ? -1 : 1;
    std::ranges::sort(buttons, {}, [&](int16_t item) { return direction * dialog.items[size_t(item) - 1].box.left; });
    const auto now = size_t(std::ranges::find(buttons, dialog.defaultItem) - buttons.begin());
    dialog.defaultItem = buttons[(now + 1) % buttons.size()];
    dialog.defaultIsChosen = true;
    DrawDialog(dialog.window);
    return true;
}

bool PressesChosenDefault(const Dialog& dialog, const EventRecord& event) {
    return dialog.defaultIsChosen && (IsReturn(event) || (event.what == keyDown && char(event.message) == ' '));
}

// ---- Alerts -------------------------------------------------------------------------------------------------------

// Sign at the left, text beside it, the default button at the far right and Cancel next to it; other answers stand at
// the left. As wide as the resource says, as high as the text needs.
Rect LayOutAlert(std::vector<ItemTemplate>& items, Rect bounds, bool hasSign) {
    using namespace host::look;
    const int left = hasSign ? 68 : 20;
    int width = std::max(Width(bounds), 320), height = 12;
    std::vector<size_t> buttons;
    int buttonWidths = 0;
    for (size_t i = 0; i < items.size(); ++i) {
        if ((items[i].type & ~itemDisable) != ctrlItem) continue;
        buttons.push_back(i);
        buttonWidths += std::max(kButtonWidth, LabelWidth(WindowsText(items[i].text)) + 24) + kButtonGap;
    }
    width = std::max(width, left + buttonWidths + kDialogMargin);
    for (ItemTemplate& item : items) {
        if ((item.type & ~itemDisable) != statText) continue;
        const std::string text = WindowsText(WithParameters(item.text));
        // Bold text is wider: measured so, both parts fit.
        const int lines = int(WrapLabel(text, width - left - 20, true).size()) + 1;
        item.box = {int16_t(height), int16_t(left), int16_t(height + lines * kTextLine), int16_t(width - 20)};
        height += lines * kTextLine;
    }
    height = std::max(height, 56) + 4;
    int right = width - kDialogMargin, free = left;
    for (size_t n = 0; n < buttons.size(); ++n) {
        // The first, then the last; what lies between stands at the left.
        const size_t index = n == 0 ? buttons[0] : n == 1 ? buttons.back() : buttons[n - 1];
        ItemTemplate& item = items[index];
        const int buttonWidth = std::max(kButtonWidth, LabelWidth(WindowsText(item.text)) + 24);
        const int from = n < 2 ? right - buttonWidth : free;
        item.box = {int16_t(height), int16_t(from), int16_t(height + kButtonHeight), int16_t(from + buttonWidth)};
        (n < 2 ? right : free) += n < 2 ? -(buttonWidth + kButtonGap) : buttonWidth + kButtonGap;
    }
    height += kButtonHeight + kDialogMargin + 4;
    // Around the place that the resource names.
    const int middle = (bounds.left + bounds.right) / 2, newLeft = std::max(4, middle - width / 2);
    return {bounds.top, int16_t(newLeft), int16_t(bounds.top + height), int16_t(newLeft + width)};
}

int16_t RunAlert(int16_t id, ModalFilterProc filter, std::optional<host::look::Glyph> sign) {
    const Handle data = GetResource('ALRT', id);
    if (!data || !*data || GetHandleSize(data) < 12) {
        SysBeep(3);
        return -1;
    }
    int16_t words[5];
    std::memcpy(words, *data, sizeof words);
    std::vector<ItemTemplate> items = ParseItemList(words[4]);
    if (items.empty()) {
        SysBeep(3);
        return -1;
    }
    const Rect bounds = LayOutAlert(items, {words[0], words[1], words[2], words[3]}, sign.has_value());
    char title[256] = {};
    host::GetWindowTextA(session.frameWindow, title, sizeof title);
    Str255 macTitle;
    CopyText(MacText(title), macTitle);
    // It also goes when something fails meanwhile.
    const std::unique_ptr<WindowRecord, void (*)(DialogPtr)> window(
        MakeDialog(nullptr, bounds, macTitle, false, movableDBoxProc, kInFront, false, 0, items), DisposeDialog);
    if (!window) return -1;
    FindDialog(window.get())->isAlert = true;
    FindDialog(window.get())->sign = sign;
    ShowWindow(window.get());
    int16_t hit = 0;
    ModalDialog(filter, &hit);
    return hit;
}

}  // namespace

// ---- Resources ----------------------------------------------------------------------------------------------------

std::vector<ItemTemplate> ParseItemList(int16_t id) {
    const Handle data = GetResource('DITL', id);
    std::vector<ItemTemplate> items;
    if (!data || !*data || GetHandleSize(data) < 2) return items;
    const std::string_view bytes(*data, size_t(GetHandleSize(data)));
    int16_t last;
    std::memcpy(&last, bytes.data(), sizeof last);
    size_t at = 2;
    for (int i = 0; i <= last; ++i) {
        constexpr size_t kHead = 14;
        if (at + kHead > bytes.size()) return {};
        ItemTemplate item;
        int16_t box[4];
        std::memcpy(box, bytes.data() + at + 4, sizeof box);
        item.box = {box[0], box[1], box[2], box[3]};
        item.type = uint8_t(bytes[at + 12]);
        const size_t length = uint8_t(bytes[at + 13]);
        if (at + kHead + length > bytes.size()) return {};
        const int16_t kind = int16_t(item.type & ~itemDisable);
        const bool hasNumber = kind == ctrlItem + resCtrl || kind == iconItem || kind == picItem;
        if (hasNumber && length >= 2) {
            std::memcpy(&item.resourceID, bytes.data() + at + kHead, sizeof item.resourceID);
        } else {
            item.text = bytes.substr(at + kHead, length);
        }
        at += kHead + ((length + 1) & ~size_t(1));
        items.push_back(std::move(item));
    }
    return items;
}

void InitDialogs(ProcPtr) {
    for (std::string& parameter : parameters) parameter.clear();
}

DialogPtr GetNewDialog(int16_t id, void* storage, WindowPtr behind) {
    const Handle data = GetResource('DLOG', id);
    constexpr Size kTitle = 20;
    if (!data || !*data || GetHandleSize(data) < kTitle) return nullptr;
    int16_t words[10];
    std::memcpy(words, *data, sizeof words);
    int32_t refCon;
    std::memcpy(&refCon, *data + 14, sizeof refCon);
    const bool visible = (*data)[10], goAway = (*data)[12];
    Str255 title = {};
    if (const Size rest = GetHandleSize(data) - kTitle - 1; rest >= 0) {
        CopyText({*data + kTitle + 1, size_t(std::min<Size>(uint8_t((*data)[kTitle]), rest))}, title);
    }
    const std::vector<ItemTemplate> items = ParseItemList(words[9]);
    if (items.empty()) return nullptr;
    return MakeDialog(storage, {words[0], words[1], words[2], words[3]}, title, visible, words[4], behind, goAway,
                      refCon, items);
}

DialogPtr NewDialog(void* storage, const Rect* bounds, ConstStringPtr title, Boolean visible, int16_t procID,
                    WindowPtr behind, Boolean goAway, intptr_t refCon, Handle) {
    return MakeDialog(storage, *bounds, title, visible, procID, behind, goAway, refCon, {});
}
DialogPtr NewColorDialog(void* storage, const Rect* bounds, ConstStringPtr title, Boolean visible, int16_t procID,
                         WindowPtr behind, Boolean goAway, intptr_t refCon, Handle items) {
    return NewDialog(storage, bounds, title, visible, procID, behind, goAway, refCon, items);
}

void ForgetDialog(WindowPtr window) {
    Dialog* dialog = FindDialog(window);
    if (!dialog) return;
    if (dialog->edit) TEDispose(dialog->edit);
    for (const Item& item : dialog->items) {
        if (item.Kind() == statText || item.Kind() == editText) DisposeHandle(item.handle);
    }
    std::erase_if(dialogs, [&](const auto& each) { return each.get() == dialog; });
}
void CloseDialog(DialogPtr dialog) {
    CloseWindow(dialog);
}
void DisposeDialog(DialogPtr dialog) {
    DisposeWindow(dialog);
}

// ---- Drawing and the loop -----------------------------------------------------------------------------------------

void DrawDialog(DialogPtr window) {
    Dialog* dialog = FindDialog(window);
    if (!dialog) return;
    const InPort port(window);
    EraseRect(&window->portRect);
    if (dialog->sign) {
        const host::RECT corner = OnDevice({14, 20, 46, 52});
        host::look::DrawGlyph(PortContext(), *dialog->sign, corner.left, corner.top, 32);
    }
    for (size_t i = 0; i < dialog->items.size(); ++i) DrawItem(*dialog, i);
    OutlineDefault(*dialog);
    NoteTexts(*dialog);
}
void UpdateDialog(DialogPtr dialog, RgnHandle) {
    DrawDialog(dialog);
}

// One that nobody has shown could never be answered.
static WindowPtr ShownDialog() {
    const WindowPtr newest = *toolboxGlobals.WindowList;
    if (!FindDialog(FrontWindow()) && FindDialog(newest)) ShowWindow(newest);
    return FrontWindow();
}

void (*UpdateBehindDialog)(WindowPtr window) = nullptr;

static void OwnModalDialog(ModalFilterProc filter, int16_t* hit) {
    const WindowPtr window = ShownDialog();
    if (!FindDialog(window)) return;
    ++DialogNestingCount;
    struct Ended {
        ~Ended() { --DialogNestingCount; }
    } ended;
    InitCursor();
    for (;;) {
        EventRecord event;
        NextEvent(everyEvent, &event, 3, nullptr, window);
        const WindowPtr uncovered = event.what == nullEvent ? NextWindowToUpdate() : nullptr;
        if (uncovered && UpdateBehindDialog && !FindDialog(uncovered)) UpdateBehindDialog(uncovered);
        Dialog* dialog = FindDialog(window);
        if (!dialog) return;
        if (MovesDefault(*dialog, event)) continue;
        if (PressesChosenDefault(*dialog, event) || (!filter && IsReturn(event))) {
            *hit = dialog->defaultItem;
            if (const Item* item = FindItem(window, *hit)) FlashButton(*item);
            return;
        }
        if (filter && filter(window, &event, hit)) return;
        if (FindDialog(window) && HandleEvent(*dialog, event, hit)) return;
    }
}

Boolean IsDialogEvent(const EventRecord* event) {
    if (event->what == updateEvt || event->what == activateEvt)
        return FindDialog(reinterpret_cast<const void*>(event->message)) != nullptr;
    return FindDialog(FrontWindow()) != nullptr;
}

Boolean DialogSelect(const EventRecord* event, DialogPtr* window, int16_t* hit) {
    const bool isForWindow = event->what == updateEvt || event->what == activateEvt;
    *window = isForWindow ? reinterpret_cast<DialogPtr>(event->message) : FrontWindow();
    Dialog* dialog = FindDialog(*window);
    return dialog && HandleEvent(*dialog, *event, hit);
}

int16_t Alert(int16_t id, ModalFilterProc filter) {
    return RunAlert(id, filter, std::nullopt);
}
int16_t StopAlert(int16_t id, ModalFilterProc filter) {
    return RunAlert(id, filter, host::look::Glyph::Stop);
}
int16_t NoteAlert(int16_t id, ModalFilterProc filter) {
    return RunAlert(id, filter, host::look::Glyph::Note);
}
int16_t CautionAlert(int16_t id, ModalFilterProc filter) {
    return RunAlert(id, filter, host::look::Glyph::Caution);
}

void ParamText(ConstStringPtr p0, ConstStringPtr p1, ConstStringPtr p2, ConstStringPtr p3) {
    const ConstStringPtr given[] = {p0, p1, p2, p3};
    for (int i = 0; i < 4; ++i) {
        if (given[i]) parameters[i] = TextIn(given[i]);
    }
}

// ---- Items --------------------------------------------------------------------------------------------------------

void GetDialogItem(DialogPtr dialog, int16_t number, int16_t* type, Handle* handle, Rect* box) {
    const Item* item = FindItem(dialog, number);
    if (type) *type = item ? item->type : int16_t(0);
    if (handle) *handle = item ? item->handle : nullptr;
    if (box) *box = item ? item->box : Rect();
}

void SetDialogItem(DialogPtr dialog, int16_t number, int16_t type, Handle handle, const Rect* box) {
    Item* item = FindItem(dialog, number);
    if (!item) return;
    item->type = type;
    item->handle = handle;
    item->box = *box;
    if (item->IsControl() && handle) (*reinterpret_cast<ControlHandle>(handle))->contrlRect = *box;
}

void GetDialogItemText(Handle item, StringPtr text) {
    CopyText(TextOfHandle(item), text);
}

void SetDialogItemText(Handle handle, ConstStringPtr text) {
    if (!IsHandle(handle)) return;
    SetHandleSize(handle, text[0]);
    if (text[0]) std::memcpy(*handle, text + 1, text[0]);
    for (const auto& dialog : dialogs) {
        for (size_t i = 0; i < dialog->items.size(); ++i) {
            const Item& item = dialog->items[i];
            if (item.handle != handle || item.hidden) continue;
            const InPort port(dialog->window);
            if (dialog->editItem == int16_t(i + 1)) TESetText(text + 1, text[0], dialog->edit);
            EraseRect(&item.box);
            if (dialog->window->visible) DrawItem(*dialog, i);
            return;
        }
    }
}

void SelectDialogItemText(DialogPtr window, int16_t number, int16_t start, int16_t end) {
    Dialog* dialog = FindDialog(window);
    if (!dialog) return;
    if (dialog->editItem != number) FocusOn(*dialog, number);
    const InField port(window);
    if (dialog->edit) TESetSelect(start, end, dialog->edit);
}

static void SetHidden(DialogPtr window, int16_t number, bool hidden) {
    Item* item = FindItem(window, number);
    if (!item || item->hidden == hidden) return;
    item->hidden = hidden;
    if (item->IsControl() && item->handle)
        (hidden ? HideControl : ShowControl)(reinterpret_cast<ControlHandle>(item->handle));
    const InPort port(window);
    EraseRect(&item->box);
    InvalRect(&item->box);
}
void HideDialogItem(DialogPtr dialog, int16_t item) {
    SetHidden(dialog, item, true);
}
void ShowDialogItem(DialogPtr dialog, int16_t item) {
    SetHidden(dialog, item, false);
}

int16_t CountDITL(DialogPtr window) {
    const Dialog* dialog = FindDialog(window);
    return dialog ? int16_t(dialog->items.size()) : int16_t(0);
}

// From 0; -1: none.
int16_t FindDialogItem(DialogPtr window, Point local) {
    const Dialog* dialog = FindDialog(window);
    for (size_t i = 0; dialog && i < dialog->items.size(); ++i) {
        if (!dialog->items[i].hidden && Contains(dialog->items[i].box, local)) return int16_t(i);
    }
    return -1;
}

OSErr SetDialogDefaultItem(DialogPtr window, int16_t item) {
    Dialog* dialog = FindDialog(window);
    if (!dialog) return paramErr;
    dialog->defaultItem = item;
    return noErr;
}

// Programs outline their default button by a rounded frame: it lies around the button, neither inside the other.
void DrawDefaultOutline(const Rect* button) {
    Rect ring = *button;
    InsetRect(&ring, -3, -3);
    host::look::FrameRounded(PortContext(), OnDevice(ring), host::look::kButtonCorner + 3, host::look::kAccentLine, 2);
}

Boolean MakeDialogDefaultButton(GrafPtr port, const Rect* rect) {
    Dialog* dialog = FindDialog(port);
    for (size_t i = 0; dialog && i < dialog->items.size(); ++i) {
        const Item& item = dialog->items[i];
        Rect common;
        if (item.Kind() != ctrlItem || !SectRect(&item.box, rect, &common)) continue;
        if ((common == item.box) == (common == *rect)) continue;
        dialog->defaultItem = int16_t(i + 1);
        OutlineDefault(*dialog);
        return true;
    }
    return false;
}

// ---- Calls that a program may replace ------------------------------------------------------------------------------

static ReplaceableCall modalDialogTrap(0xA991, OwnModalDialog);
void ModalDialog(ModalFilterProc filter, int16_t* hit) {
    modalDialogTrap(filter, hit);
}
