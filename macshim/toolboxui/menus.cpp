// Menus as the program keeps them, and the host's menu bar made of them.
#include "macshim/resources/resource_manager.h"
#include "macshim/toolboxui/internal.h"
#include "macshim/utilities/trap_patches.h"
#include "platform/ui/theme.h"

namespace {

struct Menu {
    MenuInfo info;
    MenuInfo* master = &info;
    bool fromResource = false;
    MenuHandle Handle() { return &master; }
};

std::vector<std::unique_ptr<Menu>> menus;  // all that are alive
std::vector<MenuHandle> bar, subMenus;
int32_t chosen = 0;

// Which Toolbox menu a menu of the host shows, and how many items of it are there for that.
struct Shown {
    host::HMENU hostMenu;
    MenuHandle menu;
    int items = 0;
};
std::vector<Shown> shown;

bool IsAlive(MenuHandle menu) {
    return std::any_of(menus.begin(), menus.end(), [&](const auto& each) { return each->Handle() == menu; });
}

MenuItem* ItemOf(MenuHandle menu, int16_t item) {
    if (!IsAlive(menu) || item < 1 || size_t(item) > (*menu)->items.size()) return nullptr;
    return &(*menu)->items[size_t(item) - 1];
}

Menu& Make(int16_t id, std::string_view title) {
    menus.push_back(std::make_unique<Menu>());
    menus.back()->info.menuID = id;
    menus.back()->info.title = title;
    return *menus.back();
}

// "Open.../O;(-;Cut/X": items parted by semicolons, with signs for key, mark, style, icon and "disabled".
std::vector<MenuItem> ParseItems(std::string_view text) {
    std::vector<MenuItem> items(1);
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        MenuItem& item = items.back();
        const uint8_t next = i + 1 < text.size() ? uint8_t(text[i + 1]) : 0;
        if (c == ';' || c == '\r') {
            items.emplace_back();
        } else if (c == '(') {
            item.enabled = false;
        } else if (next && (c == '/' || c == '!' || c == '^' || c == '<')) {
            ++i;
            if (c == '/') item.key = next;
            if (c == '!') item.mark = next;
            if (c == '^') item.icon = uint8_t(next - '0');
            if (c == '<') {
                constexpr std::string_view kStyles = "BIUOS";
                const size_t style = kStyles.find(char(next));
                if (style != std::string_view::npos) item.style = Style(item.style | 1 << style);
            }
        } else {
            item.text += c;
        }
    }
    if (items.size() > 1 && items.back().text.empty()) items.pop_back();
    return items;
}

Menu* ReadMenu(int16_t id) {
    const Handle data = GetResource('MENU', id);
    constexpr Size kTitle = 14;
    if (!data || !*data || GetHandleSize(data) <= kTitle) return nullptr;
    const std::string_view bytes(*data, size_t(GetHandleSize(data)));
    uint32_t enabled;
    std::memcpy(&enabled, bytes.data() + 10, sizeof enabled);
    size_t at = kTitle;
    const auto text = [&] {
        const size_t length = at < bytes.size() ? std::min<size_t>(uint8_t(bytes[at]), bytes.size() - at - 1) : 0;
        const std::string_view found = bytes.substr(std::min(at + 1, bytes.size()), length);
        at += length + 1;
        return found;
    };
    Menu& menu = Make(id, text());
    menu.fromResource = true;
    menu.info.enabled = enabled & 1;
    while (at < bytes.size() && bytes[at]) {
        MenuItem item;
        item.text = text();
        if (at + 4 > bytes.size()) break;
        item.icon = uint8_t(bytes[at]);
        item.key = uint8_t(bytes[at + 1]);
        item.mark = uint8_t(bytes[at + 2]);
        item.style = uint8_t(bytes[at + 3]);
        at += 4;
        const size_t number = menu.info.items.size() + 1;
        item.enabled = number > 31 || enabled >> number & 1;
        menu.info.items.push_back(std::move(item));
    }
    return &menu;
}

