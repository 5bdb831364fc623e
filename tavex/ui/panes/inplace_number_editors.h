// Numbers and names that are typed where they stand. Enter, Tab and a click elsewhere take what was typed, Escape
// leaves it: the answer is false then, and the value as it was; also after a click elsewhere when nothing was typed.
#pragma once

#include <string>

#include "classlib/text.h"

// The place is that of the value on the screen.
bool EditInPlace(const Rect& place, int32_t& number, int32_t least, int32_t greatest);
bool EditInPlace(const Rect& place, float& number, float least, float greatest);
bool EditInPlace(const Rect& place, std::string& text);

// A field for a number with decimals.
class CFloatText : public CDialogText {
  public:
    bool Validate() override;
    void SetRange(float least, float greatest);
    float GetFloat() const;  // 0 for text that is none

  private:
    float minimum = -std::numeric_limits<float>::max(), maximum = std::numeric_limits<float>::max();
};

void RegisterFloatText();
