// CMenuGadget.
#include "kelidra/shell/app/world.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "kelidra/shell/widgets/menus_panels.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr float kFarthestSlide = 400;

int EngineAngle(float degrees) {
    return TruncateToInt(degrees * (kEngineTurn / 2) / 180);
}

// The press is seen before the owner's work, which may take long.
void ShowAndNotify(CWidget& widget) {
    if (CWorld* world = CWorld::Current()) world->RenderTwice(true);
    widget.Notify();
}

CVector InAxesOf(CSceneObject* object, const CVector& movement) {
    if (!object) return movement;
    object->Root().UpdateWorld();
    CMatrix axes = object->Root().world;
    axes.SetTranslation(movement);
    CVector result;
    return axes.Solve(result) ? result : VectorZero;
}

}  // namespace

CMenuGadget::CMenuGadget(CGadgetManager* manager, std::string_view className, const WidgetPreset& preset)
    : CGadget(manager, "Menu", className), preset(preset) {
    if (manager) pointer = manager->Find<CPointerGadget>();
}

CMenuGadget::~CMenuGadget() {
    suspendCount = -1;  // in silence
    draggedWidget = nullptr;
    while (!panels.empty()) RemovePanel(panels.back().get());
    ReleasedWidgetCache::Empty();
}

CPanel* CMenuGadget::AddPanel(std::string_view panelName, uint32_t id, CGadget* owner, EventCode event) {
    CPanel& panel = *panels.emplace_back(std::make_shared<CPanel>(&preset[WidgetType::Title]));
    panel.Init(panelName, id, owner, event, this);
    panel.Redraw();
    if (keepShown) panel.Show();
    if (hook && panel.object) panel.object->Root().SetParent(hook);
    Place(PanelCount() - 1);
    return &panel;
}

void CMenuGadget::RemovePanel(CPanel* panel) {
    if (IndexOfPanel(panel) < 0) return;
    if (panel == opened) ClosePanel();
    panel->Hide();
    panel->Detach();
    const std::shared_ptr<CPanel> untilTheListIsWhole = panel->shared_from_this();
    std::erase(panels, untilTheListIsWhole);
}

CWidget* CMenuGadget::AddWidgetToPanel(uint32_t panelId, WidgetType type, std::string_view caption, uint32_t id,
                                       CGadget* owner, EventCode event, std::unique_ptr<CWidget> userWidget) {
    CPanel* panel = FindPanel(panelId);
    return panel ? panel->AddWidget(type, caption, id, owner, event, std::move(userWidget)) : nullptr;
}

bool CMenuGadget::RemoveWidgetFromPanel(uint32_t panelId, std::string_view widgetName) {
    CPanel* panel = FindPanel(panelId);
    return panel && panel->RemoveWidgetByName(widgetName);
}

CPanel* CMenuGadget::FindPanelByName(std::string_view panelName) const {
    for (const auto& panel : panels) {
        if (host::EqualIgnoringCase(panel->name, panelName)) return panel.get();
    }
    return nullptr;
}

CPanel* CMenuGadget::PanelAt(int position) const {
    return position >= 0 && position < PanelCount() ? panels[position].get() : nullptr;
}

int CMenuGadget::IndexOfPanelId(uint32_t id) const {
    const auto found = std::ranges::find(panels, id, &CPanel::id);
    return found == panels.end() ? -1 : static_cast<int>(found - panels.begin());
}

int CMenuGadget::IndexOfPanel(const CPanel* panel) const {
    const auto found = std::ranges::find_if(panels, [&](const auto& each) { return each.get() == panel; });
    return found == panels.end() ? -1 : static_cast<int>(found - panels.begin());
}

CWidget* CMenuGadget::FindWidget(uint32_t id) const {
    for (const auto& panel : panels) {
        if (CWidget* widget = panel->FindWidget(id)) return widget;
    }
    return nullptr;
}

CWidget* CMenuGadget::FindWidgetByName(std::string_view widgetName) const {
    for (const auto& panel : panels) {
        if (CWidget* widget = panel->FindWidgetByName(widgetName)) return widget;
    }
    return nullptr;
}

CWidget* CMenuGadget::FindWidgetInPanel(uint32_t panelId, std::string_view widgetName) const {
    const CPanel* panel = FindPanel(panelId);
    return panel ? panel->FindWidgetByName(widgetName) : nullptr;
}

void CMenuGadget::SetHook(CTransformNode* node) {
    hook = node;
    hookStart = hook ? hook->position : VectorZero;
    for (const auto& panel : panels) {
        if (panel->object) panel->object->Root().SetParent(hook);
    }
}

void CMenuGadget::PutHookBack() {
    if (hook) hook->position = hookStart;
}

void CMenuGadget::MoveHook(const CVector& movement) {
    if (hook) hook->position.Add(movement);
}

void CMenuGadget::SlideHook(float x, float z) {
    if (!hook) return;
    hook->position.x += x;
    hook->position.z = std::clamp(hook->position.z + z, hookStart.z, hookStart.z + kFarthestSlide);
}

void CMenuGadget::SetCircle(const CVector& start, const CVector& step, const CVector& centre) {
    circle = {start, step, centre};
}

