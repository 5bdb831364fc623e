#include "tavex/scene/dragging/pointer_drag.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"

// A limb that an IK chain drives goes where its goal goes.
static actor& Leading(actor& held) {
    const inkyChain* chain = held.linkOfChain;
    return chain && chain->IsOn() && chain->Goal() ? *chain->Goal() : held;
}

void PointerDrag::Begin(actor& held, const Vector3& sight, const std::optional<Vector3>& eye) {
    const Viewer viewer{sight, eye};
    // An undo leads back to where the last drag began.
    for (Pulls* each : {&pulls, &before}) std::erase_if(*each, [](const auto& one) { return !one.second.IsAsLeft(); });
    pulls.merge(before);
    before = pulls;
    actor& part = Leading(held);
    pull = &pulls[&part];
    pull->Begin(part, viewer);
    limb = nullptr;
    if (!pull->HandOrFoot()) return;
    actor& handOrFoot = Leading(*pull->HandOrFoot());
    limb = &pulls[&handOrFoot];
    limb->Begin(handOrFoot, viewer, pull);
}

void PointerDrag::Follow(const Vector3& way, const Vector3& sight, const std::optional<Vector3>& eye) {
    const Viewer viewer{sight, eye};
    if (!pull || !pull->IsThere()) return;
    pull->Follow(way, viewer);
    if (limb)
        if (const Vector3 rest = pull->LeaveToLimb(viewer); rest != Vector3{}) limb->Follow(rest, viewer);
    pull->Refresh();
    for (PartPull* each : {pull, limb})
        if (each) each->Leave();
}
