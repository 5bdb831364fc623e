#include "tavex/scene/figure/body_parts.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/universe/lookups.h"

bool IsFigureBodyPart(const actor* object) {
    return object && !object->IsKindOf(kAnyProp) && object->figure && object->figure->root != object;
}

actor* TrunkOf(const figure& person) {
    if (!person.root) return nullptr;
    return person.root->children.Find([&](const actor* part) {
        return part->typeCode == kBodyPartType && part->figure == &person && !part->IsChainGoal();
    });
}

Vector3 CentreOfBody(const figure& person) {
    const actor* const abdomen = person.PartNamed("abdomen");
    return abdomen ? abdomen->origin : Vector3{};
}

// Hair of the library keeps its name in files, whatever the user calls it. Scenes of older versions show the hair of a
// second figure by another such name, "figureHair 1".
bool IsHair(const actor& object) {
    if (!object.IsKindOf(kAnyProp)) return false;
    const std::string shown = DisplayPathFromInternal(StripNumberSuffix(object.displayName));
    return shown == DisplayPathFromInternal("figureHair") ||
           StripNumberSuffix(std::string(BaseName(object.internalName))) == "hair";
}

bool IsHeldFromOutside(const actor& part) {
    return part.parent && IsOutsideBody(part, *part.parent);
}

bool IsOutsideBody(const actor& part, const actor& carrier) {
    return carrier.figure != part.figure || (IsFigureBodyPart(&part) && carrier.IsKindOf(kAnyProp));
}

const actor* HeldPartWith(const actor& part) {
    const actor* const body = part.figure ? part.figure->root.Get() : nullptr;
    for (const actor* above = &part; above && above != body; above = above->parent)
        if (IsHeldFromOutside(*above)) return above;
    return nullptr;
}

bool RestsOnSomething(const actor& part) {
    return part.figure && part.IsChainGoal() && part.parent != part.nonInkyParent && part.parent != part.figure->root;
}

Vector3 SizeOfHolder(const actor& part) {
    if (!IsHeldFromOutside(part)) return {1, 1, 1};
    const actor* const body = part.figure ? part.figure->root.Get() : nullptr;
    Vector3 size = MatrixGetScale(part.ParentFrame());
    const Vector3 own = body && body != &part ? MatrixGetScale(body->GetWorldMatrix()) : Vector3{1, 1, 1};
    for (int axis = 0; axis < 3; ++axis) size[axis] = std::max(size[axis], 1e-6f) / std::max(own[axis], 1e-6f);
    return size;
}
