// Libraries of old versions: one resource file each, whose records become entries of a library of the same name.
#pragma once

#include <string>

#include "tavex/ui/library/library_lists.h"

// The entry file that a record stands for. Hands are shapes of the figure's type.
std::string TextOfLegacyRecord(LibraryKind kind, const void* record, int32_t figureType);
