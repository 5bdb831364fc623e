// A dial for each parameter that the mode palette lists. There are only as many elements as rows can be seen: scrolling
// gives them other channels.
#include "tavex/app/document/tui_doc.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/ui/manager/controls.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/modes/mode_palette_panes.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

constexpr int32_t kHeaderHeight = 28, kRowHeight = 26, kScrollBarRoom = 11;

// Name and value on one line, under them a groove whose ticks slide as far as the mouse has to move.
class DialElement : public CInterfaceElement {
  public:
    void SetTarget(CChannel* channel) {
        constexpr float kTickDistance = kTickStep;
        target = channel;
        SetVisible(channel);
        if (!channel) return;
        const float raw = RawValueOf(*channel), perPixel = channel->GetTrackingScale();
        const float pixels = perPixel != 0 ? std::fmod(raw / perPixel, kTickDistance) : 0;
        Change(caption, channel->displayName);
        Change(value, FormatChannelValue(*channel, raw));
        Change(firstTick, std::isfinite(pixels) ? (int32_t(std::lround(pixels)) + kTickStep) % kTickStep : 0);
    }

    CChannel* Target() const { return target; }

    TVLRect ValueRect() const {
        const int32_t width = std::max(look::LabelWidth(value, look::TextSize::Small), 40);
        return {Bounds().right - kInset - width, Bounds().top + 1, Bounds().right - kInset, Bounds().top + 15};
    }

    void Draw(const ElementCanvas& canvas) const override {
        constexpr host::COLORREF kLitRow = look::Colour(0x404040), kLitTicks = look::Colour(0xBDBDBD);
        const TVLRect& row = Bounds();
        const bool isLit = isHovered || isPressed;
        if (isLit) canvas.FillRounded(row, look::kFieldCorner, Argb(kLitRow));

        const TVLRect number = ValueRect();
        const int32_t labelEnd = number.right - look::LabelWidth(value, look::TextSize::Small) - kInset;
        canvas.DrawText({row.left + kInset, number.top, labelEnd, number.bottom}, caption,
                        {.colour = isLit ? look::kTextOnAccent : look::kTextSecondary, .size = look::TextSize::Small});
        canvas.DrawText(number, value, {look::kText, look::Align::Right, look::TextSize::Small});

        const TVLRect groove = {row.left + kInset, row.top + 17, row.right - kInset, row.top + 22};
        canvas.FillRounded(groove, 2, Argb(look::kSunken));
        for (int32_t x = groove.left + 2 + firstTick; x < groove.right - 2; x += kTickStep)
            canvas.Fill({x, groove.top + 1, x + 1, groove.bottom - 1}, Argb(isLit ? kLitTicks : look::kTextDisabled));
        const int32_t middle = (groove.left + groove.right) / 2;
        if (isLit) canvas.Fill({middle - 1, groove.top - 2, middle + 1, groove.bottom + 2}, Argb(look::kAccentLine));
    }

    void ListNames(std::vector<ElementName>& names) const override {
        CInterfaceElement::ListNames(names);
        names.push_back({caption + " = " + value, ValueRect()});
    }

  private:
    static constexpr int32_t kInset = 5, kTickStep = 6;
    ObjectRef<CChannel> target;
    std::string value;
    int32_t firstTick = 0;
};

class DialControls : public ControlGroup {
  public:
    explicit DialControls(CVeskPane& pane) : ControlGroup(pane, kDialsPlate) {
        name = &Add<CTextElement>(kDialActorName, {8, 2, 112, 26}, TextStyle{.bold = true});
        name->ignoresMouse = true;
        AddCommandButton(kDialPropertiesButton, RectAt(112, 2, 26, 24), 21044, cmdProperties);
        auto& line = Add<CInterfaceElement>(CInterfaceElement::kNoNumber, {0, kHeaderHeight, 143, kHeaderHeight + 1});
        line.SetColor(Argb(look::kSeparator));

        using enum CInterfaceElement::Side;
        scrollBar = &Add<CScrollBarElement>(kDialScrollBar, {});
        scrollBar->SetAnchors({{{Far, -kScrollBarRoom - 1}, {Near, kHeaderHeight + 3}, {Far, -1}, {Far, -3}}}, plate);
        scrollBar->step = 3;
        scrollBar->scrolled = [this] { Refresh(); };
    }

  private:
    void AddDial() {
        auto& dial = Add<DialElement>(CInterfaceElement::kNoNumber, {});
        dial.number = kFirstDial + int(dials.size());
        dial.cursor = kScrubCursor;
        dial.scrollsWith = scrollBar;
        dial.SetHidden(!pane.GetElementList().GetElement(plate)->IsShown());
        dial.pressed = [this, &dial](const ElementClick& click) { Press(dial, click); };
        dials.push_back(&dial);
    }

    // A click on the value, without a drag, lets the user type over it.
    void Press(DialElement& dial, const ElementClick& click) {
        const ObjectRef<CChannel> channel(dial.Target());
        if (!channel) return;
        if (click.doubleClick) return AskForDialSettings(*channel);
        dial.SetPressed(true);
        const bool hasMoved = TurnDial(pane, *channel, {ToShort(click.point.y), ToShort(click.point.x)});
        dial.SetPressed(false);
        if (hasMoved || !channel || !dial.ValueRect().Contains(click.point)) return;
        const TVLRect& row = dial.Bounds();
        TypeDialValue(*channel,
                      pane.ToScreen(TVLRect{row.right - 72, row.top, row.right, row.top + look::kNumberHeight}));
    }

    void Show(TUIDoc*) override {
        const TVLRect area = pane.GetElementList().NamedRect(plate);
        const int32_t rows = std::max((area.Height() - kHeaderHeight - 4) / kRowHeight, 0);
        const std::span channels = gModes ? gModes->DialChannels() : std::span<const ObjectRef<CChannel>>();
        actor* const owner = gModes ? gModes->DialActor() : nullptr;

        name->SetText(owner ? owner->displayName : "");
        if (shownActor != owner) scrollBar->SetPosition(0);
        shownActor = owner;
        scrollBar->SetExtent(int32_t(channels.size()), rows);
        scrollBar->SetVisible(scrollBar->CanScroll());

        while (dials.size() < std::min(size_t(rows), channels.size())) AddDial();
        const int32_t right = area.Width() - (scrollBar->CanScroll() ? kScrollBarRoom + 1 : 3);
        for (int32_t row = 0; row < int32_t(dials.size()); ++row) {
            const auto index = size_t(scrollBar->Position() + row);
            const int32_t top = kHeaderHeight + 3 + row * kRowHeight;
            dials[size_t(row)]->PlaceIn(plate, {3, top, right, top + kRowHeight});
            dials[size_t(row)]->SetTarget(row < rows && index < channels.size() ? channels[index].Get() : nullptr);
        }
    }

    CTextElement* name;
    CScrollBarElement* scrollBar;
    std::vector<DialElement*> dials;
    ObjectRef<actor> shownActor;
};

}  // namespace

std::unique_ptr<ControlGroup> MakeDialControls(CVeskPane& pane) {
    return std::make_unique<DialControls>(pane);
}
