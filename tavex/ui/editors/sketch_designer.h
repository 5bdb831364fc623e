// Sketches of a document's scene, in the style that the document keeps. As a designer it is the window in which that
// style is changed: a sketch, sliders for the strokes on objects, behind them and along edges, and presets. Without a
// window it draws one picture.
#pragma once

#include <chrono>

#include "tavex/render/sketch/sketch_renderer.h"
#include "tavex/ui/support/view_dialog.h"

class CInterfaceElement;
class CPixelBucketPane;
class CQuenfaSlider;
class CTextElement;
class CVeskPane;
class CWidgetField;
class TUIDoc;

struct x_CIllustrationWindow {
    static constexpr ViewName kView = {"IllustrationWindow", 400};
    enum {
        kPanel = 1,
        kPreview,
        kStrokeSliders,
        kGradientOff = 9,
        kGradientCombined,
        kGradientThreshold,
        kResizeBox = 14,
        kUVSpaceOff,
        kUVSpaceOn,
        kSceneSliders = 29
    };
};

// The document owns its one designer.
class CIllustrationWindow : public CViewDirector<CDirector>, public x_CIllustrationWindow {
  public:
    void Init(TUIDoc* document, bool isDesigner);

    bool TakePictures(int32_t width, int32_t height);  // of the scene as it stands; false without memory
    bool Render();                                     // false: somebody has stopped it
    const TVLPixelMap& GetSketchBuffer() const { return renderer.Output(); }

    void Activate() override;
    void Idle();  // in front, it follows the scene
    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void UpdateMenus() override;

  private:
    class SizeDelegate;

    using Clock = std::chrono::steady_clock;

    void MakeNewWindow();
    void FitWindow();
    void OnResize();
    void LookAtScene();
    void AddElements();
    void AddSliders();
    void AddSliderTexts(CQuenfaSlider& slider, const char* label, int number);
    void IllustrationElementClick(const CInterfaceElement& element);
    CTextElement& Text(int number) const;
    void RefreshInterface();
    void ApplyStyle();  // all controls show it

    StrokeParms& CurrentSet() const;
    bool IsChosen(int32_t command) const;  // a switch
    void Change(int32_t command);
    void ChooseBrush();
    void StyleChanged();

    bool IllustrationAbortCheck();
    void IllustrationProgress();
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
    int32_t editedSet = 0;   // the command that has chosen it
    uint32_t shownView = 0;  // the document's count when it has looked at the scene
    std::vector<std::string> presets;
    Clock::time_point lastShown, lastLook;  // at the picture; for a click or key that stops it

    CVeskPane* panel = nullptr;
    CInterfaceElement* frame = nullptr;
    CPixelBucketPane* preview = nullptr;
    CWidgetField *strokeSliders = nullptr, *sceneSliders = nullptr;
    std::vector<std::pair<CQuenfaSlider*, CTextElement*>> sliderValues;
};
