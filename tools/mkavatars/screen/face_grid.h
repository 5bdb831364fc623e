// What the face editor lays over a photo: the grid of zones, and the mask that fades the photo into the skin.
#pragma once

#include "tools/mkavatars/kit/data_folder.h"

void MakeFaceGrid(const DataFolder& data);
