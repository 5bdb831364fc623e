// The short, quiet sounds of the interface.
#pragma once

#include "tools/mkavatars/kit/data_folder.h"

void MakeSounds(const DataFolder& data);
