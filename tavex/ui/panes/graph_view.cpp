#include "tavex/ui/panes/graph_view.h"

#include "classlib/application.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/ui/support/mouse_follower.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/port_colours.h"

namespace {

using host::look::Colour;

constexpr host::COLORREF kGround = host::look::kSunken, kGrid = Colour(0x2B2B2B), kZeroLine = Colour(0x5A5A5A),
                         kBand = Colour(0x24444A), kCurve = Colour(0x63B56B);

// 1, 2 or 5 times a power of ten, so that ticks stand at least so many pixels apart.
float StepFor(float length, int pixels, int leastGap) {
    const float least = length * float(leastGap) / float(std::max(pixels, 1));
    const float power = std::pow(10.0f, std::floor(std::log10(std::max(least, 1e-6f))));
    for (const float factor : {1.0f, 2.0f, 5.0f})
        if (power * factor >= least) return power * factor;
    return power * 10;
}

std::string Label(float number, float step) {
    const int decimals = std::clamp(-int(std::floor(std::log10(step) + 0.001f)), 0, 4);
    char text[32];
    std::snprintf(text, sizeof text, "%.*f", decimals, number == 0 ? 0.0 : double(number));
    return text;
}

// Counted, as a small step no longer moves a large number.
std::vector<float> Steps(float first, float last, float step) {
    constexpr int kMost = 1000;
    std::vector<float> numbers;
    for (int i = 0; i < kMost && first + float(i) * step <= last; ++i) numbers.push_back(first + float(i) * step);
    return numbers;
}

}  // namespace

GraphRange GraphRange::MovedInto(const GraphRange& whole) const {
    GraphRange moved = *this;
    if (moved.max > whole.max) moved = {std::max(moved.min - (moved.max - whole.max), whole.min), whole.max};
    if (moved.min < whole.min) moved = {whole.min, std::min(moved.max + (whole.min - moved.min), whole.max)};
    return moved;
}

// ---- The view ----

void CGraphView::SetSeenTimes(const GraphRange& seen) {
    seenTimes = {std::max(seen.min, times.min), std::min(seen.max, times.max)};
    Refresh();
}

void CGraphView::SetSeenValues(const GraphRange& seen) {
    seenValues = seen;
    Refresh();
}

void CGraphView::SetBand(std::optional<GraphRange> chosen) {
    band = chosen;
    Refresh();
}

float CGraphView::TimeAt(int column) const {
    return seenTimes.min + float(column) / float(std::max(width - 1, 1)) * seenTimes.Length();
}

float CGraphView::ColumnOf(float time) const {
    if (seenTimes.Length() <= 0) return 0;
    return (time - seenTimes.min) / seenTimes.Length() * float(width - 1);
}

float CGraphView::RowOf(float value) const {
    if (seenValues.Length() <= 0) return float(height) / 2;
    return float(height) - (value - seenValues.min) / seenValues.Length() * float(height);
}

CGraphView::Ticks CGraphView::TimeTicks() const {
    constexpr int kGap = 50;
    const float step = StepFor(seenTimes.Length(), width, kGap);
    return {std::ceil(seenTimes.min / step) * step, step};
}

CGraphView::Ticks CGraphView::ValueTicks() const {
    constexpr int kGap = 24;
    const float step = StepFor(seenValues.Length(), height, kGap);
    return {std::ceil(seenValues.min / step) * step, step};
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
        const auto edge = [&](float time) { return ToShort(int(std::clamp(ColumnOf(time), -1.0f, float(width) + 1))); };
        Fill({frame.top, edge(chosen.min), frame.bottom, int16_t(edge(chosen.max) + 1)}, kBand);
    }
    const Ticks columns = TimeTicks(), lines = ValueTicks();
    for (const float time : Steps(columns.first, seenTimes.max, columns.step)) {
        const int16_t h = ToShort(ToInt(ColumnOf(time)));
        Fill({frame.top, h, frame.bottom, int16_t(h + 1)}, kGrid);
    }
    for (const float value : Steps(lines.first, seenValues.max, lines.step)) {
        const int16_t v = ToShort(ToInt(RowOf(value)));
        const bool isZero = std::abs(value) < lines.step / 2;
        Fill({v, frame.left, int16_t(v + 1), frame.right}, isZero ? kZeroLine : kGrid);
    }
    DrawUnderlay();
    if (curve) DrawCurve();
    DrawMarks();
    SetPenColour(host::look::kText);
}

void CGraphView::DrawCurve() {
    std::vector<FinePoint> points;
    for (int column = 0; column < width; ++column) points.push_back({float(column), RowOf(curve(TimeAt(column)))});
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
    return curve && std::abs(RowOf(curve(TimeAt(where.h))) - float(where.v)) <= kNear;
}

bool CGraphView::FollowMouse(Point start, const std::function<void(Point)>& step) {
    return MouseFollower([&](Point now) {
               step(now);
               DrawNow();
           })
        .Run(*this, start);
}

void CGraphView::ScrollToMouse(Point now) {
    if (!timeBar) return;
    if (now.h < 0) timeBar->ScrollBy(now.h);
    if (now.h >= width) timeBar->ScrollBy(now.h - width + 1);
}

bool CGraphView::DragNewBand(Point where) {
    const float start = TimeAt(where.h);
    return FollowMouse(where, [&](Point now) {
        ScrollToMouse(now);
        band = GraphRange{start, std::clamp(TimeAt(now.h), times.min, times.max)}.Ordered();
    });
}

