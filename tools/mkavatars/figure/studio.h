// Takes pictures of a dressed, standing figure as the editor would show it.
#pragma once

#include <memory>

#include "tools/mkavatars/figure/sliders.h"
#include "tools/mkavatars/figure/surface.h"

struct Sitter {
    Surface surface;
    std::map<std::string, Picture> textures;  // by material
    std::vector<std::pair<const Slider*, double>> weights;
};

struct Shot {
    Vec middle = {0, 94, 0};
    double height = 200;  // of what is seen, in centimetres
    double yaw = 0, pitch = 0;
};

// On a clear ground.
Picture Photograph(const Sitter& sitter, const Shot& shot, int width, int height);
