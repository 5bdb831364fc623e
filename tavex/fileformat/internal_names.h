// The words that come with the program have two forms: the internal one of files and references, and the one the user
// sees, which the program's resources can translate. A text that no table knows comes back as it is.
#pragma once

#include <string>
#include <string_view>

// Body parts, cameras, lights, standard channels: "xtran" <-> "xTran".
std::string DisplayPartName(std::string_view internalName);
std::string InternalPartName(std::string_view displayName);

std::string DisplayMaterialName(std::string_view internalName);
std::string InternalMaterialName(std::string_view displayName);

// Everything else: file paths, textures, morph targets.
std::string DisplayNameFromInternal(std::string_view internalName);
std::string InternalNameFromDisplay(std::string_view displayName);

// Object names and include paths, then everything else.
std::string DisplayPathFromInternal(std::string_view internalName);
std::string InternalPathFromDisplay(std::string_view displayName);
