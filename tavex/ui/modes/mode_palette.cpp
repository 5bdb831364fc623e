#include "tavex/ui/modes/mode_palette.h"

#include "classlib/application.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/channels/given_values.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/ui/editors/group_editor.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/modes/mode_palette_panes.h"
#include "tavex/ui/panes/actor_popups.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/pascal_strings.h"

CModes* gModes = nullptr;
CMouseTask* gCurrentToolTask = nullptr;

namespace {

enum Item : int32_t {
    kLightTitle = 8194,
    kFirstLightColour = 8195,
    kFirstDial = 8214,
    kFirstName = 8225,
    kFirstValue = 8236,
    kNextPage = 8249,
    kPreviousPage = 8250,
};

constexpr struct {
    int32_t mode, command, item;
} kModeButtons[] = {
    {kActorMode, cmdActorMode, 8199},
    {kBodyMode, cmdBodyMode, 8200},
    {kCameraMode, cmdCameraMode, 8201},
    {kLightMode, cmdLightMode, 8202},
};

constexpr struct {
    int32_t command, item, select;
    EditingMode mode;  // of the composited interface, which has a button for each of them
} kLightButtons[] = {{cmdLight1Button, 8211, cmdLight1, kLightMode},
                     {cmdLight2Button, 8213, cmdLight2, kLight2Mode},
                     {cmdLight3Button, 8212, cmdLight3, kLight3Mode}};

// Where a tool can be used. A parallel view can be moved and scaled, but neither turned nor entered.
enum Use { kActors = 1, kBodies = 2, kCameras = 4, kParallelCameras = 8, kAnywhere = 15 };

constexpr struct {
    int32_t tool, command, item;
    int16_t picture, greyed;
    int uses;
} kTools[] = {
    {kTranslateTool, cmdTranslateTool, 8203, 156, 178, kAnywhere},
    {kRotateTool, cmdRotateTool, 8204, 162, 179, kActors | kBodies | kCameras},
    {kTwistTool, cmdTwistTool, 8205, 160, 180, kActors | kBodies | kCameras},
    {kTranslateInOutTool, cmdTranslateInOutTool, 8207, 158, 182, kActors | kBodies | kCameras},
    {kLockTool, cmdDynamicsLockTool, 8206, 170, 181, kActors},
    {kScaleTool, cmdScaleTool, 8208, 166, 183, kAnywhere},
    {kTaperTool, cmdTaperTool, 8209, 164, 184, kActors},
    {kFocalTool, cmdFocalTool, 8210, 168, 185, kCameras},
};

TUIDoc* OpenDocument() {
    return gTavex ? gTavex->document : nullptr;
}

bool IsViewParallel() {
    const TUIDoc* document = OpenDocument();
    return document && document->currentCamera && !HasPerspective(*document);
}

bool IsGroupEditorOpen() {
    return gGroupEditor && gGroupEditor->Window()->IsVisible();
}

}  // namespace

// Lights are handled like whole figures.
bool ToolUsable(int mode, int tool, bool orthographic) {
    const Use cameras = orthographic ? kParallelCameras : kCameras;
    const Use use = mode == kCameraMode ? cameras : mode == kActorMode ? kActors : kBodies;
    return std::ranges::none_of(kTools, [&](const auto& each) { return each.tool == tool && !(each.uses & use); });
}

