#include "tavex/scene/dragging/pointer_drag.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"

// A limb that an IK chain drives goes where its goal goes.
static actor& Leading(actor& held) {
    const inkyChain* chain = held.linkOfChain;
    return chain && chain->IsOn() && chain->Goal() ? *chain->Goal() : held;
}

void PointerDrag::Begin(actor& held, const Vector3& view) {
    // An undo leads back to where the last drag began.
    for (Pulls* each : {&pulls, &before}) std::erase_if(*each, [](const auto& one) { return !one.second.IsAsLeft(); });
    pulls.merge(before);
    before = pulls;
    actor& part = Leading(held);
    pull = &pulls[&part];
    pull->Begin(part, view);
    limb = nullptr;
    if (!pull->HandOrFoot()) return;
    actor& handOrFoot = Leading(*pull->HandOrFoot());
    limb = &pulls[&handOrFoot];
    limb->Begin(handOrFoot, view, pull->IsAsLeft());
}

void PointerDrag::Follow(const Vector3& way, const Vector3& sight) {
    if (!pull || !pull->IsThere()) return;
    pull->Follow(way, sight);
    if (limb)
        if (const Vector3 rest = pull->LeaveToLimb(sight); rest != Vector3{}) limb->Follow(rest, sight);
    pull->Refresh();
    for (PartPull* each : {pull, limb})
        if (each) each->Leave();
}
