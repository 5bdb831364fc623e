// Changes the build of a body as a whole: longer legs, narrower shoulders. Mesh and joints go through the same maps.
#pragma once

#include "tools/mkcontent/body_table.h"

class Proportions {
  public:
    explicit Proportions(const BodyTable& body);

    // Parts that hang on the trunk have maps of their own, which fade into its map.
    Vec operator()(const Vec& point) const;

  private:
    Curve height, width, depth, legGirth, stance, armLength, armGirth, legAxis;
    bool isPlain = true;
};
