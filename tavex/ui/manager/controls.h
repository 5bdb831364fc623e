// The groups of controls around the view. They keep no state of the scene: they read it again after whatever may have
// changed it, and only what then looks different is drawn.
#pragma once

#include <memory>

#include "tavex/ui/manager/element_numbers.h"
#include "tavex/ui/panes/sketch_pane.h"
#include "tavex/ui/toolkit/handlers.h"
#include "tavex/ui/toolkit/strings.h"

class TUIDoc;

class ControlGroup {
  public:
    virtual ~ControlGroup() = default;
    void Refresh();

  protected:
    ControlGroup(CVeskPane& pane, int plate) : pane(pane), plate(plate) {}
    virtual void Show(TUIDoc* document) {}  // null: none is open

    // The place is counted from the plate's corner.
    template <typename Element, typename... Arguments>
    Element& Add(int number, const TVLRect& place, Arguments&&... arguments) {
        Element& element = pane.GetElementList().Add<Element>(std::forward<Arguments>(arguments)...);
        element.number = number;
        element.group = plate;
        if (number != CInterfaceElement::kNoNumber) element.caption = ElementCaption(number);
        element.PlaceIn(plate, place);
        return element;
    }
    // It is on and usable when the menu item of the document's command is.
    CButtonElement& AddCommandButton(int number, const TVLRect& place, int32_t picture, int32_t command);
    void AddLine(int32_t x, int32_t top, int32_t bottom);

    CVeskPane& pane;
    const int plate;

  private:
    std::vector<CButtonElement*> commandButtons;
};

TUIDoc* ShownDocument();                     // null: none is open
void SendInterfaceCommand(int32_t command);  // to the document, from where it climbs

std::unique_ptr<ControlGroup> MakeCameraControls(CVeskPane& pane);
std::unique_ptr<ControlGroup> MakeLightControls(CVeskPane& pane);
std::unique_ptr<ControlGroup> MakeSlotControls(CVeskPane& pane);
std::unique_ptr<ControlGroup> MakeRenderControls(CVeskPane& pane);
std::unique_ptr<ControlGroup> MakeToolControls(CVeskPane& pane);
std::unique_ptr<ControlGroup> MakeSelectionControls(CVeskPane& pane);
std::unique_ptr<ControlGroup> MakeStyleControls(CVeskPane& pane);
std::unique_ptr<ControlGroup> MakeAnimationControls(CVeskPane& pane);
std::unique_ptr<ControlGroup> MakeDialControls(CVeskPane& pane);