bool CGraphView::ExtendBand(Point where) {
    const float pressed = TimeAt(where.h);
    if (!band) band = {pressed, pressed};
    const float kept = pressed < (band->min + band->max) / 2 ? band->max : band->min;
    band = GraphRange{kept, pressed}.Ordered();
    DrawNow();
    return FollowMouse(where, [&](Point now) {
        ScrollToMouse(now);
        band = GraphRange{kept, std::clamp(TimeAt(now.h), times.min, times.max)}.Ordered();
    });
}

bool CGraphView::DragBand(Point where) {
    const GraphRange before = *band;
    const float start = TimeAt(where.h);
    return FollowMouse(where, [&](Point now) {
        ScrollToMouse(now);
        const float way = TimeAt(now.h) - start;
        band = GraphRange{before.min + way, before.max + way}.MovedInto(times);
    });
}

void CGraphView::ClickBand(Point where, int16_t modifiers) {
    const bool isInside = band && band->Contains(TimeAt(where.h));
    const bool extends = modifiers & shiftKey;
    if (!isInside && !extends) band.reset();
    const bool hasMoved = extends ? ExtendBand(where) : isInside ? DragBand(where) : DragNewBand(where);
    if (!hasMoved && !extends) band.reset();
    Refresh();
}

void CGraphView::DoClick(Point where, int16_t modifiers, uint32_t) {
    ClickBand(where, modifiers);
}

// ---- Rulers ----

void CGraphGuide::ReadView(const ViewItem& item) {
    CPane::ReadView(item);
    isVertical = item.GetNumber("vertical", 0);
}

void CGraphGuide::Draw(const Rect&) {
    constexpr int16_t kTextSize = 11;
    const Rect frame = ToRect(GetFrame());
    EraseRect(&frame);
    if (!view) return;
    TextFont(0);
    TextSize(kTextSize);
    TextFace(0);
    SetPenColour(host::look::kTextSecondary);
    const GraphRange& seen = isVertical ? view->SeenValues() : view->SeenTimes();
    const auto [first, step] = isVertical ? view->ValueTicks() : view->TimeTicks();
    for (const float number : Steps(first, seen.max, step)) {
        const ToolboxText label(Label(number, step));
        const int16_t textWidth = StringWidth(label);
        if (isVertical) {
            const int v = ToInt(view->RowOf(number)) + 4;
            if (v < kTextSize - 2 || v > frame.bottom) continue;
            MoveTo(int16_t(frame.right - textWidth - 6), ToShort(v));
        } else {
            const int h = ToInt(view->ColumnOf(number)) - textWidth / 2;
            MoveTo(ToShort(std::clamp<int>(h, 0, std::max(0, frame.right - textWidth))), int16_t(frame.bottom - 4));
        }
        DrawString(label);
    }
    SetPenColour(host::look::kText);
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
    SetSeen(seen.MovedInto(range));
}

void CGraphSizer::SetSeen(const GraphRange& newSeen) {
    seen = {std::clamp(newSeen.min, range.min, range.max), std::clamp(newSeen.max, range.min, range.max)};
    if (view) isVertical ? view->SetSeenValues(seen) : view->SetSeenTimes(seen);
    if (guide) guide->Refresh();
    Refresh();
}

void CGraphSizer::Change(const GraphRange& newSeen) {
    SetSeen(newSeen);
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
    return int(std::lround((isVertical ? 1 - part : part) * float(Extent())));
}

void CGraphSizer::Draw(const Rect&) {
    constexpr int16_t kRound = 7;
    const Rect frame = ToRect(GetFrame());
    SetPenColour(host::look::kScrollTrack);
    PaintRoundRect(&frame, kRound, kRound);
    const int16_t from = ToShort(PlaceOf(isVertical ? seen.max : seen.min)),
                  to = ToShort(PlaceOf(isVertical ? seen.min : seen.max));
    const Rect thumb = isVertical ? Rect{from, int16_t(frame.left + 2), to, int16_t(frame.right - 2)}
                                  : Rect{int16_t(frame.top + 2), from, int16_t(frame.bottom - 2), to};
    SetPenColour(host::look::kScrollThumb);
    PaintRoundRect(&thumb, kRound, kRound);
    SetPenColour(host::look::kText);
}

void CGraphSizer::DoClick(Point where, int16_t, uint32_t) {
    constexpr int kGrip = 8, kShortest = 20;
    const auto along = [this](Point p) { return isVertical ? p.v : p.h; };
    const int pressed = along(where), low = PlaceOf(seen.min), high = PlaceOf(seen.max);
    const float sign = isVertical ? -1.0f : 1.0f, length = seen.Length();
    if (pressed < std::min(low, high) || pressed > std::max(low, high)) {
        const float page = (pressed < std::min(low, high) ? -length : length) * sign;
        return Change(GraphRange{seen.min + page, seen.max + page}.MovedInto(range));
    }
    const bool movesMax = std::abs(pressed - high) < kGrip, movesMin = !movesMax && std::abs(pressed - low) < kGrip;
    const GraphRange before = seen;
    const float shortest = float(kShortest) * PerPixel();
    MouseFollower([&](Point now) {
        const float way = float(along(now) - pressed) * PerPixel() * sign;
        if (movesMax) return Change({before.min, std::max(before.max + way, before.min + shortest)});
        if (movesMin) return Change({std::min(before.min + way, before.max - shortest), before.max});
        Change(GraphRange{before.min + way, before.max + way}.MovedInto(range));
    }).Run(*this, where);
}
