#include "classlib/popup.h"

#include "classlib/view_loader.h"
#include "classlib/window.h"
#include "macshim/toolbox.h"

namespace {

const Str255 kNoText = {};

}  // namespace

CPopupMenu::CPopupMenu(int16_t menuId) {
    menu = GetMenu(menuId);
    if (menu)
        DetachMenu(menu);
    else
        menu = NewMenu(menuId, kNoText);
}

CPopupMenu::~CPopupMenu() {
    if (menu) DisposeMenu(menu);
}

int16_t CPopupMenu::Count() const {
    return CountMItems(menu);
}

void CPopupMenu::SelectItem(int16_t item) {
    if (item < 0 || item > Count()) return;
    current = item;
    if (pane) pane->Refresh();
}

bool CPopupMenu::SelectText(const Str255 text) {
    for (int16_t item = 1; item <= Count(); ++item) {
        Str255 other;
        GetItemText(item, other);
        if (memcmp(text, other, text[0] + 1) != 0) continue;
        SelectItem(item);
        return true;
    }
    return false;
}

void CPopupMenu::GetItemText(int16_t item, Str255 text) const {
    text[0] = 0;
    if (item >= 1 && item <= Count()) GetMenuItemText(menu, item, text);
}

void CPopupMenu::ItemsChanged() {
    current = std::min(current, Count());
    if (pane) pane->Refresh();
}

int16_t CPopupMenu::PopUp(Point global) {
    InsertMenu(menu, kHierarchicalMenu);
    const int32_t choice = PopUpMenuSelect(menu, global.v, global.h, std::max<int16_t>(current, 1));
    DeleteMenu((*menu)->menuID);
    const int16_t item = choice & 0xFFFF;
    if (choice >> 16 == 0 || item == 0) return 0;
    SelectItem(item);
    return item;
}

void CPopupPane::ReadView(const ViewItem& item) {
    CControl::ReadView(item);
    SetMenu(ToShort(item.GetNumber("menu", 0)));
    SetValue(ToShort(item.GetNumber("value", 0)));
}

void CPopupPane::SetMenu(int16_t menuId) {
    menu = std::make_unique<CPopupMenu>(menuId);
    menu->pane = this;
    menu->supervisor = supervisor;
}

void CPopupPane::SetValue(int16_t item) {
    maximum = 32767;
    if (menu) menu->SelectItem(item);
    CControl::SetValue(item);
}

void CPopupPane::DoClick(Point, int16_t, uint32_t) {
    if (!menu) return;
    Prepare();
    Point corner = ToPoint(GetFrame().TopLeft());
    LocalToGlobal(&corner);
    int16_t item = menu->PopUp(corner);
    ForceNextPrepare();
    if (!item) return;
    value = item;
    Refresh();
    BroadcastChange(kPopupChosen, &item);
}

void CPopupPane::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    constexpr int16_t kUp = 30, kDown = 31;
    character == kUp || character == kDown ? DoClick({}, 0, 0) : CControl::DoKeyDown(character, keyCode, event);
}

void CStdPopupPane::Draw(const Rect&) {
    Str255 text = {};
    if (menu) menu->GetItemText(menu->CurrentItem(), text);
    const Rect frame = ToRect(GetFrame());
    DrawPopupBox(&frame, text, IsActive() && menu && menu->Count() > 0, false);
}

void CArrowPopupPane::Draw(const Rect&) {
    Rect frame = ToRect(GetFrame());
    frame.left = frame.right - (frame.bottom - frame.top);
    DrawPopupBox(&frame, kNoText, IsActive(), false);
}
