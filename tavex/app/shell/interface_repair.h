// While one of these lives, what other windows have painted over is repainted in the composited interface a second
// later. Its timer runs only when there is something to repaint, so that a resting program sleeps.
#pragma once

class InterfaceRepair {
  public:
    InterfaceRepair();
    ~InterfaceRepair();
    InterfaceRepair(const InterfaceRepair&) = delete;
};
