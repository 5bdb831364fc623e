#include "platform/ui/dialogs/widgets.h"

#include <algorithm>

#include "platform/clock.h"
#include "platform/desktop/desktop_clipboard.h"
#include "platform/host_names.h"
#include "platform/locale.h"
#include "platform/trimmed.h"
#include "platform/ui/input.h"
#include "platform/ui/window.h"

namespace host {

using namespace look;

namespace {

bool IsIn(const RECT& rect, POINT point) {
    return point.x >= rect.left && point.x < rect.right && point.y >= rect.top && point.y < rect.bottom;
}

bool IsHeld(int key) {
    return GetKeyState(key) < 0;
}

// Letters of Windows-1252, Greek and Cyrillic.
char32_t SmallLetter(char32_t c) {
    if (c >= U'Ѐ' && c <= U'Џ') return c + (U'ѐ' - U'Ѐ');
    const bool isCapital =
        (c >= U'A' && c <= U'Z') || (c >= U'À' && c <= U'Þ') || (c >= U'Α' && c <= U'Ω') || (c >= U'А' && c <= U'Я');
    return isCapital ? c + (U'a' - U'A') : c;
}

}  // namespace

// ---- Labels, buttons, boxes ---------------------------------------------------------------------------------------

void Label::Draw(HDC dc) {
    DrawLabel(dc, rect, text, colour, align, TextSize::Normal, bold);
}

void Button::Draw(HDC dc) {
    DrawButtonFace(dc, rect, text, state);
}
void Button::Release(bool inside) {
    if (inside && !state.disabled) action();
}
bool Button::Key(int key) {
    if (key != VK_SPACE && key != VK_RETURN) return false;
    action();
    return true;
}

void CheckBox::Release(bool inside) {
    if (!inside || state.disabled) return;
    state.on = !state.on;
    if (changed) changed();
}
bool CheckBox::Key(int key) {
    if (key != VK_SPACE) return false;
    Release(true);
    return true;
}

void DropDown::Draw(HDC dc) {
    DrawPopupField(dc, rect, chosen >= 0 && chosen < int(choices.size()) ? choices[size_t(chosen)] : "", state);
}
std::string DropDown::PressText() const {
    return chosen >= 0 && chosen < int(choices.size()) ? choices[size_t(chosen)] : "";
}

void DropDown::Press(POINT, int) {
    if (state.disabled || choices.empty()) return;
    const HMENU menu = CreatePopupMenu();
    for (size_t i = 0; i < choices.size(); ++i) {
        std::string text;
        for (const char c : choices[i]) text.append(c == '&' ? 2 : 1, c);
        AppendMenuA(menu, int(i) == chosen ? MF_CHECKED : MF_STRING, i + 1, text.c_str());
    }
    const POINT corner = box->ScreenPlace(rect);
    const int answer = TrackPopupMenuOver(menu, UINT(chosen + 1), corner.x, corner.y + 1, rect.right - rect.left);
    DestroyMenu(menu);
    box->ForgetPress();  // the menu has seen the button go up
    if (!answer || answer - 1 == chosen) return;
    chosen = answer - 1;
    if (changed) changed();
}

bool DropDown::Key(int key) {
    const int step = key == VK_DOWN ? 1 : key == VK_UP ? -1 : 0;
    const int now = std::clamp(chosen + step, 0, int(choices.size()) - 1);
    if (!step || now == chosen) return step;
    chosen = now;
    if (changed) changed();
    return true;
}

// ---- One line of text ---------------------------------------------------------------------------------------------

std::string LineEdit::Text() const {
    return Utf8FromUnicode(text);
}

void LineEdit::SetText(std::string_view utf8) {
    text = UnicodeFromUtf8(utf8);
    SelectAll();
}

int LineEdit::OffsetOf(size_t place) const {
    return LabelWidth(std::u32string_view(text).substr(0, place));
}

size_t LineEdit::PlaceAt(int x) const {
    x += scrolled - rect.left - 6;
    size_t place = 0;
    while (place < text.size() && (OffsetOf(place) + OffsetOf(place + 1)) / 2 < x) ++place;
    return place;
}

void LineEdit::Draw(HDC dc) {
    DrawFieldFrame(dc, rect, state);
    const RECT inside{rect.left + 6, rect.top + 1, rect.right - 4, rect.bottom - 1};
    const int caretX = OffsetOf(caret), room = inside.right - inside.left;
    scrolled = std::clamp(scrolled, std::max(0, caretX - room + 2), caretX);
    SaveDC(dc);
    IntersectClipRect(dc, inside.left, inside.top, inside.right, inside.bottom);
    const int left = inside.left - scrolled;
    const size_t first = std::min(caret, anchor), last = std::max(caret, anchor);
    if (state.focused && first != last) {
        FillSolid(dc, {left + OffsetOf(first), rect.top + 4, left + OffsetOf(last), rect.bottom - 4}, kAccentFill);
    }
    DrawLabel(dc, {left, rect.top, left + 10'000, rect.bottom}, text, state.disabled ? kTextDisabled : kText);
    if (state.focused && box->caretShown)
        FillSolid(dc, {left + caretX, rect.top + 5, left + caretX + 1, rect.bottom - 5}, kText);
    RestoreDC(dc, -1);
}

void LineEdit::MoveTo(size_t place, bool extend) {
    caret = std::min(place, text.size());
    if (!extend) anchor = caret;
}

void LineEdit::Press(POINT place, int count) {
    if (count > 1) return SelectAll();
    MoveTo(PlaceAt(place.x), IsHeld(VK_SHIFT));
}
void LineEdit::Drag(POINT place) {
    MoveTo(PlaceAt(place.x), true);
}

void LineEdit::Replace(std::u32string_view with) {
    const size_t first = std::min(caret, anchor), last = std::max(caret, anchor);
    text.replace(first, last - first, with);
    MoveTo(first + with.size(), false);
    if (changed) changed();
}

bool LineEdit::Key(int key) {
    const bool extend = IsHeld(VK_SHIFT), control = IsHeld(VK_CONTROL);
    const size_t first = std::min(caret, anchor), last = std::max(caret, anchor);
    const auto wordEnd = [&](int step) {
        size_t place = caret;
        const auto next = [&] {
            return step > 0 ? (place < text.size() ? text[place] : 0) : (place ? text[place - 1] : 0);
        };
        while (next() == ' ') place += size_t(step);
        while (next() && next() != ' ') place += size_t(step);
        return place;
    };
    switch (key) {
        case VK_LEFT:
            MoveTo(control ? wordEnd(-1) : first != last && !extend ? first : caret - (caret > 0), extend);
            return true;
        case VK_RIGHT: MoveTo(control ? wordEnd(1) : first != last && !extend ? last : caret + 1, extend); return true;
        case VK_HOME: MoveTo(0, extend); return true;
        case VK_END: MoveTo(text.size(), extend); return true;
        case VK_BACK:
            if (first == last) anchor = caret - (caret > 0);
            Replace({});
            return true;
        case VK_DELETE:
            if (first == last) anchor = std::min(caret + 1, text.size());
            Replace({});
            return true;
    }
    if (!control) return false;
    switch (key) {
        case 'A': SelectAll(); return true;
        case 'C':
        case 'X':
            if (first != last) CopyText(Utf8FromUnicode(text.substr(first, last - first)));
            if (first != last && key == 'X') Replace({});
            return true;
        case 'V': {
            std::u32string pasted = UnicodeFromUtf8(InOneLine(TextToPaste()));
            std::erase_if(pasted, [this](char32_t character) { return !Takes(character); });
            if (!pasted.empty()) Replace(pasted);
            return true;
        }
    }
    return false;
}

bool LineEdit::Takes(char32_t character) const {
    return character >= ' ' && character != 127 && (!accepts || accepts(character));
}

bool LineEdit::Character(char32_t character) {
    if (!Takes(character)) return false;
    Replace({&character, 1});
    return true;
}

// ---- Lists --------------------------------------------------------------------------------------------------------

RECT ListBox::Thumb() const {
    const int track = rect.bottom - rect.top - 8, all = std::max(1, int(rows.size()));
    const int length = std::max(20, track * std::min(VisibleRows(), all) / all);
    const int from = rect.top + 4 + (LastTop() ? (track - length) * top / LastTop() : 0);
    return {rect.right - 14, from, rect.right - 2, from + length};
}

void ListBox::Draw(HDC dc) {
    DrawFieldFrame(dc, rect, {.focused = state.focused});
    const int right = rect.right - 15;
    for (int i = top; i < std::min(int(rows.size()), top + VisibleRows()); ++i) {
        const int y = rect.top + 2 + (i - top) * kRowHeight;
        const RECT row{rect.left + 2, y, right, y + kRowHeight};
        const bool isChosen = i == chosen;
        if (isChosen) FillRounded(dc, row, kFieldCorner, kAccentFill);
        const ListRow& item = rows[size_t(i)];
        const COLORREF colour = isChosen ? kTextOnAccent : kText, secondary = isChosen ? kTextOnAccent : kTextSecondary;
        DrawGlyph(dc, item.folder ? Glyph::Folder : Glyph::File, rect.left + 8, y + 3, 16, colour);
        int end = right - 8;
        for (const std::string& detail : {item.more, item.detail}) {
            if (detail.empty()) continue;
            DrawLabel(dc, {end - 60, y, end, row.bottom}, detail, secondary, Align::Right);
            end -= detail == item.more ? 54 : 64;
        }
        DrawLabel(dc, {rect.left + 32, y, end, row.bottom}, item.text, colour);
    }
    const RECT thumb = Thumb();
    ControlState bar{.hover = state.hover, .pressed = dragFrom >= 0};
    DrawScrollBar(dc, {rect.right - 14, rect.top + 2, rect.right - 3, rect.bottom - 2}, LastTop() ? thumb.top : 0,
                  LastTop() ? thumb.bottom : 0, bar);
}

void ListBox::SetRows(std::vector<ListRow> fresh) {
    rows = std::move(fresh);
    top = 0;
    chosen = -1;
}

void ListBox::Choose(int row) {
    if (rows.empty()) return;
    chosen = std::clamp(row, 0, int(rows.size()) - 1);
    top = std::clamp(top, std::max(0, chosen - VisibleRows() + 1), chosen);
    if (changed) changed();
}

void ListBox::Press(POINT place, int clicks) {
    if (place.x >= rect.right - 15) {
        const RECT thumb = Thumb();
        if (IsIn(thumb, place)) {
            dragFrom = place.y - thumb.top;
        } else {
            top = std::clamp(top + (place.y < thumb.top ? -VisibleRows() : VisibleRows()), 0, LastTop());
        }
        return;
    }
    const int row = top + (place.y - rect.top - 2) / kRowHeight;
    if (row >= int(rows.size())) return;
    Choose(row);
    if (clicks == 2 && opened) opened();
}

void ListBox::Drag(POINT place) {
    if (dragFrom < 0) return;
    const RECT thumb = Thumb();
    const int track = rect.bottom - rect.top - 8 - (thumb.bottom - thumb.top);
    if (track > 0) top = std::clamp((place.y - dragFrom - rect.top - 4) * LastTop() / track, 0, LastTop());
}
void ListBox::Release(bool) {
    dragFrom = -1;
}
void ListBox::Scroll(int notches) {
    top = std::clamp(top - 3 * notches, 0, LastTop());
}

bool ListBox::Key(int key) {
    switch (key) {
        case VK_UP: Choose(chosen - 1); return true;
        case VK_DOWN: Choose(chosen + 1); return true;
        case VK_PRIOR: Choose(chosen - VisibleRows()); return true;
        case VK_NEXT: Choose(chosen + VisibleRows()); return true;
        case VK_HOME: Choose(0); return true;
        case VK_END: Choose(int(rows.size()) - 1); return true;
        case VK_RETURN:
            if (chosen < 0 || !opened) return false;
            opened();
            return true;
    }
    return false;
}

// Typing the beginning of a name goes to it.
bool ListBox::Character(char32_t character) {
    if (character < 32) return false;
    const DWORD now = GetTickCount();
    if (now - typedAt > 1000) typed.clear();
    typedAt = now;
    typed += character;
    for (size_t i = 0; i < rows.size(); ++i) {
        const std::u32string beginning = UnicodeFromUtf8(ShownText(rows[i].text)).substr(0, typed.size());
        if (std::ranges::equal(beginning, typed, {}, SmallLetter, SmallLetter)) {
            Choose(int(i));
            break;
        }
    }
    return true;
}

// ---- The dialog ---------------------------------------------------------------------------------------------------

DialogBox::DialogBox(std::string title, int width, int height)
    : title(std::move(title)), width(width), height(height) {}

POINT DialogBox::ScreenPlace(const RECT& rect) const {
    const RECT& place = overlay->Place();
    return {place.left + rect.left, place.top + kTitleHeight + rect.top};
}

void DialogBox::AddButtons(const std::vector<std::string>& texts) {
    int right = width - kDialogMargin;
    const int top = height - kDialogMargin - kButtonHeight;
    for (size_t i = 0; i < texts.size(); ++i) {
        const int buttonWidth = std::max(kButtonWidth, LabelWidth(texts[i]) + 24);
        Button& button = Add<Button>(RECT{right - buttonWidth, top, right, top + kButtonHeight}, texts[i],
                                     [this, i] { End(int(i)); });
        button.isDefault = i == 0;
        right -= buttonWidth + kButtonGap;
    }
}

void DialogBox::Redraw() {
    if (!overlay) return;
    const HDC dc = overlay->Context();
    FillSolid(dc, {0, 0, width, height + kTitleHeight}, kPanel);
    DrawTitleBar(dc, {0, 0, width, kTitleHeight}, {.text = title, .closeBox = true});
    SetViewportOrgEx(dc, 0, kTitleHeight);
    overlay->texts.clear();
    const bool isButtonChosen = dynamic_cast<const Button*>(focus);
    for (const auto& widget : widgets) {
        const auto* button = dynamic_cast<const Button*>(widget.get());
        // Of the buttons the one that Return presses.
        widget->state.focused =
            widget.get() == focus ? widget->TakesFocus() : button && button->isDefault && !isButtonChosen;
        widget->Draw(dc);
        std::string text = widget->PressText();
        if (const auto* label = dynamic_cast<const Label*>(widget.get())) text = label->text;
        if (text.empty()) continue;
        const POINT corner = ScreenPlace(widget->rect);
        overlay->texts.emplace_back(text, RECT{corner.x, corner.y, corner.x + widget->rect.right - widget->rect.left,
                                               corner.y + widget->rect.bottom - widget->rect.top});
    }
    if (!message.empty()) overlay->texts.emplace_back(message, RECT{});
    SetViewportOrgEx(dc, 0, 0);
    overlay->title = title;
    overlay->Changed();
}

Widget* DialogBox::At(POINT place) const {
    for (auto widget = widgets.rbegin(); widget != widgets.rend(); ++widget) {
        if (IsIn((*widget)->rect, place)) return widget->get();
    }
    return nullptr;
}

void DialogBox::MoveFocus(int direction, bool amongButtons) {
    const int count = int(widgets.size());
    int index = -1;
    for (int i = 0; i < count; ++i) {
        if (widgets[size_t(i)].get() == focus) index = i;
    }
    for (int i = 0; i < count; ++i) {
        index = (index + direction + count) % count;
        Widget& widget = *widgets[size_t(index)];
        if (!widget.TakesFocus() || (amongButtons && !dynamic_cast<Button*>(&widget))) continue;
        focus = &widget;
        if (auto* edit = dynamic_cast<LineEdit*>(&widget)) edit->SelectAll();
        return;
    }
}

Button* DialogBox::DefaultButton() const {
    for (const auto& widget : widgets)
        if (auto* button = dynamic_cast<Button*>(widget.get()); button && button->isDefault) return button;
    return nullptr;
}

bool DialogBox::Handle(const HostInput& input) {
    const RECT& frame = overlay->Place();
    const POINT place{input.place.x - frame.left, input.place.y - frame.top - kTitleHeight};
    switch (input.kind) {
        case HostInput::Down: {
            if (input.button) return false;
            const bool again = input.time - lastClick <= GetDoubleClickTime() && std::abs(place.x - lastPlace.x) < 3 &&
                               std::abs(place.y - lastPlace.y) < 3;
            clicks = again ? clicks + 1 : 1;
            lastClick = input.time;
            lastPlace = place;
            if (IsIn({0, -kTitleHeight, width, 0}, place)) {
                if (IsIn(CloseBoxIn({0, -kTitleHeight, width, 0}), place)) {
                    result = -1;
                    return ended = true;
                }
                dragging = true;
                grip = {input.place.x - frame.left, input.place.y - frame.top};
                return false;
            }
            pressed = At(place);
            if (!pressed || pressed->state.disabled) {
                pressed = nullptr;
                return false;
            }
            if (pressed->TakesFocus() && !dynamic_cast<Button*>(pressed)) focus = pressed;
            pressed->state.pressed = true;
            Redraw();
            pressed->Press(place, clicks);
            break;
        }
        case HostInput::Move: {
            if (dragging) {
                const RECT screen = RootNode().client;
                overlay->MoveTo({input.place.x - grip.x,
                                 std::clamp(input.place.y - grip.y, 0, std::max(0, screen.bottom - kTitleHeight))});
                return false;
            }
            Widget* under = At(place);
            if (pressed) {
                pressed->state.pressed = under == pressed;
                pressed->Drag(place);
            } else if (under == hovered) {
                return false;
            }
            if (hovered) hovered->state.hover = false;
            hovered = under;
            if (hovered) hovered->state.hover = true;
            SetCursor(LoadSystemCursor(dynamic_cast<LineEdit*>(hovered) ? IDC_IBEAM : IDC_ARROW));
            break;
        }
        case HostInput::Up:
            dragging = false;
            if (!pressed || input.button) return false;
            {
                Widget* widget = std::exchange(pressed, nullptr);
                widget->state.pressed = false;
                widget->Release(IsIn(widget->rect, place));
            }
            break;
        case HostInput::Wheel:
            if (Widget* under = At(place)) under->Scroll(input.amount / 120);
            break;
        case HostInput::KeyDown:
            // One that is still held from before must not answer.
            if (input.repeated && (input.key == VK_RETURN || input.key == VK_SPACE)) return false;
            caretShown = true;
            lastBlink = input.time;
            if (input.key == VK_ESCAPE) {
                result = -1;
                return ended = true;
            }
            if (input.key == VK_TAB) {
                MoveFocus(IsHeld(VK_SHIFT) ? -1 : 1);
            } else if (!focus || !focus->Key(input.key)) {
                Button* button = DefaultButton();
                if (input.key == VK_RETURN && button && !button->state.disabled) button->action();
                // The first button stands at the right.
                if (dynamic_cast<Button*>(focus) && (input.key == VK_LEFT || input.key == VK_RIGHT))
                    MoveFocus(input.key == VK_LEFT ? 1 : -1, true);
            }
            break;
        case HostInput::Character:
            if (IsHeld(VK_CONTROL) || (focus && focus->Character(input.character))) break;
            if (typed && input.character > ' ') focus = typed, typed->Character(input.character);
            break;
        case HostInput::Tick:
            if (!dynamic_cast<LineEdit*>(focus) || input.time - lastBlink < GetCaretBlinkTime()) return false;
            caretShown = !caretShown;
            lastBlink = input.time;
            break;
        default: return false;
    }
    if (ended && result >= 0 && mayEnd && !mayEnd(result)) ended = false;
    if (!ended) Redraw();
    return ended;
}

int DialogBox::Run() {
    if (!ScreenWindow()) {
        HostBackend().Open(title, false);
        const SIZE size = HostBackend().Size();
        SizeScreen(size.cx, size.cy);
        HostBackend().Show(true);
    }
    const RECT screen = RootNode().client;
    const int roomX = std::max<int>(0, screen.right - width),
              roomY = std::max<int>(0, screen.bottom - height - kTitleHeight);
    const bool isPlaced = corner.x || corner.y;
    const int left = isPlaced ? std::clamp<int>(corner.x, 0, roomX) : roomX / 2,
              top = isPlaced ? std::clamp<int>(corner.y, 0, roomY) : roomY / 3;
    overlay = std::make_unique<Overlay>(RECT{left, top, left + width, top + height + kTitleHeight});
    if (!focus) MoveFocus(1);
    if (dynamic_cast<Button*>(focus)) focus = DefaultButton();
    const HCURSOR pointer = GetCursor();
    SetCursor(LoadSystemCursor(IDC_ARROW));
    Redraw();
    RunHostLoop([this](const HostInput& input) { return Handle(input); });
    overlay.reset();
    SetCursor(pointer);
    return result;
}

}  // namespace host
