// Reads uncompressed Windows bitmap files.
#pragma once

#include <memory>

#include "tavex/base/vlcore/PublicAPI/file_path.h"
#include "tavex/base/vlcore/PublicAPI/image.h"

// Null when the file is missing, damaged or of another kind.
std::unique_ptr<TVLImage> ReadBmpImage(const TVLFilePath& path);
