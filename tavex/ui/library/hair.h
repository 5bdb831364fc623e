// The hair of a figure: a prop that begins at the joint of the head, bends with the neck, and fits other heads.
#pragma once

#include <string_view>

#include "tavex/base/math_types.h"

class actor;
class figure;

constexpr std::string_view kHairName = "figureHair";

actor* FindHair(const figure& person);

// All hair of the library begins at the joint of its head. What somebody has modelled has a middle of its own, and
// moves to another head as other props do.
bool HairBeginsAt(const actor& hair, const Vector3& joint);

// Hair reaches from the joint to the top of the head for which it was made. Another head may be smaller and lower: then
// its mesh changes, not its dials, which poses take to other figures. Other props are worn as they are.
void FitHair(actor& hair, actor& head);
