#include "tavex/ui/animation/button_strips.h"

#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/toolkit/strings.h"

namespace {

constexpr int32_t kButtonWidth = 26, kButtonHeight = 24;
constexpr int32_t kGreatestFrameCount = 36000;

// In the order of their captions.
constexpr int16_t kFirstCaption = 30;
constexpr struct ButtonLook {
    int32_t command, picture;
} kButtons[] = {
    {cmdFirstFrame, 21081}, {cmdLastFrame, 21087},     {cmdStopAndReturn, 21085}, {cmdPlay, 21083},
    {cmdStop, 21084},       {cmdPreviousFrame, 21082}, {cmdNextFrame, 21086},     {cmdPreviousKey, 21088},
    {cmdNextKey, 21089},    {cmdGraph, 21092},         {cmdGraphSound, 21093},    {cmdAddKeys, 21090},
    {cmdDeleteKeys, 21091}, {cmdSplineKeys, 21094},    {cmdLinearKeys, 21095},    {cmdConstantKeys, 21096},
    {cmdBreakKeys, 21097},
};

constexpr std::initializer_list<int32_t> kTransport = {cmdFirstFrame, cmdLastFrame,     cmdStopAndReturn, cmdPlay,
                                                       cmdStop,       cmdPreviousFrame, cmdNextFrame};

}  // namespace

ButtonStrip::ButtonStrip(CElementList& list, const Place& place, std::initializer_list<int32_t> commands) {
    int32_t left = place.corner.x;
    for (const int32_t command : commands) {
        const ButtonLook* known = std::ranges::find(kButtons, command, &ButtonLook::command);
        auto& button = list.Add<CButtonElement>(known->picture);
        button.number = place.number;
        button.group = place.key;
        button.command = command;
        button.caption = InterfaceText(int16_t(kFirstCaption + (known - kButtons)));
        button.PlaceIn(place.key, RectAt(left, place.corner.y, kButtonWidth, kButtonHeight));
        if (command != cmdPlay) left += kButtonWidth;
        buttons.push_back(&button);
    }
}

CButtonElement* ButtonStrip::Button(int32_t command) const {
    const auto found = std::ranges::find(buttons, command, &CButtonElement::command);
    return found == buttons.end() ? nullptr : *found;
}

void ButtonStrip::SetEnabled(bool on) {
    for (CButtonElement* button : buttons) button->SetEnabled(on);
}

void ButtonStrip::SetClickHandler(const CElementList::EventHandler& handler) {
    for (CButtonElement* button : buttons)
        button->clicked = [handler, button](const ElementClick& click) { handler(*button, click); };
}

ButtonStrip BuildTransportStrip(CElementList& list, const ButtonStrip::Place& place) {
    ButtonStrip strip(list, place, kTransport);
    SetTransportPlaying(strip, false);
    return strip;
}

void SetTransportPlaying(ButtonStrip& strip, bool plays) {
    strip.Button(cmdPlay)->SetVisible(!plays);
    strip.Button(cmdStop)->SetVisible(plays);
}

bool IsTransportCommand(int32_t command) {
    return std::ranges::count(kTransport, command);
}

ButtonStrip BuildKeyStrip(CElementList& list, const ButtonStrip::Place& place, int32_t middle) {
    return {list, place, {cmdPreviousKey, cmdNextKey, middle, cmdAddKeys, cmdDeleteKeys}};
}

ButtonStrip BuildInterpolationStrip(CElementList& list, const ButtonStrip::Place& place) {
    return {list, place, {cmdSplineKeys, cmdLinearKeys, cmdConstantKeys, cmdBreakKeys}};
}

void SendAnimPaletteCommand(int32_t command) {
    if (gAnimPalette) gAnimPalette->DoCommand(command);
}

void SendStripCommand(CInterfaceElement& button, const ElementClick& click) {
    if (button.command == cmdGraph) return gTavex->DoCommand(cmdGraph, click.modifiers & optionKey);
    if (button.command) SendAnimPaletteCommand(button.command);
}

void ConnectFrameDigits(CDigitDisplay& frame, CDigitDisplay& frameCount) {
    frame.dragged = [](int32_t number) {
        if (gCurrentAnimController) gCurrentAnimController->GoToFrame(number - 1);
    };
    frame.clicked = [&frame](const ElementClick&) { frame.dragged(frame.Value()); };
    frameCount.SetRange(1, kGreatestFrameCount);
    frameCount.clicked = [&frameCount](const ElementClick&) {
        if (gCurrentAnimController) gAnimPalette->TakeLength(frameCount.Value());
    };
}

void ShowFrameDigits(CDigitDisplay& frame, CDigitDisplay& frameCount, const CAnimController& time) {
    frame.SetRange(1, time.FrameCount());
    frame.SetValue(int32_t(time.CurrentFrame()) + 1);
    frameCount.SetValue(time.FrameCount());
}
