#include "tavex/scene/universe/same_thing.h"

#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/universe/lookups.h"

namespace {

// Under names of the same stem the number tells one from the other.
bool IsNamedByEntry(const actor& object, const KnownThing& wanted) {
    const auto stem = [](std::string_view name) { return StripNumberSuffix(std::string(BaseName(name))); };
    const std::string own = stem(object.internalName), other = stem(wanted.name), shown = stem(wanted.shownName);
    return !shown.empty() && own != other && (own == shown || other == shown);
}

// Beside its internal name.
bool FitsOtherwise(const actor& object, const KnownThing& wanted) {
    const ObjectTypeCode kind = ObjectTypeCode(PlainKind(object.typeCode));
    if (wanted.kind && kind != wanted.kind) return false;
    if (kind == kBodyPartType) return true;
    const auto isCalled = [&](const std::string& name) {
        return StripNumberSuffix(object.displayName) == StripNumberSuffix(name);
    };
    return (wanted.shownName.empty() || isCalled(wanted.shownName)) &&
           (wanted.parent.empty() || (object.parent && object.parent->HasBaseName(wanted.parent)));
}

}  // namespace

KnownThing KnownAs(const actor& object) {
    return {.kind = ObjectTypeCode(PlainKind(object.typeCode)),
            .name = object.internalName,
            .shownName = object.displayName,
            .parent = object.parent ? object.parent->internalName : ""};
}

bool IsSameThing(const actor& object, const KnownThing& wanted) {
    return object.HasBaseName(wanted.name) && FitsOtherwise(object, wanted);
}

actor* FindThing(const PointerListOf<actor>& among, const KnownThing& wanted) {
    actor* const same = among.Find([&](const actor* each) { return IsSameThing(*each, wanted); });
    return same ? same : among.Find([&](const actor* each) {
        return each->typeCode != kBodyPartType && IsNamedByEntry(*each, wanted) && FitsOtherwise(*each, wanted);
    });
}

bool IsPosed(const actor& object) {
    return !IsDeformerPart(object) && !IsHair(object);
}
