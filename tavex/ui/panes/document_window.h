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
    // as its proportions allow, around the middle if there is room on both sides. Empty: none.
    void SetRoom(const Rect& area, int32_t middle = 0);
    LongPt LargestView() const;
    void CentreInRoom();
    void FitToScreen();
    void RestoreIfMaximized();
    void LeaveToPalettes();  // their part of the screen, when it fills that
    void FollowScreen();     // without a room: between two events, in case the screen has got another size
    void ChangeSize(int32_t width, int32_t height) override;
    void Zoom(int16_t part) override;
    void SetViewSize(int32_t width, int32_t height) { ChangeSize(width + margin.h, height + margin.v); }

  private:
    Rect ZoomedState() const override;
    Rect FreeScreen() const;
    LongPt SizeWithin(LongPt size) const;
    float ViewAspect() const;
    bool FillsRoom() const;
    void ScaleIntoRoom();
    int32_t LeftInRoom(int32_t width) const;

    Rect room;
    int32_t roomMiddle = 0;
    Rect screen;                      // as it was last seen
    Rect wantedBounds, fittedBounds;  // before and after it had to follow the screen
    float aspect = 4.0f / 3;
    LongPt margin;
    bool constrained = false;
    bool sizeLocked = false;
};
