// A prop as it stands in scenes, figures and library items.
#pragma once

#include <string>
#include <vector>

#include "tools/mkcontent/vectors.h"

struct PropText {
    std::string name, shownName;
    std::string geometry;  // below the folder of geometries
    std::string material;
    Vec colour;
    std::string picture = {};  // as WriteTextureMap gives it
    std::string parent = "parent UNIVERSE";
    Vec origin = {}, end = {0, 0.1, 0};                            // it turns and grows about the first
    std::string growsWith = {};                                    // the actor whose scales multiply its own
    std::vector<std::pair<std::string, Vec>> otherMaterials = {};  // names and colours
    std::string joint = {};                                        // bends it like the part that carries it
};
std::string WritePropBlock(const PropText& prop);

// What a head wears. The program knows a figure's hair by its shown name, and puts other hair in its place; joint and
// top of the head for which it was made tell how it fits another one.
PropText HairText(const std::string& geometry, const Vec& colour, const Vec& joint, const Vec& top);
