#include "tavex/ui/panes/actor_popups.h"

#include "macshim/toolboxui/toolboxui.h"
#include "tavex/ui/support/pascal_strings.h"

void TUIPopupBar::AdjustToEnclosure(const LongRect& delta) {
    CPane::AdjustToEnclosure(delta);
    ShareWidth();
}

void TUIPopupBar::ShareWidth() {
    constexpr int32_t kWidest = 180, kGap = 4;
    const int32_t share = std::clamp((width - kGap) / int32_t(subviews.size()) - kGap, 0, kWidest);
    int32_t left = kGap;
    for (const auto& view : subviews) {
        auto& popup = static_cast<CPane&>(*view);
        popup.Place(left, popup.GetPlace().v, true);
        popup.ChangeSize({0, 0, 0, share - popup.Width()}, true);
        left += share + kGap;
    }
}

void TUIActorPopupPane::ClearItems() {
    items.clear();
    marked = 0;
    if (!menu) SetMenu(kMenu);
    while (menu->Count() > 0) DeleteMenuItem(menu->MenuHandle(), 1);
    menu->ItemsChanged();
}

void TUIActorPopupPane::AddItem(std::string_view name, void* object) {
    static const Str255 blank = {1, ' '};
    if (!menu) SetMenu(kMenu);
    items.push_back({std::string(name), object});
    AppendMenu(menu->MenuHandle(), blank);
    SetMenuItemText(menu->MenuHandle(), menu->Count(), ToolboxText(name));
}

void TUIActorPopupPane::SelectName(std::string_view name) {
    const auto found = std::ranges::find(items, name, &Item::name);
    if (found != items.end()) SelectObject(found->object);
}

void TUIActorPopupPane::SelectObject(const void* object) {
    if (!menu) return;
    const auto found = std::ranges::find(items, object, &Item::object);
    const int16_t index = object && found != items.end() ? int16_t(found - items.begin() + 1) : int16_t{0};
    if (marked) SetItemMark(menu->MenuHandle(), marked, kNoMark);
    if (index) SetItemMark(menu->MenuHandle(), index, kBulletMark);
    marked = value = index;
    if (index != menu->CurrentItem()) menu->SelectItem(index);
}

void TUIActorPopupPane::ChooseAt(Point global) {
    int16_t item = menu ? menu->PopUp(global) : int16_t{0};
    ForceNextPrepare();
    if (item) BroadcastChange(kPopupChosen, &item);
}

int TUIActorPopupPane::GetSelectedIndex() const {
    return menu ? menu->CurrentItem() : 0;
}

std::string TUIActorPopupPane::GetItemText(int index) const {
    return index >= 1 && index <= int(items.size()) ? items[index - 1].name : "";
}

void* TUIActorPopupPane::ObjectAt(int index) const {
    return index >= 1 && index <= int(items.size()) ? items[index - 1].object : nullptr;
}
