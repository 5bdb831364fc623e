#include "plugins/kit/file_path.h"

#include "macshim/files/paths_and_volumes.h"

std::string MakeFilePath(std::string_view name, int16_t volume, int32_t directory) {
    constexpr uint8_t kNoName[] = {0};
    char folder[1024] = {};
    if (MSH_HFSpec(directory, volume, kNoName, folder)) return {};
    std::string path = folder;
    if (!path.ends_with('\\')) path += '\\';
    return path.append(name);
}

std::string MakeFilePath(const PlugInFileSpec& file) {
    return MakeFilePath(FileName(file), file.volume, file.directory);
}

std::string FileName(const PlugInFileSpec& file) {
    return {reinterpret_cast<const char*>(file.name + 1), file.name[0]};
}

std::string_view PathFolder(std::string_view path) {
    return path.substr(0, path.find_last_of("\\:") + 1);
}

std::string_view PathBaseName(std::string_view path) {
    path.remove_prefix(PathFolder(path).size());
    return path.substr(0, path.rfind('.'));
}

std::string_view PathExtension(std::string_view path) {
    path.remove_prefix(PathFolder(path).size());
    const size_t point = path.rfind('.');
    return point == path.npos ? std::string_view() : path.substr(point);
}
