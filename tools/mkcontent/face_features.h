// What a face has beside its skin: eyes, eyebrows, lashes, teeth and tongue.
#pragma once

#include "tools/mkcontent/body_mesh.h"
#include "tools/mkcontent/body_table.h"

// The lower and the upper edge of the left eyebrow, over x.
struct BrowLines {
    explicit BrowLines(const BodyTable& body);
    Curve lower, upper;
};

// As parts of their own, with places on the picture of SaveEyeTexture.
void AddEyeballs(BodyMesh& mesh, const BodyTable& body);
void SaveEyeTexture(const std::string& path);
