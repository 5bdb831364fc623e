// The simple objects that come with the program, as OBJ texts: balls, boxes, stairs, lamps, the ground.
#pragma once

#include <string>
#include <vector>

#include "tools/mkcontent/vectors.h"

constexpr double kCentimetre = 0.003763;
constexpr Vec kTablePlace = {0, 0, 62}, kLampPlace = {58, 0, -12};  // in centimetres, from the chair

struct PropShape {
    std::string path;  // below the folder of geometries
    std::string obj;
};
std::vector<PropShape> MakePropShapes();
void SaveWoodTexture(const std::string& path);
