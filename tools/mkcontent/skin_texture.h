// Paints a figure's skin: blood under it, fine mottling, a shaved beard. The material's own colour is
// multiplied with it, so that users may choose any.
#pragma once

#include <string>

#include "tools/mkcontent/body_model.h"

// A PNG of the places that the mesh's texture coordinates name.
void SaveSkinTexture(const std::string& path, const BodyTable& body, const BodyModel& model);
