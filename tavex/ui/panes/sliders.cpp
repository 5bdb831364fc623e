#include "tavex/ui/panes/sliders.h"

#include "classlib/controls.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/appearance.h"
#include "tavex/base/math_types.h"
#include "tavex/fileformat/locale_numbers.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

constexpr int16_t kArrowWidth = 14, kFieldWidth = 46, kHalfThumb = 5, kGap = 6;

}  // namespace

void RegisterSliders() {
    AttachFactory<CQuenfaSlider>("CQuenfaSlider");
    AttachFactory<CWidgetField>("CWidgetField");
}

// ---- One slider

void CQuenfaSlider::SetRange(float least, float greatest, float newStep) {
    minimum = least;
    maximum = std::max(least, greatest);
    step = newStep;
    SetValue(value);
}

void CQuenfaSlider::SetExponent(float newExponent) {
    constexpr float kLeast = 0.1f;
    exponent = std::max(newExponent, kLeast);
    Refresh();
}

void CQuenfaSlider::SetLabel(std::string_view text, int32_t newWidth) {
    label = text;
    labelWidth = newWidth;
    Refresh();
}

void CQuenfaSlider::ShowValueField(bool on) {
    hasField = on;
    Refresh();
}

void CQuenfaSlider::Connect(std::function<float()> newGet, std::function<void(float)> newSet) {
    get = std::move(newGet);
    set = std::move(newSet);
    ReadValue();
}

void CQuenfaSlider::ReadValue() {
    if (get) SetValue(get());
}

void CQuenfaSlider::SetValue(float wanted) {
    value = std::isfinite(wanted) ? std::clamp(wanted, minimum, maximum) : minimum;
    Refresh();
}

std::string CQuenfaSlider::ValueText() const {
    return FormatLocalNumber(value, step >= 1 ? 0 : step >= 0.1f ? 1 : 2);
}

// A handler may let events through: it is not called again before it is done.
void CQuenfaSlider::Change(float wanted) {
    const float before = value;
    SetValue(wanted);
    if (value == before) return;
    DrawNow();
    if (set) set(value);
    auto rounded = int16_t(std::clamp(value, -32768.0f, 32767.0f));
    BroadcastChange(kControlChanged, &rounded);
}

CQuenfaSlider::Layout CQuenfaSlider::GetLayout() const {
    Rect rest = ToRect(GetFrame());
    const auto cut = [&rest](int32_t width, bool fromRight) {
        Rect piece = rest;
        if (fromRight)
            piece.left = rest.right = int16_t(std::max<int32_t>(rest.left, rest.right - width));
        else
            piece.right = rest.left = int16_t(std::min<int32_t>(rest.right, rest.left + width));
        return piece;
    };
    Layout layout;
    layout.label = cut(labelWidth, false);
    if (hasField) layout.field = cut(kFieldWidth, true);
    layout.back = cut(kArrowWidth, false);
    layout.forward = cut(kArrowWidth, true);
    layout.groove = rest;
    return layout;
}

void CQuenfaSlider::Draw(const Rect&) {
    const Layout layout = GetLayout();
    const bool isActive = IsActive();
    const Rect frame = ToRect(GetFrame());
    EraseRect(&frame);
    if (labelWidth) {
        const Rect text = {layout.label.top, layout.label.left, layout.label.bottom,
                           int16_t(layout.label.right - kGap)};
        DrawSmallLabel(&text, ToolboxText(label), LookColor::Label, teFlushRight);
    }
    if (hasField) DrawSmallLabel(&layout.field, ToolboxText(ValueText()), LookColor::Text, teFlushRight);
    DrawStepArrow(&layout.back, false, isActive && value > minimum);
    DrawStepArrow(&layout.forward, true, isActive && value < maximum);

    const float share = maximum > minimum ? (value - minimum) / (maximum - minimum) : 0;
    const int travel = layout.groove.right - layout.groove.left - 2 * kHalfThumb;
    const float way = std::pow(share, 1 / exponent) * float(std::max(travel, 0));
    DrawSlider(&layout.groove, int16_t(layout.groove.left + kHalfThumb + std::lround(way)), isActive, isHeld);
}

