// Taking paths apart, as texts. The backslash is the only separator of folders.
#pragma once

#include <string>
#include <string_view>

namespace kelidra {

std::string GetFileFolder(std::string_view path);     // with its last backslash; empty without a folder
std::string GetFileExtension(std::string_view path);  // without the point
std::string GetFileName(std::string_view path);
std::string GetFileTitle(std::string_view path);  // the name without extension, unless that leaves one letter or none

std::string ChangeExtension(std::string_view path, std::string_view extension);  // given without the point
std::string RemoveExtension(std::string_view path);

// What follows as many characters as the prefix has, whatever they are.
std::string StringAfterPrefix(std::string_view prefix, std::string_view text);

}  // namespace kelidra
