// How names of scene objects are compared and made unique.
//
// The parts of a figure carry its number behind a colon on their internal names (lHand:1). What stands before the last
// colon is the base name.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "tavex/scene/globals.h"

class actor;
class CUniverse;
class camera;
class figure;

std::string_view BaseName(std::string_view name);
inline bool NamesMatchIgnoringSuffix(std::string_view a, std::string_view b) {
    return BaseName(a) == BaseName(b);
}

bool IsFigureBodyPart(const actor* object);  // not the figure's root
bool IsPlainActor(const actor* object);      // neither a light nor a camera
bool IsHair(const actor& object);            // a figure's own, which other hair replaces
bool IsHeldFromOutside(const actor& part);   // it hangs on what is not of its body, as a foot does on a pedal
bool IsOutsideBody(const actor& part, const actor& carrier);  // whether it would
// The part of its body that is held so, with this one on it; null for all others.
const actor* HeldPartWith(const actor& part);
bool RestsOnSomething(const actor& part);    // a hand or foot that its chain holds, but not for the body, as on a knee
Vector3 SizeOfHolder(const actor& part);     // by axis, against that of its body; 1 for all that are not held so
actor* TrunkOf(const figure& person);        // the hip, on which all other parts hang; may be null
Vector3 CentreOfBody(const figure& person);  // about which it turns and grows when it has been restored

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
