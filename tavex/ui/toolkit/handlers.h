// Ready-made elements.
#pragma once

#include <string>

#include "tavex/ui/toolkit/element.h"

// One line, cut with an ellipsis where it is too long.
class CTextElement : public CInterfaceElement {
  public:
    enum class Align { Left, Middle, Right };

    void SetText(const std::string& newText, Align newAlign = Align::Left);
    const std::string& Text() const { return text; }
    void Draw(const TVLPixelMap& target, TVLPoint offset, TVLBlitter& blitter) const override;

    int32_t points = 9;
    float weight = 0.5f;

  private:
    std::string text;
    Align align = Align::Left;
    mutable ImageRef mask;  // of the text as it was drawn last
};
