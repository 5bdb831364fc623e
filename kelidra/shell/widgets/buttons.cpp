#include "kelidra/shell/widgets/buttons.h"

#include "kelidra/shell/widgets/menus_panels.h"

namespace kelidra {

bool CButtonWidget::Press(const PickInfo&, const CVector&, MouseButton button) {
    if (!AcceptsPress(button)) return false;
    PlaySound(WidgetSound::Click);
    return true;
}

bool CBiBoolWidget::Press(const PickInfo& pick, const CVector&, MouseButton button) {
    if (!AcceptsPress(button)) return false;
    on = pick.GetTexCoord().u < 0.5f;
    return true;
}

bool CBooleanWidget::Press(const PickInfo&, const CVector&, MouseButton button) {
    if (!AcceptsPress(button)) return false;
    on = !on;
    PlaySound(on ? WidgetSound::Click : WidgetSound::Click2);
    Refresh();
    return true;
}

void CButtonListWidget::Init(std::string_view newName, uint32_t newId, CGadget* newOwner, EventCode newEvent,
                             CMenuGadget* newMenu) {
    CWidget::Init(newName, newId, newOwner, newEvent, newMenu);
    if (menu && menu->subMenuTarget) subPanel = menu->subMenuTarget->AddPanel(name, id, owner, event)->weak_from_this();
}

void CButtonListWidget::SetCaption(std::string_view text) {
    CWidget::SetCaption(text);
    if (CPanel* panel = SubPanel()) panel->SetCaption(text);
}

void CButtonListWidget::Detach() {
    if (CPanel* panel = SubPanel()) panel->menu->RemovePanel(panel);
    subPanel.reset();
    CWidget::Detach();
}

void CButtonListWidget::Redraw() {
    Refresh();
    if (CPanel* panel = SubPanel()) panel->Redraw();
}

bool CButtonListWidget::Press(const PickInfo& pick, const CVector& point, MouseButton button) {
    return CButtonWidget::Press(pick, point, button) && !Report().open;
}

bool CButtonListWidget::Notify() {
    const bool heard = CWidget::Notify();
    const WidgetEvent report = Report();
    if (menu) menu->HandleEvent(kEventOpenSubPanel, &report, static_cast<CWidget*>(this));
    return heard;
}

bool CButtonListWidget::Randomise() {
    if (CPanel* panel = SubPanel()) panel->Randomise();
    return false;
}

CWidget* CButtonListWidget::FindByObject(const CSceneObject* picked) {
    if (CWidget::FindByObject(picked)) return this;
    return SubPanel() ? SubPanel()->FindByObject(picked) : nullptr;
}

void CButtonListWidget::Describe(WidgetEvent& report) const {
    report.subPanel = SubPanel();
    report.open = report.subPanel && report.subPanel->IsOpen();
}

bool CBitmapWidget::Press(const PickInfo& pick, const CVector&, MouseButton button) {
    if (!AcceptsPress(button)) return false;
    uv = pick.GetTexCoord();
    PlaySound(WidgetSound::Click);
    return true;
}

bool CComboWidget::AddItem(std::string_view text) {
    if (items.size() == kMostItems) return false;
    items.emplace_back(text.substr(0, kLongestCaption));
    index = std::max(index, 0);
    return true;
}

bool CComboWidget::Press(const PickInfo& pick, const CVector&, MouseButton button) {
    if (!AcceptsPress(button)) return false;
    const bool back = IsOn(pick, FindPart("Right"));
    if (!back && !IsOn(pick, FindPart("Left"))) return false;

    const int next = back ? index - 1 : index + 1;
    if (std::min(index, next) < 0 || std::max(index, next) >= std::ssize(items)) {
        PlaySound(WidgetSound::Error);
        return false;
    }
    index = next;
    Redraw();
    PlaySound(back ? WidgetSound::Click : WidgetSound::Click2);
    return true;
}

void CComboWidget::Refresh() {
    PaintCaption(index >= 0 && index < std::ssize(items) ? items[index] : "");
}

void CComboWidget::Detach() {
    items.clear();
    index = 0;
    CWidget::Detach();
}

}  // namespace kelidra
