#include "tavex/ui/animation/anim_palette.h"

#include <charconv>

#include "classlib/application.h"
#include "classlib/popup.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/key_track.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/animation_dialogs.h"
#include "tavex/ui/animation/composited_anim_palette.h"
#include "tavex/ui/animation/timeline_pane.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/pascal_strings.h"

CAnimPalette* gAnimPalette = nullptr;

namespace {

constexpr int32_t kView = 56 * 256;
enum Item : int32_t {
    kTimeLine = kView + 3,
    kStopButton = kView + 6,
    kPlayButton = kView + 8,
    kFrameCount = kView + 15,
    kFrameNumber = kView + 16,
    kSeconds = kView + 18,
    kMinutes = kView + 19,
    kFrames = kView + 22,
    kKeysOfAll = kView + 23,
    kKeysOfCurrent = kView + 24,
    kLoop = kView + 35,
    kScrubbing = kView + 36,
    kSkipFrames = kView + 50,
    kStopAndReturnButton = kView + 53,
    kFrameRate = kView + 58,
};

// Buttons and keys of the palette that are commands of the document.
constexpr struct {
    int32_t button, command;
} kDocumentCommands[] = {
    {cmdFirstFrame, cmdToFirstFrame},
    {cmdPreviousFrame, cmdStepBackward},
    {cmdStop, cmdStopAnimation},
    {cmdNextFrame, cmdStepForward},
    {cmdLastFrame, cmdToLastFrame},
    {cmdPaletteLoopStart, cmdLoopFromHere},
    {cmdPaletteLoopEnd, cmdLoopToHere},
    {cmdPlay, cmdPlayAnimation},
    {cmdPaletteKeyElement, cmdKeyElement},
    {cmdPaletteRefreshKeys, cmdRefreshKeys},
    {cmdPaletteNextFigureKey, cmdToNextFigureKey},
    {cmdPalettePreviousFigureKey, cmdToPreviousFigureKey},
    {cmdPaletteUnkeyFigure, cmdUnkeyFigure},
    {cmdPaletteKeyFigure, cmdKeyFigure},
    {cmdPaletteInterpolation, cmdInterpolation},
    {cmdStopAndReturn, cmdStopAtStart},
    {cmdPaletteMute, cmdMuteSound},
};

TUIAnimController* Time() {
    TUIDoc* document = gTavex ? gTavex->document : nullptr;
    return document ? static_cast<TUIAnimController*>(document->animController.get()) : nullptr;
}

}  // namespace

// ---- Panes of the palette ----

void CStaticTextEditable::ShowNumber(int32_t number, int digits) {
    char text[16];
    std::snprintf(text, sizeof text, "%0*d", digits, number);
    const ToolboxText newText{std::string_view(text)};
    memcpy(shown, newText.text, newText.text[0] + 1);
    if (!IsEdited()) SetText(shown);
}

void CStaticTextEditable::BecomeGopher(bool on) {
    CIntegerText::BecomeGopher(on);
    on ? SelectAll() : SetText(shown);
    isNew = on;
}

void CStaticTextEditable::DoClick(Point where, int16_t modifiers, uint32_t when) {
    if (!std::exchange(isNew, false)) CIntegerText::DoClick(where, modifiers, when);
}

void CAnimClickPicture::ReadView(const ViewItem& item) {
    CPicture::ReadView(item);
    name = item.GetText("name");
}

void CAnimClickPicture::DoClick(Point where, int16_t modifiers, uint32_t when) {
    if (!gAnimPalette) return;
    gAnimPalette->EndClickInPicture();
    Prepare();
    if (name == "tileSizeBox")
        return gAnimPalette->ClickInTimeLineSizer(ToPoint(FrameToWindow(ToLong(where))), modifiers, when);
    if (name != "resizeBox") return;
    LocalToGlobal(&where);
    gAnimPalette->TrackResize({.what = mouseDown, .when = when, .where = where, .modifiers = uint16_t(modifiers)});
}

// ---- Life ----

