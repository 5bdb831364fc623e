#include "tools/mkavatars/kit/data_folder.h"

#include <fstream>
#include <stdexcept>

#include "tools/mkavatars/kit/table.h"

namespace fs = std::filesystem;

fs::path DataFolder::PathOf(std::string name) const {
    std::ranges::replace(name, '\\', '/');
    return root / name;
}

void DataFolder::MakeFolder(const std::string& name) const {
    fs::create_directories(PathOf(name));
}

void DataFolder::WriteBytes(const std::string& name, const std::string& bytes) const {
    const fs::path path = PathOf(name);
    if (fs::exists(path) && ReadWhole(path) == bytes) return;
    fs::create_directories(path.parent_path());
    std::ofstream file(path, std::ios::binary);
    if (!(file << bytes).flush()) throw std::runtime_error("cannot write " + path.string());
}

void DataFolder::WriteText(const std::string& name, const std::string& lines) const {
    std::string text;
    for (const char letter : lines) {
        if (letter == '\n') text += '\r';
        text += letter;
    }
    WriteBytes(name, text);
}
