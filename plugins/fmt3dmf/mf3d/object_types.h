// The table of types: for each its code, its name in the text form, and how its record is handled.
#pragma once

#include "plugins/fmt3dmf/mf3d/objects.h"

struct MF3DTypeEntry {
    MF3DType code = kMF3DObjUnknown;
    std::string_view name;
    MF3DObject* (*make)() = nullptr;
    void (*fields)(MF3DObject& object, MF3DFormatOps& io) = nullptr;  // reads or writes them
    void (*dispose)(MF3DObject* object) = nullptr;
};

const MF3DTypeEntry& MF3DFindTypeByCode(MF3DType code);  // the row of unknown objects when there is no other
MF3DType MF3DFindTypeByName(std::string_view name);      // a custom type goes by its number: "-5"

MF3DObjectPtr MF3DNewObject(MF3DType code);
