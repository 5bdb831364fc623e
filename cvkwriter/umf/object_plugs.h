// How a material is written, alone or as that of a group.
#pragma once

#include "cvkwriter/mesh/material.h"
#include "cvkwriter/stream/bit_stream.h"

namespace kvo {

void PutMaterial(BitStream& stream, const MaterialRecord& material);

}  // namespace kvo
