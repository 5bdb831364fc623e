// A field for a name of up to 16 letters, digits and spaces. Its text is its caption; Enter reports it. What it holds
// when the editing begins is chosen, so that the first letter takes its place.
#pragma once

#include "kelidra/shell/widgets/sliders.h"

namespace kelidra {

class CEditWidget : public CWidget {
  public:
    explicit CEditWidget(const WidgetStyle* style) : CWidget(WidgetType::Edit, style) {}

    bool Press(const PickInfo& pick, const CVector& point, MouseButton button) override;
    void GainFocus() override;  // begins the editing
    void LoseFocus() override;
    void OnHide() override;
    bool KeyDown(int key, int repeatCount, int flags) override;
    bool KeyUp(int key, int repeatCount, int flags) override;
    void Tick() override;
    void Redraw() override;
    void Refresh() override;

    bool IsEditing() const { return editing; }

  protected:
    void Describe(WidgetEvent& report) const override { report.text = caption; }

  private:
    int Length() const;
    std::string_view ShownText() const;

    const Track area{*this, "Picker", "Repere"};
    bool editing = false;
    bool allChosen = false;
    bool cursorLit = true;
    int blinkTicks = 0;
};

}  // namespace kelidra
