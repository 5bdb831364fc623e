// How names of scene objects are compared and made unique.
//
// The parts of a figure carry its number behind a colon on their internal names (lHand:1). What stands before the last
// colon is the base name.
#pragma once

#include <functional>
#include <string>
#include <string_view>

class actor;

std::string_view BaseName(std::string_view name);
inline bool NamesMatchIgnoringSuffix(std::string_view a, std::string_view b) {
    return BaseName(a) == BaseName(b);
}

bool IsFigureBodyPart(const actor* object);  // not the figure's root
bool IsPlainActor(const actor* object);      // neither a light nor a camera

// "box" -> "box 1" -> "box 2", "lHand:2" -> "lHand 1:2".
std::string IncrementNameSuffix(std::string_view name);

// The name itself when nothing bears it yet, else with the next number that is free.
std::string FreeName(std::string_view name, const std::function<bool(const std::string& name)>& isTaken);
std::string FreeChannelName(actor& owner, std::string_view name);
