#include "platform/ui/menu.h"

#include <algorithm>

#include "platform/locale.h"
#include "platform/ui/input.h"
#include "platform/ui/overlay.h"
#include "platform/ui/paint.h"
#include "platform/ui/theme.h"

namespace host {

struct Menu {
    struct Item {
        std::string text, key;  // shown text and the key at the right
        std::string source;     // as given, with "&" and tab
        int letter = 0;         // lower case
        UINT flags = 0;
        uintptr_t id = 0;
        HMENU subMenu = nullptr;
    };
    std::vector<Item> items;
};

namespace {

std::vector<HMENU> menus;  // all that are alive

Menu* Find(HMENU menu) {
    return std::find(menus.begin(), menus.end(), menu) == menus.end() ? nullptr : menu;
}

Menu::Item MakeItem(UINT flags, uintptr_t idOrSubMenu, const char* text) {
    Menu::Item item;
    item.flags = flags & ~UINT(MF_BYPOSITION);
    if (!text || flags & MF_SEPARATOR) text = "";
    if (!*text && !(flags & MF_POPUP)) item.flags |= MF_SEPARATOR;
    item.source = text;
    for (const char* at = text; *at; ++at) {
        if (*at == '\t') {
            item.key = at + 1;
            break;
        }
        if (*at != '&') {
            item.text += *at;
        } else if (at[1] == '&') {
            item.text += *at++;
        } else if (!item.letter) {
            item.letter = uint8_t(LowerCase(at[1]));
        }
    }
    if (flags & MF_POPUP) {
        item.subMenu = Find(reinterpret_cast<HMENU>(idOrSubMenu));
    } else {
        item.id = idOrSubMenu;
    }
    return item;
}

struct Place {
    Menu* menu = nullptr;
    size_t index = 0;
    Menu::Item* operator->() const { return &menu->items[index]; }
    explicit operator bool() const { return menu; }
};

// By position, or by number in the menu and all below it.
Place FindItem(HMENU handle, UINT item, UINT flags) {
    Menu* menu = Find(handle);
    if (!menu) return {};
    if (flags & MF_BYPOSITION) return item < menu->items.size() ? Place{menu, item} : Place{};
    for (size_t i = 0; i < menu->items.size(); ++i) {
        const Menu::Item& each = menu->items[i];
        if (!each.subMenu && !(each.flags & MF_SEPARATOR) && each.id == item) return {menu, i};
        if (each.subMenu) {
            if (const Place place = FindItem(each.subMenu, item, flags)) return place;
        }
    }
    return {};
}

bool CanBeChosen(const Menu::Item& item) {
    return !(item.flags & (MF_SEPARATOR | MF_GRAYED | MF_DISABLED));
}

// ---- An open menu -------------------------------------------------------------------------------------------------

constexpr int kEdge = 4, kArrowHeight = 16, kItemsOfNotch = 3;

int ItemHeight(const Menu::Item& item) {
    return item.flags & MF_SEPARATOR ? look::kMenuSeparatorHeight : look::kMenuItemHeight;
}

SIZE SizeOf(const Menu& menu) {
    int text = 60, key = 0, height = 2 * kEdge;
    for (const Menu::Item& item : menu.items) {
        text = std::max(text, look::LabelWidth(item.text));
        if (!item.key.empty()) key = std::max(key, look::LabelWidth(item.key) + 24);
        height += ItemHeight(item);
    }
    return {28 + text + key + 32, height};
}

class OpenMenu {
  public:
    // Taller than the screen: it fills the height and scrolls, from the start by what would lie above the screen.
    OpenMenu(HMENU menu, POINT corner, int leastWidth = 0) : menu(menu) {
        const RECT screen = RootNode().client;
        SIZE size = SizeOf(*menu);
        size.cx = std::max(size.cx, leastWidth);
        fullHeight = size.cy;
        size.cy = std::min(size.cy, screen.bottom - 8);
        corner.x = std::clamp(corner.x, 2, std::max(2, screen.right - size.cx - 2));
        scrolled = std::clamp(2 - corner.y, 0, fullHeight - size.cy);
        corner.y = std::clamp(corner.y, 2, std::max(2, screen.bottom - size.cy - 2));
        overlay = std::make_unique<Overlay>(RECT{corner.x, corner.y, corner.x + size.cx, corner.y + size.cy});
        Draw();
    }

