// Panes that plot a value over time: the view with its curve, in which a band of time is chosen; rulers beside it; and
// bars that scroll and zoom it.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "classlib/view.h"
#include "macshim/toolboxui/appearance.h"

struct GraphRange {
    float min = 0, max = 1;

    float Length() const { return max - min; }
    bool Contains(float x) const { return x >= min && x <= max; }
    GraphRange Ordered() const { return min <= max ? *this : GraphRange{max, min}; }
    GraphRange MovedInto(const GraphRange& whole) const;  // keeps its length if it can
    bool operator==(const GraphRange&) const = default;
};

class CGraphSizer;

class CGraphView : public CPane {
  public:
    CGraphView() { wantsClicks = true; }

    // Times are counted as the owner likes. Without a curve there is a grid.
    void SetCurveFunction(std::function<float(float time)> function) { curve = std::move(function); }
    void SetXRange(const GraphRange& whole) { times = whole; }
    void SetVisibleX(const GraphRange& seen);
    void SetVisibleY(const GraphRange& seen);
    void SetTimeBar(CGraphSizer* bar) { timeBar = bar; }  // scrolls when a band is dragged over the edge
    const GraphRange& GetVisibleX() const { return seenTimes; }
    const GraphRange& GetVisibleY() const { return seenValues; }

    // Positions are times. Columns and rows of what lies far outside the frame stay within what can be drawn.
    float ColumnToPosition(int column) const;
    float PositionToColumn(float time) const;
    float ValueToRow(float value) const;
    float ValuePerPixel() const { return seenValues.Length() / float(std::max(height, 1)); }

    virtual int NextTickColumn(int column) const;  // where the ruler may have its next label; -1: nowhere

    const std::optional<GraphRange>& Band() const { return band; }
    void SetBand(std::optional<GraphRange> chosen);
    void ClearSelection() { SetBand({}); }

    void Draw(const Rect& area) override;
    RGBColor GroundColor() const override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;

  protected:
    virtual void DrawTimeGrid();
    virtual void DrawAxes();
    virtual void DrawUnderlay() {}  // behind the curve
    virtual void DrawCurve();
    virtual void DrawMarks() {}  // on top of it
    enum class Rule { Grid, Axis };
    void DrawColumn(int column, Rule rule);
    void DrawRow(int row, Rule rule);
    void DrawLine(const std::vector<FinePoint>& points, RGBColor colour);

    bool IsOnCurve(Point where) const;
    // A band is begun, one of its ends moves, or all of it. False: the mouse was released where it was pressed.
    bool TrackNewSelection(Point where);
    bool ExtendSelection(Point where);
    virtual bool DragSelection(Point where);
    void ClickBand(Point where, int16_t modifiers);

    bool FollowMouse(Point start, const std::function<void(Point)>& step);
    void ScrollToMouse(Point now);  // while it is beside the view

    std::function<float(float)> curve;
    GraphRange times{1, 30}, seenTimes{1, 30}, seenValues{-5, 5};
    std::optional<GraphRange> band;

  private:
    void DrawValueGrid();

    CGraphSizer* timeBar = nullptr;
};

// The ruler under a view, or beside it.
class CGraphGuide : public CPane {
  public:
    void ReadView(const ViewItem& item) override;
    void SetView(const CGraphView* followed) { view = followed; }
    void UseIntegerLabels() { hasDecimals = false; }
    void UseDecimalLabels() { hasDecimals = true; }
    void Draw(const Rect& area) override;

  private:
    void DrawLabel(float number, int h, int v) const;
    void DrawValues() const;
    void DrawTimes() const;

    bool isVertical = false, hasDecimals = false;
    int16_t textSize = 0;
    const CGraphView* view = nullptr;
};

// A scroll bar whose thumb also stretches: its ends zoom, its middle scrolls, a click beside it turns a page.
class CGraphSizer : public CPane {
  public:
    CGraphSizer() { wantsClicks = true; }
    void ReadView(const ViewItem& item) override;
    void SetViews(CGraphView* shown, CGraphGuide* beside);

    void SetRange(GraphRange newRange);  // what is seen stays as far as it still lies inside
    void SetVisible(const GraphRange& newSeen);
    const GraphRange& Range() const { return range; }
    const GraphRange& Visible() const { return seen; }
    void ScrollBy(int pixels);
    bool DoWheel(int notches) override;

    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;

  private:
    int Extent() const { return std::max(1, isVertical ? height : width); }
    float PerPixel() const { return range.Length() / float(Extent()); }
    struct Thumb {
        int from, to;  // along the bar; greater values stand higher
    };
    Thumb GetThumb() const;
    int PlaceOf(float value) const;
    void Change(const GraphRange& newSeen);

    bool isVertical = false;
    CGraphView* view = nullptr;
    CGraphGuide* guide = nullptr;
    GraphRange range{0, 29}, seen{0, 29};
};
