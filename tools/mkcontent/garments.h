// Clothes that come off the body, and those that hang around it.
#pragma once

#include "tools/mkcontent/body_mesh.h"
#include "tools/mkcontent/body_table.h"

// The faces of some materials, laid flat.
BodyMesh TakeOff(const BodyMesh& dressed, const std::vector<std::string>& materials);

// A tube around both legs, all of it skin of the hip: the thighs bend it through the zones of their joints.
BodyMesh SewSkirt(const BodyTable& body);