void CMenuGadget::LayoutPanels() {
    for (int position = 0; position < PanelCount(); ++position) Place(position);
}

void CMenuGadget::Place(int position) {
    CSceneObject* object = panels[position]->object;
    if (!circle || !object) return;
    const auto [yaw, radius, height] = circle->start.Plus(circle->step.Scaled(position));
    const int bearing = EngineAngle(-90 - yaw);
    object->Root().position = circle->centre.Plus({radius * Cos4096(bearing), height, radius * Sin4096(bearing)});
    object->Root().angles = {0, static_cast<float>(EngineAngle(yaw)), 0};
    object->UpdateLocalMatrix();
}

bool CMenuGadget::HasPanel(const CSceneObject* object) const {
    return std::ranges::any_of(panels, [&](const auto& panel) { return panel->CWidget::FindByObject(object); });
}

bool CMenuGadget::OpenPanel(CPanel* panel) {
    if (!panel || panel->menu != this) return false;
    if (panel != opened) ClosePanel();
    opened = panel;
    if (IsSuspended()) {
        PutAway(*panel);
    } else {
        panel->Refresh();
        panel->OpenContents();
    }
    return true;
}

void CMenuGadget::ClosePanel() {
    if (CPanel* panel = std::exchange(opened, nullptr)) PutAway(*panel);
}

void CMenuGadget::PutAway(CPanel& panel) {
    StopDragging();
    if (keepShown) {
        panel.CloseContents();
    } else {
        panel.Hide();
    }
}

int CMenuGadget::Suspend() {
    if (!IsSuspended() && opened) PutAway(*opened);
    return --suspendCount;
}

void CMenuGadget::Resume() {
    if (!IsSuspended() || ++suspendCount < 0 || !opened) return;
    opened->OpenContents();
    opened->Refresh();
}

bool CMenuGadget::HandlePointer(const PickInfo& pick, const CVector& point, MouseButton button) {
    const auto pressed =
        std::ranges::find_if(panels, [&](const auto& each) { return each->CWidget::FindByObject(pick.object); });
    if (pressed != panels.end()) {
        const std::shared_ptr<CPanel> panel = *pressed;  // its owner may remove it
        const bool wasOpen = opened == panel.get();
        if (!wasOpen) SetFocusWidget(panel.get());  // a field goes on with its keys while its panel is moved
        if (!panel->Press(pick, point, button)) return true;
        const bool closedItself = wasOpen && !opened;
        if (!panel->Notify() && !closedItself) OpenPanel(panel.get());
        return true;
    }

    CWidget* widget = opened ? opened->FindByObject(pick.object) : nullptr;
    if (!widget) return false;
    SetFocusWidget(widget);
    if (widget->Press(pick, point, button)) ShowAndNotify(*widget);
    return true;
}

void CMenuGadget::SetFocusWidget(CWidget* widget) {
    if (widget == focusWidget) return;
    if (widget) widget->GainFocus();
    if (focusWidget) focusWidget->LoseFocus();
    focusWidget = widget;
}

void CMenuGadget::StartDragging(CWidget& widget) {
    StopDragging();
    if (pointer) pointer->BeginDrag();
    draggedWidget = &widget;
}

// Without a report: the drag is cut off, not finished.
void CMenuGadget::StopDragging() {
    if (CWidget* widget = std::exchange(draggedWidget, nullptr)) widget->EndDrag();
}

int CMenuGadget::Frame(uint32_t) {
    CWidget* widget = draggedWidget;
    if (!widget || !pointer) return 0;
    const CVector movement = InAxesOf(widget->object, pointer->DragInPlane());
    const bool lasts = pointer->Holds(widget->dragButton);
    if (!lasts) draggedWidget = nullptr;
    if (lasts ? widget->Drag(movement) : widget->EndDrag()) widget->Notify();
    return 0;
}

int CMenuGadget::Tick() {
    if (opened) opened->Tick();
    return 0;
}

int CMenuGadget::HandleEvent(EventCode code, const void*, void* object) {
    if (code == kEventOpenSubPanel && object && subMenuTarget) {
        subMenuTarget->OpenPanel(subMenuTarget->FindPanel(static_cast<CWidget*>(object)->id));
    }
    return 0;
}

void CMenuGadget::TakeKeys(CWidget& widget) {
    if (!std::exchange(keyWidget, &widget) && manager) manager->PushFocus(this);
}

void CMenuGadget::GiveUpKeys(const CWidget& widget) {
    if (keyWidget != &widget) return;
    keyWidget = nullptr;
    if (manager) manager->RemoveFocus(this);
}

void CMenuGadget::KeyDown(int key, int repeatCount, int flags) {
    if (CWidget* widget = keyWidget; widget && widget->KeyDown(key, repeatCount, flags)) ShowAndNotify(*widget);
}

void CMenuGadget::KeyUp(int key, int repeatCount, int flags) {
    if (CWidget* widget = keyWidget; widget && widget->KeyUp(key, repeatCount, flags)) ShowAndNotify(*widget);
}

void CMenuGadget::Forget(const CWidget& widget) {
    GiveUpKeys(widget);
    if (focusWidget == &widget) focusWidget = nullptr;
    if (draggedWidget == &widget) draggedWidget = nullptr;
}

}  // namespace kelidra