// ---- Choices ------------------------------------------------------------------------------------------------------

// The bar's menus come first, its sub-menus after them.
int PositionOf(MenuHandle menu) {
    if (const auto found = std::find(bar.begin(), bar.end(), menu); found != bar.end()) return int(found - bar.begin());
    const auto found = std::find(subMenus.begin(), subMenus.end(), menu);
    return found == subMenus.end() ? -1 : int(bar.size() + size_t(found - subMenus.begin()));
}
MenuHandle MenuAt(size_t position) {
    if (position < bar.size()) return bar[position];
    position -= bar.size();
    return position < subMenus.size() ? subMenus[position] : nullptr;
}

int32_t ChoiceOf(MenuHandle menu, int item) {
    return int32_t(uint32_t(uint16_t((*menu)->menuID)) << 16 | uint32_t(item));
}

// ---- The host's menus ---------------------------------------------------------------------------------------------

void Forget(host::HMENU hostMenu) {
    for (int i = 0; i < host::GetMenuItemCount(hostMenu); ++i) {
        if (const host::HMENU below = host::GetSubMenu(hostMenu, i)) Forget(below);
    }
    std::erase_if(shown, [&](const Shown& each) { return each.hostMenu == hostMenu; });
}

std::string ShownText(const MenuItem& item) {
    std::string text;
    for (const char c : WindowsText(item.text)) text += c == '&' ? "&&" : std::string(1, c);
    return text;
}

std::string ShownKey(const MenuItem& item) {
    return item.key > ' ' && item.key != kSubMenuKey ? std::string("\tCtrl+") + char(std::toupper(item.key)) : "";
}

// Some items have another text on this system.
const char* OtherText(int position, int item, int count) {
    for (const WindowsMenuItem* each = windowsMenuItems; each && each->flags >= 0; ++each) {
        constexpr int kFromEnd = 2;
        const int place = each->flags & kFromEnd ? count - each->position + 1 : each->position;
        if (each->menu == position && place == item) return each->text;
    }
    return nullptr;
}

MenuHandle SubMenuOf(const MenuItem& item) {
    if (item.key != kSubMenuKey) return nullptr;
    const auto found =
        std::find_if(subMenus.begin(), subMenus.end(), [&](MenuHandle menu) { return (*menu)->menuID == item.mark; });
    return found == subMenus.end() ? nullptr : *found;
}

host::UINT FlagsOf(const MenuInfo& menu, const MenuItem& item) {
    host::UINT flags = item.enabled && menu.enabled ? host::MF_STRING : host::MF_GRAYED;
    if (item.IsSeparator()) flags = host::MF_SEPARATOR;
    if (item.key != kSubMenuKey && item.mark)
        flags |= host::MF_CHECKED | host::UINT(item.mark == kCheckMark ? 0 : int(host::kMenuBullet));
    return flags;
}

// Replaces what was put in last time; what others have added behind it stays.
void Fill(Shown place) {
    for (int i = 0; i < place.items; ++i) {
        if (const host::HMENU below = host::GetSubMenu(place.hostMenu, 0)) Forget(below);
        host::DeleteMenu(place.hostMenu, 0, host::MF_BYPOSITION);
    }
    const MenuInfo& menu = **place.menu;
    const int position = PositionOf(place.menu), count = int(menu.items.size());
    for (int i = 0; i < count; ++i) {
        const MenuItem& item = menu.items[size_t(i)];
        const char* other = OtherText(position, i + 1, count);
        const std::string text = (other ? other : ShownText(item)) + ShownKey(item);
        host::UINT flags = FlagsOf(menu, item) | host::MF_BYPOSITION;
        uintptr_t id = uintptr_t(position * 256 + i);
        if (const MenuHandle below = SubMenuOf(item)) {
            const host::HMENU popup = host::CreatePopupMenu();
            shown.push_back({popup, below});
            flags |= host::MF_POPUP;
            id = reinterpret_cast<uintptr_t>(popup);
        }
        host::InsertMenuA(place.hostMenu, host::UINT(i), flags, id, text.c_str());
    }
    for (Shown& each : shown) {
        if (each.hostMenu == place.hostMenu) each.items = count;
    }
}

}  // namespace

