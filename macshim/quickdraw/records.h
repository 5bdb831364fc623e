// Relocatable records with their initial values.
#pragma once

#include <new>

#include "macshim/memory/memory_manager.h"

template <typename Record>
Record** NewRecord(Size size = sizeof(Record)) {
    const Handle handle = NewHandle(std::max(size, Size(sizeof(Record))));
    return handle ? reinterpret_cast<Record**>((new (*handle) Record, handle)) : nullptr;
}

template <typename Record>
Handle AsHandle(Record** record) {
    return reinterpret_cast<Handle>(record);
}

// Null, and handles that lost their storage, stand for no record.
template <typename Record>
bool HasRecord(Record** record) {
    return record && *record;
}

template <typename Record>
void DisposeRecord(Record**& record) {
    if (record) DisposeHandle(AsHandle(record));
    record = nullptr;
}
