#include "tavex/ui/support/popup_menus.h"

#include "classlib/popup.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

// Characters of a text would be commands to AppendMenu.
void Append(CPopupPane* pane, ConstStringPtr item) {
    if (!pane || !pane->Menu()) return;
    const MenuHandle menu = pane->Menu()->MenuHandle();
    const Str255 blank = "\x01 ";
    AppendMenu(menu, blank);
    SetMenuItemText(menu, CountMItems(menu), item);
    pane->Menu()->ItemsChanged();
}

int CountItems(const CPopupPane* pane) {
    return pane && pane->Menu() ? pane->Menu()->Count() : 0;
}

}  // namespace

void PopupPaneClear(CPopupPane* pane) {
    if (!pane || !pane->Menu()) return;
    for (int16_t item = pane->Menu()->Count(); item > 0; --item) DeleteMenuItem(pane->Menu()->MenuHandle(), item);
    pane->Menu()->ItemsChanged();
}

void PopupPaneAddUnique(CPopupPane* pane, std::string_view text) {
    if (!PopupPaneFindText(pane, text)) Append(pane, ToolboxText(text));
}

void PopupPaneAddSeparator(CPopupPane* pane) {
    if (!pane || !pane->Menu()) return;
    const Str255 line = "\x02(-";
    AppendMenu(pane->Menu()->MenuHandle(), line);
    pane->Menu()->ItemsChanged();
}

void PopupPaneFill(CPopupPane* pane, const std::vector<std::string>& texts, int chosen) {
    PopupPaneClear(pane);
    for (const std::string& text : texts) text.empty() ? PopupPaneAddSeparator(pane) : Append(pane, ToolboxText(text));
    if (pane) pane->SetValue(int16_t(chosen));
}

int PopupPaneFindText(const CPopupPane* pane, std::string_view text) {
    for (int item = 1; item <= CountItems(pane); ++item)
        if (PopupPaneGetItemText(pane, item) == text) return item;
    return 0;
}

std::string PopupPaneGetItemText(const CPopupPane* pane, int item) {
    Str255 text = {};
    if (pane && pane->Menu()) pane->Menu()->GetItemText(int16_t(item), text);
    return WindowsText(text);
}

std::string PopupPaneGetText(const CPopupPane* pane) {
    return pane && pane->Menu() ? PopupPaneGetItemText(pane, pane->Menu()->CurrentItem()) : std::string();
}

void PopupPaneSelectIndex(CPopupPane* pane, int item) {
    if (pane && item >= 1 && item <= CountItems(pane)) pane->SetValue(int16_t(item));
}

void PopupPaneSelectText(CPopupPane* pane, std::string_view text) {
    PopupPaneSelectIndex(pane, PopupPaneFindText(pane, text));
}

void PopupPaneSelectAfterText(CPopupPane* pane, std::string_view text) {
    const int found = PopupPaneFindText(pane, text);
    if (found == 0 || found < CountItems(pane)) PopupPaneSelectIndex(pane, found + 1);
}
