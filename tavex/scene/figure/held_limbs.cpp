#include "tavex/scene/figure/held_limbs.h"

#include <algorithm>
#include <set>

#include "tavex/scene/actor/actor.h"

namespace {

void AddFramesOf(const actor& part, std::set<int>& frames) {
    for (const CChannel* channel : part.channels)
        for (const KeyRecord& key : channel->track->Keys()) frames.insert(key.frame);
}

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

HeldLimbs::HeldLimbs(figure& person) : HeldLimbs(person, ChainsInUse(person)) {}

HeldLimbs::HeldLimbs(figure& person, std::vector<inkyChain*> chains) : person(person), chains(std::move(chains)) {
    const auto keep = [](const actor& part, std::vector<Kept>& in) {
        for (CChannel* channel : part.channels) in.push_back({ObjectRef<CChannel>(channel), *channel->track});
    };
    for (const inkyChain* chain : this->chains) {
        for (int i = 0; i < chain->LinkCount(); ++i) keep(*chain->LinkActor(i), held);
        if (chain->Goal()) keep(*chain->Goal(), held);
    }
    for (inkyChain* chain : this->chains) person.BakeChain(chain, false);
    if (!held.empty())
        for (const actor* part : person.actors) keep(*part, plain);
}

HeldLimbs::~HeldLimbs() {
    std::set<int> posed, carried;
    for (const Kept& before : plain)
        if (before.channel) AddChangedFrames(before.track, *before.channel->track, posed);
    for (const inkyChain* chain : chains) {
        const actor* part = chain->LinkCount() ? chain->LinkActor(0)->parent.Get() : nullptr;
        for (; part; part = part->parent) AddFramesOf(*part, carried);
    }
    for (inkyChain* chain : chains) person.BakeChainFromOff(chain, false);

    for (const auto& [channel, before] : held) {
        if (!channel || before.IsLocked() || before.IsStatic()) continue;
        CKeyTrack keys = before;
        for (const int frame : carried) keys.SetKey(frame, before.ValueAt(float(frame)));
        for (const int frame : posed) {
            const int index = channel->track->FindKey(frame);
            if (index >= 0) *keys.KeyAt(keys.SetKey(frame, 0)) = *channel->track->KeyAt(index);
        }
        *channel->track = keys;
        channel->InvalidateSpline();
        channel->cacheFirstFrame = -1;
        channel->owner->MarkChanged();
        channel->owner->Invalidate();
    }
}