void CAnimPalette::Init(CDirectorOwner* chief) {
    CFloatDirector::Init(chief);
    AttachFactory<CPictureButton>("CAnimPalButton");
    AttachFactory<CAnimClickPicture>("CAnimClickPicture");
    AttachFactory<CStaticTextEditable>("CStaticTextEditable");
    SetWindow(LoadView("AnimPalette", this));
    Window()->ChangeSize(gPreferences.animPaletteSize.h, gPreferences.animPaletteSize.v);
    if (CPane* place = Window()->Find<CPane>(kTimeLine))
        timeLine = ownTimeLine =
            place->Add<TUITimePane>(this, place->Width(), place->Height(), 0, 0, sizELASTIC, sizELASTIC);
    if (auto* stop = Window()->Find<CPictureButton>(kStopButton)) stop->SetCommand(cmdStop, cmdStopAndReturn);
    if (auto* scrubbing = Window()->Find<CCheckBox>(kScrubbing)) scrubbing->SetValue(1);
    gAnimPalette = this;
    (new CAnimPalT3)->Init(this);  // it goes with this one
}

CAnimPalette::~CAnimPalette() {
    if (gAnimPalette == this) gAnimPalette = nullptr;
}

// Elements keep their rows open under their names, which mean others in another scene.
void CAnimPalette::ShowDocument(CDirectorOwner* document) {
    ReattachDirector(document ? document : gTavex);
    if (!document && IsOpen()) {  // until the next one is shown
        RememberPlace();
        ShownWindow()->Hide();
    }
    shownElement = nullptr;
    ResetTimeLineRows();
}

void CAnimPalette::ResetTimeLineRows() {
    for (TUITimePane* each : {ownTimeLine, gAnimPalT3->TimeLine()}) each->ResetRowStates();
}

CWindow* CAnimPalette::ShownWindow() const {
    return timeLine == ownTimeLine ? Window() : gAnimPalT3->Window();
}

// It has all that the bar under the view has, which goes meanwhile.
void CAnimPalette::Show() {
    if (!IsOpen()) {
        timeLine = gInterfaceManager ? gAnimPalT3->TimeLine() : ownTimeLine;
        gInterfaceManager ? gAnimPalT3->Open() : OpenAt(gPreferences.animPaletteLoc);
        if (gInterfaceManager) gInterfaceManager->ShowAnimationControls(false);
    }
    gPreferences.animPaletteOn = true;
    Refresh();
}

void CAnimPalette::RememberPlace() {
    if (!IsOpen()) return;
    const Rect place = ShownWindow()->GetBounds();
    gPreferences.animPaletteLoc = {place.top, place.left};
    gPreferences.animPaletteSize = {int16_t(place.bottom - place.top), int16_t(place.right - place.left)};
}

void CAnimPalette::CloseWindow(CWindow*) {
    Close(false);
}

bool CAnimPalette::Close(bool) {
    if (Time() && Time()->IsPlaying()) Time()->Stop(false);
    EndEditing();
    RememberPlace();
    gPreferences.animPaletteOn = false;
    if (timeLine) timeLine->ForgetSelection();  // nobody sees any more which keys were chosen there
    if (IsOpen() && gInterfaceManager) gInterfaceManager->ShowAnimationControls(true);
    ShownWindow()->Hide();
    return true;
}

// ---- What it shows ----

void CAnimPalette::ShowFrame() {
    if (gInterfaceManager) gInterfaceManager->ShowFrame();
    if (!IsOpen() || !Time()) return;
    gAnimPalT3->Refresh();
    const int frame = int(Time()->CurrentFrame()) + 1;
    int hours, minutes, seconds, frames;
    FramesToTimecode(Time()->framesPerSecond, frame, &hours, &minutes, &seconds, &frames);
    const auto show = [this](int32_t item, int number, int digits) {
        if (auto* field = Window()->Find<CStaticTextEditable>(item)) return field->ShowNumber(number, digits);
        char text[16];
        std::snprintf(text, sizeof text, "%0*d", digits, number);
        if (auto* label = Window()->Find<CStaticText>(item)) label->SetText(ToolboxText(text));
    };
    show(kFrameNumber, frame, 1);
    show(kMinutes, minutes, 2);
    show(kSeconds, seconds, 2);
    show(kFrames, frames, 2);
    if (timeLine) timeLine->Refresh();  // its marker goes along
}

