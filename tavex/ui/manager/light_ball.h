// A ball in the light of the scene as the camera sees it, with a marker where each light comes from.
#pragma once

#include "tavex/base/math_types.h"
#include "tavex/ui/toolkit/element.h"

class CLightBall : public CInterfaceElement {
  public:
    struct Light {
        Vector3 direction;    // x to the right, y up, z towards the viewer
        uint32_t colour = 0;  // as strong as it shines
        bool isCurrent = false;
        bool operator==(const Light& other) const;
    };

    void SetLights(std::vector<Light> now);
    int MarkerAt(TVLPoint point) const;  // the nearest that is near; -1: none
    TVLPoint MarkerPlace(int index) const;
    // Of a light whose marker is dragged there. Across the rim it goes round to the other side.
    Vector3 DirectionAt(TVLPoint point, bool fromBehind) const;

    void Draw(const ElementCanvas& canvas) const override;
    void ListNames(std::vector<ElementName>& names) const override;

  private:
    float MarkerRadius() const;
    void RenderBall() const;

    std::vector<Light> lights;
    mutable ImageRef ball;  // null: the lights have changed
};
