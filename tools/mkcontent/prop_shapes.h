// The simple objects that come with the program, as OBJ texts: balls, boxes, stairs, lamps, the ground.
#pragma once

#include <string>
#include <vector>

struct PropShape {
    std::string path;  // below the folder of geometries
    std::string obj;
};
std::vector<PropShape> MakePropShapes();
void SaveWoodTexture(const std::string& path);
