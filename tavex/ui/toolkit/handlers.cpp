#include "tavex/ui/toolkit/handlers.h"

#include "macshim/toolboxui/toolboxui.h"
#include "tavex/ui/toolkit/element_list.h"
#include "tavex/ui/toolkit/images.h"

namespace {

constexpr float kGreyed = 0.35f;

}  // namespace

CPlateElement::CPlateElement(host::COLORREF colour) {
    color = Argb(colour);
    ignoresMouse = true;
}

void CPlateElement::Draw(const ElementCanvas& canvas) const {
    canvas.FillRounded(Bounds(), look::kWindowCorner, color);
}

// ---- Texts and buttons ----

void CTextElement::Draw(const ElementCanvas& canvas) const {
    canvas.DrawText(Bounds(), text, style);
}

void CTextElement::ListNames(std::vector<ElementName>& names) const {
    CInterfaceElement::ListNames(names);
    if (!text.empty() && !ignoresMouse) names.push_back({text, Bounds()});
    if (!text.empty() && ignoresMouse) names.push_back({"(" + text + ")", Bounds()});  // to be read, not pressed
}

CButtonElement::CButtonElement(int32_t picture, Ground ground) : CTextElement({.bold = true}), ground(ground) {
    if (picture) SetNormalImage(SharedImage(picture));
}

void CButtonElement::DrawGround(const ElementCanvas& canvas) const {
    const bool isLit = isHovered && isEnabled;
    if (ground == Ground::None && !isPressed && !isOn && !isLit) return;
    const host::COLORREF colour = isPressed                  ? look::kPressed
                                  : isOn                     ? look::kAccentFill
                                  : isLit                    ? look::kRaisedHover
                                  : ground == Ground::Sunken ? look::kSunken
                                  : isEnabled                ? look::kRaised
                                                             : look::kRaisedDisabled;
    canvas.FillRounded(Bounds(), look::kButtonCorner, Argb(colour, opacity));
}

void CButtonElement::Draw(const ElementCanvas& canvas) const {
    constexpr int32_t kGap = 8;
    DrawGround(canvas);
    const TVLImage* glyph = ShownImage();
    const int32_t glyphWidth = glyph ? glyph->Width() : 0;
    const int32_t textWidth = text.empty() ? 0 : look::LabelWidth(text, style.size, style.bold);
    TVLRect place =
        Inset(Bounds(), (Bounds().Width() - glyphWidth - textWidth - (glyph && textWidth ? kGap : 0)) / 2, 0);

    TextStyle shown = style;
    shown.colour = !isEnabled ? look::kTextDisabled : isOn ? look::kTextOnAccent : style.colour;
    shown.align = look::Align::Right;
    canvas.DrawText(place, text, shown);
    if (!glyph) return;
    place.right = place.left + glyphWidth;
    place.Offset(0, isPressed);
    canvas.Within(Bounds()).DrawCentred(*glyph, place, isEnabled ? 1 : kGreyed);
}

CPopupElement::CPopupElement(Ground ground, const TextStyle& textStyle) : CButtonElement(kArrowDownPicture, ground) {
    style = textStyle;
}

void CPopupElement::Draw(const ElementCanvas& canvas) const {
    constexpr int32_t kTextInset = 8, kArrowRoom = 24;
    const TVLRect& bounds = Bounds();
    DrawGround(canvas);
    TextStyle shown = style;
    if (!isEnabled) shown.colour = look::kTextDisabled;
    canvas.DrawText({bounds.left + kTextInset, bounds.top, bounds.right - kArrowRoom + 4, bounds.bottom}, text, shown);
    if (const TVLImage* arrow = ShownImage()) {
        const TVLRect place = {std::max(bounds.left, bounds.right - kArrowRoom), bounds.top, bounds.right,
                               bounds.bottom};
        canvas.DrawCentred(*arrow, place, isEnabled ? 1 : kGreyed);
    }
}

CToggleElement::CToggleElement(int32_t offPicture, int32_t onPicture)
    : CTextElement({.size = look::TextSize::Small}), pictures{SharedImage(offPicture), SharedImage(onPicture)} {}

void CToggleElement::Draw(const ElementCanvas& canvas) const {
    constexpr int32_t kLabel = 17;
    const TVLRect& bounds = Bounds();
    if (const ImageRef& mark = pictures[isOn])
        canvas.DrawCentred(*mark, {bounds.left, bounds.top, bounds.left + look::kCheckSize, bounds.bottom});
    TextStyle shown = style;
    if (isHovered) shown.colour = look::kTextOnAccent;
    canvas.DrawText({bounds.left + kLabel, bounds.top, bounds.right, bounds.bottom}, text, shown);
}

void CSwatchElement::Draw(const ElementCanvas& canvas) const {
    canvas.FillRounded(Bounds(), look::kFieldCorner, isEnabled ? color : Argb(look::kSunkenDisabled),
                       Argb(isHovered && isEnabled ? look::kText : look::kNumberLineHover));
}

CInterfaceElement& AddSeparator(CElementList& list, int key, int32_t x, int32_t top, int32_t bottom) {
    CInterfaceElement& line = list.Add();
    line.ignoresMouse = true;
    line.SetColor(Argb(look::kPanelLine));
    line.PlaceIn(key, {x, top, x + 1, bottom});
    return line;
}

// ---- Numbers ----

CDigitDisplay::CDigitDisplay() {
    cursor = kScrubCursor;
}

void CDigitDisplay::SetRange(int32_t least, int32_t greatest) {
    minimum = least;
    maximum = std::max(least, greatest);
    SetValue(value);
}

