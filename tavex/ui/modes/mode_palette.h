// The palette of the editing state: what the mouse works on (the mode), what a drag does (the tool), and the dials with
// the parameters of the current actor.
#pragma once

#include <span>
#include <string>

#include "classlib/director.h"
#include "macshim/toolbox_types.h"
#include "tavex/base/pointer_list.h"
#include "tavex/scene/object_ref.h"

class CChannel;
class CMouseTask;
class CPictureButton;
class actor;

// Numbers of gCurrentMode.
enum EditingMode : int32_t {
    kLockMode = 6,
    kCameraMode = 7,
    kBodyMode = 8,  // the whole figure
    kLightMode = 9,
    kLight2Mode = 10,
    kLight3Mode = 11,
    kActorMode = 14,
};

extern CMouseTask* gCurrentToolTask;  // what a drag in the main view runs

bool ToolUsable(int mode, int tool, bool orthographic);

class CModes : public CFloatDirector {
  public:
    static constexpr int kDialsOnPage = 11;

    void Init(CDirectorOwner* supervisor) override;

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void UpdateMenus() override;

    void SetMode(int mode);
    void SetTool(int tool, bool turnOn);
    // Tools that can't be used in the mode are greyed; a current one gives way to another.
    void UpdateToolButtons();

    // The dials show the visible channels of the list, a page at a time. Null empties them.
    void LoadParameterDials(PointerListOf<CChannel>* channels, actor* owner);
    void ClearParameterDials();
    void FillActorPopup(const PointerListOf<actor>* actors);  // of the document's window; null empties it
    void RefreshDialValues();
    void NextDialPage();
    void PreviousDialPage();

    // All of them, for the composited interface, which has no pages.
    std::span<const ObjectRef<CChannel>> DialChannels() const { return dialChannels; }
    actor* DialActor() const { return dialActor; }

    // Dials of the visible page, from 1. Nothing (null, 0, an empty name) stands where there is no channel.
    CChannel* DialChannel(int position) const;
    std::string DialName(int position) const;
    float DialValue(int position) const;

    // The selected dial is the one that ParameterTask drags.
    void SelectDial(int position);  // 0: none
    bool SelectDialChannel(CChannel* channel);
    void SelectFirstDial() { SelectDial(1); }
    void ReleaseDialSelection();
    CChannel* CurrentDialChannel() const { return dialChannels.empty() ? nullptr : dialChannel.Get(); }
    std::string CurrentDialName() const;

    void ShowDials(bool on);  // without them the palette ends below its tools
    void RefreshWindow();
    void RefreshLightColors();
    void SelectLight(int number);  // 1 to 3, and shows its properties

    void OpenCameraOptions();
    void OpenLightOptions();
    void OpenFigureOptions();
    void OpenObjectOptions(actor* object);

  private:
    CPictureButton* Button(int32_t item) const;
    void PressButton(int32_t item);
    void EnterMode();
    void ShowLightItems(bool lights);
    void ShowPage();
    void UseDial(CChannel* channel);

    int32_t mode = 0;
    int32_t tool = 0;
    int32_t lightCommand = 538;  // the light chosen last
    ObjectRef<actor> dialActor;
    ObjectRef<CChannel> dialChannel;
    std::vector<ObjectRef<CChannel>> dialChannels;
    int32_t firstDial = 0;  // place in the list of the channel on dial 1
};

extern CModes* gModes;
