// What an object is to a body: one of its parts, its hair, or a part that something else holds.
#pragma once

#include "tavex/base/math_types.h"

class actor;
class figure;

bool IsFigureBodyPart(const actor* object);  // not the figure's root
bool IsHair(const actor& object);            // a figure's own, which other hair replaces

actor* TrunkOf(const figure& person);        // the hip, on which all other parts hang; may be null
Vector3 CentreOfBody(const figure& person);  // about which it turns and grows when it has been restored

// ---- Parts that hang on what is not of their body, as a foot does on a pedal

bool IsHeldFromOutside(const actor& part);
bool IsOutsideBody(const actor& part, const actor& carrier);  // whether it would be there
const actor* HeldPartWith(const actor& part);                 // that is held so, with this one on it; null for others
bool RestsOnSomething(const actor& part);  // a hand or foot that its chain holds, but not for the body, as on a knee
Vector3 SizeOfHolder(const actor& part);   // by axis, against that of its body; 1 for all that are not held so
