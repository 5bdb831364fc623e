// The window of a document: it stays on the screen and can keep its proportions.
#pragma once

#include "classlib/window.h"

class CConstrainedWindow : public CWindow {
  public:
    // What the window shows beside and below the view, in pixels. Its proportions are those of the view. The caller
    // then sizes the window.
    void SetMargin(LongPt beside);
    LongPt Margin() const { return margin; }

    void SetConstrainProportions(bool on);
    bool AreProportionsConstrained() const { return constrained; }
    void SetSizeLocked(bool on) { sizeLocked = on; }
    bool IsSizeLocked() const { return sizeLocked; }
    float Aspect() const { return constrained ? aspect : ViewAspect(); }

    // The part of the screen that is kept free for it. A window that filled the last one, or is larger, fills it as far
    // as its proportions allow. Empty: none.
    void SetRoom(const Rect& area);
    void CentreInRoom();
    void FitToScreen();
    void RestoreIfMaximized();
    void ChangeSize(int32_t width, int32_t height) override;
    void SetViewSize(int32_t width, int32_t height) { ChangeSize(width + margin.h, height + margin.v); }

  private:
    float ViewAspect() const;

    bool FillsRoom() const;
    void ScaleIntoRoom();

    Rect room;
    float aspect = 4.0f / 3;
    LongPt margin;
    bool constrained = false;
    bool sizeLocked = false;
};
