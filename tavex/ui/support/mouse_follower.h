// A mouse task for a single drag: a function that hears of each place of the mouse, up to where it is released.
// A step that has scrolled says GoOn: held at the edge, the mouse need not move for the next one.
#pragma once

#include <functional>

#include "classlib/view.h"
#include "macshim/toolbox.h"

class MouseFollower : public CMouseTask {
  public:
    explicit MouseFollower(std::function<void(Point)> step) : step(std::move(step)) {}
    void BeginTracking(Point start) override { heard = start; }
    void KeepTracking(Point& now, Point, Point) override {
        constexpr uint32_t kBetweenSteps = 2;
        constexpr Point kNowhere{-32768, -32768};  // from where the mouse has always moved
        hasMoved = true;
        goesOn = false;
        heard = now;
        step(now);
        if (!goesOn) return;
        uint32_t end = 0;
        Delay(kBetweenSteps, &end);
        now = kNowhere;
    }
    void EndTracking(Point last, Point, Point) override {
        if (last != heard) KeepTracking(last, heard, heard);
    }
    void GoOn() { goesOn = true; }

    // False: the mouse was released without having moved.
    bool Run(CPane& pane, Point start) {
        constexpr Rect kEverywhere{-32000, -32000, 32000, 32000};
        pane.TrackMouse(this, start, kEverywhere);
        return hasMoved;
    }

  private:
    std::function<void(Point)> step;
    Point heard{};
    bool hasMoved = false, goesOn = false;
};
