// How far above the floor a figure is, at every frame.
#pragma once

#include <climits>

class figure;

void FigureRaise(figure* object, float up);       // at every frame, so that it moves as before
float FigureLowestPointAtRest(figure* object);    // when it is restored, which it is in passing
void FigureRestOn(figure* object, float ground);  // there it stands from now on when it is restored
// Each pose from one frame to the other comes to have the figure as far above the floor as it has one of that many
// heads. The body stays, the trunk moves. Limbs must not be held by inverse kinematics.
void FigureLiftLike(figure* object, float heads, int fromFrame = 0, int toFrame = INT_MAX);
