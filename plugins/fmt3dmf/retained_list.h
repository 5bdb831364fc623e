// The objects of an import as they were read, left with the program so that the next export can write them again.
#pragma once

#include "plugins/fmt3dmf/mf3d/objects.h"

struct RetainedObjectList {
    static constexpr char kTag[] = "3dmf ver 1.0";

    void* items = nullptr;
    size_t capacity = 0, count = 0;
    char tag[sizeof kTag] = {};

    std::span<MF3DObject* const> Objects() const { return {static_cast<MF3DObject**>(items), count}; }
};

// Whether the last import was to keep its objects.
inline bool gRetainsRawObjects = false;

// Without memory these two throw.
RetainedObjectList* NewRetainedList();  // the program holds it from now on
void AppendRetained(RetainedObjectList& list, MF3DObjectPtr object);
const RetainedObjectList* FindRetainedList();  // null: the program holds none of this plug-in
void FreeRetainedList(void* list);
