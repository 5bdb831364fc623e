// Writes the triangles of the scene as DXF text. The colour of a face is the number of its object.
#pragma once

#include "plugins/host_interface/suites.h"

int32_t ExportDxf(const FileFormatMessage& message);
