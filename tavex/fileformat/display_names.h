// The texts that the user sees in place of the internal names, loaded once from the program's string lists. Without
// resources, and for an item that is missing, the internal name serves.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

void LoadDisplayNames();

// The text of an item of a string list that LoadDisplayNames reads; the internal name when it has none.
const std::string& DisplayText(int16_t list, int16_t item);

// All items that come with the program: what the resource compiler fills the lists with.
struct BuiltinName {
    std::string internalName;
    int16_t list = 0, item = 0;
};
const std::vector<BuiltinName>& BuiltinNames();  // the 919 of the full table
const std::vector<BuiltinName>& MaterialNames();
const std::vector<BuiltinName>& StandardNames();  // body parts, cameras, lights, channels