void CQuenfaSlider::DoClick(Point where, int16_t, uint32_t) {
    if (isHeld) return;
    const Layout layout = GetLayout();
    if (PtInRect(where, &layout.back)) return StepWhileDown(layout.back, -step);
    if (PtInRect(where, &layout.forward)) return StepWhileDown(layout.forward, step);
    if (where.h >= layout.groove.left && where.h < layout.groove.right) DragThumb(layout.groove, where);
}

void CQuenfaSlider::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    constexpr int16_t kLeft = 28, kRight = 29, kUp = 30, kDown = 31;
    switch (character) {
        case kLeft:
        case kDown: return TakeStep(-step);
        case kRight:
        case kUp: return TakeStep(step);
    }
    CView::DoKeyDown(character, keyCode, event);
}

void CQuenfaSlider::DoAutoKey(int16_t character, int16_t keyCode, const EventRecord* event) {
    DoKeyDown(character, keyCode, event);
}

void CQuenfaSlider::TakeStep(float distance) {
    Change(std::round((value + distance) / step) * step);
}

void CQuenfaSlider::StepWhileDown(const Rect& arrow, float distance) {
    constexpr uint32_t kFirstWait = 20, kNextWait = 3;  // ticks
    const Restoring hold(isHeld, true);
    TakeStep(distance);
    uint32_t next = TickCount() + kFirstWait;
    while (StillDown()) {
        Prepare();
        Point now;
        GetMouse(&now);
        if (TickCount() < next || !PtInRect(now, &arrow)) continue;
        TakeStep(distance);
        next = TickCount() + kNextWait;
    }
}

// The thumb jumps to where the groove is pressed.
void CQuenfaSlider::DragThumb(const Rect& groove, Point where) {
    class Drag : public CMouseTask {
      public:
        Drag(CQuenfaSlider& slider, const Rect& groove) : slider(slider), groove(groove) {}
        void BeginTracking(Point start) override { MoveTo(start); }
        void KeepTracking(Point& current, Point, Point) override { MoveTo(current); }
        void EndTracking(Point last, Point, Point) override { MoveTo(last); }

      private:
        void MoveTo(Point point) {
            const float travel = float(std::max(groove.right - groove.left - 2 * kHalfThumb, 1));
            const float way = std::clamp(float(point.h - groove.left - kHalfThumb) / travel, 0.0f, 1.0f);
            const float share = std::pow(way, slider.exponent);
            slider.Change(slider.minimum + (slider.maximum - slider.minimum) * share);
        }
        CQuenfaSlider& slider;
        Rect groove;
    };
    constexpr Rect kAnywhere = {-10000, -10000, 10000, 10000};
    {
        const Restoring hold(isHeld, true);
        Drag drag(*this, groove);
        TrackMouse(&drag, where, kAnywhere);
    }
    Refresh();
}

// ---- Columns

CQuenfaSlider* CWidgetField::AddSlider(std::string_view label, float least, float greatest, float step, float exponent,
                                       std::function<float()> get, std::function<void(float)> set) {
    constexpr int32_t kHeight = 12;
    auto* slider = Add<CQuenfaSlider>(supervisor, Width(), kHeight, 0, nextRow, sizELASTIC, sizFIXEDTOP);
    nextRow += kHeight + rowGap;
    slider->SetLabel(label);
    slider->SetRange(least, greatest, step);
    slider->SetExponent(exponent);
    slider->ShowValueField(withValues);
    slider->Connect(std::move(get), std::move(set));
    return slider;
}

void CWidgetField::RefreshAll() {
    for (const auto& row : Subviews())
        if (auto* slider = dynamic_cast<CQuenfaSlider*>(row.get())) slider->ReadValue();
}
