#include "tavex/ui/animation/parameter_graph_window.h"

#include "classlib/application.h"
#include "classlib/popup.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/button_strips.h"
#include "tavex/ui/animation/parameter_graph_view.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/panes/float_resize_box.h"
#include "tavex/ui/panes/sketch_pane.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/toolkit/strings.h"

namespace {

constexpr int32_t kView = 272 * 256;
enum Item : int32_t {
    kTitleStrip = kView + 1,
    kGraph,
    kTimeRuler,
    kValueRuler,
    kResizeBox,
    kPopup,
    kTimeBar,
    kButtonStrip,
    kValueBar = kView + 13,
};

std::vector<CParmGraphWindow*> windows;  // in the order in which they were opened

void KeepSize(const CWindow& window) {
    const Rect place = window.GetBounds();
    gPreferences.graphPaletteSize = {int16_t(place.bottom - place.top), int16_t(place.right - place.left)};
}

}  // namespace

// ---- Life ----

Point FirstGraphPlace() {
    constexpr int kFromRight = 552, kFromBottom = 303, kLeastLeft = 60, kLeastTop = 40;
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    return {int16_t(std::max(screen.bottom - kFromBottom, kLeastTop)),
            int16_t(std::max(screen.right - kFromRight, kLeastLeft))};
}

void OpenParameterGraph(TUIDoc& document, bool another) {
    if (!gCurrentActor) return;
    if (!windows.empty() && !another) {
        windows[0]->SetActor(gCurrentActor);
        windows[0]->Window()->Select();
        windows[0]->View()->BecomeGopher(true);
        return;
    }
    auto* window = new CParmGraphWindow;
    try {
        window->Init(&document);
    } catch (...) {
        delete window;
        throw;
    }
    window->SetActor(gCurrentActor);
    // Only the first of several has a place of its own.
    windows.size() == 1 ? window->OpenFirst(gPreferences.graphPaletteLoc, FirstGraphPlace()) : window->OpenFirst();
}

void FollowInGraph() {
    if (!windows.empty()) windows[0]->FollowCurrentActor();
    for (CParmGraphWindow* window : windows) window->FollowScene();
}

void UpdateGraphWindows() {
    FollowInGraph();
    for (CParmGraphWindow* window : windows) window->IdleUpdate();
}

void CParmGraphWindow::Init(CDirectorOwner* chief) {
    CFloatDirector::Init(chief);
    document = dynamic_cast<TUIDoc*>(chief);
    RegisterSketchPanes();
    AttachFactory<CParmGraphView>("CParmGraphView");
    AttachFactory<CGraphGuide>("CGraphGuide");
    AttachFactory<CGraphSizer>("CGraphSizer");
    AttachFactory<CFloatResizeBox>("CFloatResizeBox");
    SetWindow(LoadView("ParmGraphWindow", this));
    Window()->ChangeSize(gPreferences.graphPaletteSize.h, gPreferences.graphPaletteSize.v);
    BuildStrips();
    view = Window()->Find<CParmGraphView>(kGraph);
    popup = Window()->Find<CPopupPane>(kPopup);
    timeBar = Window()->Find<CGraphSizer>(kTimeBar);
    valueBar = Window()->Find<CGraphSizer>(kValueBar);
    auto* timeRuler = Window()->Find<CGraphGuide>(kTimeRuler);
    auto* valueRuler = Window()->Find<CGraphGuide>(kValueRuler);
    timeRuler->SetView(view);
    timeRuler->UseIntegerLabels();
    valueRuler->UseDecimalLabels();
    valueRuler->SetView(view);
    timeBar->SetViews(view, timeRuler);
    valueBar->SetViews(view, valueRuler);
    view->SetTimeBar(timeBar);
    Window()->Find<CFloatResizeBox>(kResizeBox)->SetTargetWindow(Window());
    constexpr float kFramesAtFirst = 30;
    const float count = document ? float(document->animController->FrameCount()) : kFramesAtFirst;
    view->SetXRange({1, count});
    timeBar->SetRange({1, count});
    timeBar->SetVisible({1, std::min(count, kFramesAtFirst)});
    FollowTime();
    windows.push_back(this);
}

