// Where the avatar stands: the lit wall behind it and the podium.
#pragma once

#include "tools/mkavatars/kit/data_folder.h"
#include "tools/mkavatars/kit/drawing.h"

// The point at a depth that the scene's camera shows at a pixel of a window of 1280 x 800.
Vec SeenAt(double x, double y, double depth);

// A wall that fills an area of the window and grows darker from its middle outwards.
void AddStage(Model& model, const Area& area, double depth, const Colour& middle, const Colour& edge);

void MakePodium(const DataFolder& data);
