// A movie behind the scene: each frame of the animation shows its own.
#pragma once

#include <cstdint>

#include "macshim/quickdraw/quickdraw.h"

class CAnimController;
class TUIDoc;

void ChooseFootage(TUIDoc& document);
void ReleaseFootage();  // its file may be made anew until it is shown again
// Of the frames of the scene's movie; empty without one.
Rect FootageRect(const CAnimController& controller);
// Of the current scene, into the middle of so much of the current port.
void DrawBackgroundMovieFrame(int32_t width, int32_t height);

// The largest place in the middle of the destination that has the movie's proportions.
Rect FitRectKeepAspect(const Rect& destination, const Rect& movie);
