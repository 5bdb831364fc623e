// The picture, and the small animation on it, that are seen while a scene file is loaded.
#pragma once

#include <vector>

#include "kelidra/engine/scene/view3d.h"

namespace kelidra {

class CDPFile;

class StartScreen {
  public:
    StartScreen(CView3D& view, CDPFile& sceneFile, const std::string& dataFolder);
    StartScreen(const StartScreen&) = delete;
    ~StartScreen();

    void Animate();  // draws the next sprite when it is due

  private:
    void LoadStartScreen(CDPFile& sceneFile, const std::string& dataFolder);

    CView3D& view;
    R3DHandle background = kNoHandle;
    std::vector<R3DHandle> sprites;
    size_t nextSprite = 0;
    host::POINT place;
    float framesPerSecond = 0;
    uint32_t lastFrame = 0;
};

// Waits until the end screen has been up for its time, or the user has seen enough of it.
void WaitOutEndScreen(uint32_t shownAt);

}  // namespace kelidra
