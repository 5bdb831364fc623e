#include "kelidra/shell/widgets/widget_styles.h"

#include <span>

#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr std::string_view kTypeNames[kWidgetTypes] = {"NONE",   "BUTTON", "BOOLEAN",    "PICKER", "PICKRGB",
                                                       "SLIDER", "TITLE",  "BUTTONLIST", "USER",   "COMBO",
                                                       "BITMAP", "ICON",   "DIALOG",     "BIBOOL", "EDIT"};
constexpr std::string_view kSoundNames[kWidgetSounds] = {"NONE", "OPEN", "CLOSE", "CLICK", "CLICK2", "ERROR"};

template <typename Code>
Code CodeNamed(std::span<const std::string_view> names, std::string_view name) {
    for (size_t i = 0; i < names.size(); ++i) {
        if (host::EqualIgnoringCase(names[i], name)) return static_cast<Code>(i);
    }
    return Code::None;
}

}  // namespace

WidgetType WidgetTypeNamed(std::string_view name) {
    return CodeNamed<WidgetType>(kTypeNames, name);
}

WidgetSound WidgetSoundNamed(std::string_view name) {
    return CodeNamed<WidgetSound>(kSoundNames, name);
}

}  // namespace kelidra
