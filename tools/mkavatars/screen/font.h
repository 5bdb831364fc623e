// The two sheets of letters from which the editor paints its captions.
#pragma once

#include "tools/mkavatars/kit/data_folder.h"

void MakeFont(const DataFolder& data);
