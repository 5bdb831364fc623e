// The kinds of widgets, and how each looks and sounds. The scene file fills three presets.
#pragma once

#include <array>
#include <string_view>

#include "kelidra/shell/widgets/interface_sounds.h"
#include "kelidra/shell/widgets/texture_brush.h"

namespace kelidra {

enum class WidgetType : int32_t {
    None,
    Button,
    Boolean,
    Picker,
    PickRgb,
    Slider,
    Title,  // a CPanel
    ButtonList,
    User,  // made by its user
    Combo,
    Bitmap,
    Icon,
    Dialog,
    BiBool,
    Edit,
};
inline constexpr int kWidgetTypes = static_cast<int>(WidgetType::Edit) + 1;

enum class WidgetSound { None, Open, Close, Click, Click2, Error };
inline constexpr int kWidgetSounds = static_cast<int>(WidgetSound::Error) + 1;

// By the names in the scene file ("PICKRGB", "CLICK2"), in any case; None for all others.
WidgetType WidgetTypeNamed(std::string_view name);
WidgetSound WidgetSoundNamed(std::string_view name);

struct WidgetStyle {
    ObjectRef templateObject;
    int materialSlot = 0;  // that carries the caption
    uint32_t brushFlags = kBrushForWidgets;
    std::array<int, kWidgetSounds> sounds = {kNoSound, kNoSound, kNoSound, kNoSound, kNoSound, kNoSound};

    int& Sound(WidgetSound sound) { return sounds[static_cast<int>(sound)]; }
};

// It must outlive the menus that use it.
struct WidgetPreset {
    std::array<WidgetStyle, kWidgetTypes> styles;

    WidgetStyle& operator[](WidgetType type) { return styles[static_cast<int>(type)]; }
    const WidgetStyle& operator[](WidgetType type) const { return styles[static_cast<int>(type)]; }
};

}  // namespace kelidra
