#include "tavex/scene/universe/same_thing.h"

#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/universe/lookups.h"

KnownThing KnownAs(const actor& object) {
    return {.kind = ObjectTypeCode(PlainKind(object.typeCode)),
            .name = object.internalName,
            .shownName = object.displayName,
            .parent = object.parent ? object.parent->internalName : ""};
}

bool IsSameThing(const actor& object, const KnownThing& wanted) {
    const ObjectTypeCode kind = ObjectTypeCode(PlainKind(object.typeCode));
    if (!object.HasBaseName(wanted.name) || (wanted.kind && kind != wanted.kind)) return false;
    if (kind == kBodyPartType) return true;
    const auto isCalled = [&](const std::string& name) {
        return StripNumberSuffix(object.displayName) == StripNumberSuffix(name);
    };
    return (wanted.shownName.empty() || isCalled(wanted.shownName)) &&
           (wanted.parent.empty() || (object.parent && object.parent->HasBaseName(wanted.parent)));
}

bool IsPosed(const actor& object) {
    return !IsDeformerPart(object) && !IsHair(object);
}
