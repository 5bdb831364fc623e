// The binary form, in either byte order: each object is its type, the size of its body, and the body.
#pragma once

#include "plugins/fmt3dmf/mf3d/format_ops.h"
#include "plugins/fmt3dmf/mf3d/storage.h"

std::unique_ptr<MF3DReader> NewBinaryReader(MF3DStorageOps& storage, MF3DForm form);
std::unique_ptr<MF3DWriter> NewBinaryWriter(MF3DStorageOps& storage, MF3DForm form);
