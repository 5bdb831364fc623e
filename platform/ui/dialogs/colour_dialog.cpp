// Choosing a colour by its red, green and blue.
#include "platform/ui/dialogs/widgets.h"

namespace host {

using namespace look;

namespace {

// A strip of one component, from none to all of it, in the colours that it would give.
class ComponentSlider : public Widget {
  public:
    ComponentSlider(const RECT& rect, COLORREF& colour, int shift) : Widget(rect), colour(colour), shift(shift) {}

    void Draw(HDC dc) override {
        const int width = rect.right - rect.left, top = (rect.top + rect.bottom) / 2 - 6;
        for (int x = 0; x < width; ++x) {
            FillSolid(dc, {rect.left + x, top, rect.left + x + 1, top + 12}, With(x * 255 / (width - 1)));
        }
        const int x = rect.left + Value() * (width - 1) / 255;
        FillRounded(dc, {x - 5, top - 2, x + 5, top + 14}, 3, state.pressed ? kAccentLine : kSliderThumb);
    }
    bool TakesFocus() const override { return true; }
    void Press(POINT place, int) override { Drag(place); }
    void Drag(POINT place) override { Set((place.x - rect.left) * 255 / (rect.right - rect.left - 1)); }
    bool Key(int key) override {
        const int step = key == VK_LEFT || key == VK_DOWN ? -1 : key == VK_RIGHT || key == VK_UP ? 1 : 0;
        if (step) Set(Value() + step);
        return step;
    }
    void SetSilently(int value) { colour = With(std::clamp(value, 0, 255)); }
    void Set(int value) {
        SetSilently(value);
        if (changed) changed();
    }
    int Value() const { return int(colour >> shift & 255); }
    std::function<void()> changed;

  private:
    COLORREF With(int value) const { return (colour & ~(COLORREF(255) << shift)) | COLORREF(value) << shift; }
    COLORREF& colour;
    int shift;
};

}  // namespace

BOOL ChooseColorA(CHOOSECOLORA* dialog) {
    if (!dialog) return false;
    COLORREF colour = dialog->Flags & CC_RGBINIT ? dialog->rgbResult & 0xFFFFFF : 0xFFFFFF;
    const COLORREF before = colour;
    DialogBox box(dialog->title ? dialog->title : "Color", 388, 196);
    constexpr const char* kNames[] = {"Red", "Green", "Blue"};
    ComponentSlider* sliders[3];
    LineEdit* numbers[3];
    for (int i = 0; i < 3; ++i) {
        const int y = 16 + i * 32;
        box.Add<Label>(RECT{16, y, 60, y + 24}, kNames[i], kTextSecondary, false, Align::Right);
        sliders[i] = &box.Add<ComponentSlider>(RECT{74, y, 234, y + 24}, colour, 8 * i);
        numbers[i] = &box.Add<LineEdit>(RECT{248, y, 292, y + 24}, std::to_string(sliders[i]->Value()));
        numbers[i]->accepts = [](char32_t c) { return c >= '0' && c <= '9'; };
        sliders[i]->changed = [&, i] {
            numbers[i]->SetText(std::to_string(sliders[i]->Value()));
            if (dialog->changed) dialog->changed(colour);
        };
        numbers[i]->changed = [&, i] {
            const long typed = std::strtol(numbers[i]->Text().c_str(), nullptr, 10);
            if (typed > 255) {
                sliders[i]->Set(255);
                return void(numbers[i]->Key(VK_END));
            }
            sliders[i]->SetSilently(int(typed));  // the text stays as it is being typed
            if (dialog->changed) dialog->changed(colour);
        };
    }
    box.Add<Picture>(RECT{308, 16, 372, 104}, [&](HDC dc, const RECT& rect) {
        FillRounded(dc, rect, kFieldCorner, colour);
        FillSolid(dc, {rect.left, rect.bottom - 20, rect.right, rect.bottom}, before);
        FrameRounded(dc, rect, kFieldCorner, kFieldLine);
    });
    box.AddButtons({"OK", "Cancel"});
    box.corner = dialog->place;
    if (box.Run() != 0) return false;
    dialog->rgbResult = colour;
    return true;
}

}  // namespace host
