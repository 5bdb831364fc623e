// What lies above the windows: menus, outlines, host dialogs; and the loops in which the user deals with them.
#pragma once

#include <functional>

#include "platform/ui/backend.h"

namespace host {

// A picture of its own above all windows, as long as it lives. Later ones lie above earlier ones.
class Overlay {
  public:
    explicit Overlay(const RECT& place);
    virtual ~Overlay();
    Overlay(const Overlay&) = delete;

    const RECT& Place() const { return place; }
    void MoveTo(POINT corner);
    HDC Context() const { return context; }  // its origin is the overlay's corner
    void Changed() const;                    // after drawing
    const uint32_t* Pixels() const { return pixels; }

    // Texts that a script can press or wait for, in screen coordinates.
    std::vector<std::pair<std::string, RECT>> texts;
    std::string title;

  private:
    RECT place;
    HDC context = nullptr;
    HBITMAP bitmap = nullptr, before = nullptr;
    uint32_t* pixels = nullptr;
};
const std::vector<Overlay*>& Overlays();  // back first
const std::vector<RECT>& ShownOutline();  // empty or one rectangle

// Hands all input to the handler until it answers true. Windows are painted and timers run meanwhile.
void RunHostLoop(const std::function<bool(const HostInput&)>& handle);

}  // namespace host