void CAnimPalette::Refresh() {
    if (!IsOpen() || !Time()) return;
    const Restoring showing(isShowing, true);
    const TUIAnimController& time = *Time();
    ShowFrame();
    const auto set = [this](int32_t item, int value) {
        if (auto* control = Window()->Find<CControl>(item)) control->SetValue(int16_t(value));
    };
    if (auto* count = Window()->Find<CStaticTextEditable>(kFrameCount)) count->ShowNumber(time.FrameCount());
    set(kLoop, time.loops);
    set(kSkipFrames, time.followsClock);
    set(kKeysOfAll, time.keysOfAllElements);
    set(kKeysOfCurrent, !time.keysOfAllElements);
    if (auto* rates = Window()->Find<CStdPopupPane>(kFrameRate)) {
        const std::string rate = std::to_string(time.framesPerSecond) + " ";
        for (int16_t item = 1; item <= rates->Menu()->Count(); ++item) {
            Str255 text;
            rates->Menu()->GetItemText(item, text);
            if (WindowsText(text).starts_with(rate)) rates->SetValue(item);
        }
    }
    if (!timeLine || !timeLineLive || gAnimationPlaying) return;
    const int frame = int(time.CurrentFrame());
    if (frame == shownFrame && shownElement == gCurrentActor) return;
    shownFrame = frame;
    SelectElement(gCurrentActor);
}

void CAnimPalette::SelectElement(actor* object) {
    shownElement = object;
    shownParameter = object ? object->CurrentChannel() : nullptr;
    if (timeLine && IsOpen()) timeLine->FollowCurrent();
}

void CAnimPalette::FollowParameter() {
    if (!timeLine || !IsOpen() || !timeLineLive || timeLine->HasBlock()) return;
    if (gCurrentActor && gCurrentActor->CurrentChannel() != shownParameter) SelectElement(gCurrentActor);
}

void CAnimPalette::SetPlaying(bool plays) {
    if (auto* button = Window()->Find<CPictureButton>(kPlayButton)) button->SetValue(plays);
    SetTimeLineLive(!plays);
    Refresh();
}

bool CAnimPalette::UpdatesWhileScrubbing() const {
    const auto* box = Window()->Find<CCheckBox>(kScrubbing);
    return !box || box->GetValue();
}

bool CAnimPalette::KeysOfAllElements() const {
    return Time() && Time()->keysOfAllElements;
}

// ---- Commands ----

bool CAnimPalette::HandleClickWhilePlaying(const EventRecord& event) {
    WindowPtr under = nullptr;
    if (FindWindow(event.where, &under) != inContent || under != Window()->MacWindow()) return false;
    const Rect bounds = Window()->GetBounds();
    const CView* hit = Window()->ViewAt(ToLong(event.where) - LongPt{bounds.top, bounds.left}, true);
    if (!hit || (hit->id != kStopButton && hit->id != kStopAndReturnButton)) return false;
    Window()->DispatchClick(event);
    return true;
}

void CAnimPalette::TrackResize(const EventRecord& event) {
    Window()->Grow(event);
}

void CAnimPalette::ClickInTimeLineSizer(Point inWindow, int16_t modifiers, uint32_t when) {
    if (timeLine) timeLine->DoClick(ToPoint(timeLine->WindowToFrame(ToLong(inWindow))), modifiers, when);
}

void CAnimPalette::EndClickInPicture() {
    EndEditing();
}

void CAnimPalette::EndEditing() {
    if (!dynamic_cast<CStaticTextEditable*>(gGopher)) return;
    CBureaucrat* next =
        gTavex->document && gTavex->document->firstReceiver ? gTavex->document->firstReceiver : supervisor;
    next->BecomeGopher(true);
}

