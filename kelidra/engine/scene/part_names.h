// The names that the members of the skeleton bear in exported files.
#pragma once

#include <array>
#include <string>
#include <string_view>

namespace kelidra {

struct PartNamePair {
    std::string_view exported, part;
};
using PartNameMap = std::array<PartNamePair, 27>;  // pair 0 is empty

void InitPartNameMap(PartNameMap& map);

// The number of the pair with this part name (in any case). Without one -1, and `out` is the name with '_' for '-'.
int TranslatePartName(const PartNameMap& map, std::string& out, std::string_view name);

}  // namespace kelidra
