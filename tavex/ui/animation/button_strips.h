// Rows of buttons for playing and for keys, and the numbers of the frame: the bar under the view, the animation palette
// and the graphs all have them.
#pragma once

#include "tavex/ui/toolkit/element_list.h"
#include "tavex/ui/toolkit/handlers.h"

class CAnimController;

// Equal buttons side by side. Their clicks go to the event handler of their list, with the button's command.
class ButtonStrip {
  public:
    struct Place {
        TVLPoint corner;  // in the named rectangle, whose name is the buttons' group, too
        int key = CInterfaceElement::kWholeArea;
        int number = CInterfaceElement::kNoNumber;  // of all its buttons
    };

    ButtonStrip(CElementList& list, const Place& place, std::initializer_list<int32_t> commands);
    CButtonElement* Button(int32_t command) const;  // null: it has none
    void SetEnabled(bool on);
    void SetClickHandler(const CElementList::EventHandler& handler);  // in place of the list's

  private:
    std::vector<CButtonElement*> buttons;
};

ButtonStrip BuildTransportStrip(CElementList& list, const ButtonStrip::Place& place);
void SetTransportPlaying(ButtonStrip& strip, bool plays);  // stop stands in the place of play
bool IsTransportCommand(int32_t command);
ButtonStrip BuildKeyStrip(CElementList& list, const ButtonStrip::Place& place, int32_t middle);  // graph or sound
ButtonStrip BuildInterpolationStrip(CElementList& list, const ButtonStrip::Place& place);

void SendAnimPaletteCommand(int32_t command);
// That of a button. With Alt the graph's opens another window.
void SendStripCommand(CInterfaceElement& button, const ElementClick& click);

// The current frame, from 1, and the length of the animation.
void ConnectFrameDigits(CDigitDisplay& frame, CDigitDisplay& frameCount);
void ShowFrameDigits(CDigitDisplay& frame, CDigitDisplay& frameCount, const CAnimController& time);
