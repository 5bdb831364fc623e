#include "tavex/ui/panes/graph_view.h"

#include "classlib/application.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/locale_numbers.h"
#include "tavex/ui/support/mouse_follower.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/port_colours.h"

namespace {

using host::look::Colour;

constexpr host::COLORREF kGround = host::look::kSunken, kGrid = Colour(0x2B2B2B), kZeroLine = Colour(0x5A5A5A),
                         kBand = Colour(0x24444A), kCurve = Colour(0x63B56B);

constexpr int kGridGap = 10, kLabelGap = 20, kShortestThumb = 20;  // pixels
constexpr float kFarthest = 30000;

}  // namespace

GraphRange GraphRange::MovedInto(const GraphRange& whole) const {
    GraphRange moved = *this;
    if (moved.max > whole.max) moved = {std::max(moved.min - (moved.max - whole.max), whole.min), whole.max};
    if (moved.min < whole.min) moved = {whole.min, std::min(moved.max + (whole.min - moved.min), whole.max)};
    return moved;
}

// ---- The view ----

void CGraphView::SetVisibleX(const GraphRange& seen) {
    seenTimes = {std::max(seen.min, times.min), std::min(seen.max, times.max)};
    Refresh();
}

void CGraphView::SetVisibleY(const GraphRange& seen) {
    seenValues = seen;
    Refresh();
}

void CGraphView::SetBand(std::optional<GraphRange> chosen) {
    band = chosen;
    Refresh();
}

float CGraphView::ColumnToPosition(int column) const {
    return seenTimes.min + float(column) / float(std::max(width - 1, 1)) * seenTimes.Length();
}

float CGraphView::PositionToColumn(float time) const {
    if (seenTimes.Length() <= 0) return 0;
    return Bounded((time - seenTimes.min) / seenTimes.Length() * float(width - 1), kFarthest);
}

float CGraphView::ValueToRow(float value) const {
    if (seenValues.Length() <= 0) return float(height) / 2;
    return Bounded(float(height) - (value - seenValues.min) / seenValues.Length() * float(height), kFarthest);
}

int CGraphView::NextTickColumn(int column) const {
    return column + kLabelGap < width ? column + kLabelGap : -1;
}

RGBColor CGraphView::GroundColor() const {
    return FromTheme(kGround);
}

void CGraphView::Draw(const Rect&) {
    const Rect frame = ToRect(GetFrame());
    PenNormal();
    Fill(frame, kGround);
    if (band) {
        const GraphRange chosen = band->Ordered();
        const auto edge = [&](float time) {
            return ToShort(int(std::clamp(PositionToColumn(time), -1.0f, float(width) + 1)));
        };
        Fill({frame.top, edge(chosen.min), frame.bottom, int16_t(edge(chosen.max) + 1)}, kBand);
    }
    DrawValueGrid();
    DrawTimeGrid();
    DrawAxes();
    DrawUnderlay();
    if (curve) DrawCurve();
    DrawMarks();
    SetPenColour(host::look::kText);
}

void CGraphView::DrawColumn(int column, Rule rule) {
    Fill({0, ToShort(column), ToShort(height), ToShort(column + 1)}, rule == Rule::Grid ? kGrid : kZeroLine);
}

void CGraphView::DrawRow(int row, Rule rule) {
    Fill({ToShort(row), 0, ToShort(row + 1), ToShort(width)}, rule == Rule::Grid ? kGrid : kZeroLine);
}

void CGraphView::DrawValueGrid() {
    for (int row = int(ValueToRow(0)) % kGridGap; row < height; row += kGridGap) DrawRow(row, Rule::Grid);
}

void CGraphView::DrawTimeGrid() {
    for (int column = (width - 1) / 2 % kGridGap; column < width; column += kGridGap) DrawColumn(column, Rule::Grid);
}

void CGraphView::DrawAxes() {
    DrawRow(int(ValueToRow(0)), Rule::Axis);
    DrawColumn((width - 1) / 2, Rule::Axis);
}

void CGraphView::DrawCurve() {
    std::vector<FinePoint> points;
    for (int column = 0; column < width; ++column)
        points.push_back({float(column), ValueToRow(curve(ColumnToPosition(column)))});
    DrawLine(points, FromTheme(kCurve));
}

void CGraphView::DrawLine(const std::vector<FinePoint>& points, RGBColor colour) {
    constexpr float kWidth = 1.75f;
    const Rect frame = ToRect(GetFrame());
    DrawFineLine(points.data(), int(points.size()), kWidth, colour, &frame);
}

