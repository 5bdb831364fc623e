#include "tavex/scene/actor/limbs.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"

static bool IsLimbOf(const actor& part, const actor& child) {
    return child.IsKindOf(kBodyPartType) && child.figure == part.figure;
}

actor* NextInLimb(const actor& part) {
    actor* nearest = nullptr;
    const auto distance = [&](const actor* child) { return Length(child->origin - part.endPoint); };
    for (actor* child : part.children) {
        if (!IsLimbOf(part, *child)) continue;
        if (!nearest || distance(child) < distance(nearest)) nearest = child;
    }
    return nearest;
}

actor* OnlyLimbOf(const actor& part) {
    actor* only = nullptr;
    for (actor* child : part.children) {
        if (!IsLimbOf(part, *child)) continue;
        if (only) return nullptr;
        only = child;
    }
    return only;
}

bool Carries(const actor& part, const actor* other) {
    while (other && other != &part) other = other->parent;
    return other;
}
