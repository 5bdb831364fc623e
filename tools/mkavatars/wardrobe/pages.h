// Pictures of what there is to wear, taken of the things themselves.
#pragma once

#include "tools/mkavatars/wardrobe/collection.h"

// The pages of the wardrobe, with a save file for each of their cells.
void WritePages(const Collection& collection, const std::string& style, const DataFolder& data);

// A photo to try the face editor with.
void WritePortrait(const Collection& collection, const DataFolder& data);

// For the tiles of the first choices, by their names.
std::map<std::string, Picture> IntroPhotos(const Collection& woman, const Collection& man);

// The body from all sides in some outfits, to look at while the tables are being changed.
Picture ContactSheet(const Collection& collection, const std::vector<std::string>& outfits);
