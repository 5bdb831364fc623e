// The triangles of a program that gives them out in one block.
#pragma once

#include <vector>

#include "plugins/host_interface/suites.h"

// Result: 0, or that of the program. A block that is not sound is a bad parameter.
int32_t ReadPackedMesh(std::vector<ResolvedTriangle>& triangles);
