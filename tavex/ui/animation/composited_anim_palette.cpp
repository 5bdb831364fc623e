#include "tavex/ui/animation/composited_anim_palette.h"

#include "classlib/view_loader.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/animation/timeline_pane.h"
#include "tavex/ui/manager/element_numbers.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/panes/float_resize_box.h"
#include "tavex/ui/panes/sketch_pane.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/popup_menu.h"
#include "tavex/ui/toolkit/strings.h"

CAnimPalT3* gAnimPalT3 = nullptr;

namespace {

constexpr int32_t kView = 336 * 256;
enum Item : int32_t { kControls = kView + 1, kTimeLinePlace, kResizeBox };

// By these numbers the resources know their places.
enum Element : int {
    kBackground,
    kTitle,
    kRealTimeLabel,
    kLoopLabel,
    kCurrentOnlyLabel,
    kAllElementsLabel,
    kRateLabel,
    kTimeCodeLabel,
    kOptionsLabel,
    kFrameLabel,
    kCountLabel,
    kTimeCodeGround,
    kTransport = 14,
    kKeys,
    kInterpolations,
    kRealTimeBox,
    kLoopBox,
    kCurrentOnlyBox,
    kAllElementsBox,
    kRateDigits,
    kFrameNumberDigits,
    kCountDigits,
    kFirstTimeCodeDigits,
    kRateArrow = 32,
    kOptionsArrow,
    kCloseBox,
};

enum Text : int16_t {
    kLoopText = 10,
    kRealTimeText,
    kRateText,
    kCurrentOnlyText,
    kAllElementsText,
    kOptionsText,
    kTimeCodeText,
    kFrameText,
    kCountText,
    kTitleText = 25,
    kFirstTimeCodeText = 50,
};

constexpr int16_t kRateMenu = 145, kOptionsMenu = 187;
constexpr int32_t kToggleOff = 20614, kToggleOn = 20613, kRadioOff = 30318, kRadioOn = 30319;

TVLRect PlaceOf(int number) {
    return InterfaceRect(kAnimPaletteNumbers, number);
}

TUIAnimController* Time() {
    return dynamic_cast<TUIAnimController*>(gCurrentAnimController);
}

void SetRate(int32_t rate) {
    if (!Time() || rate < 1) return;
    Time()->SetFramesPerSecond(rate);
    gTavex->document->DoCommand(cmdSceneChanged);
    gAnimPalette->Refresh();
}

}  // namespace

// ---- Life ----

void CAnimPalT3::Init(CDirectorOwner* chief) {
    CFloatDirector::Init(chief);
    RegisterSketchPanes();
    AttachFactory<CFloatResizeBox>("CFloatResizeBox");
    SetWindow(LoadView("AnimPalT3", this));
    controls = window->Find<CVeskPane>(kControls);
    CPane* place = window->Find<CPane>(kTimeLinePlace);
    timeLine = place->Add<TUITimePane>(this, place->Width(), place->Height(), 0, 0, sizELASTIC, sizELASTIC);
    window->Find<CFloatResizeBox>(kResizeBox)->SetTargetWindow(Window());

    CElementList& elements = controls->GetElementList();
    elements.showCaption = ShowCaption;
    controls->SetEventHandler(SendStripCommand);
    BuildTitle();
    const auto at = [](int number) {
        return ButtonStrip::Place{.corner = PlaceOf(number).TopLeft(), .number = number};
    };
    transport = BuildTransportStrip(elements, at(kTransport));
    BuildKeyStrip(elements, at(kKeys), cmdGraph);
    BuildInterpolationStrip(elements, at(kInterpolations));
    for (const int strip : {kKeys, kInterpolations}) {
        const TVLRect after = PlaceOf(strip);
        AddSeparator(elements, CInterfaceElement::kWholeArea, after.left - 5, after.top + 4, after.bottom - 4);
    }
    BuildSwitches();
    BuildNumbers();
    gAnimPalT3 = this;
}

CAnimPalT3::~CAnimPalT3() {
    if (gAnimPalT3 == this) gAnimPalT3 = nullptr;
}

void CAnimPalT3::CloseWindow(CWindow*) {
    gAnimPalette->Close(false);
}

