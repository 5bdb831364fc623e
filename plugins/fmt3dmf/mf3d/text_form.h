// The text form: each object is a label if it has one, the name of its type, and its fields in parentheses.
#pragma once

#include "plugins/fmt3dmf/mf3d/format_ops.h"
#include "plugins/fmt3dmf/mf3d/storage.h"

std::unique_ptr<MF3DReader> NewTextReader(std::string_view text);  // that has passed the pre-scan, and stays
std::unique_ptr<MF3DWriter> NewTextWriter(MF3DStorageOps& storage);