// ---- Bands ----

bool CGraphView::IsOnCurve(Point where) const {
    constexpr float kNear = 3.5f;
    return curve && std::abs(ValueToRow(curve(ColumnToPosition(where.h))) - float(where.v)) <= kNear;
}

bool CGraphView::FollowMouse(Point start, const std::function<void(Point)>& step) {
    MouseFollower follower([&](Point now) {
        const GraphRange before = seenTimes;
        step(now);
        DrawNow();
        if (seenTimes != before) follower.GoOn();
    });
    return follower.Run(*this, start);
}

void CGraphView::ScrollToMouse(Point now) {
    if (!timeBar) return;
    if (now.h < 0) timeBar->ScrollBy(now.h);
    if (now.h >= width) timeBar->ScrollBy(now.h - width + 1);
}

bool CGraphView::TrackNewSelection(Point where) {
    const float start = ColumnToPosition(where.h);
    return FollowMouse(where, [&](Point now) {
        ScrollToMouse(now);
        band = GraphRange{start, std::clamp(ColumnToPosition(now.h), times.min, times.max)}.Ordered();
    });
}

bool CGraphView::ExtendSelection(Point where) {
    const float pressed = ColumnToPosition(where.h);
    if (!band) band = {pressed, pressed};
    const float kept = pressed < (band->min + band->max) / 2 ? band->max : band->min;
    band = GraphRange{kept, pressed}.Ordered();
    DrawNow();
    return FollowMouse(where, [&](Point now) {
        ScrollToMouse(now);
        band = GraphRange{kept, std::clamp(ColumnToPosition(now.h), times.min, times.max)}.Ordered();
    });
}

bool CGraphView::DragSelection(Point where) {
    const GraphRange before = *band;
    const float start = ColumnToPosition(where.h);
    return FollowMouse(where, [&](Point now) {
        ScrollToMouse(now);
        const float way = ColumnToPosition(now.h) - start;
        band = GraphRange{before.min + way, before.max + way}.MovedInto(times);
    });
}

void CGraphView::ClickBand(Point where, int16_t modifiers) {
    const bool isInside = band && band->Contains(ColumnToPosition(where.h));
    const bool extends = modifiers & shiftKey;
    if (!isInside && !extends) band.reset();
    const bool hasMoved = extends ? ExtendSelection(where) : isInside ? DragSelection(where) : TrackNewSelection(where);
    if (!hasMoved && !extends) band.reset();
    Refresh();
}

void CGraphView::DoClick(Point where, int16_t modifiers, uint32_t) {
    ClickBand(where, modifiers);
}

// ---- Rulers ----

void CGraphGuide::ReadView(const ViewItem& item) {
    constexpr int16_t kTextSize = 1046;
    CPane::ReadView(item);
    isVertical = item.GetNumber("vertical", 0);
    textSize = int16_t(std::atoi(GetIndexedString(kTextSize, 1).c_str()));
}

void CGraphGuide::Draw(const Rect&) {
    const Rect frame = ToRect(GetFrame());
    EraseRect(&frame);
    if (!view) return;
    TextFont(0);
    TextSize(textSize);
    TextFace(0);
    SetPenColour(host::look::kTextSecondary);
    isVertical ? DrawValues() : DrawTimes();
    SetPenColour(host::look::kText);
}

void CGraphGuide::DrawLabel(float number, int h, int v) const {
    constexpr int16_t kThreeDecimals = 3;
    MoveTo(ToShort(h), ToShort(v));
    DrawString(ToolboxText(hasDecimals ? FormatLocalNumber(number, kThreeDecimals)
                                       : std::to_string(ToInt(isVertical ? number : number + 0.49f))));
}

// From the middle row up and down.
void CGraphGuide::DrawValues() const {
    constexpr int kMargin = 10;
    const GraphRange& seen = view->GetVisibleY();
    for (int row = height / 2 % kLabelGap; row < height - kMargin; row += kLabelGap)
        if (row > kMargin) DrawLabel((1 - float(row) / float(height)) * seen.Length() + seen.min, 2, row + 4);
}

void CGraphGuide::DrawTimes() const {
    constexpr int kLeastGap = 29;
    for (int tick = 0, labelled = -kLeastGap; tick >= 0; tick = view->NextTickColumn(tick)) {
        if (tick < labelled + kLeastGap) continue;
        DrawLabel(view->ColumnToPosition(tick), std::max(tick - 3, 0), height - 4);
        labelled = tick;
    }
}

// ---- Bars ----

