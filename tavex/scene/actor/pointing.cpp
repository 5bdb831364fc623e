#include "tavex/scene/actor/pointing.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel_kinds.h"

void ActorKeepAim(actor* object) {
    if (object->pointAtChannel && object->pointAtChannel->target)
        object->SetParent(object->parent, {.keepsPlace = true});
}

void ActorStopPointing(actor* object) {
    if (!object->IsKindOf(kBodyPartType)) ActorKeepAim(object);
    object->SetPointAtTarget(nullptr);
}
