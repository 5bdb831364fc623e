#include "tavex/scene/figure/switched_limbs.h"

#include <algorithm>
#include <set>

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/universe/scene_editing.h"

namespace {

void AddChangedFrames(const CKeyTrack& before, const CKeyTrack& now, std::set<int>& frames) {
    const auto addMissing = [&](const CKeyTrack& from, const CKeyTrack& in) {
        for (const KeyRecord& key : from.Keys()) {
            const int index = in.FindKey(key.frame);
            if (index < 0 || *in.KeyAt(index) != key) frames.insert(key.frame);
        }
    };
    addMissing(before, now);
    addMissing(now, before);
}

std::vector<inkyChain*> ChainsInUse(const figure& person) {
    std::vector<inkyChain*> found;
    for (const auto& chain : person.chains)
        if (chain->IsOn()) found.push_back(chain.get());
    return found;
}

}  // namespace

SwitchedLimbs::SwitchedLimbs(figure& person) : SwitchedLimbs(person, ChainsInUse(person)) {}

SwitchedLimbs::SwitchedLimbs(figure& person, std::vector<inkyChain*> chains)
    : person(person), chains(std::move(chains)) {
    const auto keep = [](const actor& part, std::vector<Kept>& in) {
        for (CChannel* channel : part.channels) in.push_back({ObjectRef<CChannel>(channel), *channel->track});
    };
    for (const inkyChain* chain : this->chains) {
        for (int i = 0; i < chain->LinkCount(); ++i) keep(*chain->LinkActor(i), limbs);
        if (chain->Goal()) keep(*chain->Goal(), limbs);
    }
    Switch();
    if (!limbs.empty())
        for (const actor* part : person.actors) keep(*part, switched);
}

void SwitchedLimbs::Switch() {
    for (inkyChain* chain : chains)
        chain->IsOn() ? person.BakeChain(chain, false) : person.BakeChainFromOff(chain, false);
}

SwitchedLimbs::~SwitchedLimbs() {
    std::set<int> posed, carried;
    for (const Kept& before : switched)
        if (before.channel) AddChangedFrames(before.track, *before.channel->track, posed);
    for (const inkyChain* chain : chains) {
        if (chain->IsOn() || !chain->LinkCount()) continue;
        const actor* const holder = chain->Goal() ? chain->Goal()->inkyParent.Get() : nullptr;
        for (const actor* part = chain->LinkActor(0)->parent; part && !Carries(*part, holder); part = part->parent)
            ActorKeyFrames(part, carried);
    }
    Switch();

    for (const auto& [channel, before] : limbs) {
        if (!channel || before.IsStatic()) continue;
        CKeyTrack keys = before;
        for (const int frame : carried) keys.SetKey(frame, before.ValueAt(float(frame)));
        for (const int frame : posed) {
            const int index = before.IsLocked() ? -1 : channel->track->FindKey(frame);
            if (index >= 0) *keys.KeyAt(keys.SetKey(frame, 0)) = *channel->track->KeyAt(index);
        }
        *channel->track = keys;
        channel->InvalidateSpline();
        channel->cacheFirstFrame = -1;
        channel->owner->MarkChanged();
        channel->owner->Invalidate();
    }
}