void CAnimPalette::DoCommand(int32_t command, intptr_t extra) {
    EndEditing();
    if (!Time()) return CFloatDirector::DoCommand(command, extra);
    const auto sent = std::ranges::find(kDocumentCommands, command, [](const auto& each) { return each.button; });
    if (sent != std::end(kDocumentCommands)) {
        supervisor->DoCommand(sent->command);
        return Refresh();
    }
    TUIAnimController& time = *Time();
    switch (command) {
        case cmdPreviousKey:
            return supervisor->DoCommand(KeysOfAllElements() ? cmdToPreviousFigureKey : cmdToPreviousKey);
        case cmdNextKey: return supervisor->DoCommand(KeysOfAllElements() ? cmdToNextFigureKey : cmdToNextKey);
        case cmdPaletteLength: return AskLength();
        case cmdPaletteFrame: return AskFrame();
        case cmdPaletteLoop: time.loops = !time.loops; return Refresh();
        case cmdPaletteSkipFrames: time.followsClock = !time.followsClock; return Refresh();
    }
    if (!timeLine) return CFloatDirector::DoCommand(command, extra);
    switch (command) {
        case cmdCut:
        case cmdCopy:
        case cmdPaste:
        case cmdClear:
        case cmdFirstRow:
        case cmdNextRow:
        case cmdPreviousRow:
        case cmdLastRow: return timeLine->DoCommand(command);
        case cmdAddKeys:
        case cmdDeleteKeys: return timeLine->EditKeys(command);
        case cmdSplineKeys: return timeLine->SetInterpolation(kSplineKey);
        case cmdLinearKeys: return timeLine->SetInterpolation(kLinearKey);
        case cmdConstantKeys: return timeLine->SetInterpolation(kConstantKey);
        case cmdBreakKeys: return timeLine->ToggleBreaks();
        case cmdShowTimeCodes: return timeLine->ShowTimeCodes(true);
        case cmdShowFrameNumbers: return timeLine->ShowTimeCodes(false);
    }
    CFloatDirector::DoCommand(command, extra);
}

void CAnimPalette::AskLength() {
    int frameCount = Time()->FrameCount();
    if (!AskForFrame<CTotalFrames>(gTavex->document, frameCount)) return;
    const int frame = int(Time()->CurrentFrame());
    TakeLength(frameCount);
    Time()->GoToFrame(frame);  // or to the last one
}

void CAnimPalette::AskFrame() {
    int frame = int(Time()->CurrentFrame()) + 1;
    if (AskForFrame<CGoToFrame>(gTavex->document, frame)) Time()->GoToFrame(frame - 1);
}

void CAnimPalette::TakeLength(int32_t frameCount) {
    if (Time()->IsPlaying()) Time()->Stop(true);
    gTavex->document->BeginUndoStep();
    Time()->SetFrameCount(frameCount, true, true);
    Refresh();
}

// Return and Enter take the number that was typed, Escape and Tab leave everything as it was.
void CAnimPalette::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    const auto* field = dynamic_cast<CStaticTextEditable*>(gGopher);
    if (!field || !Time()) return CFloatDirector::DoKeyDown(character, keyCode, event);
    const int32_t number = field->GetNumber(), item = field->id;
    const bool takes = keyCode == kKeyReturn || keyCode == kKeyEnter;
    EndEditing();
    if (takes) item == kFrameCount ? TakeLength(number) : Time()->GoToFrame(number - 1);
    Refresh();
}

void CAnimPalette::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    const auto* pane = dynamic_cast<CPane*>(provider);
    if (!pane || isShowing || !Time()) return CFloatDirector::ProviderChanged(provider, reason, info);
    if (pane->id == kFrameRate && reason == kPopupChosen) {
        Str255 text;
        static_cast<const CStdPopupPane*>(pane)->Menu()->GetItemText(*static_cast<int16_t*>(info), text);
        const std::string chosen = WindowsText(text);
        int rate = 0;
        std::from_chars(chosen.data(), chosen.data() + chosen.size(), rate);
        if (rate > 0) Time()->SetFramesPerSecond(rate);
        gTavex->document->DoCommand(cmdSceneChanged);
        return Refresh();
    }
    if (pane->id == kKeysOfAll && reason == kControlChanged)
        Time()->keysOfAllElements = static_cast<const CRadioControl*>(pane)->GetValue();
    CFloatDirector::ProviderChanged(provider, reason, info);
}
