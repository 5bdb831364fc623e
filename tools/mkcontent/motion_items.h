// Walk cycles and walk styles, for the walk designer.
#pragma once

#include "tools/mkcontent/library_items.h"

// Paths below the folder of run-time files.
std::vector<LibraryItem> MakeWalks(const std::string& tablePath, const BodyTable& body);
