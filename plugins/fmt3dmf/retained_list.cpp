#include "plugins/fmt3dmf/retained_list.h"

#include <cstring>

#include "plugins/kit/suite_acquisition.h"

RetainedObjectList* NewRetainedList() {
    auto* list = MF3DNew<RetainedObjectList>();
    strcpy(list->tag, RetainedObjectList::kTag);
    gSuite3D->RetainImport(list, list->tag);
    return list;
}

void AppendRetained(RetainedObjectList& list, MF3DObjectPtr object) {
    constexpr size_t kFirstCapacity = 32768, kGrowth = 16384;
    if (list.count == list.capacity) {
        const size_t capacity = list.capacity ? list.capacity + kGrowth : kFirstCapacity;
        Check(MF3DResize(&list.items, capacity * sizeof(MF3DObject*)));
        list.capacity = capacity;
    }
    static_cast<MF3DObject**>(list.items)[list.count++] = object.release();
}

const RetainedObjectList* FindRetainedList() {
    void **list = nullptr, **tag = nullptr;
    if (!gRetainsRawObjects || gSuite3D->GetRetainedImport(&list, &tag) || !*tag) return nullptr;
    const bool isOurs = strcmp(static_cast<const char*>(*tag), RetainedObjectList::kTag) == 0;
    return isOurs ? static_cast<const RetainedObjectList*>(*list) : nullptr;
}

void FreeRetainedList(void* block) {
    const auto* list = static_cast<RetainedObjectList*>(block);
    if (!list || !gRetainsRawObjects) return;
    for (MF3DObject* object : list->Objects()) MF3DDisposeObject(object);
    MF3DFree(list->items);
    MF3DFree(block);
}
