// How the dials of a face move the points of the net.
#pragma once

#include "tools/mkcontent/body_net.h"

struct NetMorph {
    std::string name;
    std::array<std::vector<Vec>, 2> moves;  // of each point, and of its twin on the right as seen in a mirror
};
std::vector<NetMorph> MakeFaceMorphs(const BodyNet& net);