void CDigitDisplay::SetValue(int32_t wanted) {
    if (!isPressed) Change(value, std::clamp(wanted, minimum, maximum));  // the user's hand comes first
}

std::string CDigitDisplay::Text() const {
    char text[16];
    std::snprintf(text, sizeof text, "%0*d", digits, value);
    return text + unit;
}

void CDigitDisplay::Draw(const ElementCanvas& canvas) const {
    const host::COLORREF ground = isEnabled ? look::kSunken : look::kSunkenDisabled;
    const host::COLORREF line = isPressed                ? look::kAccentLine
                                : isHovered && isEnabled ? look::kNumberLineHover
                                                         : ground;
    canvas.FillRounded(Bounds(), look::kFieldCorner, Argb(ground), Argb(line));
    canvas.DrawText(Bounds(), Text(), {isEnabled ? look::kText : look::kTextDisabled, look::Align::Centre});
}

bool CDigitDisplay::Track(const ElementClick& click) {
    constexpr int32_t kPixelsOfStep = 4, kFastStep = 10;
    const int32_t start = value, step = click.modifiers & shiftKey ? kFastStep : 1;
    bool hasMoved = false;
    SetPressed(true);
    for (TVLPoint point = click.point; List().Host().TrackMove(point);) {
        const int32_t steps = (point.x - click.point.x) / kPixelsOfStep, before = value;
        hasMoved |= steps != 0;
        Change(value, std::clamp(start + steps * step, minimum, maximum));
        if (dragged && value != before) dragged(value);
    }
    int32_t typed = value;
    if (!hasMoved && List().Host().EditNumber(Bounds(), typed, minimum, maximum)) Change(value, typed);
    SetPressed(false);
    return value != start;
}

void CDigitDisplay::ListNames(std::vector<ElementName>& names) const {
    CInterfaceElement::ListNames(names);
    names.push_back({caption + " = " + Text(), Bounds()});
}

// ---- Scroll bars ----

void CScrollBarElement::SetExtent(int32_t whole, int32_t seen) {
    Change(extent, whole);
    Change(page, seen);
    SetPosition(position);
}

void CScrollBarElement::SetPosition(int32_t wanted) {
    Change(position, std::clamp(wanted, 0, std::max(extent - page, 0)));
}

void CScrollBarElement::ScrollTo(int32_t wanted) {
    const int32_t before = position;
    SetPosition(wanted);
    if (scrolled && position != before) scrolled();
}

bool CScrollBarElement::Scroll(int32_t notches) {
    ScrollTo(position - notches * step);
    return CanScroll();
}

void CScrollBarElement::SetArrows(ImageRef up, ImageRef down) {
    Change(upArrow, std::move(up));
    Change(downArrow, std::move(down));
}

// Between the arrows.
TVLRect CScrollBarElement::Groove() const {
    const auto heightOf = [](const ImageRef& arrow) { return arrow ? arrow->Height() : 0; };
    const TVLRect& bounds = Bounds();
    return {bounds.left, bounds.top + heightOf(upArrow), bounds.right, bounds.bottom - heightOf(downArrow)};
}

TVLRect CScrollBarElement::Thumb() const {
    constexpr int32_t kWidth = 7, kLeastHeight = 24;
    const TVLRect track = Inset(Groove(), (Bounds().Width() - kWidth) / 2, 2);
    const int32_t height =
        std::min(std::max(int32_t(int64_t(track.Height()) * page / extent), kLeastHeight), track.Height());
    const auto top = int32_t(int64_t(track.Height() - height) * position / (extent - page));
    return RectAt(track.left, track.top + top, kWidth, height);
}

void CScrollBarElement::Draw(const ElementCanvas& canvas) const {
    constexpr float kAtTheEnd = 0.35f;
    const TVLRect &bounds = Bounds(), groove = Groove();
    if (!upArrow) canvas.FillRounded(bounds, look::kButtonCorner, Argb(look::kScrollTrack));
    if (upArrow) canvas.DrawImage(*upArrow, bounds.TopLeft(), position > 0 ? 1 : kAtTheEnd);
    if (downArrow) canvas.DrawImage(*downArrow, {bounds.left, groove.bottom}, position < extent - page ? 1 : kAtTheEnd);
    if (!CanScroll()) return;
    const host::COLORREF colour = isPressed   ? look::kScrollThumbDragged
                                  : isHovered ? look::kScrollThumbHover
                                              : look::kScrollThumb;
    canvas.FillRounded(Thumb(), look::kButtonCorner, Argb(colour));
}

// An arrow moves by a step. Beside the thumb a press turns a page.
bool CScrollBarElement::Track(const ElementClick& click) {
    if (!CanScroll()) return false;
    const TVLRect &bounds = Bounds(), groove = Groove(), thumb = Thumb();
    if (!groove.Contains(click.point)) {
        const bool isUp = click.point.y < groove.top;
        const TVLRect arrow = {bounds.left, isUp ? bounds.top : groove.bottom, bounds.right,
                               isUp ? groove.top : bounds.bottom};
        List().Host().StepWhileDown(arrow, [&] { ScrollTo(position + (isUp ? -step : step)); });
        return false;
    }
    if (click.point.y < thumb.top || click.point.y >= thumb.bottom) {
        ScrollTo(position + (click.point.y < thumb.top ? -page : page));
        return false;
    }
    const int32_t start = position, room = std::max(groove.Height() - thumb.Height(), 1);
    SetPressed(true);
    for (TVLPoint point = click.point; List().Host().TrackMove(point);)
        ScrollTo(start + int32_t(std::lround(double(point.y - click.point.y) * (extent - page) / room)));
    SetPressed(false);
    return false;
}
