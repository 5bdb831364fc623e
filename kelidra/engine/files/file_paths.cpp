#include "kelidra/engine/files/file_paths.h"

#include <algorithm>

namespace kelidra {
namespace {

constexpr size_t kNone = std::string_view::npos;

size_t StartOfName(std::string_view path) {
    const size_t separator = path.rfind('\\');
    return separator == kNone ? 0 : separator + 1;
}

// A point in the name of a folder, as in "\.local\", begins no extension.
size_t PointOfExtension(std::string_view path) {
    const size_t point = path.rfind('.');
    return point != kNone && point >= StartOfName(path) ? point : kNone;
}

}  // namespace

std::string GetFileFolder(std::string_view path) {
    return std::string(path.substr(0, StartOfName(path)));
}

std::string GetFileExtension(std::string_view path) {
    const size_t point = PointOfExtension(path);
    return point == kNone ? std::string() : std::string(path.substr(point + 1));
}

std::string GetFileName(std::string_view path) {
    return std::string(path.substr(StartOfName(path)));
}

std::string GetFileTitle(std::string_view path) {
    const std::string name = GetFileName(path);
    const size_t point = name.rfind('.');
    return point <= 1 ? name : name.substr(0, point);
}

std::string ChangeExtension(std::string_view path, std::string_view extension) {
    return RemoveExtension(path).append(".").append(extension);
}

std::string RemoveExtension(std::string_view path) {
    return std::string(path.substr(0, PointOfExtension(path)));
}

std::string StringAfterPrefix(std::string_view prefix, std::string_view text) {
    return std::string(text.substr(std::min(prefix.size(), text.size())));
}

}  // namespace kelidra
