// Joints, limits, chains and materials of a body, as the text of its figure file.
#pragma once

#include <string>

#include "tools/mkcontent/body_model.h"
#include "tools/mkcontent/body_table.h"

// Of the hair the name is enough, below the folder of geometries.
std::string WriteFigureFile(const BodyTable& body, const BodyModel& model, const std::string& geometryFile,
                            const std::string& hairFile = "");
// A figure that conforms to the body from which its mesh was taken.
std::string WriteGarmentFile(const BodyTable& body, const BodyModel& dressed, const BodyMesh& garment,
                             const std::string& geometryFile);
std::string WriteTextureMap(const std::string& picture);  // the lines of a material for one of the program's pictures

// The same parts as the patterns for figures that users make from their own meshes: who hangs on whom, and in which
// order each part turns.
std::string WriteStandardHierarchy(const BodyTable& body);
std::string WriteStandardOrders(const BodyTable& body);
