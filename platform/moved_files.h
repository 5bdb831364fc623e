// Files that are no longer where they were: whole projects are moved, and come from other machines.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace host {

// The file in one of the folders (each with a backslash at its end), or empty. The folders above it may have moved with
// it: "a\skin.png" counts before "skin.png".
std::string FindMovedFile(std::string_view path, const std::vector<std::string>& folders);

}  // namespace host
