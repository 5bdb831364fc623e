// The window in which the strokes of sketches are designed: a sketch of the scene, sliders for the strokes on objects,
// behind them and along edges, and presets. All it changes is the style that the document keeps.
#pragma once

#include <chrono>

#include "classlib/director.h"
#include "tavex/render/sketch/sketch_renderer.h"

class CPictureFrameElement;
class CPixelBucketPane;
class CPopupPane;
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
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;
    void UpdateMenus() override;

  private:
    using Clock = std::chrono::steady_clock;

    void FitWindow();
    void AddSliders();
    void AddSwitches();
    void ShowStyle();

    StrokeParms& CurrentSet() const;
    bool IsOn(int32_t command) const;  // of a switch
    void Change(int32_t command);
    void StyleChanged();

    void Render();
    void ShowProgress();
    void ShowImage(const TVLImage* image);  // until the next sketch
    void WriteStrokeScript();

    void FillPresets(const std::string& selected);
    void ChoosePreset(int item);
    void LoadPreset(const std::string& name);
    void CreatePreset();
    void DeletePreset();

    TUIDoc* document = nullptr;
    CSketchRenderer renderer;
    int32_t editedSet = 0;  // the command that has chosen it
    std::string presetName;
    Clock::time_point lastShown, lastLook;  // at the picture; for a click or key that stops it

    CVeskPane* panel = nullptr;
    CPictureFrameElement* frame = nullptr;
    CPixelBucketPane* preview = nullptr;
    CWidgetField *strokeSliders = nullptr, *sceneSliders = nullptr;
    CPopupPane *presets = nullptr, *brushes = nullptr;
};
