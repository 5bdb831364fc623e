// How high a movie of a given width is: it has the proportions of the view.
#pragma once

// Width to height of the current scene's view; 1.33 without one.
float CurrentViewAspect();

// A stored height that is nearly right stays as it is. Callers cut the fraction off.
float MovieOutputHeight(float resolution, int width, int storedHeight, float aspect);