void CAnimPalT3::Open() {
    window->ChangeSize(gPreferences.animPaletteSize.h, gPreferences.animPaletteSize.v);
    OpenAt(gPreferences.animPaletteLoc);
}

template <typename Element, typename... Arguments>
Element& CAnimPalT3::Add(int number, Arguments&&... arguments) {
    Element& element = controls->GetElementList().Add<Element>(std::forward<Arguments>(arguments)...);
    element.number = number;
    element.SetBounds(PlaceOf(number));
    return element;
}

void CAnimPalT3::BuildTitle() {
    auto& background = Add<CInterfaceElement>(kBackground);
    background.SetStretchAnchors();
    background.pressed = [this](const ElementClick& click) { controls->DragWindow(click.point); };
    controls->AddTitleBar(kTitle, kCloseBox, [] { SendAnimPaletteCommand(cmdAnimationPalette); })
        .SetText(InterfaceText(kTitleText));

    auto& options =
        Add<CPopupElement>(kOptionsArrow, CButtonElement::Ground::None, TextStyle{.size = look::TextSize::Small});
    const TVLRect label = PlaceOf(kOptionsLabel), arrow = PlaceOf(kOptionsArrow);
    options.SetBounds({label.left, label.top, arrow.right + 6, label.bottom});
    options.SetAnchor({CInterfaceElement::Side::Far, arrow.right + 6 - PlaceOf(kBackground).right}, {});
    options.SetText(options.caption = InterfaceText(kOptionsText));
    options.pressed = [this, &options](const ElementClick&) { ChooseOption(options); };
}

// A label belongs to its box.
void CAnimPalT3::BuildSwitches() {
    const auto add = [this](int box, int label, int16_t text, bool isRadio) {
        auto& toggle = Add<CToggleElement>(box, isRadio ? kRadioOff : kToggleOff, isRadio ? kRadioOn : kToggleOn);
        const TVLRect words = PlaceOf(label);
        toggle.SetBounds({PlaceOf(box).left, words.top, words.right + 2, words.bottom});
        toggle.SetText(toggle.caption = InterfaceText(text));
        return &toggle;
    };
    realTime = add(kRealTimeBox, kRealTimeLabel, kRealTimeText, false);
    realTime->command = cmdPaletteSkipFrames;
    loop = add(kLoopBox, kLoopLabel, kLoopText, false);
    loop->command = cmdPaletteLoop;
    currentOnly = add(kCurrentOnlyBox, kCurrentOnlyLabel, kCurrentOnlyText, true);
    allElements = add(kAllElementsBox, kAllElementsLabel, kAllElementsText, true);
    for (CToggleElement* choice : {currentOnly, allElements}) {
        choice->clicked = [this, choice](const ElementClick&) {
            if (Time()) Time()->keysOfAllElements = choice == allElements;
        };
    }
}

void CAnimPalT3::BuildNumbers() {
    const std::pair<int, int16_t> labels[] = {
        {kRateLabel, kRateText}, {kTimeCodeLabel, kTimeCodeText}, {kFrameLabel, kFrameText}, {kCountLabel, kCountText}};
    for (const auto& [number, text] : labels) {
        auto& label =
            Add<CTextElement>(number, TextStyle{.colour = look::kTextSecondary, .size = look::TextSize::Small});
        label.SetText(InterfaceText(text));
        label.ignoresMouse = true;
    }

    frame = &Add<CDigitDisplay>(kFrameNumberDigits);
    frame->caption = ElementCaption(kFrameDigits);
    frameCount = &Add<CDigitDisplay>(kCountDigits);
    frameCount->caption = ElementCaption(kFrameCountDigits);
    ConnectFrameDigits(*frame, *frameCount);

    rate = &Add<CDigitDisplay>(kRateDigits);
    rate->caption = InterfaceText(kRateText);
    rate->SetRange(1, 99);
    rate->clicked = [this](const ElementClick&) { SetRate(rate->Value()); };
    auto& arrow = Add<CButtonElement>(kRateArrow, kArrowDownPicture);
    arrow.SetBounds(Inset(arrow.Bounds(), -2, -3));
    arrow.caption = rate->caption;
    arrow.pressed = [this, &arrow](const ElementClick&) { ChooseRate(arrow); };

    Add<CPlateElement>(kTimeCodeGround, look::kSunken);
    for (int i = 0; i < int(timeCode.size()); ++i) {
        auto& digits = Add<CDigitDisplay>(kFirstTimeCodeDigits + i);
        digits.caption = InterfaceText(int16_t(kFirstTimeCodeText + i));
        digits.digits = i == 0 ? 1 : 2;
        digits.clicked = [this](const ElementClick&) { GoToTimeCode(); };
        timeCode[size_t(i)] = &digits;
        if (i == 0) continue;
        auto& colon =
            controls->GetElementList().Add<CTextElement>(TextStyle{look::kTextSecondary, look::Align::Centre});
        colon.SetBounds(RectAt(digits.Bounds().left - 2, digits.Bounds().top, 4, digits.Bounds().Height()));
        colon.SetText(":");
        colon.ignoresMouse = true;
    }
}

