#include "kelidra/shell/widgets/edit_widget.h"

#include "kelidra/shell/widgets/menus_panels.h"
#include "platform/locale.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

constexpr int kLongestText = 16;
constexpr int kTextOffset = 8;  // pixels
constexpr int kMarginColumns = 2;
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
        if (!editing) GainFocus();
        PlaySound(WidgetSound::Click);
    }
    return false;
}

void CEditWidget::GainFocus() {
    if (menu) menu->TakeKeys(*this);
    editing = cursorLit = true;
    blinkTicks = 0;
    Redraw();
}

void CEditWidget::LoseFocus() {
    if (menu) menu->GiveUpKeys(*this);
    editing = false;
    Refresh();
}

// It stops being the focus widget as well, or the next dialog could not begin the editing.
void CEditWidget::OnHide() {
    LoseFocus();
    if (menu) menu->Forget(*this);
}

bool CEditWidget::KeyDown(int key, int, int) {
    if (key == host::VK_RETURN || key == host::VK_ESCAPE) {
        editing = false;
    } else if (key == host::VK_BACK) {
        caption.resize(std::max(Length() - 1, 0));
    } else if (const char letter = CharacterOf(key); letter && Length() < kLongestText) {
        caption += caption.empty() ? letter : host::LowerCase(letter);
    } else if (key != host::VK_SHIFT) {  // whoever types a name begins with a capital
        PlaySound(WidgetSound::Error);
    }
    Redraw();
    return false;
}

bool CEditWidget::KeyUp(int key, int, int) {
    if (key != host::VK_RETURN && key != host::VK_ESCAPE) return false;
    LoseFocus();
    PlaySound(WidgetSound::Click2);
    return key == host::VK_RETURN;
}

void CEditWidget::Tick() {
    if (!editing || ++blinkTicks < (cursorLit ? kTicksLit : kTicksDark)) return;
    cursorLit = !cursorLit;
    blinkTicks = 0;
    Refresh();
}

void CEditWidget::Redraw() {
    brush->RestoreBackground();
    brush->DrawTextAt(kTextOffset, editing ? caption.substr(Scroll(), Length() - Scroll()) : caption);
    Refresh();
}

void CEditWidget::Refresh() {
    if (editing && cursorLit) {
        area.PlaceCursor((Length() - Scroll() + 0.5f) / (ShownColumns() + kMarginColumns));
    } else if (area.cursor) {
        area.cursor->position.x = kOutOfSight;
    }
}

int CEditWidget::Length() const {
    return std::min(static_cast<int>(caption.size()), kLongestText);
}

int CEditWidget::ShownColumns() const {
    return std::max(brush->CellsAcross() - kMarginColumns, 0);
}

int CEditWidget::Scroll() const {
    return std::max(Length() - ShownColumns(), 0);
}

}  // namespace kelidra
