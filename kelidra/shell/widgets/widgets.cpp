#include "kelidra/shell/widgets/widgets.h"

#include "kelidra/engine/scene/scene.h"
#include "kelidra/shell/widgets/menus_panels.h"

namespace kelidra {
namespace {

// Never destroyed: the last menu empties it, and may end after the other statics.
std::vector<std::unique_ptr<CWidget>>& Released() {
    static auto* widgets = new std::vector<std::unique_ptr<CWidget>>;
    return *widgets;
}

std::unique_ptr<CWidget> BuildWidget(WidgetType type, const WidgetStyle* style) {
    switch (type) {
        case WidgetType::Button: return std::make_unique<CButtonWidget>(style);
        case WidgetType::Dialog: return std::make_unique<CButtonWidget>(style, type);  // a text on a plain plate
        case WidgetType::Boolean: return std::make_unique<CBooleanWidget>(style);
        case WidgetType::Picker: return std::make_unique<CPickerWidget>(style);
        case WidgetType::PickRgb: return std::make_unique<CColorPickerWidget>(style);
        case WidgetType::Slider: return std::make_unique<CSliderWidget>(style);
        case WidgetType::Title: return std::make_unique<CPanel>(style);
        case WidgetType::ButtonList: return std::make_unique<CButtonListWidget>(style);
        case WidgetType::Combo: return std::make_unique<CComboWidget>(style);
        case WidgetType::Bitmap: return std::make_unique<CBitmapWidget>(style);
        case WidgetType::BiBool: return std::make_unique<CBiBoolWidget>(style);
        case WidgetType::Edit: return std::make_unique<CEditWidget>(style);
        default: return nullptr;
    }
}

}  // namespace

std::unique_ptr<CWidget> CreateWidget(WidgetType type, const WidgetPreset& preset) {
    if (type < WidgetType::None || type > WidgetType::Edit) return nullptr;
    std::unique_ptr<CWidget> widget = ReleasedWidgetCache::Take(preset[type]);
    return widget ? std::move(widget) : BuildWidget(type, &preset[type]);
}

void ReleasedWidgetCache::Release(std::unique_ptr<CWidget> widget) {
    widget->Hide();
    widget->Detach();
    if (!widget->style && widget->type != WidgetType::User) return;
    if (widget->scene && widget->object) widget->scene->RemoveObject(widget->object);
    Released().push_back(std::move(widget));
}

std::unique_ptr<CWidget> ReleasedWidgetCache::Take(const WidgetStyle& style) {
    auto& released = Released();
    const auto found =
        std::find_if(released.rbegin(), released.rend(), [&](const auto& each) { return each->style == &style; });
    if (found == released.rend()) return nullptr;
    std::unique_ptr<CWidget> widget = std::move(*found);
    std::erase(released, nullptr);
    widget->EnterScene();
    return widget;
}

void ReleasedWidgetCache::Empty() {
    Released().clear();
}

}  // namespace kelidra
