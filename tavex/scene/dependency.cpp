#include "tavex/scene/scene_listener.h"
#include "tavex/scene/scene_object_types.h"

void CDependency::AddDependent(CDependency* object) {
    if (!dependents.Contains(object)) dependents.Append(object);
    if (!object->providers.Contains(this)) object->providers.Append(this);
}

void CDependency::DropProvider(CDependency* object) {
    providers.Remove(object);
}

void CDependency::DropDependent(CDependency* object) {
    dependents.Remove(object);
    object->providers.Remove(this);
}

// Each end is taken out before the other side is told: whatever that side does, the walk goes on with what is left.
CDependency::~CDependency() {
    while (CDependency* object = dependents.GetFirst()) {
        dependents.RemoveAt(1);
        object->DropProvider(this);
    }
    while (CDependency* object = providers.GetFirst()) {
        providers.RemoveAt(1);
        object->DropDependent(this);
    }
}
int32_t CSceneElement::NotifyOwner(int32_t a, int32_t b) {
    return listener ? listener->OnObject(this, a, b) : 0;
}
