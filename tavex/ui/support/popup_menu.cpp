#include "tavex/ui/support/popup_menu.h"

#include "classlib/view.h"
#include "macshim/toolbox.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

constexpr int16_t kEmptyMenu = 185;

}  // namespace

TUIPopupMenu::TUIPopupMenu(int16_t menuId, std::vector<int32_t> commands)
    : menu(menuId), commands(std::move(commands)) {}

// Characters of a text would be commands to AppendMenu.
TUIPopupMenu::TUIPopupMenu(const std::vector<std::string>& texts) : menu(kEmptyMenu) {
    while (menu.Count() > 0) DeleteMenuItem(menu.MenuHandle(), 1);
    for (const std::string& text : texts) {
        AppendMenu(menu.MenuHandle(), ToolboxText(text.empty() ? "(-" : " "));
        if (!text.empty()) SetMenuItemText(menu.MenuHandle(), menu.Count(), ToolboxText(text));
    }
}

std::string TUIPopupMenu::GetItemText(int16_t item) const {
    Str255 text;
    menu.GetItemText(item, text);
    return WindowsText(text);
}

int16_t TUIPopupMenu::ItemOf(int32_t command) const {
    const auto found = std::ranges::find(commands, command);
    return found == commands.end() ? int16_t{0} : int16_t(found - commands.begin() + 1);
}

void TUIPopupMenu::SetCheck(int16_t item) {
    SetMenuItemCheck(menu.CurrentItem(), false);
    menu.SelectItem(item);
    SetMenuItemCheck(item, true);
}

void TUIPopupMenu::SetMenuItemCheck(int16_t item, bool on) {
    if (item >= 1 && item <= menu.Count()) CheckItem(menu.MenuHandle(), item, on);
}

void TUIPopupMenu::Disable(int16_t item) {
    DisableItem(menu.MenuHandle(), item);
}

int16_t TUIPopupMenu::PopUp(Point global) {
    const int16_t item = menu.PopUp(global);
    ForceNextPrepare();
    return item ? item : int16_t{-1};
}

int16_t TUIPopupMenu::TrackAndDispatch(Point global, CBureaucrat& receiver) {
    const int16_t item = PopUp(global);
    if (item > 0 && size_t(item) <= commands.size() && commands[size_t(item - 1)])
        receiver.DoCommand(commands[size_t(item - 1)]);
    return item;
}
