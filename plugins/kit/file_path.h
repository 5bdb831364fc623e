// The full path of the file that a message names, for the C library's streams.
#pragma once

#include <string>
#include <string_view>

#include "plugins/host_interface/protocol.h"

std::string MakeFilePath(std::string_view name, int16_t volume, int32_t directory);
std::string MakeFilePath(const PlugInFileSpec& file);
std::string FileName(const PlugInFileSpec& file);

// "C:\a\b.obj": folder "C:\a\", base name "b", extension ".obj". What is not there is empty.
std::string_view PathFolder(std::string_view path);
std::string_view PathBaseName(std::string_view path);
std::string_view PathExtension(std::string_view path);