void CModes::Init(CDirectorOwner* newSupervisor) {
    CFloatDirector::Init(newSupervisor);
    RegisterModePaletteClasses();
    SetWindow(LoadView("Modes", this));
    for (int i = 0; i < 3; ++i)
        if (auto* pane = window->Find<CLiteColorPane>(kFirstLightColour + i)) pane->number = i + 1;
    for (int i = 0; i < kDialsOnPage; ++i) {
        if (auto* dial = window->Find<CDialPane>(kFirstDial + i)) dial->position = i + 1;
        if (auto* label = window->Find<CParmLabel>(kFirstName + i)) label->position = i + 1;
        if (auto* value = window->Find<CParmValue>(kFirstValue + i)) {
            value->position = i + 1;
            value->SetAlignment(teFlushRight);
        }
    }
    // A double click asks for the properties of what the first click has chosen.
    const auto opens = [this](const auto& button, int32_t options) {
        if (CPictureButton* pane = Button(button.item)) pane->SetCommand(button.command, options);
    };
    for (const auto& button : kModeButtons) {
        if (button.mode == kCameraMode) opens(button, cmdCameraOptions);
        if (button.mode == kLightMode) opens(button, cmdLightOptions);
    }
    for (const auto& button : kLightButtons) opens(button, cmdLight1Options + button.command - cmdLight1Button);
    PressButton(kLightButtons[0].item);
    SetMode(kActorMode);
    SetTool(kRotateTool, true);
    UpdateToolButtons();
    ShowPage();
}

CPictureButton* CModes::Button(int32_t item) const {
    return window ? window->Find<CPictureButton>(item) : nullptr;
}

void CModes::PressButton(int32_t item) {
    if (CPictureButton* button = Button(item)) button->SetValue(1);
}

void CModes::DoCommand(int32_t command, intptr_t extra) {
    for (const auto& button : kModeButtons)
        if (button.command == command) return SetMode(button.mode);
    for (const auto& button : kTools)
        if (button.command == command) return SetTool(button.tool, true);
    for (const auto& button : kLightButtons) {
        if (button.command != command) continue;
        lightCommand = command;
        PressButton(button.item);
        if (TUIDoc* document = OpenDocument()) document->DoCommand(button.select);
        if (gInterfaceManager && mode == kLightMode) gCurrentMode = button.mode;
        return;
    }
    switch (command) {
        case cmdNextDialPage: return NextDialPage();
        case cmdPreviousDialPage: return PreviousDialPage();
        case cmdCameraOptions: return OpenCameraOptions();
        case cmdLight1Options:
        case cmdLight2Options:
        case cmdLight3Options: return SelectLight(command - cmdLight1Options + 1);
        case cmdLightOptions: return OpenLightOptions();
        case cmdColourTool: return SetTool(kColourTool, false);
        case cmdGroupTool: return IsGroupEditorOpen() ? SetTool(kGroupTool, false) : gTavex->DoCommand(cmdGroupEditor);
        default: CFloatDirector::DoCommand(command, extra);
    }
}

void CModes::UpdateMenus() {
    CFloatDirector::UpdateMenus();
    for (int32_t command = cmdActorMode; command <= cmdLight3Button; ++command) gBartender->Enable(command);
}

// ---- Modes and tools

// Also when the mode is on already: what it works on may not be the current actor any more.
void CModes::SetMode(int newMode) {
    TUIDoc* document = OpenDocument();
    if (newMode == kBodyMode && document && !document->currentFigure) {
        SysBeep(3);
        for (const auto& button : kModeButtons)
            if (button.mode == mode) PressButton(button.item);
        return;
    }
    gCurrentMode = mode = newMode;
    for (const auto& button : kModeButtons)
        if (button.mode == mode) PressButton(button.item);
    if (document) EnterMode();
    UpdateToolButtons();
    if (document) document->DoCommand(cmdEvaluateRedraw);
}

// What the mode works on becomes the current actor, unless such a one is already.
void CModes::EnterMode() {
    TUIDoc& document = *OpenDocument();
    const actor* current = gCurrentActor;
    const bool isCamera = current && current->IsKindOf(kCameraType), isLight = current && current->IsKindOf(kLightType);
    if (mode == kActorMode) {
        if (!current || isCamera || isLight || current->HasBaseName("BODY")) document.DoCommand(cmdLastBodyPart);
    } else if (mode == kCameraMode) {
        if (!current || current != static_cast<actor*>(document.currentCamera)) document.DoCommand(cmdSelectCamera);
    } else if (mode == kBodyMode) {
        if (document.currentFigure && document.currentFigure->root)
            document.SelectActor(document.currentFigure->root, Tools::Stay);
    } else if (mode == kLightMode) {
        if (!gInterfaceManager) SetTool(kRotateTool, true);
        if (!isLight) DoCommand(lightCommand);
    }
}

