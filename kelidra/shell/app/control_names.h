// Tells the host's script driver where the things of the scene are seen, so that a script can press them by name: an
// object ("podium"), a part ("Intro-A.begin"), or a caption that has been written on one ("Save...").
#pragma once

#include <string>
#include <vector>

#include "kelidra/engine/scene/view3d.h"

namespace kelidra {

class ControlNames {
  public:
    // After a frame. What still moves gets no name yet: a script waits for it as a user would.
    void Announce(const CView3D& view, host::HWND window);

  private:
    std::vector<std::pair<std::string, host::RECT>> before;
};

}  // namespace kelidra
