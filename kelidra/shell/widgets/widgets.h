// All standard widgets, and where they come from. Released ones are kept for the next that is wanted of their style,
// since making one copies an object and a texture.
#pragma once

#include "kelidra/shell/widgets/buttons.h"
#include "kelidra/shell/widgets/edit_widget.h"
#include "kelidra/shell/widgets/sliders.h"

namespace kelidra {

// Its object is in the scene, hidden. One that was released keeps its value, range and colour. Null for the types that
// have no class.
std::unique_ptr<CWidget> CreateWidget(WidgetType type, const WidgetPreset& preset);

class ReleasedWidgetCache {
  public:
    static void Release(std::unique_ptr<CWidget> widget);
    static std::unique_ptr<CWidget> Take(const WidgetStyle& style);
    static void Empty();
};

}  // namespace kelidra
