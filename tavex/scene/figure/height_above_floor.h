// How far above the floor a figure is, at every frame.
#pragma once

#include <climits>

class figure;

void FigureRaise(figure* object, float up);        // at every frame, so that it moves as before
void FigureRaiseAtRest(figure* object, float up);  // where it returns to when it is restored
float FigureLowestPointAtRest(figure* object);     // then, which it is in passing
// Each pose from one frame to the other comes to have the figure as far above the floor as it has one of that many
// heads. The body stays, the trunk moves. Limbs must not be held by inverse kinematics.
void FigureLiftLike(figure* object, float heads, int fromFrame = 0, int toFrame = INT_MAX);
