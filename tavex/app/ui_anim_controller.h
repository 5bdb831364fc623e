// The time line of a document, which can also be played.
#pragma once

#include "tavex/scene/anim_controller.h"

class TUIAnimController : public CAnimController {
  public:
    using CAnimController::CAnimController;

    void Play();                    // until it has ended or somebody stops it
    void Stop(bool returnToStart);  // or stays at the frame that it has come to

    bool loops = true;
    bool followsClock = true;  // leaves out frames when drawing is slow
};

void InstallAnimController();  // new scenes have this kind
