// Writes the scene as a 3D metafile: a group with a mesh of triangles for each colour of each object.
#pragma once

#include <string>

#include "plugins/fmt3dmf/mf3d/format_ops.h"

int32_t Export3dmf(const std::string& path, MF3DForm form = MF3DForm::Binary);
