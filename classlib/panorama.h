// A pane that shows a part of something larger, and the scroll bars that move it.
#pragma once

#include "classlib/controls.h"
#include "classlib/view.h"

class CScrollPane;

class CPanorama : public CPane {
  public:
    ~CPanorama() override;
    void ReadView(const ViewItem& item) override;

    virtual void SetBounds(const LongRect& bounds);
    LongRect GetBounds() const { return bounds; }
    LongPt GetPosition() const { return position; }
    virtual void ScrollTo(LongPt wanted, bool redraw);  // pinned to the bounds
    void Scroll(int32_t dh, int32_t dv, bool redraw) { ScrollTo(position + LongPt{dv, dh}, redraw); }
    virtual void AutoScroll(Point where);  // towards a point outside the frame
    void SetRedrawOnResize(bool on) { redrawOnResize = on; }
    void ResizeFrame(const LongRect& delta) override;

    CScrollPane* scrollPane = nullptr;

  protected:
    LongPt ScrollPosition() const override { return position; }

    LongRect bounds;
    LongPt position;
    bool redrawOnResize = true;
};

class CScrollBar : public CControl {
  public:
    void Create(CScrollPane* pane, bool isVertical);
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    void SetRange(int32_t value, int32_t maximum, int32_t page);

  private:
    static void Step(ControlHandle control, int16_t part);
    CScrollPane* scrollPane = nullptr;
    bool vertical = false;
    int32_t position = 0;
    int32_t page = 0;
    int32_t scale = 1;  // positions that one value of the 16-bit control stands for
};

constexpr int32_t kScrollBarWidth = 16;
constexpr int32_t kScrollBarRoom = kScrollBarWidth - 1;  // its last pixel hangs over the edge of its pane

class CScrollPane : public CPane {
  public:
    ~CScrollPane() override;
    using CPane::Init;
    void Init(CView* enclosure, CBureaucrat* supervisor, int32_t width, int32_t height, int32_t hPlace, int32_t vPlace,
              int16_t hSizing, int16_t vSizing, bool hasHorizontal, bool hasVertical, bool hasSizeBox);
    void ReadView(const ViewItem& item) override;

    CPanorama* InstallPanorama(std::unique_ptr<CPanorama> panorama);  // fits it between the bars
    void InstallPanorama(CPanorama* panorama);                        // one that is a subview already
    CPanorama* Panorama() const { return panorama; }
    void Calibrate();  // the bars follow bounds, frame and position
    void ScrollBy(bool vertical, int32_t distance);
    bool DoWheel(int notches) override;

    int32_t stepSize = 16;

  protected:
    CScrollBar* horizontal = nullptr;
    CScrollBar* vertical = nullptr;

  private:
    void MakeBars(bool hasHorizontal, bool hasVertical, bool hasSizeBox);

    CPanorama* panorama = nullptr;
    bool sizeBox = false;
};
