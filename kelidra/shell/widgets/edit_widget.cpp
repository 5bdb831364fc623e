#include "kelidra/shell/widgets/edit_widget.h"

#include "kelidra/shell/widgets/menus_panels.h"
#include "platform/locale.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

constexpr int kLongestText = 16;
constexpr int kTextOffset = 12, kHalfCursor = 2;  // texels
constexpr Rgb8 kChosen = {0x1F, 0x7A, 0x88};
constexpr float kOutOfSight = 10000;
constexpr int kTicksLit = 11, kTicksDark = 5;

// The capital, digit or space of a key; 0 for all others.
char CharacterOf(int key) {
    if (key >= host::VK_NUMPAD0 && key <= host::VK_NUMPAD0 + 9) key = '0' + key - host::VK_NUMPAD0;
    const bool typed = (key >= 'A' && key <= 'Z') || (key >= '0' && key <= '9') || key == ' ';
    return typed ? static_cast<char>(key) : 0;
}

}  // namespace

bool CEditWidget::Press(const PickInfo& pick, const CVector&, MouseButton button) {
    if (AcceptsPress(button) && (IsOn(pick, area.part) || IsOn(pick, area.cursor))) {
        const bool wasEditing = editing;
        if (!editing) GainFocus();
        if (wasEditing && std::exchange(allChosen, false)) Redraw();
        PlaySound(WidgetSound::Click);
    }
    return false;
}

void CEditWidget::GainFocus() {
    if (menu) menu->TakeKeys(*this);
    editing = cursorLit = true;
    allChosen = !caption.empty();
    blinkTicks = 0;
    Redraw();
}

void CEditWidget::LoseFocus() {
    if (menu) menu->GiveUpKeys(*this);
    editing = allChosen = false;
    Redraw();
}

// It stops being the focus widget as well, or the next dialog could not begin the editing.
void CEditWidget::OnHide() {
    LoseFocus();
    if (menu) menu->Forget(*this);
}

bool CEditWidget::KeyDown(int key, int, int) {
    const bool isCommand = host::GetKeyState(host::VK_CONTROL) < 0;
    const char letter = isCommand ? 0 : CharacterOf(key);
    if ((letter || key == host::VK_BACK) && std::exchange(allChosen, false)) {
        caption.clear();
        if (!letter) return Redraw(), false;
    }
    if (key == host::VK_RETURN || key == host::VK_ESCAPE) {
        editing = false;
    } else if (key == host::VK_BACK) {
        caption.resize(std::max(Length() - 1, 0));
    } else if (letter && Length() < kLongestText) {
        caption += caption.empty() ? letter : host::LowerCase(letter);
    } else if (key == host::VK_END || key == host::VK_RIGHT) {
        allChosen = false;
    } else if (isCommand && key == 'A') {
        allChosen = !caption.empty();
    } else if (key != host::VK_SHIFT && key != host::VK_CONTROL) {  // whoever types a name begins with a capital
        PlaySound(WidgetSound::Error);
    }
    Redraw();
    return false;
}

bool CEditWidget::KeyUp(int key, int repeatCount, int flags) {
    if (key != host::VK_RETURN && key != host::VK_ESCAPE) return false;
    LoseFocus();
    PlaySound(WidgetSound::Click2);
    if (key == host::VK_ESCAPE && owner) owner->KeyUp(key, repeatCount, flags);  // to whom it means more
    return key == host::VK_RETURN;
}

void CEditWidget::Tick() {
    if (!editing || ++blinkTicks < (cursorLit ? kTicksLit : kTicksDark)) return;
    cursorLit = !cursorLit;
    blinkTicks = 0;
    Refresh();
}

void CEditWidget::Redraw() {
    const std::string_view shown = ShownText();
    brush->RestoreBackground();
    if (allChosen) brush->FillBehindText(kTextOffset - 2, TextWidth(shown) + 2, kChosen);
    brush->DrawTextAt(kTextOffset, shown);
    Refresh();
}

void CEditWidget::Refresh() {
    if (editing && cursorLit && brush->Width() > 0) {
        area.PlaceCursor(float(kTextOffset + TextWidth(ShownText()) + kHalfCursor) / float(brush->Width()));
    } else if (area.cursor) {
        area.cursor->position.x = kOutOfSight;
    }
}

int CEditWidget::Length() const {
    return std::min(static_cast<int>(caption.size()), kLongestText);
}

// While it is edited, its end is always seen.
std::string_view CEditWidget::ShownText() const {
    std::string_view shown = std::string_view(caption).substr(0, editing ? Length() : caption.size());
    while (editing && !shown.empty() && TextWidth(shown) > brush->Width() - 2 * kTextOffset) shown.remove_prefix(1);
    return shown;
}

}  // namespace kelidra
