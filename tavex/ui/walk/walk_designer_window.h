// Shapes a walk: sliders for its style and for other walks that are mixed in, and a small figure that shows it.
#pragma once

#include "classlib/director.h"
#include "tavex/ui/walk/walk_generator.h"

class CButton;
class CQuenfaSlider;
class CWalkView;
class WalkPreview;

class CWalkDesignWindow : public CFloatDirector {
  public:
    CWalkDesignWindow();
    ~CWalkDesignWindow() override;
    void Init(CDirectorOwner* supervisor) override;

    void OpenAt(Point corner) override;  // not without a figure to show
    void CloseWindow(CWindow* closing) override;
    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void Idle();  // the figure goes on while it walks

  private:
    bool BuildPreviewScene();
    void BuildStyleSliders();
    void BuildLevelSliders();
    void ShowStyle();
    void StyleChanged();
    void ShowWalk();
    void UseCamera(int32_t command);
    void TogglePlay();
    void Reset();
    void LoadStyle();
    void SaveStyle();
    void ChangeFigure();
    void ApplyWalk();

    CWalkGenerator generator;
    std::unique_ptr<WalkPreview> preview;
    CWalkView* view = nullptr;
    std::vector<CQuenfaSlider*> sliders;
    bool isPlaying = false;
};

extern CWalkDesignWindow* gWalkDesignWindow;  // made when it is first wanted