void CParmGraphWindow::BuildStrips() {
    auto* titleStrip = Window()->Find<CVeskPane>(kTitleStrip);
    auto* buttonStrip = Window()->Find<CVeskPane>(kButtonStrip);
    title = &titleStrip->AddTitleBar(1, 2, [this] { Close(false); });
    titleStrip->windowDragged = [this] {
        const Rect place = Window()->GetBounds();
        gPreferences.graphPaletteLoc = {place.top, place.left};
        TakeKeyboard();
    };
    constexpr int16_t kGraphNumbers = 4130;
    title->PlaceIn(CInterfaceElement::kWholeArea,
                   RectAt(8, 1, InterfaceNumber(kGraphNumbers, 2), InterfaceNumber(kGraphNumbers, 3)));
    CElementList& buttons = buttonStrip->GetElementList();
    soundButton = BuildKeyStrip(buttons, {{4, 0}}, cmdGraphSound).Button(cmdGraphSound);
    soundButton->SetState(true);
    AddSeparator(buttons, CInterfaceElement::kWholeArea, 139, 4, 20);
    BuildInterpolationStrip(buttons, {{144, 0}});
    buttonStrip->SetEventHandler([this](CInterfaceElement& button, const ElementClick&) {
        TakeKeyboard();
        DoCommand(button.command);
    });
    buttons.showCaption = titleStrip->GetElementList().showCaption = ShowCaption;
}

CParmGraphWindow::~CParmGraphWindow() {
    std::erase(windows, this);
}

void CParmGraphWindow::OpenAt(Point corner) {
    CFloatDirector::OpenAt(corner);
    TakeKeyboard();
}

// Keys and Close are for the graph that was opened or used last, until a click goes elsewhere.
void CParmGraphWindow::TakeKeyboard() {
    view->BecomeGopher(true);
}

void CParmGraphWindow::CloseWindow(CWindow*) {
    Close(false);
}

bool CParmGraphWindow::Close(bool) {
    KeepSize(*Window());
    if (document && document->firstReceiver) document->firstReceiver->BecomeGopher(true);
    delete this;
    return true;
}

// ---- What it shows ----

void CParmGraphWindow::SetActor(actor* shown) {
    // The same parameter of another part stays in view.
    if (shown && object && shown != object && GetChannel()) {
        CChannel* same = shown->FindChannelById(GetChannel()->channelId);
        if (same && !same->IsHidden() && !same->IsRelative()) shown->SetCurrentChannel(same);
    }
    object = shown;
    ShowNames();
    SetChannel(shown ? shown->CurrentChannel() : nullptr);
}

CChannel* CParmGraphWindow::GetChannel() const {
    return view->Channel();
}

void CParmGraphWindow::ShowNames() {
    Window()->SetTitle(ToolboxText(object ? std::string_view(object->displayName) : std::string_view(" ")));
    title->SetText(object ? object->displayName : "");
    shownNames = {object ? object->displayName : ""};
    MenuHandle menu = popup->Menu()->MenuHandle();
    while (CountMItems(menu) > 0) DeleteMenuItem(menu, 1);
    listed.clear();
    if (object) {
        for (CChannel* channel : object->channels) {
            if (channel->IsHidden() || channel->IsRelative()) continue;
            AppendMenu(menu, StringPtr("\x01x"));
            SetMenuItemText(menu, CountMItems(menu), ToolboxText(channel->displayName));
            listed.emplace_back(channel);
            shownNames.push_back(channel->displayName);
        }
    }
    popup->Menu()->ItemsChanged();
}

void CParmGraphWindow::SetChannel(CChannel* shown) {
    view->SetChannel(ChannelToSet(shown));
    const auto place = std::ranges::find_if(listed, [shown](const auto& each) { return each == shown; });
    popup->Menu()->SelectItem(place == listed.end() ? int16_t(0) : int16_t(place - listed.begin() + 1));
    Refresh(true);
}

void CParmGraphWindow::FollowScene() {
    view->FollowSound();
    const auto hasOtherName = [&](const ObjectRef<CChannel>& each) {
        return each && each->displayName != shownNames[size_t(&each - listed.data()) + 1];
    };
    if (!object || (object->displayName == shownNames[0] && std::ranges::none_of(listed, hasOtherName))) return;
    const int16_t chosen = popup->Menu()->CurrentItem();
    ShowNames();
    popup->Menu()->SelectItem(chosen);
}

void CParmGraphWindow::Refresh(bool showAll) {
    view->ReadValues();
    Rescale(showAll);
}

