// Joints, limits, chains and materials of a body, as the text of its figure file.
#pragma once

#include <string>

#include "tools/mkcontent/body_model.h"
#include "tools/mkcontent/body_table.h"

std::string WriteFigureFile(const BodyTable& body, const BodyModel& model, const std::string& geometryFile,
                            const std::string& textureFile);

// The same parts as the patterns for figures that users make from their own meshes: who hangs on whom, and in which
// order each part turns.
std::string WriteStandardHierarchy(const BodyTable& body);
std::string WriteStandardOrders(const BodyTable& body);
