// The editor has no light, so light is painted. It comes from the upper left of whoever looks at the standing figure,
// from the front or from behind.
#pragma once

#include "tools/mkavatars/figure/figure.h"

double LightOn(const Vec& point, const Vec& normal);  // about 0.5 to 1
double ShadeOfArms(const Vec& point);                 // what the armpits lose of it

// Nearly white, to be tinted.
Picture SkinTexture(const Figure& figure, const std::string& texture);
