// A head of hair, combed along the guides of the table: a closed sheet from the parting to the ends, and locks that
// lie on it.
#pragma once

#include "tools/mkcontent/body_field.h"
#include "tools/mkcontent/body_mesh.h"

// A head with its lining, round also in close-up: it has fewer locks, of more steps.
BodyMesh CombFineHair(const BodyTable& body, const BodyField& head);

// The same for what was saved before and may have morphs, which fit only this number of points.
// Its places on the picture of SaveHairTexture run across and along the strands.
BodyMesh CombHair(const BodyTable& body, const BodyField& head);
// The inner side, which shows where the edge of short hair stands off the head. Hair that hangs has it already.
BodyMesh LineHair(const BodyTable& body, const BodyField& head);

// The height at which hair begins, all round the head.
double HairlineAt(const BodyTable& body, const Vec& p);

void SaveHairTexture(const std::string& path);