// ---- Menus and the bar --------------------------------------------------------------------------------------------

void InitMenus() {
    ClearMenuBar();
}

MenuHandle GetMenu(int16_t id) {
    for (const auto& menu : menus) {
        if (menu->fromResource && menu->info.menuID == id) return menu->Handle();
    }
    Menu* menu = ReadMenu(id);
    return menu ? menu->Handle() : nullptr;
}

void DetachMenu(MenuHandle handle) {
    for (const auto& menu : menus) {
        if (menu->Handle() == handle) menu->fromResource = false;
    }
}

MenuHandle NewMenu(int16_t id, ConstStringPtr title) {
    return Make(id, TextIn(title)).Handle();
}

void DisposeMenu(MenuHandle handle) {
    std::erase(bar, handle);
    std::erase(subMenus, handle);
    std::erase_if(shown, [&](const Shown& each) { return each.menu == handle; });
    std::erase_if(menus, [&](const auto& menu) { return menu->Handle() == handle; });
}

void InsertMenu(MenuHandle menu, int16_t beforeID) {
    if (!IsAlive(menu) || PositionOf(menu) >= 0) return;
    if (beforeID == kHierarchicalMenu) {
        subMenus.push_back(menu);
        return;
    }
    const auto place =
        std::find_if(bar.begin(), bar.end(), [&](MenuHandle each) { return beforeID && (*each)->menuID == beforeID; });
    bar.insert(place, menu);
}

void DeleteMenu(int16_t id) {
    for (auto* list : {&bar, &subMenus}) {
        std::erase_if(*list, [&](MenuHandle menu) { return (*menu)->menuID == id; });
    }
}

MenuHandle GetMenuHandle(int16_t id) {
    for (const auto* list : {&bar, &subMenus}) {
        for (const MenuHandle menu : *list) {
            if ((*menu)->menuID == id) return menu;
        }
    }
    return nullptr;
}

Handle GetNewMBar(int16_t id) {
    Handle list = GetResource('MBAR', id);
    if (list) HandToHand(&list);
    return list;
}

void SetMenuBar(Handle list) {
    ClearMenuBar();
    if (!list || !*list) return;
    const auto* numbers = reinterpret_cast<const int16_t*>(*list);
    const int count = std::min<int>(numbers[0], GetHandleSize(list) / 2 - 1);
    for (int i = 1; i <= count; ++i) InsertMenu(GetMenu(numbers[i]), 0);
}

void ClearMenuBar() {
    bar.clear();
    subMenus.clear();
}

static void OwnDrawMenuBar() {
    host::HMENU frameMenu = host::GetMenu(session.frameWindow);
    if (!frameMenu) host::SetMenu(session.frameWindow, frameMenu = host::CreateMenu());
    // Menus from outside, such as Help, follow ours and stay.
    static int ours = 0;
    static host::HMENU lastMenu = nullptr;
    if (std::exchange(lastMenu, frameMenu) != frameMenu) ours = 0;
    for (; ours > 0; --ours) {
        Forget(host::GetSubMenu(frameMenu, 0));
        host::DeleteMenu(frameMenu, 0, host::MF_BYPOSITION);
    }
    for (size_t i = 1; i < bar.size(); ++i) {  // the application's own menu is not shown: Help has its items
        const host::HMENU popup = host::CreatePopupMenu();
        const host::UINT flags =
            host::MF_POPUP | host::MF_BYPOSITION | host::UINT((*bar[i])->enabled ? 0 : int(host::MF_GRAYED));
        host::InsertMenuA(frameMenu, host::UINT(ours++), flags, reinterpret_cast<uintptr_t>(popup),
                          WindowsText((*bar[i])->title).c_str());
        shown.push_back({popup, bar[i]});
        Fill(shown.back());
    }
    host::DrawMenuBar(session.frameWindow);
}

