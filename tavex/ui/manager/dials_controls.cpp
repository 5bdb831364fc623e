// A dial for each parameter that the mode palette lists. There are only as many elements as rows can be seen: scrolling
// gives them other channels.
#include "tavex/app/document/tui_doc.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/channels/given_values.h"
#include "tavex/ui/manager/controls.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/modes/mode_palette_panes.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

constexpr int32_t kHeaderHeight = 28, kRowHeight = 26, kScrollBarRoom = 11;

// Name and value on one line, under them a groove whose ticks slide as far as the mouse has to move, up to the limits.
class DialElement : public CInterfaceElement {
  public:
    void SetDialTarget(CChannel* channel) {
        target = channel;
        SetVisible(channel);
    }
    void SetDialLabel(const std::string& text) { Change(caption, text); }
    void SetDialUnitKind(DialUnit kind) { unit = kind; }
    void SetDialValue(float number) {
        raw = number;
        Change(value, FormatDialValue(unit, raw));
    }
    void SetDialLimits(float minimum, float maximum, float perPixel) {
        const auto pixelsTo = [&](float other) {
            const float way = (raw - other) / perPixel;
            return std::isfinite(way) ? int32_t(std::lround(std::clamp(way, -kBeyond, kBeyond))) : 0;
        };
        Change(ticks, Ticks{(pixelsTo(0) % kTickStep + kTickStep) % kTickStep, pixelsTo(maximum), pixelsTo(minimum)});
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
        const int32_t middle = (groove.left + groove.right) / 2;
        const auto [first, last] = std::minmax(ticks.atMaximum, ticks.atMinimum);
        for (int32_t x = groove.left + 2 + ticks.first; x < groove.right - 2; x += kTickStep)
            if (x >= middle + first && x <= middle + last)
                canvas.Fill({x, groove.top + 1, x + 1, groove.bottom - 1},
                            Argb(isLit ? kLitTicks : look::kTextDisabled));
        if (isLit) canvas.Fill({middle - 1, groove.top - 2, middle + 1, groove.bottom + 2}, Argb(look::kAccentLine));
    }

    void ListNames(std::vector<ElementName>& names) const override {
        CInterfaceElement::ListNames(names);
        names.push_back({caption + " = " + value, ValueRect()});
    }

  private:
    static constexpr int32_t kInset = 5, kTickStep = 6;
    static constexpr float kBeyond = 1e6f;  // of any groove
    // In pixels from the middle, where the value stands.
    struct Ticks {
        int32_t first = 0, atMaximum = 0, atMinimum = 0;
        bool operator==(const Ticks&) const = default;
    };

    ObjectRef<CChannel> target;
    DialUnit unit = DialUnit::Plain;
    float raw = 0;
    std::string value;
    Ticks ticks;
};

void FillDialFromChannel(DialElement& dial, CChannel* channel) {
    constexpr float kNoLimit = 2000000;
    dial.SetDialTarget(channel);
    if (!channel) return;
    const bool isLimited = channel->LimitsApply();
    dial.SetPressed(channel == gModes->CurrentDialChannel());
    dial.SetDialLabel(channel->displayName);
    dial.SetDialUnitKind(UnitOfDial(*channel));
    dial.SetDialValue(GivenValue(*channel));
    dial.SetDialLimits(isLimited && channel->clampMin ? channel->min : -kNoLimit,
                       isLimited && channel->clampMax ? channel->max : kNoLimit, channel->GetTrackingScale());
}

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
        const Point where = {ToShort(click.point.y), ToShort(click.point.x)};
        if (click.doubleClick && !pane.BecomesDrag(where)) return AskForDialSettings(*channel);
        const bool hasMoved = TurnDial(pane, *channel, where);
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
            FillDialFromChannel(*dials[size_t(row)],
                                row < rows && index < channels.size() ? channels[index].Get() : nullptr);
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
