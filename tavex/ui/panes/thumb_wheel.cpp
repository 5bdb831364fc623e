#include "tavex/ui/panes/thumb_wheel.h"

#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/ui/theme.h"
#include "tavex/fileformat/locale_numbers.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

void Fill(const Rect& area, host::COLORREF colour) {
    const auto wide = [colour](int shift) { return uint16_t((colour >> shift & 0xFF) * 0x101); };
    const RGBColor wanted = {wide(0), wide(8), wide(16)}, black = {};
    RGBForeColor(&wanted);
    PaintRect(&area);
    RGBForeColor(&black);
}

}  // namespace

void DrawGroove(const Rect& frame, float pixels, bool isTurned) {
    constexpr int16_t kHeight = 5, kTickStep = 6;
    const auto top = int16_t(frame.top + 2);
    Fill({top, frame.left, int16_t(top + kHeight), frame.right}, host::look::kSunken);
    const host::COLORREF colour = isTurned ? host::look::kSliderThumb : host::look::kScrollThumb;
    for (int h = int(std::floor(std::fmod(pixels, float(kTickStep)))); h < frame.right; h += kTickStep) {
        if (h < frame.left) continue;
        Fill({int16_t(top + 1), int16_t(h), int16_t(top + kHeight - 1), int16_t(h + 1)}, colour);
    }
    const auto middle = int16_t((frame.left + frame.right) / 2);
    if (isTurned) Fill({top, middle, int16_t(top + kHeight), int16_t(middle + 2)}, host::look::kAccentLine);
}

void RegisterThumbWheel() {
    AttachFactory<CThumbWheel>("CThumbWheel");
}

void CThumbWheel::Connect(CStaticText* newText, float newPerPixel, std::function<float()> newGet,
                          std::function<void(float)> newSet) {
    text = newText;
    perPixel = newPerPixel;
    get = std::move(newGet);
    set = std::move(newSet);
}

void CThumbWheel::ShowValue() {
    constexpr int16_t kDecimals = 3;
    if (text && get) text->SetText(ToolboxText(FormatLocalNumber(get(), kDecimals)));
    Refresh();
}

void CThumbWheel::Draw(const Rect&) {
    constexpr int16_t kGroove = 9;  // with what is above and below it
    Rect frame = ToRect(GetFrame());
    frame.top = int16_t((frame.top + frame.bottom - kGroove) / 2);
    if (get) DrawGroove(frame, get() / perPixel, isTurned);
}

void CThumbWheel::DoClick(Point, int16_t, uint32_t) {
    class Turn : public CMouseTask {
      public:
        explicit Turn(CThumbWheel& wheel) : wheel(wheel), first(wheel.get()) {}
        void KeepTracking(Point& current, Point, Point start) override {
            wheel.set(first + float(current.h - start.h) * wheel.perPixel);
            wheel.ShowValue();
        }

      private:
        CThumbWheel& wheel;
        float first;
    };
    if (!get || !set) return;
    constexpr Rect kAnywhere = {-10000, -10000, 10000, 10000};
    BroadcastChange(kWheelPressed, nullptr);
    Turn turn(*this);
    Prepare();
    Point where;
    GetMouse(&where);
    isTurned = true;
    TrackMouse(&turn, where, kAnywhere);
    isTurned = false;
    Refresh();
}
