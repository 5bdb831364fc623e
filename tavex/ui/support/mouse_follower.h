// A mouse task for a single drag: a function that hears of each place of the mouse, up to where it is released.
#pragma once

#include <functional>

#include "classlib/view.h"

class MouseFollower : public CMouseTask {
  public:
    explicit MouseFollower(std::function<void(Point)> step) : step(std::move(step)) {}
    void KeepTracking(Point& now, Point, Point) override {
        hasMoved = true;
        step(now);
    }
    void EndTracking(Point last, Point previous, Point) override {
        if (last != previous) KeepTracking(last, previous, previous);
    }

    // False: the mouse was released without having moved.
    bool Run(CPane& pane, Point start) {
        constexpr Rect kEverywhere{-32000, -32000, 32000, 32000};
        pane.TrackMouse(this, start, kEverywhere);
        return hasMoved;
    }

  private:
    std::function<void(Point)> step;
    bool hasMoved = false;
};