    int ItemAt(POINT point) const {
        const RECT& place = overlay->Place();
        if (!Contains(point) || ArrowAt(point)) return -1;
        int y = place.top + kEdge - scrolled;
        for (size_t i = 0; i < menu->items.size(); ++i) {
            const int next = y + ItemHeight(menu->items[i]);
            if (point.y >= y && point.y < next) return int(i);
            y = next;
        }
        return -1;
    }
    bool Contains(POINT point) const {
        const RECT& place = overlay->Place();
        return point.x >= place.left && point.x < place.right && point.y >= place.top && point.y < place.bottom;
    }
    RECT PlaceOf(int index) const {
        const RECT& place = overlay->Place();
        int y = place.top + kEdge - scrolled;
        for (int i = 0; i < index; ++i) y += ItemHeight(menu->items[size_t(i)]);
        return {place.left, y, place.right, y + ItemHeight(menu->items[size_t(index)])};
    }
    void Choose(int index) {
        if (index == chosen) return;
        chosen = index;
        Draw();
    }
    // Near the upper or lower edge a tall menu moves on. True when it did.
    bool ScrollNear(POINT point) { return Contains(point) && ScrollBy(ArrowAt(point)); }
    bool ScrollBy(int items) {
        const int now = std::clamp(scrolled + items * look::kMenuItemHeight, 0, Hidden());
        if (now == scrolled) return false;
        scrolled = now;
        Draw();
        return true;
    }
    void ShowItem(int index) {
        const RECT &item = PlaceOf(index), &place = overlay->Place();
        const int past = item.top < place.top + kArrowHeight ? item.top - place.top - kArrowHeight
                                                             : std::max(0, item.bottom - place.bottom + kArrowHeight);
        scrolled = std::clamp(scrolled + past, 0, Hidden());
        Draw();
    }

    HMENU menu;
    int chosen = -1;
    int present = -1;  // from which the arrow keys start

  private:
    int Hidden() const { return fullHeight - (overlay->Place().bottom - overlay->Place().top); }

    // Arrows lie over the ends beyond which there are more items. -1 the upper one, 1 the lower one, 0 none.
    int ArrowAt(POINT point) const {
        const RECT& place = overlay->Place();
        if (scrolled > 0 && point.y < place.top + kArrowHeight) return -1;
        return scrolled < Hidden() && point.y >= place.bottom - kArrowHeight;
    }
    void DrawArrow(look::Glyph arrow, int top, int width) const {
        look::FillSolid(overlay->Context(), {0, top, width, top + kArrowHeight}, look::kMenu);
        look::DrawGlyph(overlay->Context(), arrow, (width - kArrowHeight) / 2, top, kArrowHeight);
    }

    void Draw() {
        const HDC dc = overlay->Context();
        const RECT& place = overlay->Place();
        const int width = place.right - place.left, height = place.bottom - place.top;
        look::FillSolid(dc, {0, 0, width, height}, look::kMenu);
        overlay->texts.clear();
        int y = kEdge - scrolled;
        for (size_t i = 0; i < menu->items.size(); ++i) {
            const Menu::Item& item = menu->items[i];
            const RECT row{kEdge, y, width - kEdge, y + ItemHeight(item)};
            y = row.bottom;
            if (row.bottom <= 0 || row.top >= height) continue;
            const bool checked = item.flags & MF_CHECKED, bullet = item.flags & kMenuBullet;
            look::DrawMenuItem(dc, row,
                               {.text = item.text,
                                .key = item.key,
                                .separator = bool(item.flags & MF_SEPARATOR),
                                .chosen = int(i) == chosen,
                                .disabled = !CanBeChosen(item),
                                .tick = checked && !bullet,
                                .bullet = checked && bullet,
                                .subMenu = item.subMenu != nullptr});
            const RECT onScreen{place.left + row.left, place.top + row.top, place.left + row.right,
                                place.top + row.bottom};
            if (CanBeChosen(item)) overlay->texts.emplace_back(item.text, onScreen);
        }
        if (scrolled > 0) DrawArrow(look::Glyph::ArrowUp, 0, width);
        if (scrolled < Hidden()) DrawArrow(look::Glyph::ArrowDown, height - kArrowHeight, width);
        overlay->Changed();
    }

