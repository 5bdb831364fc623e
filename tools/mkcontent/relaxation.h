// Draws a net smooth on the skin.
#pragma once

#include <functional>

#include "tools/mkcontent/body_net.h"

class Relaxation {
  public:
    explicit Relaxation(BodyNet& net);

    void ToSkin(int steps);
    // The same result whatever the number of processors.
    void Run(int rounds, const std::function<bool(const NetPoint&)>& isMoving);

  private:
    Vec Landed(const NetPoint& point, Vec p, Vec* normal) const;

    BodyNet& net;
    std::vector<std::vector<int>> neighbours;
    std::vector<Vec> normals;  // of the skin, where the points landed last
};
