// Props and hair of the library.
#pragma once

#include "tools/mkcontent/library_items.h"
#include "tools/mkcontent/prop_shapes.h"

std::vector<LibraryItem> MakePropItems(const BodyTable& body);        // paths below the folder of libraries
std::vector<PropShape> MakeHairShapes(const std::string& tablePath);  // of the figure's table
