#include "tavex/ui/manager/tools_controls.h"

#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/ui.h"
#include "platform/ui/script.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/library/docked_library.h"
#include "tavex/ui/manager/controls.h"
#include "tavex/ui/manager/layout.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/mouse_follower.h"
#include "tavex/ui/support/port_keeper.h"

namespace {

struct ToolButton {
    int number;
    int tool;
    int32_t command, picture;
    bool endsRow = false;  // a line follows
};

constexpr ToolButton kTools[] = {
    {90, kRotateTool, cmdRotateTool, 21001},       {92, kTwistTool, cmdTwistTool, 21002},
    {93, kTranslateTool, cmdTranslateTool, 21003}, {94, kTranslateInOutTool, cmdTranslateInOutTool, 21004},
    {95, kScaleTool, cmdScaleTool, 21005},         {96, kTaperTool, cmdTaperTool, 21006, true},
    {97, kLockTool, cmdDynamicsLockTool, 21007},   {98, kFocalTool, cmdFocalTool, 21008},
    {99, kColourTool, cmdColourTool, 21009},       {100, kGroupTool, cmdGroupTool, 21010, true},
};

constexpr int kOverlayTools[] = {kRotateTool, kTranslateTool, kTranslateInOutTool, kTwistTool};
constexpr int32_t kOverlayButton = 24, kOverlayStep = 26;

const ToolButton* FindTool(int tool) {
    const auto found = std::ranges::find(kTools, tool, &ToolButton::tool);
    return found == std::end(kTools) ? nullptr : found;
}

void ShowTool(CInterfaceElement& button, int tool) {
    const TUIDoc* document = ShownDocument();
    button.SetEnabled(document && ToolUsable(gCurrentMode, tool, !HasPerspective(*document)));
    button.SetState(document && tool == gCurrentTool);
}

class ToolControls : public ControlGroup {
  public:
    explicit ToolControls(CVeskPane& pane) : ControlGroup(pane, kToolsPlate) {
        constexpr int32_t kSize = 32, kStep = 34, kLine = 9, kTop = 4;
        int32_t left = kGripWidth + 2;
        for (const ToolButton& each : kTools) {
            auto& button = Add<CButtonElement>(each.number, RectAt(left, kTop, kSize, kSize), each.picture);
            button.clicked = [&each](const ElementClick&) { SelectTool(each.tool); };
            buttons.push_back(&button);
            left += kStep;
            if (each.endsRow) AddLine(std::exchange(left, left + kLine) + 3, 8, 32);
        }
        library = &Add<CButtonElement>(kLibraryButton, RectAt(left, kTop, kSize, kSize), 21011);
        library->clicked = [](const ElementClick&) { SendInterfaceCommand(cmdLibraries); };
    }

  private:
    void Show(TUIDoc*) override {
        for (size_t i = 0; i < buttons.size(); ++i) ShowTool(*buttons[i], kTools[i].tool);
        library->SetState(gLibrariesT3 && gLibrariesT3->IsOpen());
    }

    std::vector<CButtonElement*> buttons;
    CButtonElement* library;
};

}  // namespace

std::unique_ptr<ControlGroup> MakeToolControls(CVeskPane& pane) {
    return std::make_unique<ToolControls>(pane);
}

// The library may cover the dials, which go with the tools.
void SelectTool(int tool) {
    const ToolButton* button = FindTool(tool);
    if (!button) return;
    if (gLibrariesT3) gLibrariesT3->Close(false);
    gModes->DoCommand(button->command);
}

std::string ToolName(int tool) {
    const ToolButton* button = FindTool(tool);
    return button ? ElementCaption(button->number) : std::string();
}

// ---- In the view ----

CToolOverlay::CToolOverlay(TUIPane& view, TVLPoint& place) : view(view), place(place) {
    for (int32_t left = 0; const int tool : kOverlayTools) {
        auto& button = buttons.Add<CButtonElement>(FindTool(tool)->picture, CButtonElement::Ground::Raised);
        button.PlaceIn(CInterfaceElement::kWholeArea, RectAt(left, 0, kOverlayButton, kOverlayButton));
        button.SetOpacity(0.7f);
        button.number = tool;
        button.caption = ToolName(tool);
        left += kOverlayStep;
    }
    buttons.showCaption = ShowCaption;
}

void CToolOverlay::Arrange() {
    constexpr int32_t kWidth = int32_t(std::size(kOverlayTools)) * kOverlayStep;
    const int32_t left = std::clamp(place.x, 0, std::max(view.Width() - kWidth, 0));
    const int32_t top =
        std::clamp(view.Height() - place.y - kOverlayButton, 0, std::max(view.Height() - kOverlayButton, 0));
    buttons.SetNamedRect(RectAt(left, top, kWidth, kOverlayButton));

    const TUIDoc* document = ShownDocument();
    const bool isShown = document && !document->renderShown && gInterfaceManager->Settings().overlayShown;
    for (const auto& button : buttons.Elements()) {
        ShowTool(*button, button->number);
        button->SetVisible(isShown);
    }
}

void CToolOverlay::Refresh() {
    Arrange();
    const TVLPixelMap* picture = ShownDocument() ? ShownDocument()->drawingBuffer->LockPixelMap() : nullptr;
    for (TVLRect dirty; buttons.NextDirtyRect(&dirty);) {
        if (!picture || !view.IsVisible()) continue;
        const PortKeeper port;
        view.Prepare();
        buttons.PaintRect(dirty, *picture);
    }
}

void CToolOverlay::Paint() {
    Arrange();
    const TVLPixelMap* picture = ShownDocument() ? ShownDocument()->drawingBuffer->LockPixelMap() : nullptr;
    if (picture && buttons.Elements().front()->IsShown()) buttons.PaintRect(buttons.NamedRect(), *picture);
    if (host::IsScriptGiven()) NoteNames();
}

// Scripts press the buttons by them.
void CToolOverlay::NoteNames() const {
    const host::HWND window = MSH_GethWnd(view.Window()->MacWindow());
    for (const auto& button : buttons.Elements()) {
        const std::string name = button->caption + " in the view";
        const TVLRect& at = button->Bounds();
        host::HostForgetText(window, name);
        if (button->IsShown()) host::HostNoteText(window, name, {at.left, at.top, at.right, at.bottom});
    }
}

bool CToolOverlay::TrackHover(const Point* where) {
    const TVLPoint point = where ? TVLPoint{where->h, where->v} : TVLPoint{};
    buttons.TrackHover(where ? &point : nullptr);
    if (buttons.Hovered()) ShowCaption(buttons.Hovered()->caption);
    return buttons.Hovered();
}

CToolOverlay::Click CToolOverlay::DoClick(Point where, int16_t modifiers) {
    const CInterfaceElement* button = buttons.FindElementAt({where.h, where.v});
    if (!button) return Click::Beside;
    if (modifiers & controlKey) return Drag(where), Click::Taken;
    if (!button->IsEnabled()) return Click::Taken;
    SelectTool(button->number);
    Refresh();
    return Click::ToolChosen;
}

void CToolOverlay::Drag(Point start) {
    const auto shownPlace = [this] {
        return TVLPoint{buttons.NamedRect().left, view.Height() - buttons.NamedRect().bottom};
    };
    const TVLPoint first = shownPlace();
    MouseFollower([&](Point now) {
        place = {first.x + now.h - start.h, first.y - (now.v - start.v)};
        Refresh();
    }).Run(view, start);
    place = shownPlace();
}