// ---- Choices ----

// Each item begins with its number.
void CAnimPalT3::ChooseRate(const CInterfaceElement& arrow) {
    TUIPopupMenu menu(kRateMenu);
    const auto rateOf = [&](int16_t item) { return std::atoi(menu.GetItemText(item).c_str()); };
    for (int16_t item = 1; rateOf(item) > 0; ++item)
        if (rateOf(item) == rate->Value()) menu.SetCheck(item);
    SetRate(rateOf(menu.PopUp(controls->ToScreen(arrow.Bounds().TopLeft()))));
}

void CAnimPalT3::ChooseOption(const CInterfaceElement& arrow) {
    TUIPopupMenu menu(kOptionsMenu,
                      {cmdShowFrameNumbers, cmdShowTimeCodes, 0, cmdLoopInterpolation, cmdQuaternionInterpolation});
    menu.SetMenuItemCheck(menu.ItemOf(timeLine->ShowsTimeCodes() ? cmdShowTimeCodes : cmdShowFrameNumbers), true);
    menu.SetMenuItemCheck(menu.ItemOf(cmdLoopInterpolation), gLoopInterpolation);
    menu.SetMenuItemCheck(menu.ItemOf(cmdQuaternionInterpolation), gQuatInterpolation);
    menu.TrackAndDispatch(controls->ToScreen(TVLPoint{arrow.Bounds().left, arrow.Bounds().bottom}), *gAnimPalette);
}

void CAnimPalT3::GoToTimeCode() {
    const auto [hours, minutes, seconds, frames] = timeCode;
    if (!Time()) return;
    const int wholeSeconds = seconds->Value() + 60 * minutes->Value() + 3600 * hours->Value();
    Time()->GoToFrame(frames->Value() + wholeSeconds * Time()->framesPerSecond);
}

// ---- What it shows ----

void CAnimPalT3::Refresh() {
    if (!window->IsVisible() || !Time()) return;
    const TUIAnimController& time = *Time();
    SetTransportPlaying(*transport, time.IsPlaying());
    transport->SetEnabled(time.FrameCount() > 1);
    realTime->SetState(time.followsClock);
    loop->SetState(time.loops);
    currentOnly->SetState(!time.keysOfAllElements);
    allElements->SetState(time.keysOfAllElements);
    rate->SetValue(time.framesPerSecond);
    ShowFrameDigits(*frame, *frameCount, time);
    ShowTimeCode();
    controls->CompositeDirty();
}

// Each part goes as far as the last frame has it, or all the way where a greater part can be other than 0.
void CAnimPalT3::ShowTimeCode() {
    const auto split = [](int number) {
        std::array<int, 4> parts;
        FramesToTimecode(Time()->framesPerSecond, number, &parts[0], &parts[1], &parts[2], &parts[3]);
        return parts;
    };
    const std::array last = split(Time()->LastFrame()), now = split(int(Time()->CurrentFrame()));
    const int whole[] = {0, 59, 59, Time()->framesPerSecond - 1};
    bool goesRound = false;
    for (size_t i = 0; i < timeCode.size(); ++i) {
        timeCode[i]->SetRange(0, goesRound ? whole[i] : last[i]);
        timeCode[i]->SetValue(now[i]);
        goesRound |= last[i] > 0;
    }
}
