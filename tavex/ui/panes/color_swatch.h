// A field that shows a colour. A press sends its command, whose receiver lets the user choose another.
#pragma once

#include "classlib/view.h"

void RegisterColorSwatch();

class CColorSwatch : public CPane {
  public:
    CColorSwatch() { wantsClicks = true; }
    void ReadView(const ViewItem& item) override;
    void SetColor(const RGBColor& wanted);
    const RGBColor& GetColor() const { return color; }
    bool AskForColor();  // false: it stays as it is

    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;

  private:
    RGBColor color = {};
    int32_t command = 0;
};
