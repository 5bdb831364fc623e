// Presets of the sketch designer.
#pragma once

#include "tools/mkcontent/library_items.h"

std::vector<LibraryItem> MakeSketchPresets(const std::string& tablePath);  // paths below the folder of run-time files