    std::unique_ptr<Overlay> overlay;
    int fullHeight = 0, scrolled = 0;
};

// ---- The bar ------------------------------------------------------------------------------------------------------

struct BarTitle {
    RECT rect;  // screen coordinates
    HMENU menu;
};

int openTitle = -1;

std::vector<BarTitle> TitlesOf(const WindowNode& window) {
    std::vector<BarTitle> titles;
    const Menu* bar = Find(window.menu);
    if (!bar) return titles;
    int x = window.outer.left + 6;
    for (const Menu::Item& item : bar->items) {
        const int width = look::LabelWidth(item.text) + 20;
        titles.push_back({{x, window.outer.top + 4, x + width, window.outer.top + 28}, item.subMenu});
        x += width;
    }
    return titles;
}

int TitleAt(const std::vector<BarTitle>& titles, POINT point) {
    for (size_t i = 0; i < titles.size(); ++i) {
        const RECT& r = titles[i].rect;
        if (point.x >= r.left && point.x < r.right && point.y >= 0 && point.y < look::kMenuBarHeight) return int(i);
    }
    return -1;
}

void RedrawBar(HWND window) {
    const WindowNode* node = FindNode(window);
    if (!node) return;
    const HDC dc = GetWindowDC(window);
    DrawMenuBarOn(dc, *node, node->outer.right - node->outer.left);
    ReleaseDC(window, dc);
}

// ---- Tracking -----------------------------------------------------------------------------------------------------

// All menus that are open together, from the bar or the first pop-up to the deepest sub-menu.
class Tracker {
  public:
    Tracker(HWND owner, bool fromBar) : owner(owner), fromBar(fromBar) {
        if (const WindowNode* node = FindNode(owner); node && fromBar) titles = TitlesOf(*node);
    }

    void OpenTitle(int index) {
        open.clear();
        openTitle = index;
        RedrawBar(owner);
        if (index < 0 || !titles[size_t(index)].menu) return;
        Open(titles[size_t(index)].menu, index, {titles[size_t(index)].rect.left, look::kMenuBarHeight});
    }

    void Open(HMENU menu, int position, POINT corner, int leastWidth = 0) {
        // The program fills in texts, marks and what can be chosen.
        SendMessage(owner, WM_INITMENUPOPUP, reinterpret_cast<WPARAM>(menu), MakeLong(position, 0));
        if (Find(menu) && !menu->items.empty()) open.push_back(std::make_unique<OpenMenu>(menu, corner, leastWidth));
    }

    // Follows input until something is chosen or the menus are dismissed. Null: nothing.
    const Menu::Item* Track(POINT press) {
        pressedAt = press;
        const HCURSOR pointer = SetCursor(LoadSystemCursor(IDC_ARROW));
        RunHostLoop([this](const HostInput& input) { return Handle(input); });
        SetCursor(pointer);
        open.clear();
        openTitle = -1;
        if (fromBar) RedrawBar(owner);
        SendMessage(owner, WM_MENUSELECT, WPARAM(0xFFFF) << 16, 0);
        return result ? &*result : nullptr;
    }

    std::vector<std::unique_ptr<OpenMenu>> open;

  private:
    bool Handle(const HostInput& input) {
        switch (input.kind) {
            case HostInput::Move: Point(input.place); return false;
            case HostInput::Down: return Press(input.place);
            case HostInput::Up: return Release(input.place);
            case HostInput::Wheel:
                if (!open.empty() && open.back()->ScrollBy(-input.amount / 120 * kItemsOfNotch)) Point(last);
                return false;
            case HostInput::KeyDown: return Key(input.key);
            case HostInput::Character: return GetKeyState(VK_MENU) >= 0 && Letter(uint8_t(LowerCase(char(input.key))));
            case HostInput::Tick:
                if (!open.empty() && open.back()->ScrollNear(last)) Point(last);
                return false;
            default: return false;
        }
    }

