#include "tavex/ui/popup_choices.h"

#include "classlib/popup.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/pascal_strings.h"

void ShowChoices(CPopupPane* pane, const std::vector<std::string>& texts, int chosen) {
    CPopupMenu& menu = *pane->Menu();
    while (menu.Count() > 0) DeleteMenuItem(menu.MenuHandle(), 1);
    static constexpr Str255 kBlank = {1, ' '}, kSeparator = {2, '(', '-'};
    for (const std::string& text : texts) {
        AppendMenu(menu.MenuHandle(), text.empty() ? kSeparator : kBlank);
        if (!text.empty()) SetMenuItemText(menu.MenuHandle(), menu.Count(), ToolboxText(text));
    }
    menu.ItemsChanged();
    pane->SetValue(int16_t(chosen));
}

std::string ChosenText(const CPopupPane* pane) {
    Str255 text = {};
    pane->Menu()->GetItemText(pane->Menu()->CurrentItem(), text);
    return WindowsText(text);
}
