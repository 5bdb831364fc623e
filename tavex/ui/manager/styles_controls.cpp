// How the view shows the scene: its style, its colours, and the buttons that render it.
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/ui/manager/controls.h"
#include "tavex/ui/manager/layout.h"
#include "tavex/ui/panes/actor_popups.h"
#include "tavex/ui/panes/color_picker.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

// In the order of their pictures; 0 is a line.
constexpr int32_t kFirstStylePicture = 21051;
constexpr int32_t kStyleCommands[] = {
    cmdSilhouette,
    cmdWireframe,
    cmdOutline,
    cmdHiddenLine,
    cmdFlatShaded,
    cmdFlatLined,
    cmdSmoothShaded,
    cmdSmoothLined,
    cmdShadedOutline,
    cmdSketchShaded,
    cmdCartoon,
    cmdTextureShaded,
    0,
    cmdBoxTracking,
    cmdFastTracking,
    cmdFullTracking,
    0,
    cmdDepthCue,
    cmdGroundShadows,
    cmdGroundDisplay,
};

class StyleControls : public ControlGroup {
  public:
    explicit StyleControls(CVeskPane& pane) : ControlGroup(pane, kStylesPlate) {
        constexpr int32_t kSize = 24, kLine = 8;
        int32_t left = kGripWidth, index = 0;
        for (const int32_t command : kStyleCommands) {
            if (!command) {
                AddLine(std::exchange(left, left + kLine) + 3, 6, 26);
                continue;
            }
            AddCommandButton(kFirstStyleButton + index, RectAt(left, 4, kSize, kSize), kFirstStylePicture + index,
                             command);
            left += kSize;
            ++index;
        }
    }
};

struct ViewColour {
    int number;
    uint32_t (TUIApp::*get)(RGBColor*) const;
    void (TUIApp::*set)(const RGBColor&);
};

constexpr ViewColour kViewColours[] = {
    {kBackgroundSwatch, &TUIApp::GetBackgroundColor, &TUIApp::SetBackgroundColor},
    {kForegroundSwatch, &TUIApp::GetForegroundColor, &TUIApp::SetForegroundColor},
    {kShadowSwatch, &TUIApp::GetShadowColor, &TUIApp::SetShadowColor},
    {kGroundSwatch, &TUIApp::GetGroundColor, &TUIApp::SetGroundColor},
};

void ChooseViewColour(const ViewColour& which, Point beside) {
    TUIDoc& document = *ShownDocument();
    bool isChosen = false;
    const auto show = [&](const RGBColor& colour) {
        isChosen = true;
        (gTavex->*which.set)(colour);
        document.InvalidateAllForDisplay();
        document.DoCommand(which.number == kGroundSwatch ? cmdEvaluateRedraw : cmdRedraw);
    };
    RGBColor colour;
    (gTavex->*which.get)(&colour);
    if (which.number == kGroundSwatch) document.BeginUndoStep();  // a material, finer than what the dialog gives back
    if (!PickColor(ElementCaption(which.number), colour, beside, show) || !isChosen) return document.TakeBackUndoStep();
    show(colour);
    document.dirty = true;  // only the ground's colour is for Undo
}

// The document's own pop-ups are not seen, but it is their menus that open.
class SelectionControls : public ControlGroup {
  public:
    explicit SelectionControls(CVeskPane& pane) : ControlGroup(pane, kSelectionPlate) {
        figures = &Add<CPopupElement>(kFigurePopup, RectAt(4, 4, 180, 24));
        figures->pressed = [this](const ElementClick&) { ShownDocument()->figurePopup->ChooseAt(CornerOf(*figures)); };
        actors = &Add<CPopupElement>(kActorPopup, RectAt(188, 4, 180, 24));
        actors->pressed = [this](const ElementClick&) { ShownDocument()->actorPopup->ChooseAt(CornerOf(*actors)); };

        for (const ViewColour& colour : kViewColours) {
            auto& swatch = Add<CSwatchElement>(colour.number, RectAt(380 + 20 * int32_t(swatches.size()), 8, 16, 16));
            swatch.clicked = [this, &swatch, &colour](const ElementClick&) {
                ChooseViewColour(colour, CornerOf(swatch));
            };
            swatches.push_back(&swatch);
        }
    }

  private:
    Point CornerOf(const CInterfaceElement& element) const { return pane.ToScreen(element.Bounds().TopLeft()); }

    static void ShowChoice(CPopupElement& element, const TUIActorPopupPane* popup) {
        element.SetText(popup ? popup->GetItemText(popup->GetSelectedIndex()) : "");
        element.SetEnabled(popup && popup->ObjectAt(1));
    }

    void Show(TUIDoc* document) override {
        ShowChoice(*figures, document ? document->figurePopup : nullptr);
        ShowChoice(*actors, document ? document->actorPopup : nullptr);
        for (size_t i = 0; i < swatches.size(); ++i) {
            swatches[i]->SetEnabled(document);
            swatches[i]->SetColor(0xFF000000 | (gTavex->*kViewColours[i].get)(nullptr));
        }
    }

    CPopupElement *figures, *actors;
    std::vector<CSwatchElement*> swatches;
};

// They stand on the ground, and are placed in the whole area.
class RenderControls : public ControlGroup {
  public:
    explicit RenderControls(CVeskPane& pane) : ControlGroup(pane, CInterfaceElement::kWholeArea) {
        render = &Add<CButtonElement>(kRenderButton, {4, 432, 112, 460}, 21070, CButtonElement::Ground::Raised);
        render->SetText(render->caption);
        render->clicked = [](const ElementClick&) { SendInterfaceCommand(cmdRender); };
        smooth = &Add<CButtonElement>(kSmoothViewButton, {116, 432, 170, 460}, 21071, CButtonElement::Ground::Raised);
        smooth->clicked = [](const ElementClick&) { SendInterfaceCommand(cmdAntialiasView); };
    }

  private:
    void Show(TUIDoc* document) override {
        render->SetEnabled(document);
        smooth->SetEnabled(document && document->CanAntialiasView());
        smooth->SetState(document && document->renderShown && document->antialiasedShown);
    }

    CButtonElement *render, *smooth;
};

}  // namespace

std::unique_ptr<ControlGroup> MakeStyleControls(CVeskPane& pane) {
    return std::make_unique<StyleControls>(pane);
}

std::unique_ptr<ControlGroup> MakeSelectionControls(CVeskPane& pane) {
    return std::make_unique<SelectionControls>(pane);
}

std::unique_ptr<ControlGroup> MakeRenderControls(CVeskPane& pane) {
    return std::make_unique<RenderControls>(pane);
}
