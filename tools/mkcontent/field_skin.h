// The skin of any field as even quads, with one point in each cell of space that it passes through.
#pragma once

#include "tools/mkcontent/body_field.h"
#include "tools/mkcontent/body_mesh.h"

// Both halves, between the heights and depths of two corners and as wide as the second. Only points and corners are
// set.
BodyMesh SkinOfField(const BodyField& field, const Vec& low, const Vec& high, double cell);

// The nearest place on the skin of either half, lifted off it.
Vec AboveSkin(const BodyField& field, const Vec& p, double height);
