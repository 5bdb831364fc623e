// The widgets with a cursor that is dragged along a track.
#pragma once

#include "kelidra/shell/widgets/widget.h"

namespace kelidra {

// A part of a widget's object and the cursor on it. Places run from 0 at the part's largest x and y to 1 at the
// smallest, as its texture coordinates do.
struct Track {
    Track(const CWidget& widget, std::string_view partName, std::string_view cursorName);

    void PlaceCursor(float x) const;
    void PlaceCursor(float x, float y) const;
    CVector2 Moved(CVector2 place, const CVector& movement) const;

    CTransformNode *part = nullptr, *cursor = nullptr;
    CVector2 origin, length;
};

// What the three have in common: a drag is heard at both ends.
class CTrackWidget : public CWidget {
  public:
    using CWidget::CWidget;
    void BeginDrag(MouseButton button) override;
    bool EndDrag() override;
    void Redraw() override { Refresh(); }

  protected:
    CVector2 dragPlace;  // of the pointer; it may lie beyond the track's ends
};

// A value from 0 to 1, reported when the drag ends.
class CPickerWidget : public CTrackWidget {
  public:
    explicit CPickerWidget(const WidgetStyle* style) : CTrackWidget(WidgetType::Picker, style) {}
    bool Press(const PickInfo& pick, const CVector& point, MouseButton button) override;
    bool Drag(const CVector& movement) override;
    void Refresh() override { track.PlaceCursor(value); }

    float value = 0.5f;

  protected:
    void Describe(WidgetEvent& report) const override { report.value = value; }

  private:
    const Track track{*this, "Picker", "Repere"};
};

// A value in a range, reported all through a drag. A press beside the cursor goes one step.
class CSliderWidget : public CTrackWidget {
  public:
    explicit CSliderWidget(const WidgetStyle* style) : CTrackWidget(WidgetType::Slider, style) {}
    void SetValue(float newValue);  // kept within the range; moves the cursor

    bool Press(const PickInfo& pick, const CVector& point, MouseButton button) override;
    bool Drag(const CVector& movement) override;
    bool EndDrag() override;
    bool Randomise() override;  // unless its caption begins with "Sym"
    void Redraw() override;
    void Refresh() override { track.PlaceCursor(position); }

    float value = 0.5f, minimum = 0, maximum = 1, step = 0.1f;
    float position = 0.5f;  // of the cursor, 0 to 1

  protected:
    void Describe(WidgetEvent& report) const override { report.value = value; }

  private:
    const Track track{*this, "Picker", "Repere"};
};

// A field of hue and saturation and a strip of brightness; reported when the drag ends.
class CColorPickerWidget : public CTrackWidget {
  public:
    explicit CColorPickerWidget(const WidgetStyle* style);
    void SetRgb(uint8_t red, uint8_t green, uint8_t blue);
    void SetHsv(float newHue, float newSaturation, float newValue);  // each from 0 to 1
    void SetHueSaturation(float u, float v) { SetHsv(u, v, value); }
    Rgb8 Colour() const { return colour; }

    bool Press(const PickInfo& pick, const CVector& point, MouseButton button) override;
    bool Drag(const CVector& movement) override;
    void Refresh() override;

  protected:
    void Describe(WidgetEvent& report) const override;

  private:
    const Track square{*this, "pick-rvb", "repere-rvb"}, strip{*this, "pick-lum", "repere-lum"};
    const Track* dragged = nullptr;
    Rgb8 colour;
    float hue = 0, saturation = 0, value = 0;
};

}  // namespace kelidra
