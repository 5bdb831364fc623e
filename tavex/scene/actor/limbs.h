// Which parts of a figure hang on one of its parts. Cameras, lights, props and other figures may hang there, too.
#pragma once

class actor;

actor* NextInLimb(const actor& part);                 // goes on where this one ends; null for the last
actor* OnlyLimbOf(const actor& part);                 // null when there are others
bool Carries(const actor& part, const actor* other);  // or is it
