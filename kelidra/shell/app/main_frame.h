// The program's one window. It hands keys to the gadgets, and tells world and view what happens to it.
#pragma once

#include <functional>

#include "kelidra/outside/framework/framework.h"
#include "kelidra/shell/app/world.h"

namespace kelidra {

class CMainFrame : public CFrameWindow {
  public:
    CMainFrame(CWorld& world, std::function<void(int command)> onCommand);
    ~CMainFrame() override { Destroy(); }

    void OnSize();

  protected:
    host::LRESULT WindowProc(host::UINT message, host::WPARAM wParam, host::LPARAM lParam) override;

  private:
    CView3D* WindowedView() const;
    void OnKey(bool down, int key, host::LPARAM details);
    void OnMove();
    void OnActivate(bool active);
    void MinimiseIfFullScreen();
    void StorePlacement() const;

    CWorld& world;
    std::function<void(int)> onCommand;
};

}  // namespace kelidra
