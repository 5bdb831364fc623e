// The box in a window's corner that changes its size.
#pragma once

#include "classlib/view.h"

class CFloatResizeBox : public CPane {
  public:
    CFloatResizeBox() { wantsClicks = true; }
    void SetTargetWindow(CWindow* window) { target = window; }  // null: nothing happens
    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;

  private:
    CWindow* target = nullptr;
};