    void Select(size_t level, int index) {
        OpenMenu& menu = *open[level];
        if (menu.chosen == index && open.size() <= level + 2) return;
        open.resize(level + 1);
        menu.Choose(index);
        if (index < 0) return;
        const Menu::Item& item = menu.menu->items[size_t(index)];
        SendMessage(owner, WM_MENUSELECT,
                    WPARAM(uint16_t(item.subMenu ? index : int(item.id))) |
                        WPARAM((item.flags | MF_MOUSESELECT) & 0xFFFF) << 16,
                    reinterpret_cast<LPARAM>(menu.menu));
        if (item.subMenu && CanBeChosen(item)) {
            const RECT row = menu.PlaceOf(index);
            Open(item.subMenu, index, {row.right - 2, row.top - kEdge});
        }
    }

    void Point(POINT place) {
        last = place;
        for (size_t level = open.size(); level-- > 0;) {
            if (!open[level]->Contains(place)) continue;
            Select(level, open[level]->ItemAt(place));
            return;
        }
        const int title = TitleAt(titles, place);
        if (title >= 0 && title != openTitle) return OpenTitle(title);
        if (!open.empty() && open.back()->chosen >= 0 && !open.back()->menu->items[size_t(open.back()->chosen)].subMenu)
            open.back()->Choose(-1);
    }

    bool Press(POINT place) {
        pressedAt = place;
        isSecondPress = true;
        Point(place);
        if (std::any_of(open.begin(), open.end(), [&](const auto& menu) { return menu->Contains(place); }))
            return false;
        const int title = TitleAt(titles, place);
        return title < 0 || title == pressedTitle;  // outside, or again on the open title
    }

    bool Release(POINT place) {
        pressedTitle = openTitle;
        // Released where it was pressed: the menu stays open for a second click.
        const bool moved = std::abs(place.x - pressedAt.x) > 3 || std::abs(place.y - pressedAt.y) > 3;
        if (!moved && !isSecondPress) return false;
        Point(place);
        for (size_t level = open.size(); level-- > 0;) {
            if (open[level]->Contains(place)) return Finish(level, open[level]->ItemAt(place));
        }
        return TitleAt(titles, place) < 0;
    }

    bool Finish(size_t level, int index) {
        if (index < 0) return false;
        const Menu::Item& item = open[level]->menu->items[size_t(index)];
        if (!CanBeChosen(item) || item.subMenu) return false;
        result = item;
        return true;
    }

    void Step(int direction) {
        OpenMenu& menu = *open.back();
        const int count = int(menu.menu->items.size());
        int index = menu.chosen >= 0 ? menu.chosen : menu.present >= 0 ? menu.present : std::min(0, -direction);
        for (int i = 0; i < count; ++i) {
            index = (index + direction + count) % count;
            if (menu.menu->items[size_t(index)].flags & MF_SEPARATOR) continue;
            menu.Choose(index);
            menu.ShowItem(index);
            return;
        }
    }

    bool Key(int key) {
        if (open.empty()) return key == VK_ESCAPE;
        OpenMenu& menu = *open.back();
        const bool inSubMenu = open.size() > 1;
        switch (key) {
            case VK_ESCAPE:
                if (!inSubMenu) return true;
                open.pop_back();
                return false;
            case VK_UP: Step(-1); return false;
            case VK_DOWN: Step(1); return false;
            case VK_LEFT:
                if (inSubMenu) {
                    open.pop_back();
                } else if (!titles.empty()) {
                    OpenTitle((openTitle + int(titles.size()) - 1) % int(titles.size()));
                }
                return false;
            case VK_RIGHT:
                if (menu.chosen >= 0 && menu.menu->items[size_t(menu.chosen)].subMenu) {
                    const size_t level = open.size() - 1;
                    const int index = std::exchange(menu.chosen, -1);
                    Select(level, index);
                    if (open.size() > level + 1) Step(1);
                } else if (!titles.empty()) {
                    OpenTitle((openTitle + 1) % int(titles.size()));
                }
                return false;
            case VK_RETURN:
            case VK_SPACE: return menu.chosen >= 0 && Finish(open.size() - 1, menu.chosen);
        }
        return false;
    }

    bool Letter(int letter) {
        if (open.empty()) return false;
        const auto& items = open.back()->menu->items;
        for (size_t i = 0; i < items.size(); ++i) {
            if (items[i].letter != letter || !CanBeChosen(items[i])) continue;
            Select(open.size() - 1, int(i));
            return !items[i].subMenu && Finish(open.size() - 1, int(i));
        }
        return false;
    }

