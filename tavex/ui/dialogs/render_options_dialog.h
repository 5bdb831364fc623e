// Asks for what Render makes: where the image goes, how large it is, its quality and its background.
#pragma once

#include "tavex/render/image/image_renderer.h"
#include "tavex/ui/support/view_dialog.h"

struct RenderOptions {
    int32_t width = 640, height = 480;  // of an image in a new window
    bool hasOwnShape = false;           // as proposed: not that of the view
    float dotsPerInch = 72;
    bool toNewWindow = false;
    bool antialiasing = false, useBump = true, useTexture = true, castShadows = true;
    RenderOver over = RenderOver::Color;

    bool operator==(const RenderOptions&) const = default;
};

class TUIRenderOptionDLOGDirector : public CTemplateDialog {
  public:
    void Init(CDirectorOwner* supervisor, const RenderOptions& options, bool hasBackgroundPicture, double viewAspect);
    const RenderOptions& GetValues() const { return options; }  // after cmdOK or cmdRender

    bool Validate() override;
    void DoCommand(int32_t command, intptr_t extra = 0) override;

  protected:
    void ValueChanged(const ItemValue& value, int32_t item) override;

  private:
    // A side of the image: the items of its field and its unit, and its pixels.
    struct Side {
        int32_t field = 0, unit = 0, pixels = 0;
        bool isTyped = false;  // it no longer follows the other one
    };
    void Refresh();
    double PixelsInUnit(const Side& side) const;
    double ResolutionFactor() const;
    void Show(const Side& side);
    void ShowSizes();
    void ShowResolution();
    void ReadSide(Side& changed, Side& other, double ratio);
    void ReadResolution();
    void ShowTarget();

    RenderOptions options;
    double aspect = 1;  // of the view
    Side width, height;
};