void CModes::SetTool(int newTool, bool turnOn) {
    if (newTool == tool || newTool == 0) return;
    const bool endsLocking = tool == kLockTool || newTool == kLockTool;
    gCurrentTool = tool = newTool;
    if (CMouseTask* task = TaskOfTool(tool)) gCurrentToolTask = task;
    for (const auto& button : kTools) {
        if (button.tool == tool && turnOn) PressButton(button.item);
        if (button.tool != tool && Button(button.item)) Button(button.item)->SetValue(0);
    }
    TUIDoc* document = OpenDocument();
    if (document && tool != kGroupTool) document->EndGroupPick(true);
    if (document && endsLocking) document->DoCommand(cmdRedraw);
}

void CModes::UpdateToolButtons() {
    ShowLightItems(mode == kLightMode);
    if (mode == kLightMode && !gInterfaceManager) return;
    const bool isParallel = IsViewParallel();
    for (const auto& button : kTools) {
        const bool usable = ToolUsable(mode, button.tool, isParallel);
        if (CPictureButton* pane = Button(button.item)) {
            pane->SetWantsClicks(usable);
            const int16_t picture = usable ? button.picture : button.greyed;
            pane->SetPictures(picture, picture);
        }
        if (usable || button.tool != tool) continue;
        const bool canTurn = ToolUsable(mode, kRotateTool, isParallel);
        SetTool(canTurn ? kRotateTool : kTranslateTool, true);
    }
}

void CModes::ShowLightItems(bool lights) {
    const auto show = [this](int32_t item, bool on) {
        CView* view = window ? window->FindItem(item) : nullptr;
        if (!view || view->IsShown() == on) return;
        on ? view->Show() : view->Hide();
    };
    for (const auto& button : kTools) show(button.item, !lights);
    for (const auto& button : kLightButtons) show(button.item, lights);
    for (int i = 0; i < 3; ++i) show(kFirstLightColour + i, lights);
    show(kLightTitle, lights);
}

// The first click of the two has mostly selected it already.
void CModes::SelectLight(int number) {
    TUIDoc* document = OpenDocument();
    actor* chosen = document ? document->FindActor("LIGHT" + std::to_string(number)) : nullptr;
    if (!chosen) return;
    document->SelectActor(chosen);
    OpenLightOptions();
}

void CModes::RefreshLightColors() {
    for (int i = 0; window && i < 3; ++i)
        if (CView* pane = window->FindItem(kFirstLightColour + i)) pane->Refresh();
}

void CModes::ShowDials(bool on) {
    constexpr int32_t kWithoutDials = 126, kWithDials = 484;
    window->ChangeSize(window->GetFrame().Width(), on ? kWithDials : kWithoutDials);
}

void CModes::RefreshWindow() {
    RefreshDialValues();
    if (window) window->Refresh();
}

// ---- Dials

void CModes::LoadParameterDials(PointerListOf<CChannel>* channels, actor* shown) {
    dialActor = shown;
    const ObjectRef<CChannel> first = dialChannels.empty() ? nullptr : dialChannels[0];
    dialChannels.clear();
    dialChannel = nullptr;
    const TUIDoc* document = OpenDocument();
    if (channels) {
        for (CChannel* own : *channels) {
            CChannel* const channel = ChannelToSet(own);
            if (own->IsHidden() || channel->IsHidden()) continue;
            const bool moves = channel->channelId >= kTranslateXId && channel->channelId <= kTranslateZId;
            if (moves && document && document->currentCamera)
                channel->SetTrackingScale(0.2f * document->currentCamera->pixelSize);
            dialChannels.emplace_back(channel);
        }
    }
    if (!std::ranges::count(dialChannels, first) || firstDial >= int32_t(dialChannels.size())) firstDial = 0;
    if (mode == kCameraMode) UpdateToolButtons();
    ShowPage();
}

