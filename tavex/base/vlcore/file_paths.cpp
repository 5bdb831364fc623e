#include "platform/paths.h"

#include "tavex/base/vlcore/PublicAPI/file_path.h"

constexpr size_t kLongestPath = host::MAX_PATH - 1;

bool TVLFilePath::Set(std::string_view name) {
    path.clear();
    if (name.find_first_of("\\/") == name.npos) return valid = SetInProgramFolder(name);
    valid = name.size() <= kLongestPath;
    if (valid) path = name;
    return valid;
}

TVLFilePath::Parts TVLFilePath::Split() const {
    const host::PathParts parts = host::SplitPath(path);
    return {std::string(parts.drive), std::string(parts.folder), std::string(parts.name), std::string(parts.extension)};
}

bool TVLFilePath::Join(const Parts& parts) {
    char joined[1100];
    path.clear();
    if (parts.drive.size() + parts.directory.size() + parts.name.size() + parts.extension.size() > kLongestPath) {
        return false;
    }
    host::MakePath(joined, parts.drive.c_str(), parts.directory.c_str(), parts.name.c_str(), parts.extension.c_str());
    path = joined;
    return path.size() <= kLongestPath;
}

bool TVLFilePath::SetToProgram() {
    const std::string program = host::ProgramPath();
    if (program.size() > kLongestPath) return false;
    path = program;
    return valid = true;
}

bool TVLFilePath::SetInProgramFolder(std::string_view name) {
    const std::string program = host::ProgramPath();
    const host::PathParts parts = host::SplitPath(program);
    const std::string joined = std::string(parts.drive).append(parts.folder).append(name);
    if (joined.size() > kLongestPath) return false;
    path = joined;
    return true;
}

bool TVLFilePath::MakeTempName() {
    char folder[host::MAX_PATH], file[host::MAX_PATH];
    if (!host::GetTempPathA(sizeof folder, folder) || !host::GetTempFileNameA(folder, "PB", 0, file)) return false;
    path = file;
    return true;
}