host::LRESULT MSH_InitMenuMsg(host::HMENU hostMenu) {
    const auto found =
        std::find_if(shown.begin(), shown.end(), [&](const Shown& each) { return each.hostMenu == hostMenu; });
    if (found != shown.end()) Fill(Shown(*found));
    return 0;
}

static void OwnHiliteMenu(int16_t) {}
int16_t GetMBarHeight() {
    return int16_t(host::GetSystemMetrics(host::SM_CYMENU) + 2);
}

// ---- Items --------------------------------------------------------------------------------------------------------

void InsertMenuItem(MenuHandle menu, ConstStringPtr text, int16_t after) {
    if (!IsAlive(menu)) return;
    auto& items = (*menu)->items;
    const auto place = items.begin() + std::clamp<ptrdiff_t>(after, 0, ptrdiff_t(items.size()));
    const std::vector<MenuItem> added = ParseItems(TextIn(text));
    items.insert(place, added.begin(), added.end());
}
void AppendMenu(MenuHandle menu, ConstStringPtr text) {
    InsertMenuItem(menu, text, INT16_MAX);
}

void SetMenuItemText(MenuHandle menu, int16_t number, ConstStringPtr text) {
    MenuItem* const item = ItemOf(menu, number);
    if (!item) return;
    item->text = TextIn(text);
    item->isTakenAsItIs = true;
}
void GetMenuItemText(MenuHandle menu, int16_t number, StringPtr text) {
    const MenuItem* item = ItemOf(menu, number);
    CopyText(item ? std::string_view(item->text) : std::string_view(), text);
}
void DeleteMenuItem(MenuHandle menu, int16_t number) {
    if (ItemOf(menu, number)) (*menu)->items.erase((*menu)->items.begin() + number - 1);
}
int16_t CountMItems(MenuHandle menu) {
    return IsAlive(menu) ? int16_t((*menu)->items.size()) : int16_t(0);
}

static void SetEnabled(MenuHandle menu, int16_t number, bool enabled) {
    if (number == 0 && IsAlive(menu)) (*menu)->enabled = enabled;
    if (MenuItem* item = ItemOf(menu, number)) item->enabled = enabled;
}
void EnableItem(MenuHandle menu, int16_t item) {
    SetEnabled(menu, item, true);
}
void DisableItem(MenuHandle menu, int16_t item) {
    SetEnabled(menu, item, false);
}

void SetItemMark(MenuHandle menu, int16_t number, int16_t mark) {
    if (MenuItem* item = ItemOf(menu, number)) item->mark = uint8_t(mark);
}
void GetItemMark(MenuHandle menu, int16_t number, int16_t* mark) {
    const MenuItem* item = ItemOf(menu, number);
    *mark = item ? item->mark : kNoMark;
}
void CheckItem(MenuHandle menu, int16_t item, Boolean checked) {
    SetItemMark(menu, item, checked ? kCheckMark : kNoMark);
}
void SetItemCmd(MenuHandle menu, int16_t number, int16_t key) {
    if (MenuItem* item = ItemOf(menu, number)) item->key = uint8_t(key);
}
void GetItemCmd(MenuHandle menu, int16_t number, int16_t* key) {
    const MenuItem* item = ItemOf(menu, number);
    *key = item ? item->key : int16_t(0);
}
void SetItemStyle(MenuHandle menu, int16_t number, int16_t style) {
    if (MenuItem* item = ItemOf(menu, number)) item->style = Style(style);
}

// ---- Choosing -----------------------------------------------------------------------------------------------------

int32_t MenuChoiceOf(uint16_t command) {
    const MenuHandle menu = MenuAt(command >> 8);
    const int16_t item = int16_t((command & 0xFF) + 1);
    return ItemOf(menu, item) ? ChoiceOf(menu, item) : 0;
}

