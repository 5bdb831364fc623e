// F11 writes the view's picture to img0.tga, img1.tga ... in the data folder.
#pragma once

#include "kelidra/shell/gadgets/gadget_manager.h"

namespace kelidra {

class CScene;

class CScreenshotGadget : public CGadget {
  public:
    CScreenshotGadget(CGadgetManager* manager, CScene& scene);
    void KeyUp(int key, int repeatCount, int flags) override;

  private:
    CScene& scene;
    int taken = 0;
};

CScreenshotGadget* CreateScreenshotGadget(CGadgetManager& manager, CScene& scene);  // active, owned by the manager

}  // namespace kelidra
