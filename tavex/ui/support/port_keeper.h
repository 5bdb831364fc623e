// Brings the port and device back that were current before: for what draws in the middle of somebody else's drawing.
#pragma once

#include "classlib/view.h"
#include "macshim/quickdraw/gworlds.h"

class PortKeeper {
  public:
    PortKeeper() { GetGWorld(&port, &device); }
    ~PortKeeper() {
        SetGWorld(port, device);
        ForceNextPrepare();
    }
    PortKeeper(const PortKeeper&) = delete;

  private:
    CGrafPtr port = nullptr;
    GDHandle device = nullptr;
};
