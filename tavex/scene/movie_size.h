// How large movies and images in a new window are. They show what the view shows, so they have its proportions.
#pragma once

#include <cstdint>

// Width to height of the current scene's view; 1.33 without one.
float CurrentViewAspect();

// Whether a picture of this size shows just what the view does, as far as whole pixels can tell.
bool HasShapeOfView(int width, int height);

// The stored height, or one in the proportions of the view when it no longer has them.
int HeightLikeView(int width, int storedHeight);

// The same at a resolution. Callers cut the fraction off.
float MovieOutputHeight(float resolution, int width, int storedHeight);

struct ImageSize {
    int32_t width = 0, height = 0;
};
ImageSize SizeInNewWindow();