int32_t QuitChoice() {
    constexpr size_t kFileMenu = 1;
    return bar.size() > kFileMenu && !(*bar[kFileMenu])->items.empty()
               ? ChoiceOf(bar[kFileMenu], int((*bar[kFileMenu])->items.size()))
               : 0;
}

bool IsQuitWaiting() {
    for (auto element = static_cast<const EvQEl*>(toolboxGlobals.EventQueue->qHead); element;
         element = static_cast<const EvQEl*>(element->qLink)) {
        const bool isQuitKey =
            element->evtQWhat == keyDown && element->evtQModifiers & cmdKey && (element->evtQMessage & 0xDF) == 'Q';
        if (isQuitKey || (element->menuChoice && element->menuChoice == QuitChoice())) return true;
    }
    return false;
}

void TakeMenuChoice(int32_t choice) {
    chosen = choice;
}
int32_t MenuSelect(Point) {
    return std::exchange(chosen, 0);
}

int32_t MenuKey(int16_t character) {
    const int wanted = std::toupper(character & 0xFF);
    for (const auto* list : {&bar, &subMenus}) {
        for (const MenuHandle menu : *list) {
            const MenuInfo& info = **menu;
            for (size_t i = 0; info.enabled && i < info.items.size(); ++i) {
                const MenuItem& item = info.items[i];
                if (item.enabled && item.key > ' ' && std::toupper(item.key) == wanted)
                    return ChoiceOf(menu, int(i) + 1);
            }
        }
    }
    return 0;
}

static int32_t OwnPopUpMenuSelect(MenuHandle menu, int16_t top, int16_t left, int16_t item) {
    if (!IsAlive(menu)) return 0;
    std::vector<int32_t> choices;  // by the number of the host's item - 1
    const std::function<host::HMENU(MenuHandle)> build = [&](MenuHandle from) {
        const host::HMENU popup = host::CreatePopupMenu();
        for (size_t i = 0; i < (*from)->items.size(); ++i) {
            const MenuItem& each = (*from)->items[i];
            choices.push_back(ChoiceOf(from, int(i) + 1));
            const host::UINT number = host::UINT(choices.size());
            const MenuHandle below = SubMenuOf(each);
            const uintptr_t id = below ? reinterpret_cast<uintptr_t>(build(below)) : number;
            host::AppendMenuA(popup, FlagsOf(**from, each) | host::UINT(below ? int(host::MF_POPUP) : 0), id,
                              ShownText(each).c_str());
        }
        return popup;
    };
    const host::HMENU popup = build(menu);
    const int32_t wanted = ChoiceOf(menu, item);
    const auto present = std::find(choices.begin(), choices.end(), wanted);
    const int answer = host::TrackPopupMenuOver(popup, host::UINT(present - choices.begin() + 1), left, top, 0);
    host::DestroyMenu(popup);
    return answer > 0 && size_t(answer) <= choices.size() ? choices[size_t(answer) - 1] : 0;
}

void DrawPopupBox(const Rect* frame, ConstStringPtr text, Boolean active, Boolean pressed) {
    EraseRect(frame);
    host::look::DrawPopupField(PortContext(), OnDevice(*frame), WindowsText(TextIn(text)),
                               {.pressed = bool(pressed), .disabled = !active});
}

// ---- Calls that a program may replace ------------------------------------------------------------------------------

static ReplaceableCall popUpMenuSelectTrap(0xA80B, OwnPopUpMenuSelect);
int32_t PopUpMenuSelect(MenuHandle menu, int16_t top, int16_t left, int16_t item) {
    return popUpMenuSelectTrap(menu, top, left, item);
}

static ReplaceableCall drawMenuBarTrap(0xA937, OwnDrawMenuBar);
void DrawMenuBar() {
    drawMenuBarTrap();
}

static ReplaceableCall hiliteMenuTrap(0xA938, OwnHiliteMenu);
void HiliteMenu(int16_t id) {
    hiliteMenuTrap(id);
}
