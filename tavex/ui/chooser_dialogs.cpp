#include "tavex/ui/chooser_dialogs.h"

#include "classlib/popup.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/pascal_strings.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int32_t kFigurePopup = 408 * 256 + 2;
constexpr int16_t kTexts = 1030, kNone = 4;
constexpr int16_t kFirstFigure = 3;  // behind "None" and a line

void AppendText(MenuHandle menu, const std::string& text) {
    static const Str255 blank = {1, ' '};
    AppendMenu(menu, blank);
    SetMenuItemText(menu, CountMItems(menu), ToolboxText(text));
}

}  // namespace

bool HangsOnFigure(const actor* object, const figure* owner) {
    for (; object; object = object->parent)
        if (object->figure == owner) return true;
    return false;
}

void CChooseFigure::Init(CDirectorOwner* chief, const CUniverse& scene) {
    CDirector::Init(chief);
    BuildFrom("ChooseFigure");
    popup = Window()->Find<CPopupPane>(kFigurePopup);
    const MenuHandle menu = popup->Menu()->MenuHandle();
    while (CountMItems(menu) > 0) DeleteMenuItem(menu, 1);
    AppendText(menu, GetIndexedString(kTexts, kNone));
    static const Str255 line = {2, '(', '-'};
    AppendMenu(menu, line);
    for (figure* object : scene.figures) {
        // A figure that hangs on this one would follow itself.
        if (object == scene.currentFigure || HangsOnFigure(object->root, scene.currentFigure)) continue;
        AppendText(menu, object->displayName);
        offered.emplace_back(object);
    }
    popup->SetValue(1);
}

figure* CChooseFigure::ChosenFigure() const {
    const int index = popup->Menu()->CurrentItem() - kFirstFigure;
    return index >= 0 && index < int(offered.size()) ? offered[index].Get() : nullptr;
}
