// The bar that plays the animation, sets its keys and goes to its frames.
#include "tavex/app/document/tui_doc.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/animation/button_strips.h"
#include "tavex/ui/manager/controls.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

class AnimationControls : public ControlGroup {
  public:
    explicit AnimationControls(CVeskPane& pane)
        : ControlGroup(pane, kAnimationPlate),
          transport(BuildTransportStrip(pane.GetElementList(), {{6, 4}, plate, kTransportStrip})),
          keys(BuildKeyStrip(pane.GetElementList(), {{170, 4}, plate, kKeyStrip}, cmdGraph)) {
        transport.SetClickHandler(SendStripCommand);
        keys.SetClickHandler(SendStripCommand);
        AddLine(165, 6, 26);
        AddLine(303, 6, 26);

        frame = &Add<CDigitDisplay>(kFrameDigits, RectAt(312, 6, 44, 20));
        frameCount = &Add<CDigitDisplay>(kFrameCountDigits, RectAt(368, 6, 44, 20));
        ConnectFrameDigits(*frame, *frameCount);
        auto& slash =
            Add<CTextElement>(kFrameSlash, {356, 6, 368, 26}, TextStyle{look::kTextSecondary, look::Align::Centre});
        slash.SetText("/");
        slash.ignoresMouse = true;
        AddCommandButton(kAnimPaletteButton, RectAt(420, 4, 26, 24), 21098, cmdAnimationPalette);
    }

  private:
    void Show(TUIDoc* document) override {
        transport.SetEnabled(document && document->animController->FrameCount() > 1);
        keys.SetEnabled(document);
        frame->SetEnabled(document);
        frameCount->SetEnabled(document);
        if (!document) return;
        SetTransportPlaying(transport, document->animController->IsPlaying());
        ShowFrameDigits(*frame, *frameCount, *document->animController);
    }

    ButtonStrip transport, keys;
    CDigitDisplay *frame, *frameCount;
};

}  // namespace

std::unique_ptr<ControlGroup> MakeAnimationControls(CVeskPane& pane) {
    return std::make_unique<AnimationControls>(pane);
}
