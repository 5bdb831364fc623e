// Picking: the scene is drawn once more in the pick mode, into a small clip rectangle under the mouse.
#include "tavex/render/context/drawers.h"

void TVLRenderContext::SetLineParams(intptr_t id, intptr_t tag) {
    drawers->pick.pickId = id;
    drawers->pick.pickTag = tag;
    drawers->lines.pickId = id;
}

void TVLRenderContext::ClearHitList() {
    drawers->pick.hitList.clear();
}

int TVLRenderContext::HitCount() const {
    return int(drawers->pick.hitList.size());
}

std::span<const TVLHit> TVLRenderContext::SortHits(bool sort) {
    std::vector<TVLHit>& hits = drawers->pick.hitList;
    if (sort)
        std::stable_sort(hits.begin(), hits.end(), [](const TVLHit& a, const TVLHit& b) { return a.depth < b.depth; });
    return hits;
}
