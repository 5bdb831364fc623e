#include "kelidra/shell/widgets/sliders.h"

#include <random>

#include "kelidra/engine/math/colours.h"

namespace kelidra {
namespace {

constexpr float kDegreesOfHue = 360;

float OnTrack(float place) {
    return place > 0 ? std::min(place, 1.0f) : 0;
}

uint8_t ByteOf(float level) {
    return static_cast<uint8_t>(OnTrack(level) * 255);
}

float RandomFraction() {
    constexpr int kLargest = 32767;
    static std::minstd_rand source(std::random_device{}());
    return static_cast<float>(source() % (kLargest + 1)) / kLargest;
}

}  // namespace

Track::Track(const CWidget& widget, std::string_view partName, std::string_view cursorName)
    : part(widget.FindPart(partName)), cursor(widget.FindPart(cursorName)) {
    if (!part) return;
    const CBox3 bounds = part->GetMeshBounds();
    origin = {bounds.maxX, bounds.maxY};
    length = {bounds.minX - bounds.maxX, bounds.minY - bounds.maxY};
}

void Track::PlaceCursor(float x) const {
    if (cursor) cursor->position.x = origin.x + x * length.x;
}

void Track::PlaceCursor(float x, float y) const {
    PlaceCursor(x);
    if (cursor) cursor->position.y = origin.y + y * length.y;
}

CVector2 Track::Moved(CVector2 place, const CVector& movement) const {
    if (length.x != 0) place.x += movement.x / length.x;
    if (length.y != 0) place.y += movement.y / length.y;
    return place;
}

void CTrackWidget::BeginDrag(MouseButton button) {
    CWidget::BeginDrag(button);
    PlaySound(WidgetSound::Click);
}

bool CTrackWidget::EndDrag() {
    CWidget::EndDrag();
    PlaySound(WidgetSound::Click2);
    Refresh();
    return true;
}

bool CPickerWidget::Press(const PickInfo& pick, const CVector&, MouseButton button) {
    if (!AcceptsPress(button)) return false;
    if (IsOn(pick, track.part)) {
        value = OnTrack(pick.GetTexCoord().u);
        Refresh();
        PlaySound(WidgetSound::Click2);
    } else if (!IsOn(pick, track.cursor)) {
        return false;
    }
    dragPlace = {value, 0};
    BeginDrag(button);
    return false;
}

bool CPickerWidget::Drag(const CVector& movement) {
    dragPlace = track.Moved(dragPlace, movement);
    value = OnTrack(dragPlace.x);
    Refresh();
    return false;
}

void CSliderWidget::SetValue(float newValue) {
    value = std::max(std::min(newValue, maximum), minimum);
    position = maximum > minimum ? (value - minimum) / (maximum - minimum) : 0;
    Refresh();
}

bool CSliderWidget::Press(const PickInfo& pick, const CVector&, MouseButton button) {
    if (!AcceptsPress(button)) return false;
    if (IsOn(pick, track.part)) {
        const float u = pick.GetTexCoord().u;
        SetValue(u > position ? value + step : u < position ? value - step : value);
        PlaySound(WidgetSound::Click2);
        return true;
    }
    if (IsOn(pick, track.cursor)) {
        dragPlace = {position, 0};
        BeginDrag(button);
    }
    return false;
}

bool CSliderWidget::Drag(const CVector& movement) {
    dragPlace = track.Moved(dragPlace, movement);
    if (OnTrack(dragPlace.x) != position) {
        position = OnTrack(dragPlace.x);
        value = minimum + position * (maximum - minimum);
        Refresh();
    }
    return true;
}

bool CSliderWidget::EndDrag() {
    CTrackWidget::EndDrag();
    return false;
}

bool CSliderWidget::Randomise() {
    if (caption.starts_with("Sym")) return false;
    SetValue(minimum + RandomFraction() * (maximum - minimum));
    return true;
}

void CSliderWidget::Redraw() {
    PaintCaption(caption);
    Refresh();
}

CColorPickerWidget::CColorPickerWidget(const WidgetStyle* style) : CTrackWidget(WidgetType::PickRgb, style) {
    SetHsv(0.5f, 0.5f, 1);
}

void CColorPickerWidget::SetRgb(uint8_t red, uint8_t green, uint8_t blue) {
    colour = {red, green, blue};
    CColor hsv;
    hsv.ToHsv(red / 255.0f, green / 255.0f, blue / 255.0f);
    hue = OnTrack(hsv[1] / kDegreesOfHue);
    saturation = hsv[2];
    value = hsv[3];
    Refresh();
}

void CColorPickerWidget::SetHsv(float newHue, float newSaturation, float newValue) {
    hue = OnTrack(newHue);
    saturation = OnTrack(newSaturation);
    value = OnTrack(newValue);
    CColor rgb;
    rgb.FromHsv(hue * kDegreesOfHue, saturation, value);
    colour = {ByteOf(rgb[1]), ByteOf(rgb[2]), ByteOf(rgb[3])};
    Refresh();
}

bool CColorPickerWidget::Press(const PickInfo& pick, const CVector&, MouseButton button) {
    if (!AcceptsPress(button)) return false;
    const auto touches = [&](const Track& track) { return IsOn(pick, track.part) || IsOn(pick, track.cursor); };
    if (!touches(square) && !touches(strip)) return false;

    dragged = touches(square) ? &square : &strip;
    dragPlace = dragged == &square ? CVector2{hue, saturation} : CVector2{value, 0};
    if (IsOn(pick, dragged->part)) {
        const TexCoord uv = pick.GetTexCoord();
        dragPlace = {OnTrack(uv.u), OnTrack(uv.v)};
        Drag(VectorZero);
        PlaySound(WidgetSound::Click2);
    }
    BeginDrag(button);
    return false;
}

bool CColorPickerWidget::Drag(const CVector& movement) {
    if (!dragged) return false;
    dragPlace = dragged->Moved(dragPlace, movement);
    if (dragged == &square) {
        SetHueSaturation(dragPlace.x, dragPlace.y);
    } else {
        SetHsv(hue, saturation, dragPlace.x);
    }
    return false;
}

void CColorPickerWidget::Refresh() {
    square.PlaceCursor(hue, saturation);
    strip.PlaceCursor(value);
}

void CColorPickerWidget::Describe(WidgetEvent& report) const {
    report.colour = colour;
    report.dragging = dragButton != MouseButton::None;
}

}  // namespace kelidra
