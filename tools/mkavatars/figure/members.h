// The members of an avatar, and the models that the editor loads.
#pragma once

#include <span>

#include "tools/mkavatars/figure/surface.h"

constexpr double kUnitsPerCentimetre = 1.19;
constexpr double kStandingArmDegrees = 76;  // below the level

// The textures that the editor paints, in the order of the scene file.
inline const std::string kSkinTextures[] = {"front", "back", "arms", "legs", "feet", "face", "head"};

struct Member {
    std::string name, parent;
    Vec pivot;
};
// Parents come first. A point belongs to the first member that has it.
const std::vector<Member>& Members();

// The members that one kind of item replaces: "body", "top", "bottom", "shoes"; none for other words.
std::vector<std::string> MembersOfRegion(const std::string& region);

// Heads are a little larger and hands smaller than those that forms.par describes.
Vec Proportioned(const Vec& point);

Model BaseModelOf(const Surface& surface);
Model ItemOf(const Surface& surface);
