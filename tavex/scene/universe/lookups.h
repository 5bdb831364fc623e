// How names of scene objects are compared and made unique.
//
// The parts of a figure carry its number behind a colon on their internal names (lHand:1). What stands before the last
// colon is the base name.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "tavex/scene/globals.h"

class actor;
class CUniverse;
class camera;
class figure;

std::string_view BaseName(std::string_view name);
inline bool NamesMatchIgnoringSuffix(std::string_view a, std::string_view b) {
    return BaseName(a) == BaseName(b);
}

bool IsPlainActor(const actor* object);  // neither a light nor a camera

// A part of who wears the current figure, or of that itself, or else an object of no figure: never of somebody else.
actor* FindForCurrentFigure(const CUniverse& scene, std::string_view name);

// The posing, face and hand cameras stay with a part of a figure without turning along.
bool FollowsParts(const camera& view);
actor* PartToFollow(const camera& view, actor* parent);  // that parent, or null when it stays with none there

// "box" -> "box 1" -> "box 2", "lHand:2" -> "lHand 1:2".
std::string IncrementNameSuffix(std::string_view name);
std::string StripNumberSuffix(std::string name);  // "chair_2" and "chair 2" are "chair"

// The name itself when nothing bears it yet, else with the next number that is free.
std::string FreeName(std::string_view name, const std::function<bool(const std::string& name)>& isTaken);
std::string FreeChannelName(actor& owner, std::string_view name);
