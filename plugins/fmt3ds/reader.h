// Reads 3D Studio files: all their meshes become one, with the materials that its faces use.
#pragma once

#include "plugins/host_interface/suites.h"

int32_t Import3ds(const FileFormatMessage& message);
