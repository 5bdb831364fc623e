// Joints, limits, chains and materials of a body, as the text of its figure file.
#pragma once

#include <string>

#include "tools/mkcontent/body_mesh.h"
#include "tools/mkcontent/body_table.h"

std::string WriteFigureFile(const BodyTable& body, const BodyMesh& mesh, const std::string& geometryFile);
