// The entries of the library, from a table: poses, hands, faces, lights, cameras.
#pragma once

#include <string>
#include <vector>

#include "tools/mkcontent/body_table.h"

struct LibraryItem {
    std::string path;  // below the folder of libraries
    std::string text;
};
std::vector<LibraryItem> MakeLibrary(const std::string& tablePath, const BodyTable& body);
