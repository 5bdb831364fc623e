// What the user and the installer have set: WIN.INI and other INI files, registry values, environment variables.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/basics.h"

namespace host {

// The text after '=', without the blanks and one pair of quotes around it, cut to the buffer. Sections and keys in any
// case. A missing value gives the default without its trailing blanks. Results are lengths.
DWORD GetProfileStringA(const char* section, const char* key, const char* otherwise, char* buffer, DWORD size);
UINT GetProfileIntA(const char* section, const char* key, int otherwise);
BOOL WriteProfileStringA(const char* section, const char* key, const char* value);  // null = remove

// A file name without a folder lies in the settings folder.
DWORD GetPrivateProfileStringA(const char* section, const char* key, const char* otherwise, char* buffer, DWORD size,
                               const char* file);
UINT GetPrivateProfileIntA(const char* section, const char* key, int otherwise, const char* file);
BOOL WritePrivateProfileStringA(const char* section, const char* key, const char* value, const char* file);

// Values below "HKEY_CURRENT_USER" and the like; "" is a key's default value. They live in REGISTRY.INI.
std::optional<std::string> GetRegistryText(std::string_view root, std::string_view key, std::string_view value);
bool SetRegistryText(std::string_view root, std::string_view key, std::string_view value, std::string_view text);

// A folder or file named by an environment variable, as a Windows path. Empty when the variable is not set.
std::string GetEnvironmentPath(const char* name);

}  // namespace host
