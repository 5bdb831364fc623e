// A four-legged body from its table (content/horse.par). Its skin has no rings: it is laid over the field cell by cell,
// and planes cut it into parts.
#pragma once

#include "tools/mkcontent/body_model.h"

BodyModel MakeAnimal(const BodyTable& body);

// The animal seen from the side; the colour of its material is multiplied with it.
void SaveCoatTexture(const std::string& path, const BodyTable& body);
