// Direction, colour and brightness of the lights. Colour and brightness are those of the light that was current last.
#include "tavex/app/commands/document_commands.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/ui/manager/controls.h"
#include "tavex/ui/manager/light_ball.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/modes/mode_palette_panes.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/port_colours.h"

namespace {

constexpr int kNumberedLights = 3;

light* AsLight(actor* object) {
    return object && object->IsKindOf(kLightType) ? static_cast<light*>(object) : nullptr;
}

uint32_t ShiningColour(light& source) {
    return source.IsLightOn() ? PackedColour(source.ColorChannels(false)) : 0;
}

// A bulb, the light's number, and a dot in the element's colour.
class LightButton : public CButtonElement {
  public:
    LightButton() : CButtonElement(21041, Ground::Raised) {}

    void Draw(const ElementCanvas& canvas) const override {
        const TVLRect& bounds = Bounds();
        DrawGround(canvas);
        if (const TVLImage* bulb = ShownImage())
            canvas.DrawCentred(*bulb, RectAt(bounds.left + 2, bounds.top, 24, bounds.Height()), isEnabled ? 1 : 0.35f);
        canvas.DrawText(RectAt(bounds.left + 27, bounds.top, 12, bounds.Height()), text,
                        {.colour = isEnabled ? look::kText : look::kTextDisabled, .bold = true});
        if (isEnabled) canvas.FillRounded(RectAt(bounds.right - 14, bounds.top + 6, 8, 8), 4, color);
    }
};

class LightControls : public ControlGroup {
  public:
    explicit LightControls(CVeskPane& pane) : ControlGroup(pane, kLightPlate) {
        ball = &Add<CLightBall>(kLightBall, RectAt(6, 6, 92, 92));
        ball->pressed = [this](const ElementClick& click) { DragMarker(click.point); };
        for (int i = 0; i < kNumberedLights; ++i) {
            buttons[i] = &Add<LightButton>(kFirstLightButton + i, RectAt(104, 6 + 23 * i, 56, 20));
            buttons[i]->SetText(std::to_string(i + 1));
            buttons[i]->clicked = [i](const ElementClick&) { gModes->DoCommand(cmdLight1Button + i); };
        }

        swatch = &Add<CSwatchElement>(kLightSwatch, RectAt(104, 76, 56, 22));
        swatch->clicked = [this](const ElementClick& click) {
            AskForLightColour(*chosen, this->pane.ToScreen(click.point));
        };
        brightness = &Add<CDigitDisplay>(kBrightnessDigits, RectAt(104, 103, 56, 22));
        brightness->SetRange(0, 400);
        brightness->unit = " %";
        brightness->dragged = [this](int32_t percent) { SetBrightness(percent); };
        brightness->pressed = [this](const ElementClick& click) {
            isChanging = false;
            if (brightness->Track(click)) SetBrightness(brightness->Value());
        };

        AddCommandButton(kNewLightButton, RectAt(6, 102, 26, 24), 21042, cmdCreateSpotLight);
        forCurrent = {&Add<CButtonElement>(kDeleteLightButton, RectAt(35, 102, 26, 24), 21043),
                      &Add<CButtonElement>(kLightPropertiesButton, RectAt(64, 102, 26, 24), 21044)};
        forCurrent[0]->clicked = [](const ElementClick&) { SendInterfaceCommand(cmdDeleteObject); };
        forCurrent[1]->clicked = [](const ElementClick&) { SendInterfaceCommand(cmdProperties); };
    }

  private:
    // A whole drag is one step of undo.
    void BeginChange(TUIDoc& document) {
        if (std::exchange(isChanging, true)) return;
        document.BeginUndoStep();
        document.DoCommand(cmdSceneChanged);
    }

    void SetBrightness(int32_t percent) {
        if (!chosen) return;
        BeginChange(*ShownDocument());
        chosen->SetIntensityNormalized(float(percent) / 100);
        FinishChange(*ShownDocument());
    }

    void DragMarker(TVLPoint start) {
        TUIDoc& document = *ShownDocument();
        const int marker = ball->MarkerAt(start);
        if (marker < 0) return;
        const ObjectRef<light> dragged = shown[size_t(marker)];
        const bool fromBehind = dragged->GetDirection(true).z < 0;
        const TVLPoint held = ball->MarkerPlace(marker);
        document.SelectActor(dragged);

        isChanging = false;
        for (TVLPoint now = start; pane.TrackMove(now) && dragged;) {
            const Restoring quick(gAnimationPlaying, true);
            BeginChange(document);
            dragged->SetDirection(ball->DirectionAt({held.x + now.x - start.x, held.y + now.y - start.y}, fromBehind),
                                  true);
            document.DoCommand(cmdRedraw);
        }
        if (isChanging) document.DoCommand(cmdObjectMoved);
        document.DoCommand(cmdRedraw);
    }

    void Show(TUIDoc* document) override {
        light* const current = AsLight(gCurrentActor);
        if (current) chosen = current;
        if (!document || (chosen && chosen->scene != document)) chosen = nullptr;
        if (document && !chosen) chosen = AsLight(document->FindActor("LIGHT1"));
        if (document && !chosen) chosen = document->lights.GetFirst();

        ShowBall(document);
        for (int i = 0; i < kNumberedLights; ++i) {
            light* numbered = document ? AsLight(document->FindActor("LIGHT" + std::to_string(i + 1))) : nullptr;
            buttons[i]->SetEnabled(numbered);
            buttons[i]->SetState(numbered && chosen == numbered);
            if (numbered) buttons[i]->SetColor(0xFF000000 | ShiningColour(*numbered));
        }
        for (CButtonElement* button : forCurrent) button->SetEnabled(current);
        swatch->SetEnabled(chosen);
        brightness->SetEnabled(chosen);
        if (!chosen) return;
        swatch->SetColor(0xFF000000 | PackedColour(chosen->ColorChannels(true)));
        brightness->SetValue(int32_t(std::lround(chosen->Brightness() * 100)));
    }

    void ShowBall(TUIDoc* document) {
        std::vector<CLightBall::Light> lights;
        shown.clear();
        if (document) {
            for (light* source : document->lights) {
                lights.push_back({source->GetDirection(true), ShiningColour(*source), source == chosen.Get()});
                shown.emplace_back(source);
            }
        }
        ball->SetLights(std::move(lights));
        ball->SetEnabled(document);
    }

    CLightBall* ball;
    LightButton* buttons[kNumberedLights];
    CSwatchElement* swatch;
    CDigitDisplay* brightness;
    std::array<CButtonElement*, 2> forCurrent;
    std::vector<ObjectRef<light>> shown;  // as the ball has them
    ObjectRef<light> chosen;
    bool isChanging = false;
};

}  // namespace

std::unique_ptr<ControlGroup> MakeLightControls(CVeskPane& pane) {
    return std::make_unique<LightControls>(pane);
}
