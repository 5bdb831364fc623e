// The animation palette of the composited interface: a strip of controls over a time line. It hangs below the classic
// palette, which carries out its commands on whichever time line is shown.
#pragma once

#include <optional>

#include "classlib/director.h"
#include "tavex/ui/animation/button_strips.h"

class CVeskPane;
class TUITimePane;

class CAnimPalT3 : public CFloatDirector {
  public:
    ~CAnimPalT3() override;
    void Init(CDirectorOwner* supervisor) override;

    void CloseWindow(CWindow* closing) override;

    void Open();
    void Refresh();  // its controls show what the animation's controller says
    TUITimePane* TimeLine() const { return timeLine; }

  private:
    void BuildTitle();
    void BuildSwitches();
    void BuildNumbers();
    template <typename Element, typename... Arguments>
    Element& Add(int number, Arguments&&... arguments);
    void ChooseRate(const CInterfaceElement& arrow);
    void ChooseOption(const CInterfaceElement& arrow);
    void GoToTimeCode();
    void ShowTimeCode();

    CVeskPane* controls = nullptr;
    TUITimePane* timeLine = nullptr;
    std::optional<ButtonStrip> transport;
    CToggleElement *realTime = nullptr, *loop = nullptr, *currentOnly = nullptr, *allElements = nullptr;
    CDigitDisplay *rate = nullptr, *frame = nullptr, *frameCount = nullptr;
    std::array<CDigitDisplay*, 4> timeCode = {};  // hours, minutes, seconds, frames
};

extern CAnimPalT3* gAnimPalT3;