void CModes::FillActorPopup(const PointerListOf<actor>* actors) {
    const TUIDoc* document = OpenDocument();
    TUIActorPopupPane* popup = document ? document->actorPopup : nullptr;
    if (!popup) return;
    const void* const chosen = popup->ChosenObject();
    popup->ClearItems();
    if (actors) {
        for (actor* object : *actors)
            if (!object->HasFlag(kActorHidden)) popup->AddItem(object->displayName, object);
    }
    popup->SelectObject(chosen);
}

void CModes::ClearParameterDials() {
    FillActorPopup(nullptr);
    LoadParameterDials(nullptr, nullptr);
}

void CModes::ShowPage() {
    if (!window) return;
    for (int position = 1; position <= kDialsOnPage; ++position) {
        if (auto* label = window->Find<CParmLabel>(kFirstName + position - 1))
            label->SetText(ToolboxText(DialName(position)));
        if (CView* dial = window->FindItem(kFirstDial + position - 1)) dial->Refresh();
    }
    const auto show = [this](int32_t item, bool on) {
        if (CView* view = window->FindItem(item)) on ? view->Show() : view->Hide();
    };
    show(kNextPage, firstDial + kDialsOnPage < int32_t(dialChannels.size()));
    show(kPreviousPage, firstDial > 0);
    RefreshDialValues();
}

// At once: a drag of the mouse leaves no time for update events.
void CModes::RefreshDialValues() {
    if (!window || !window->IsVisible()) return;
    for (int position = 1; position <= kDialsOnPage; ++position) {
        auto* value = window->Find<CParmValue>(kFirstValue + position - 1);
        if (!value) continue;
        const CChannel* channel = DialChannel(position);
        const std::string text = channel ? FormatDialValue(UnitOfDial(*channel), DialValue(position)) : std::string();
        Str255 before;
        value->GetText(before);
        if (WindowsText(before) == text) continue;
        value->SetText(ToolboxText(text));
        if (CView* dial = window->FindItem(kFirstDial + position - 1)) dial->Refresh();
    }
    RefreshLightColors();
    window->Update();
}

void CModes::NextDialPage() {
    if (firstDial + kDialsOnPage >= int32_t(dialChannels.size())) return;
    firstDial += kDialsOnPage;
    ShowPage();
}

void CModes::PreviousDialPage() {
    if (firstDial == 0) return;
    firstDial -= kDialsOnPage;
    ShowPage();
}

CChannel* CModes::DialChannel(int position) const {
    const int32_t place = firstDial + position - 1;
    return position >= 1 && place < int32_t(dialChannels.size()) ? dialChannels[place].Get() : nullptr;
}

std::string CModes::DialName(int position) const {
    const CChannel* channel = DialChannel(position);
    return channel ? channel->displayName : std::string();
}

float CModes::DialValue(int position) const {
    CChannel* channel = DialChannel(position);
    return channel ? GivenValue(*channel) : 0;
}

std::string CModes::CurrentDialName() const {
    return CurrentDialChannel() ? CurrentDialChannel()->displayName : std::string();
}

void CModes::UseDial(CChannel* channel) {
    CChannel* const before = dialChannel;
    if (before == channel) return;
    dialChannel = channel;
    for (int position = 1; window && position <= kDialsOnPage; ++position) {
        CChannel* shown = DialChannel(position);
        if (shown && (shown == before || shown == channel)) window->FindItem(kFirstDial + position - 1)->Refresh();
    }
}

void CModes::SelectDial(int position) {
    UseDial(DialChannel(position));
}

bool CModes::SelectDialChannel(CChannel* channel) {
    if (!std::ranges::count(dialChannels, channel, &ObjectRef<CChannel>::Get)) return false;
    UseDial(channel);
    return true;
}

void CModes::ReleaseDialSelection() {
    UseDial(nullptr);
}