    HWND owner;
    bool fromBar, isSecondPress = false;
    int pressedTitle = -1;
    POINT pressedAt, last;
    std::vector<BarTitle> titles;
    std::optional<Menu::Item> result;
};

}  // namespace

void DrawMenuBarOn(HDC dc, const WindowNode& window, int width) {
    if (window.style & WS_POPUP) return;
    look::FillSolid(dc, {0, 0, width, look::kMenuBarHeight}, look::kMenuBar);
    const Menu* bar = Find(window.menu);
    const auto titles = TitlesOf(window);
    for (size_t i = 0; i < titles.size(); ++i) {
        RECT rect = titles[i].rect;
        const Menu::Item& item = bar->items[i];
        if (int(i) == openTitle) look::FillRounded(dc, rect, look::kButtonCorner, look::kAccentFill);
        const COLORREF colour = !CanBeChosen(item)    ? look::kTextDisabled
                                : int(i) == openTitle ? look::kTextOnAccent
                                                      : look::kText;
        look::DrawLabel(dc, rect, item.text, colour, look::Align::Centre);
    }
}

void TrackMenuBar(HWND window, POINT press) {
    const WindowNode* node = FindNode(window);
    if (!node || TitleAt(TitlesOf(*node), press) < 0) return;
    SendMessage(window, WM_INITMENU, reinterpret_cast<WPARAM>(node->menu), 0);
    Tracker tracker(window, true);
    tracker.OpenTitle(TitleAt(TitlesOf(*node), press));
    if (const Menu::Item* chosen = tracker.Track(press)) PostMessage(window, WM_COMMAND, chosen->id & 0xFFFF, 0);
}

bool TrackMenuBarByKey(HWND window, int letter) {
    const WindowNode* node = FindNode(window);
    const Menu* bar = node && !IsHostLoopRunning() ? Find(node->menu) : nullptr;
    if (!bar) return false;
    const auto title = std::ranges::find_if(bar->items, [&](const Menu::Item& item) {
        const int own = item.letter ? item.letter : uint8_t(LowerCase(item.text[0]));
        return CanBeChosen(item) && (!letter || own == uint8_t(LowerCase(char(letter))));
    });
    if (title == bar->items.end()) return false;
    const int index = int(title - bar->items.begin());
    SendMessage(window, WM_INITMENU, reinterpret_cast<WPARAM>(node->menu), 0);
    Tracker tracker(window, true);
    if (index >= GetMenuItemCount(GetMenu(window))) return false;
    tracker.OpenTitle(index);
    if (const Menu::Item* chosen = tracker.Track({})) PostMessage(window, WM_COMMAND, chosen->id & 0xFFFF, 0);
    return true;
}

int TrackPopupMenu(HMENU menu, UINT flags, int x, int y, int, HWND owner, const RECT*) {
    if (!Find(menu)) return 0;
    Tracker tracker(owner, false);
    tracker.Open(menu, 0, {x, y});
    if (tracker.open.empty()) return 0;
    const Menu::Item* chosen = tracker.Track({x, y});
    if (flags & TPM_RETURNCMD) return chosen ? int(chosen->id) : 0;
    if (chosen) PostMessage(owner, WM_COMMAND, chosen->id & 0xFFFF, 0);
    return 1;
}

int TrackPopupMenuOver(HMENU menu, UINT item, int x, int y, int leastWidth) {
    if (!Find(menu)) return 0;
    Tracker tracker(nullptr, false);
    size_t present = 0;
    while (present < menu->items.size() && menu->items[present].id != item) y -= ItemHeight(menu->items[present++]);
    tracker.Open(menu, 0, {x, y - kEdge}, leastWidth);
    if (tracker.open.empty()) return 0;
    if (present < menu->items.size()) tracker.open.back()->present = int(present);
    POINT press;
    GetCursorPos(&press);
    const Menu::Item* chosen = tracker.Track(press);
    return chosen ? int(chosen->id) : 0;
}

// ---- Menus as data ------------------------------------------------------------------------------------------------

HMENU CreateMenu() {
    return menus.emplace_back(new Menu);
}
HMENU CreatePopupMenu() {
    return CreateMenu();
}

BOOL DestroyMenu(HMENU menu) {
    const auto found = std::find(menus.begin(), menus.end(), menu);
    if (found == menus.end()) return false;
    menus.erase(found);
    for (const Menu::Item& item : menu->items) DestroyMenu(item.subMenu);
    delete menu;
    return true;
}

BOOL AppendMenuA(HMENU menu, UINT flags, uintptr_t idOrSubMenu, const char* text) {
    if (!Find(menu)) return false;
    menu->items.push_back(MakeItem(flags, idOrSubMenu, text));
    return true;
}

BOOL InsertMenuA(HMENU menu, UINT before, UINT flags, uintptr_t idOrSubMenu, const char* text) {
    const Place place = FindItem(menu, before, flags);
    if (!place) return AppendMenuA(menu, flags, idOrSubMenu, text);
    place.menu->items.insert(place.menu->items.begin() + ptrdiff_t(place.index), MakeItem(flags, idOrSubMenu, text));
    return true;
}

BOOL ModifyMenuA(HMENU menu, UINT item, UINT flags, uintptr_t idOrSubMenu, const char* text) {
    const Place place = FindItem(menu, item, flags);
    if (!place) return false;
    Menu::Item changed = MakeItem(flags, idOrSubMenu, text);
    if (place->subMenu != changed.subMenu) DestroyMenu(place->subMenu);
    *place.operator->() = std::move(changed);
    return true;
}

BOOL RemoveMenu(HMENU menu, UINT item, UINT flags) {
    const Place place = FindItem(menu, item, flags);
    if (!place) return false;
    place.menu->items.erase(place.menu->items.begin() + ptrdiff_t(place.index));
    return true;
}

BOOL DeleteMenu(HMENU menu, UINT item, UINT flags) {
    const Place place = FindItem(menu, item, flags);
    if (!place) return false;
    const HMENU below = place->subMenu;
    RemoveMenu(menu, item, flags);
    DestroyMenu(below);
    return true;
}

HMENU GetMenu(HWND window) {
    const WindowNode* node = FindNode(window);
    return node ? node->menu : nullptr;
}

BOOL SetMenu(HWND window, HMENU menu) {
    WindowNode* node = FindNode(window);
    if (!node) return false;
    node->menu = menu;
    return DrawMenuBar(window);
}

HMENU GetSubMenu(HMENU menu, int position) {
    const Place place = FindItem(menu, UINT(position), MF_BYPOSITION);
    return place ? place->subMenu : nullptr;
}

int GetMenuItemCount(HMENU menu) {
    return Find(menu) ? int(menu->items.size()) : -1;
}

UINT GetMenuItemID(HMENU menu, int position) {
    const Place place = FindItem(menu, UINT(position), MF_BYPOSITION);
    return place && !place->subMenu ? UINT(place->id) : 0xFFFFFFFF;
}

int GetMenuStringA(HMENU menu, UINT item, char* out, int size, UINT flags) {
    const Place place = FindItem(menu, item, flags);
    if (!place) return 0;
    const int length = int(place->source.size());
    if (!out || size <= 0) return length;
    const int copied = std::min(length, size - 1);
    std::copy_n(place->source.data(), copied, out);
    out[copied] = 0;
    return copied;
}

UINT GetMenuState(HMENU menu, UINT item, UINT flags) {
    const Place place = FindItem(menu, item, flags);
    if (!place) return 0xFFFFFFFF;
    if (!place->subMenu) return place->flags;
    return (place->flags & 0xFF) | UINT(place->subMenu->items.size()) << 8;
}

static DWORD ChangeFlags(HMENU menu, UINT item, UINT flags, UINT mask) {
    const Place place = FindItem(menu, item, flags);
    if (!place) return 0xFFFFFFFF;
    const UINT before = place->flags & mask;
    place->flags = (place->flags & ~mask) | (flags & mask);
    return before;
}
DWORD CheckMenuItem(HMENU menu, UINT item, UINT flags) {
    return ChangeFlags(menu, item, flags, MF_CHECKED | kMenuBullet);
}
BOOL EnableMenuItem(HMENU menu, UINT item, UINT flags) {
    return BOOL(ChangeFlags(menu, item, flags, MF_GRAYED | MF_DISABLED));
}

BOOL DrawMenuBar(HWND window) {
    WindowNode* node = FindNode(window);
    if (!node) return false;
    node->framePending = true;
    return true;
}

}  // namespace host
