#include "tavex/ui/toolkit/picture_list.h"

CPictureList::CPictureList(CScrollBarElement& scrollBar) : scrollBar(scrollBar) {
    scrollsWith = &scrollBar;
    scrollBar.step = kItemHeight / 2;
    scrollBar.scrolled = [this] { Invalidate(); };
}

void CPictureList::SetItems(std::vector<std::string> newNames, std::function<Preview(int)> newMaker) {
    names = std::move(newNames);
    makePreview = std::move(newMaker);
    previews.assign(names.size(), std::nullopt);
    selected = kNone;
    scrollBar.SetPosition(0);
    FitScrollBar();
    Invalidate();
}

void CPictureList::FitScrollBar() {
    scrollBar.SetExtent(int32_t(names.size()) * kItemHeight, Bounds().Height());
}

void CPictureList::Select(int index) {
    Change(selected, index >= 0 && index < int(names.size()) ? index : kNone);
    if (selected == kNone) return;
    const int32_t top = selected * kItemHeight;
    scrollBar.SetPosition(std::min(std::max(scrollBar.Position(), top + kItemHeight - Bounds().Height()), top));
    Invalidate();
}

TVLRect CPictureList::ItemRect(int index) const {
    return RectAt(Bounds().left, Bounds().top + index * kItemHeight - scrollBar.Position(), Bounds().Width(),
                  kItemHeight);
}

int CPictureList::ItemAt(TVLPoint point) const {
    const int index = (point.y - Bounds().top + scrollBar.Position()) / kItemHeight;
    return Bounds().Contains(point) && index < int(names.size()) ? index : kNone;
}

// The list holds still, so that a second click finds the same item.
bool CPictureList::Track(const ElementClick& click) {
    const int index = ItemAt(click.point);
    if (index != kNone) Change(selected, index);
    return index != kNone;
}

void CPictureList::Draw(const ElementCanvas& whole) const {
    const ElementCanvas canvas = whole.Within(Bounds());
    for (int index = 0; index < int(names.size()); ++index)
        if (canvas.Shows(ItemRect(index))) DrawItem(canvas, index);
}

void CPictureList::DrawItem(const ElementCanvas& canvas, int index) const {
    constexpr int32_t kAbove = 2, kLabelHeight = 14, kLabelInset = 4;
    std::optional<Preview>& preview = previews[size_t(index)];
    if (!preview) preview = makePreview(index);

    const TVLRect item = ItemRect(index);
    const TVLRect frame =
        RectAt(item.left + (item.Width() - kPictureSize) / 2, item.top + kAbove, kPictureSize, kPictureSize);
    const bool isChosen = index == selected;
    if (isChosen && !marker) canvas.FillRounded(Inset(frame, -2, -2), look::kWindowCorner, Argb(look::kAccentLine));
    canvas.FillRounded(frame, look::kButtonCorner, Argb(look::kInactiveTitle));
    if (preview->picture) canvas.Within(frame).DrawImage(*preview->picture, frame.TopLeft());
    if (isChosen && marker) canvas.DrawCentred(*marker, frame);

    TextStyle style = {look::kText, look::Align::Centre, look::TextSize::Small};
    if (!preview->label.empty()) {
        const int32_t width = look::LabelWidth(preview->label, style.size) + 2 * kLabelInset;
        const TVLRect label =
            RectAt(frame.right - kLabelInset - width, frame.bottom - kLabelInset - kLabelHeight, width, kLabelHeight);
        canvas.FillRounded(label, look::kFieldCorner, Argb(look::kSunken));
        canvas.DrawText(label, preview->label, style);
    }
    if (isChosen) style.colour = look::kTextOnAccent;
    style.bold = isChosen;
    canvas.DrawText({item.left + 2, frame.bottom + 1, item.right - 2, item.bottom - 2}, names[size_t(index)], style);
}

void CPictureList::ListNames(std::vector<ElementName>& shown) const {
    CInterfaceElement::ListNames(shown);
    for (int index = 0; index < int(names.size()); ++index) {
        const TVLRect seen = Intersection(ItemRect(index), Bounds());
        if (!seen.IsEmpty()) shown.push_back({names[size_t(index)], seen});
    }
}
