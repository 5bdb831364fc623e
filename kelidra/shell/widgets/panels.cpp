// CPanel.
#include "kelidra/shell/widgets/menus_panels.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr float kGrowthPerTick = 0.05f;
constexpr float kLiftWhileDragged = 15;

template <typename Test>
CWidget* FindIn(const std::vector<std::unique_ptr<CWidget>>& widgets, Test matches) {
    const auto found = std::ranges::find_if(widgets, [&](const auto& widget) { return matches(*widget); });
    return found == widgets.end() ? nullptr : found->get();
}

}  // namespace

CPanel::CPanel(const WidgetStyle* style) : CWidget(WidgetType::Title, style) {
    if (object) baseScale = object->Root().scale;
}

CWidget* CPanel::AddWidget(WidgetType widgetType, std::string_view text, uint32_t widgetId, CGadget* widgetOwner,
                           EventCode widgetEvent, std::unique_ptr<CWidget> widget) {
    if (widgetType != WidgetType::User) widget = menu ? CreateWidget(widgetType, menu->preset) : nullptr;
    CWidget* added = widget.get();
    if (!added) return nullptr;
    added->Init(text, widgetId, widgetOwner, widgetEvent, menu);
    AppendWidget(std::move(widget));
    added->Redraw();
    return added;
}

void CPanel::AppendWidget(std::unique_ptr<CWidget> widget) {
    widgets.push_back(std::move(widget));
    Hang(widgets.size() - 1);
}

// On the nearest one before it that has a place for it.
void CPanel::Hang(size_t index) {
    if (index >= widgets.size() || !widgets[index]->object) return;
    CTransformNode* hook = nullptr;
    for (size_t before = index; before > 0 && !hook; --before) hook = widgets[before - 1]->Dummy();
    widgets[index]->object->Root().SetParent(hook ? hook : Dummy());
}

bool CPanel::RemoveWidget(CWidget* widget) {
    const auto place = std::ranges::find(widgets, widget, &std::unique_ptr<CWidget>::get);
    if (place == widgets.end()) return false;
    std::unique_ptr<CWidget> removed = std::move(*place);
    const size_t index = place - widgets.begin();
    widgets.erase(place);
    Hang(index);
    ReleasedWidgetCache::Release(std::move(removed));
    return true;
}

void CPanel::SortWidgets(const std::function<float(const CWidget&)>& orderOf) {
    std::ranges::stable_sort(widgets, {}, [&](const auto& widget) { return orderOf(*widget); });
    for (size_t index = 0; index < widgets.size(); ++index) Hang(index);
}

CWidget* CPanel::FindWidget(uint32_t widgetId) const {
    return FindIn(widgets, [&](const CWidget& widget) { return widget.id == widgetId; });
}

CWidget* CPanel::FindWidgetByName(std::string_view widgetName) const {
    return FindIn(widgets, [&](const CWidget& widget) { return host::EqualIgnoringCase(widget.name, widgetName); });
}

CWidget* CPanel::FindByObject(const CSceneObject* picked) {
    if (CWidget::FindByObject(picked)) return this;
    for (const auto& widget : widgets) {
        if (CWidget* found = widget->FindByObject(picked)) return found;
    }
    return nullptr;
}

void CPanel::OpenContents() {
    Show();
    for (const auto& widget : widgets) {
        if (widget->concealed) continue;
        widget->OnShow();
        widget->Show();
    }
    SetProgress(0);
    if (menu && !menu->IsSuspended()) PlaySound(WidgetSound::Open);
    open = true;
}

void CPanel::CloseContents() {
    if (open && menu && !menu->IsSuspended()) PlaySound(WidgetSound::Close);
    for (const auto& widget : widgets) {
        widget->OnHide();
        widget->Hide();
    }
    SetProgress(1);
    open = false;
}

void CPanel::SetProgress(float newProgress) {
    progress = std::min(newProgress, 1.0f);
    if (object) object->SetScaleVector(baseScale.Scaled(progress));
}

void CPanel::Tick() {
    if (progress < 1) SetProgress(progress + kGrowthPerTick);
    for (const auto& widget : widgets) widget->Tick();
}

void CPanel::Detach() {
    while (!widgets.empty()) RemoveWidget(widgets.back().get());
    CWidget::Detach();
}

void CPanel::Hide() {
    CWidget::Hide();
    CloseContents();
}

void CPanel::Redraw() {
    PaintCaption(caption);
    for (const auto& widget : widgets) widget->Redraw();
}

void CPanel::Refresh() {
    PaintCaption(caption);
    if (!open) return;
    for (const auto& widget : widgets) widget->Refresh();
}

bool CPanel::Randomise() {
    // By index, since an owner may add or remove widgets.
    for (size_t i = 0; i < widgets.size(); ++i) {
        if (widgets[i]->Randomise()) widgets[i]->Notify();
    }
    return false;
}

bool CPanel::Press(const PickInfo& pick, const CVector&, MouseButton button) {
    if (!enabled) {
        PlaySound(WidgetSound::Error);
        return false;
    }
    if (button == MouseButton::Left && IsOn(pick, FindPart("close"))) {
        if (menu) menu->ClosePanel();
    } else if (button != MouseButton::Middle && IsOn(pick, FindPart("titre"))) {
        BeginDrag(button);
        return false;
    } else {
        Redraw();
    }
    return true;
}

void CPanel::BeginDrag(MouseButton button) {
    if (dragButton != MouseButton::None || !menu) return;
    CWidget::BeginDrag(button);
    PlaySound(WidgetSound::Click);
    if (button == MouseButton::Left) menu->MoveHook({0, 0, kLiftWhileDragged});
}

bool CPanel::Drag(const CVector& movement) {
    if (dragButton == MouseButton::Left) menu->MoveHook(movement);
    if (dragButton == MouseButton::Right) menu->SlideHook(movement.x, movement.y);
    return false;
}

bool CPanel::EndDrag() {
    if (dragButton == MouseButton::Left) menu->MoveHook({0, 0, -kLiftWhileDragged});
    PlaySound(WidgetSound::Click2);
    return CWidget::EndDrag();
}

}  // namespace kelidra
