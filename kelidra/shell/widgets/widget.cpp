#include "kelidra/shell/widgets/widget.h"

#include "kelidra/engine/scene/scene.h"
#include "kelidra/shell/widgets/menus_panels.h"
#include "platform/locale.h"

namespace kelidra {

CWidget::CWidget(WidgetType type, const WidgetStyle* style) : type(type), style(style) {
    const WidgetStyle& look = style ? *style : WidgetStyle();
    SetStyle(look.templateObject, look.materialSlot, look.brushFlags);
}

CWidget::~CWidget() {
    if (menu) menu->Forget(*this);
}

void CWidget::SetStyle(CSceneObject* templateObject, int materialSlot, uint32_t brushFlags) {
    brush.reset();  // its material's slot is free for the next
    brush = std::make_unique<CTextureBrush>(templateObject, materialSlot, brushFlags);
    object = brush->Object();
    scene = templateObject ? templateObject->scene : nullptr;
    EnterScene();
}

void CWidget::EnterScene() {
    if (!scene || !object) return;
    if (!object->scene) scene->AddObject(*object);
    scene->HideObject(object);
}

void CWidget::SetCaption(std::string_view text) {
    caption = host::LowerCase(text.substr(0, kLongestCaption));
    if (!caption.empty()) caption[0] = host::UpperCase(caption[0]);
}

void CWidget::Init(std::string_view newName, uint32_t newId, CGadget* newOwner, EventCode newEvent,
                   CMenuGadget* newMenu) {
    caption = name = newName.substr(0, kLongestCaption);
    id = newId;
    owner = newOwner;
    event = newEvent;
    if (newMenu) menu = newMenu;
}

void CWidget::Detach() {
    if (menu) menu->Forget(*this);
    dragButton = MouseButton::None;
}

void CWidget::Show() {
    if (scene && object) scene->ShowObject(object);
}

void CWidget::Hide() {
    if (scene && object) scene->HideObject(object);
}

bool CWidget::Notify() {
    if (!owner) return false;
    const WidgetEvent report = Report();
    owner->HandleEvent(event, &report, this);
    return true;
}

WidgetEvent CWidget::Report() const {
    WidgetEvent report{id, type, tag};
    Describe(report);
    return report;
}

void CWidget::BeginDrag(MouseButton button) {
    if (dragButton != MouseButton::None || !menu) return;
    dragButton = button;
    menu->StartDragging(*this);
}

bool CWidget::EndDrag() {
    dragButton = MouseButton::None;
    return false;
}

CWidget* CWidget::FindByObject(const CSceneObject* picked) {
    return picked && picked == object.get() ? this : nullptr;
}

void CWidget::PlaySound(WidgetSound sound) const {
    if (style) PlayInterfaceSound(style->sounds[static_cast<int>(sound)]);
}

CTransformNode* CWidget::FindPart(std::string_view partName) const {
    return object ? object->FindNode(partName) : nullptr;
}

bool CWidget::AcceptsPress(MouseButton button) const {
    if (button != MouseButton::Left) return false;
    if (!enabled) PlaySound(WidgetSound::Error);
    return enabled;
}

bool CWidget::IsOn(const PickInfo& pick, const CTransformNode* part) {
    return part && pick.part == part->index;
}

void CWidget::PaintCaption(std::string_view text) {
    brush->RestoreBackground();
    brush->DrawCaption(text);
}

void CWidget::PaintHalves() {
    brush->RestoreBackground();
    brush->DrawHalves(caption);
}

}  // namespace kelidra
