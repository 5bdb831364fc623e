// Asks for what Render makes: where the image goes, how large it is, its quality and its background.
#pragma once

#include "classlib/dialog.h"
#include "tavex/render/image/image_renderer.h"

class CCheckBox;
class CEditText;
class CPopupPane;
class CRadioGroup;

struct RenderOptions {
    int32_t width = 640, height = 480;  // of an image in a new window
    float dotsPerInch = 72;
    bool toNewWindow = false;
    bool antialiasing = false, useBump = true, useTexture = true, castShadows = true;
    RenderOver over = RenderOver::Color;
};

class TUIRenderOptionDLOGDirector : public CDLOGDirector {
  public:
    void Init(CDirectorOwner* supervisor, const RenderOptions& options, bool hasBackgroundPicture);
    const RenderOptions& Values() const { return options; }  // after cmdOK or cmdRender

    bool Validate() override;
    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  private:
    // A side of the image: its field, its unit, its pixels.
    struct Side {
        CEditText* field = nullptr;
        CPopupPane* unit = nullptr;
        int32_t pixels = 0;
    };
    double PixelsInUnit(const Side& side) const;
    void Show(Side& side);
    void ShowResolution();
    void ReadSide(Side& changed, Side& other, double ratio);
    void ReadResolution();
    void ShowTarget();

    template <typename T>
    T* Item(int32_t item);

    RenderOptions options;
    double aspect = 1;
    Side width, height;
    CEditText* resolution = nullptr;
    CPopupPane* resolutionUnit = nullptr;
    CRadioGroup* target = nullptr;
    bool busy = false;
};
