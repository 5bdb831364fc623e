#include "tavex/scene/figure/switched_limbs.h"

#include <algorithm>
#include <set>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/actor/turn_keys.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/universe.h"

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

actor* HomeOf(const actor& end) {
    return end.goalOfChain->IsOn() && end.figure ? end.figure->root : end.nonInkyParent;
}

// Only the posed frames keep what they have now. The carried ones get keys that hold the limb where it was.
void PutBackOthers(std::vector<ChannelKeys>& kept, const std::set<int>& posed, const std::set<int>& carried) {
    std::erase_if(kept, [](const ChannelKeys& before) { return !before.channel || before.track.IsStatic(); });
    std::vector<ChannelKeys> now;
    for (ChannelKeys& before : kept) {
        now.emplace_back(*before.channel);
        before.staticValue = before.channel->staticValue;
        before.PutBack();
    }
    for (const ChannelKeys& before : kept) KeyTurnAsShown(*before.channel, std::vector(carried.begin(), carried.end()));
    for (const ChannelKeys& made : now) {
        CKeyTrack& keys = *made.channel->track;
        if (keys.IsLocked()) continue;
        const CKeyTrack before = keys;
        for (const int frame : carried) keys.SetKey(frame, before.ValueAt(float(frame)));
        for (const int frame : posed) {
            const int index = made.track.FindKey(frame);
            if (index >= 0)
                *keys.KeyAt(keys.SetKey(frame, 0)) = *made.track.KeyAt(index);
            else if (keys.FindKey(frame) >= 0)
                keys.SetKey(frame, made.track.ValueAt(float(frame)));
        }
        keys.MarkSplineDirty();
        ChannelKeys::TellThatReplaced(*made.channel);
    }
}

}  // namespace

std::vector<inkyChain*> ChainsInUse(const figure& person) {
    std::vector<inkyChain*> found;
    for (const auto& chain : person.chains)
        if (chain->IsOn()) found.push_back(chain.get());
    return found;
}

bool HangsOnSomething(const actor& part) {
    const actor* const home = part.goalOfChain ? HomeOf(part) : nullptr;
    return home && part.parent != home && part.parent != part.nonInkyParent;
}

std::vector<actor*> EndsOnSomething(const figure& person) {
    std::vector<actor*> found;
    for (const auto& chain : person.chains)
        if (chain->Goal() && HangsOnSomething(*chain->Goal())) found.push_back(chain->Goal());
    return found;
}

std::vector<actor*> EndsApart(const figure& person) {
    std::vector<actor*> found = EndsOnSomething(person);
    std::erase_if(found, [](const actor* end) { return end->goalOfChain->IsOn(); });
    return found;
}

bool StaysAtLimb(actor& end, int firstFrame, int lastFrame) {
    constexpr float kSamePlace = 0.002f;
    const actor& limb = *end.nonInkyParent;
    CAnimController& time = *end.scene->animController;
    const float present = time.CurrentFrame();
    bool stays = true;
    for (int frame = firstFrame; frame <= lastFrame && stays; ++frame) {
        time.SetCurrentFrame(float(frame), false, false);
        end.scene->UpdateAndSolve();
        const Vector3 joint = MatrixTransformPoint(end.origin, end.displayMatrix);
        stays = Length(joint - MatrixTransformPoint(end.origin, limb.displayMatrix)) < kSamePlace;
    }
    time.SetCurrentFrame(present, false, false);
    end.scene->UpdateAndSolve();
    return stays;
}

SwitchedLimbs::SwitchedLimbs(figure& person, std::vector<inkyChain*> chains, const std::vector<actor*>& ends)
    : person(person), chains(std::move(chains)) {
    for (actor* end : ends) {
        ActorHangWithoutStretch(end);
        this->ends.push_back({end, end->parent, HomeOf(*end)});
        KeepKeysOf(*end, hung);
    }
    for (const inkyChain* chain : this->chains) {
        for (int i = 0; i < chain->LinkCount(); ++i) KeepKeysOf(*chain->LinkActor(i), limbs);
        actor* const end = chain->Goal();
        if (!end || std::ranges::count(this->ends, end, &EndOnOther::end)) continue;
        KeepKeysOf(*end, limbs);
        if (!chain->IsOn()) carriers.emplace_back(end->inkyParent, ObjectRef<actor>(person.root));
    }
    HangEnds();
    SwitchChains();
    if (!limbs.empty() || !hung.empty())
        for (const actor* part : person.actors) KeepKeysOf(*part, switched);
}

void SwitchedLimbs::SwitchChains() {
    for (inkyChain* chain : chains)
        chain->IsOn() ? person.BakeChain(chain, false) : person.BakeChainFromOff(chain, false);
}

void SwitchedLimbs::HangEnds() {
    const Restoring quiet(gBatchUpdate, true);
    for (const auto& [end, holder, home] : ends) {
        const bool goesHome = end->parent == holder;
        end->SetParent(goesHome ? home : holder, {.keepsPlace = true});
        if (goesHome) end->inkyParent = person.root;  // also when its limb is switched on there
    }
}

// Where a limb has no key its new pose counts, too, and takes the end along that has one.
void SwitchedLimbs::AddFramesAtHome(std::set<int>& frames) const {
    for (const auto& [end, holder, home] : ends) {
        std::set<int> keys;
        ActorKeyFrames(end, keys);
        for (const ChannelKeys& before : switched) {
            if (!before.channel || !Carries(*before.channel->owner, home)) continue;
            for (const int frame : keys)
                if (before.track.ValueAt(float(frame)) != before.channel->track->ValueAt(float(frame)))
                    frames.insert(frame);
        }
    }
}

SwitchedLimbs::~SwitchedLimbs() {
    std::set<int> posed, carried;
    for (const ChannelKeys& before : switched)
        if (before.channel) AddChangedFrames(before.track, *before.channel->track, posed);
    for (const inkyChain* chain : chains) {
        if (chain->IsOn() || !chain->LinkCount()) continue;
        const actor* const holder = chain->Goal() ? chain->Goal()->inkyParent.Get() : nullptr;
        for (const actor* part = chain->LinkActor(0)->parent; part && !Carries(*part, holder); part = part->parent)
            ActorKeyFrames(part, carried);
    }
    SwitchChains();
    PutBackOthers(limbs, posed, carried);

    // A motion takes the end along with its limb, which goes another way between its keys than what holds the end.
    if (!ends.empty() && posed.size() > 1) {
        const int first = *posed.begin(), last = *posed.rbegin();
        for (const auto& [end, holder, home] : ends) ActorKeyRange(end, first, last);
        for (int frame = first; frame < last; ++frame) posed.insert(frame);
    }
    AddFramesAtHome(posed);
    HangEnds();
    PutBackOthers(hung, posed, {});
}
