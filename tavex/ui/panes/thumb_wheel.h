// A wheel that is turned with the mouse, for numbers without a fixed range. The text beside it shows the number.
#pragma once

#include <functional>

#include "classlib/text.h"

constexpr int32_t kWheelPressed = 'WHL0';  // what it tells before it turns

class CThumbWheel : public CPane {
  public:
    CThumbWheel() { wantsClicks = true; }
    void Connect(CStaticText* text, float perPixel, std::function<float()> get, std::function<void(float)> set);
    void ShowValue();

    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;

  private:
    CStaticText* text = nullptr;
    float perPixel = 1;
    std::function<float()> get;
    std::function<void(float)> set;
    bool isTurned = false;
};

void RegisterThumbWheel();

// A groove whose ticks have moved by so many pixels.
void DrawGroove(const Rect& frame, float pixels, bool isTurned);
