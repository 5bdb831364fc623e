// Sliders: numbers that are set by eye. Arrows at both ends take single steps.
#pragma once

#include <functional>
#include <string>

#include "classlib/view.h"

void RegisterSliders();

class CQuenfaSlider : public CPane {
  public:
    CQuenfaSlider() { wantsClicks = tabStop = true; }
    void SetRange(float least, float greatest, float newStep);
    void SetExponent(float newExponent);  // above 1: finer near the least value
    void SetLabel(std::string_view text, int32_t width = 90);
    void ShowValueField(bool on);

    // The value lives elsewhere: it is read from there, and each change goes there while the mouse moves.
    void Connect(std::function<float()> newGet, std::function<void(float)> newSet);
    void ReadValue();

    void SetValue(float wanted);  // tells nobody
    float GetValue() const { return value; }
    std::string ValueText() const;  // with the decimals that the step needs

    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void DoAutoKey(int16_t character, int16_t keyCode, const EventRecord* event) override;

  private:
    struct Layout {
        Rect label, back, groove, forward, field;
    };
    Layout GetLayout() const;
    void TakeStep(float distance);
    void StepWhileDown(const Rect& arrow, float distance);
    void DragThumb(const Rect& groove, Point where);
    void Change(float wanted);  // by the user: dependents hear of it

    std::string label;
    int32_t labelWidth = 0;
    float value = 0, minimum = 0, maximum = 1, step = 0.01f, exponent = 1;
    bool hasField = false, isHeld = false;
    std::function<float()> get;
    std::function<void(float)> set;
};

// A column of sliders, filled from the top.
class CWidgetField : public CPane {
  public:
    bool withValues = false;  // of the sliders that are added from now on
    int32_t rowGap = 14;

    CQuenfaSlider* AddSlider(std::string_view label, float least, float greatest, float step, float exponent,
                             std::function<float()> get, std::function<void(float)> set);
    void AdvanceRow(int32_t pixels) { nextRow += pixels; }
    void RefreshAll();

  private:
    int32_t nextRow = 0;
};
