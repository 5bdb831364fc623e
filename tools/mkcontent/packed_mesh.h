// Meshes that the tables don't make: OBJ files, compressed.
#pragma once

#include <string>

#include "tools/mkcontent/body_mesh.h"

BodyMesh ReadPackedObj(const std::string& path, double scale);
