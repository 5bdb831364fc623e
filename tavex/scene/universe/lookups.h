// How names of scene objects are compared and made unique.
//
// The parts of a figure carry its number behind a colon on their internal names (lHand:1). What stands before the last
// colon is the base name.
#pragma once

#include <string>
#include <string_view>

class actor;
class camera;

std::string_view BaseName(std::string_view name);
inline bool NamesMatchIgnoringSuffix(std::string_view a, std::string_view b) {
    return BaseName(a) == BaseName(b);
}

bool IsFigureBodyPart(const actor* object);  // not the figure's root
bool IsPlainActor(const actor* object);      // neither a light nor a camera

// The parent, when it is part of a figure and the camera one of those that stay with such a part without turning along:
// the posing, face and hand cameras. Null for any other.
actor* PartToFollow(const camera& view, actor* parent);

// "box" -> "box 1" -> "box 2", "lHand:2" -> "lHand 1:2".
std::string IncrementNameSuffix(std::string_view name);
