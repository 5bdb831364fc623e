// The window in which the strokes of sketches are designed: a sketch of the scene, sliders for the strokes on objects,
// behind them and along edges, and presets. All it changes is the style that the document keeps.
#pragma once

#include <chrono>

#include "classlib/director.h"
#include "tavex/render/sketch/sketch_renderer.h"

class CInterfaceElement;
class CPictureFrameElement;
class CPixelBucketPane;
class CQuenfaSlider;
class CTextElement;
class CVeskPane;
class CWidgetField;
class TUIDoc;

// One for a document, which owns it.
class CIllustrationWindow : public CDirector {
  public:
    void Init(TUIDoc* document);

    void Activate() override;  // the scene may look different now
    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void UpdateMenus() override;

  private:
    class SizeDelegate;

    using Clock = std::chrono::steady_clock;

    void FitWindow();
    void OnResize();
    void AddElements();
    void AddSliders();
    void AddSliderTexts(CQuenfaSlider& slider, const char* label, int number);
    void IllustrationElementClick(const CInterfaceElement& element);
    CTextElement& Text(int number) const;
    void RefreshInterface();
    void ApplyStyle();  // all controls show it

    StrokeParms& CurrentSet() const;
    bool IsOn(int32_t command) const;  // of a switch
    void Change(int32_t command);
    void ChooseBrush();
    void StyleChanged();

    void Render();
    void ShowProgress();
    void ShowImage(const TVLImage* image);  // until the next sketch
    void WriteStrokeScript();

    void FillPresetMenu(const std::string& selected);  // an unknown one: the first
    void ChoosePreset();
    void LoadPreset();
    void CreatePreset();
    bool SavePreset(const std::string& name) const;
    void DeletePreset();

    TUIDoc* document = nullptr;
    CSketchRenderer renderer;
    int32_t editedSet = 0;  // the command that has chosen it
    std::vector<std::string> presets;
    std::string presetName;                 // the selected one
    Clock::time_point lastShown, lastLook;  // at the picture; for a click or key that stops it

    CVeskPane* panel = nullptr;
    CPictureFrameElement* frame = nullptr;
    CPixelBucketPane* preview = nullptr;
    CWidgetField *strokeSliders = nullptr, *sceneSliders = nullptr;
    std::vector<std::pair<CQuenfaSlider*, CTextElement*>> sliderValues;
};
