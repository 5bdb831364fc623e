// One thing to wear, made for one body: an item that replaces members, or a layer that is painted on the skin.
#pragma once

#include <span>

#include "tools/mkavatars/figure/figure.h"
#include "tools/mkavatars/kit/data_folder.h"
#include "tools/mkavatars/kit/table.h"

struct Package {
    std::string file, title;
    double level = 0;
    std::string itemName;  // unique in the whole wardrobe
    std::array<Surface, kDetails> item;
    std::map<std::string, Picture> textures;  // of the item's own materials
    std::map<std::string, Picture> layer;     // by the skin's textures
};

// The editor tints and patterns the materials with such names.
inline bool IsTinted(const std::string& material) {
    return material.size() > 1 && material[material.size() - 2] == '-';
}

// From its line in the wardrobe's table and the lines of its pieces.
Package MakePackage(const Statement& heading, std::span<const Statement> pieces, const Figure& figure,
                    const std::string& style);
void WritePackage(const Package& package, const std::string& folder, const DataFolder& data);