void CGraphSizer::ReadView(const ViewItem& item) {
    CPane::ReadView(item);
    isVertical = item.GetNumber("vertical", 0);
}

void CGraphSizer::SetViews(CGraphView* shown, CGraphGuide* beside) {
    view = shown;
    guide = beside;
}

void CGraphSizer::SetRange(GraphRange newRange) {
    constexpr float kLeast = 0.5f;
    if (isVertical && newRange.min == newRange.max) newRange = {newRange.min - kLeast, newRange.max + kLeast};
    if (newRange == range) return;
    range = newRange;
    SetVisible(seen.MovedInto(range));
}

void CGraphSizer::SetVisible(const GraphRange& newSeen) {
    seen = {std::clamp(newSeen.min, range.min, range.max), std::clamp(newSeen.max, range.min, range.max)};
    if (view) isVertical ? view->SetVisibleY(seen) : view->SetVisibleX(seen);
    if (guide) guide->Refresh();
    Refresh();
}

void CGraphSizer::Change(const GraphRange& newSeen) {
    SetVisible(newSeen);
    if (view) view->DrawNow();
    if (guide) guide->DrawNow();
    DrawNow();
}

void CGraphSizer::ScrollBy(int pixels) {
    const float way = float(pixels) * PerPixel();
    Change(GraphRange{seen.min + way, seen.max + way}.MovedInto(range));
}

bool CGraphSizer::DoWheel(int notches) {
    constexpr float kPartOfNotch = 0.2f;
    const float way = float(isVertical ? notches : -notches) * kPartOfNotch * seen.Length();
    Change(GraphRange{seen.min + way, seen.max + way}.MovedInto(range));
    return true;
}

int CGraphSizer::PlaceOf(float value) const {
    if (range.Length() <= 0) return 0;
    const float part = (value - range.min) / range.Length();
    return ToInt(std::round((isVertical ? 1 - part : part) * float(Extent())));
}

// Long enough to be taken hold of, however little of a long animation is seen.
CGraphSizer::Thumb CGraphSizer::GetThumb() const {
    const auto [from, to] = std::minmax({PlaceOf(seen.min), PlaceOf(seen.max)});
    if (seen.Length() <= 0) return {from, to};
    const int length = std::min(std::max(to - from, kShortestThumb), Extent());
    const int start = std::clamp((from + to - length) / 2, 0, Extent() - length);
    return {start, start + length};
}

void CGraphSizer::Draw(const Rect&) {
    constexpr int16_t kRound = 7;
    const Rect frame = ToRect(GetFrame());
    SetPenColour(host::look::kScrollTrack);
    PaintRoundRect(&frame, kRound, kRound);
    const auto [start, end] = GetThumb();
    const int16_t from = ToShort(start), to = ToShort(end);
    const Rect thumb = isVertical ? Rect{from, int16_t(frame.left + 2), to, int16_t(frame.right - 2)}
                                  : Rect{int16_t(frame.top + 2), from, int16_t(frame.bottom - 2), to};
    SetPenColour(host::look::kScrollThumb);
    PaintRoundRect(&thumb, kRound, kRound);
    SetPenColour(host::look::kText);
}

void CGraphSizer::DoClick(Point where, int16_t, uint32_t) {
    constexpr int kGrip = 8, kPartsOfShortThumb = 4;
    const auto along = [this](Point p) { return isVertical ? p.v : p.h; };
    const auto [from, to] = GetThumb();
    const int pressed = along(where), grip = std::min(kGrip, (to - from) / kPartsOfShortThumb);
    const float sign = isVertical ? -1.0f : 1.0f, length = seen.Length();
    if (pressed < from || pressed > to) {
        const float page = (pressed < from ? -length : length) * sign;
        return Change(GraphRange{seen.min + page, seen.max + page}.MovedInto(range));
    }
    const bool atStart = pressed - from < grip, atEnd = to - pressed < grip;
    const bool movesMax = isVertical ? atStart : atEnd, movesMin = isVertical ? atEnd : atStart;
    const GraphRange before = seen;
    const float shortest = std::min(float(kShortestThumb) * PerPixel(), length);
    MouseFollower([&](Point now) {
        const float way = float(along(now) - pressed) * PerPixel() * sign;
        if (movesMax) return Change({before.min, std::max(before.max + way, before.min + shortest)});
        if (movesMin) return Change({std::min(before.min + way, before.max - shortest), before.max});
        Change(GraphRange{before.min + way, before.max + way}.MovedInto(range));
    }).Run(*this, where);
}