void CParmGraphWindow::Rescale(bool showAll) {
    const GraphRange times{1, document ? float(document->animController->FrameCount()) : 1};
    const bool showedAll = timeBar->Visible() == timeBar->Range();
    view->SetXRange(times);
    timeBar->SetRange(times);
    if (showedAll) timeBar->SetVisible(times);
    GraphRange values = view->ValueRange();
    const GraphRange seen = valueBar->Visible();
    if (!showAll) values = {std::min(values.min, seen.min), std::max(values.max, seen.max)};
    valueBar->SetRange(values);
    valueBar->SetVisible(showAll ? values : seen);
}

void CParmGraphWindow::FollowCurrentActor() {
    if (!gCurrentActor || view->IsDragging() || gAnimationPlaying) return;
    if (gCurrentActor.Get() != GetActor()) return SetActor(gCurrentActor);
    if (ChannelToSet(object->CurrentChannel()) != GetChannel()) SetChannel(object->CurrentChannel());
}

// While the animation plays only the line of the current frame moves.
void CParmGraphWindow::IdleUpdate() {
    if (view->IsDragging()) return;
    KeepSize(*Window());
    if (gAnimationPlaying) return view->UpdateFrameLine();
    Refresh(false);
    FollowTime();
}

// Until the current frame changes again one can look elsewhere.
void CParmGraphWindow::FollowTime() {
    if (!document) return;
    const float now = float(int(document->animController->CurrentFrame()) + 1);
    const GraphRange seen = timeBar->Visible();
    if (std::exchange(followed, now) == now || seen.Contains(now)) return;
    const float half = (seen.max - seen.min) / 2;
    timeBar->SetVisible(GraphRange{now - half, now + half}.MovedInto(timeBar->Range()));
}

void CParmGraphWindow::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    const size_t item = reason == kPopupChosen ? size_t(*static_cast<int16_t*>(info)) : 0;
    if (provider != popup || item < 1 || item > listed.size())
        return CFloatDirector::ProviderChanged(provider, reason, info);
    CChannel* chosen = listed[item - 1];
    if (object && chosen) object->SetCurrentChannel(chosen);
    SetChannel(chosen);
}

// ---- Commands ----

void CParmGraphWindow::DoCommand(int32_t command, intptr_t extra) {
    switch (command) {
        case cmdGraphLinear:
        case cmdLinearKeys: return view->SetInterpolation(kLinearKey);
        case cmdGraphSpline:
        case cmdSplineKeys: return view->SetInterpolation(kSplineKey);
        case cmdConstantKeys: return view->SetInterpolation(kConstantKey);
        case cmdGraphBreak:
        case cmdBreakKeys: return view->ToggleBreaks();
        case cmdGraphAddKeys:
        case cmdAddKeys: return view->AddKeys();
        case cmdGraphDeleteKeys:
        case cmdDeleteKeys: return view->DeleteKeys();
        case cmdGraphPreviousKey:
        case cmdPreviousKey: return GoToKey(false);
        case cmdGraphNextKey:
        case cmdNextKey: return GoToKey(true);
        case cmdGraphSound: view->ShowSound(!view->ShowsSound()); return soundButton->SetState(view->ShowsSound());
    }
    CFloatDirector::DoCommand(command, extra);
}

// From the last key to the first, and back.
void CParmGraphWindow::GoToKey(bool next) {
    if (!GetChannel() || !document) return;
    CKeyTrack& track = *GetChannel()->track;
    CAnimController& time = *document->animController;
    const int frame = int(time.CurrentFrame());
    int found = next ? track.NextKeyFrame(frame) : track.PrevKeyFrame(frame);
    if (found == frame) found = next ? 0 : track.KeyAt(track.KeyCount() - 1)->frame;
    time.GoToFrame(found);
}

void CParmGraphWindow::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    if (keyCode == kKeyBackspace || keyCode == kKeyDelete) return view->DeleteKeys();
    const bool isShift = event && event->modifiers & shiftKey;
    switch (isShift ? toupper(character) : 0) {
        case 'C': return view->SetInterpolation(kConstantKey);
        case 'L': return view->SetInterpolation(kLinearKey);
        case 'S': return view->SetInterpolation(kSplineKey);
    }
    CFloatDirector::DoKeyDown(character, keyCode, event);
}
