// Ties the IK chains of a figure to its actors: who belongs to which chain, solving, and turning solved poses into
// keys.
//
// While a chain is on, its goal hangs under the figure's root and leads; the parts of the chain follow. While it is
// off, the goal hangs on its own parent like any other part.

#include <algorithm>
#include <set>

#include "tavex/base/leaders_first.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/actor/turn_keys.h"
#include "tavex/scene/actor/unlocked.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/kept_keys.h"
#include "tavex/scene/figure/restoring.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/services.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr float kSolveTolerance = 0.0035f;
constexpr int kIsGoal = 1;  // of actor::ikFlags

bool HangsUnderRoot(const actor* goal) {
    return goal->inkyParent && goal->parent == goal->inkyParent;
}

void SetTranslationHidden(actor* part, bool hidden) {
    hidden ? part->HideTranslationChannels() : part->ShowTranslationChannels();
}

// Conforming parts copy their targets, and the others of the garment hang on those. What else hangs there goes along
// when they move: a hand may be where its limb has brought it since.
void UpdateConformingTree(actor* part) {
    const Matrix4 before = part->displayMatrix;
    part->conformingTarget ? part->UpdateFromConformingTarget() : part->UpdatePose();
    const bool hasMoved = part->displayMatrix != before;
    for (actor* child : part->children) {
        if (child->figure == part->figure) {
            child->SetChangedForDisplay(true);
            child->UpdateLocalMatrix();
            UpdateConformingTree(child);
        } else if (hasMoved) {
            child->UpdateTransforms();
        }
    }
}

bool CanBeSolved(const inkyChain& chain) {
    return chain.IsOn() && chain.LinkCount() && chain.Goal() && HangsUnderRoot(chain.Goal());
}

// The limb itself hangs on one of theirs, or its hand or foot does.
bool IsCarriedByOthers(const inkyChain& chain, const std::vector<inkyChain*>& others) {
    const auto isCarriedFrom = [&](const actor* part) {
        for (; part; part = part->parent)
            for (const inkyChain* carrier : {part->linkOfChain.Get(), part->goalOfChain.Get()})
                if (carrier != &chain && std::ranges::count(others, carrier)) return true;
        return false;
    };
    return isCarriedFrom(chain.LinkActor(0)->parent) || isCarriedFrom(chain.Goal()->parent);
}

actor* NextInChain(const inkyChain& chain, int link) {
    return link + 1 < chain.LinkCount() ? chain.LinkActor(link + 1) : chain.Goal();
}

// A link ends where the next one begins, the last one where the goal belongs. Parts between them that are not in the
// chain keep their pose.
Vector3 EndOfLink(actor& link, const actor& next, const actor& goal) {
    actor* const carrier = next.AnatomicalParent();
    const actor* above = carrier;
    while (above && above != &link) above = above->parent;
    if (above && carrier != &link) {
        if (!link.conformingTarget) carrier->UpdateDownFrom(link);
        Matrix4 toLink;
        MatrixInvert(link.worldMatrix, toLink);
        return MatrixTransformPoint(MatrixTransformPoint(next.origin, carrier->displayMatrix), toLink);
    }
    const Vector3& end = above || &next != &goal ? next.origin : link.endPoint;
    return link.origin + MatrixTransformPoint(end, link.scaleMatrix) -
           MatrixTransformPoint(link.origin, link.scaleMatrix);
}

// Brings a goal that was out of reach back to the chain's end. It goes on pointing to where its own end was.
void BringGoalBack(actor* goal, const Vector3& residual) {
    const Vector3 end = MatrixTransformPoint(goal->endPoint, goal->displayMatrix);
    Matrix4 world;
    MatrixTranslateBy(goal->worldMatrix, -residual.x, -residual.y, -residual.z, world);
    goal->SetWorldMatrix(world);

    const Vector3 pivot = MatrixTransformPoint(goal->origin, goal->displayMatrix);
    const Vector3 newEnd = MatrixTransformPoint(goal->endPoint, goal->displayMatrix);
    Matrix4 turn;
    MatrixRotationBetween(newEnd - pivot, end - pivot, turn);
    MatrixTranslateBy(world, -pivot.x, -pivot.y, -pivot.z, world);
    MatrixMultiplyAffine(world, turn, world);
    MatrixTranslateBy(world, pivot.x, pivot.y, pivot.z, world);
    goal->SetWorldMatrix(world);
}

template <typename Visit>
void ForEachPart(const inkyChain& chain, Visit visit) {
    for (int i = 0; i < chain.LinkCount(); ++i) visit(*chain.LinkActor(i));
    if (chain.Goal()) visit(*chain.Goal());
}

// Baking sets keys wherever the figure has some. Where a limb has come to rest they would say nothing, but hold it
// there when it is posed later.
class WithoutKeysOfRest {
  public:
    explicit WithoutKeysOfRest(const inkyChain& chain) {
        ForEachPart(chain, [this](const actor& part) { KeepKeysOf(part, before); });
    }
    WithoutKeysOfRest(const WithoutKeysOfRest&) = delete;
    ~WithoutKeysOfRest() {
        int rest = 0;
        for (const ChannelKeys& each : before)
            if (each.channel) rest = std::max(rest, FirstFrameOfRest(*each.channel->track));
        for (const ChannelKeys& each : before) {
            if (!each.channel) continue;
            CKeyTrack& track = *each.channel->track;
            for (int k = track.KeyCount(); k-- > 0;) {
                const int frame = track.KeyAt(k)->frame;
                if ((frame > rest || rest == 0) && each.track.FindKey(frame) < 0) track.DeleteKeyAtFrame(frame);
            }
        }
    }

  private:
    static int FirstFrameOfRest(const CKeyTrack& track) {
        constexpr float kStill = 1e-4f;
        const auto& keys = track.Keys();
        size_t first = keys.size();
        while (first > 0 && std::abs(keys[first - 1].value - keys.back().value) <= kStill) --first;
        return first > 0 ? keys[first].frame : 0;
    }
    std::vector<ChannelKeys> before;
};

}  // namespace

void inkyChain::SetLinkActor(int index, class actor* part) {
    links[index].actor = part;
}

void inkyChain::SetGoal(class actor* part) {
    goal = part;
}

// ---- Solving ----

void figure::SolveChains() {
    if (!chainsDirty) return;
    if (root && flags & kFigureConforming) UpdateConformingTree(root);

    std::vector<inkyChain*> solved;
    for (const auto& chain : chains)
        if (CanBeSolved(*chain)) solved.push_back(chain.get());
    // Those that carry others along would undo a solve before theirs.
    for (inkyChain* chain : LeadersFirst(solved, IsCarriedByOthers)) SolveChain(chain);
    chainsDirty = false;
}

void figure::SolveChain(inkyChain* chain) {
    if (!CanBeSolved(*chain)) return;

    actor* goal = chain->Goal();
    const bool moved = std::any_of(chain->links.begin(), chain->links.end(),
                                   [](const InkyLink& link) { return link.actor->changedForDisplay; });
    if (!moved && !goal->changedForDisplay) return;
    goal->SetChangedForDisplay(true);

    // Who hangs on a part that another solve leaves where it was needs none.
    std::vector<Matrix4> before;
    ForEachPart(*chain, [&](const actor& part) { before.push_back(part.displayMatrix); });

    // Each solve starts from the pose of the channels: the result depends on it and on the goal, not on earlier solves.
    if (!(flags & kFigureConforming)) {
        for (const InkyLink& link : chain->links) link.actor->UpdatePose();
        goal->UpdatePose();
    }
    for (int i = 0; i < chain->LinkCount(); ++i) {
        actor* part = chain->LinkActor(i);
        const actor& next = *NextInChain(*chain, i);
        chain->SetLinkMatrix(i, part->worldMatrix);
        chain->SetLinkReferenceAngles(i, part->rotationAngles);
        chain->SetLinkStart(i, part->origin);
        chain->SetLinkEnd(i, EndOfLink(*part, next, *goal));
    }
    if (actor* parent = chain->LinkActor(0)->parent) {
        chain->SetLinkFrame(0, parent->worldMatrix);
        parent->SetChangedForDisplay(true);  // its skin follows the first link
    }
    chain->SetGoalMatrix(goal->worldMatrix);
    chain->SetGoalPoint(goal->origin);
    chain->PrepareLinks();
    chain->Solve(kSolveTolerance);

    const auto updateFollowers = [&](actor* part, bool haveToMove) {
        part->UpdateInverseDisplayMatrix();
        for (actor* child : part->children) {
            if (haveToMove && child->linkOfChain != chain) child->UpdateTransforms();
        }
    };
    for (int i = 0; i < chain->LinkCount(); ++i) {
        actor* link = chain->LinkActor(i);
        link->SetWorldMatrix(chain->links[i].matrix);
        link->SetChangedForDisplay(true);
        // To find its end, those between it and the next one have been posed, too.
        const bool hasOthersBetween = NextInChain(*chain, i)->AnatomicalParent() != link;
        updateFollowers(link, hasOthersBetween || link->displayMatrix != before[i]);
    }
    if (chain->outOfReach) BringGoalBack(goal, chain->residual);
    updateFollowers(goal, goal->displayMatrix != before.back());
}

// ---- Members of chains ----

void SetRotationClamping(actor* part, bool on) {
    for (const int id : {kRotateXId, kRotateYId, kRotateZId}) {
        if (CChannel* channel = part->FindChannelById(id)) {
            channel->SetClampMin(on);
            channel->SetClampMax(on);
        }
    }
}

void figure::MakeGoal(inkyChain* chain, actor* part) {
    chain->SetGoal(part);
    part->goalOfChain = chain;
    if (part->linkOfChain == chain) part->linkOfChain = nullptr;
    part->nonInkyParent = part->parent;
    part->inkyParent = part->figure ? part->figure->root : nullptr;
    part->ikFlags |= kIsGoal;
    if (!chain->IsOn()) return;
    SetRotationClamping(part, false);
    if (chain->LinkCount() && part->inkyParent) part->SetParent(part->inkyParent, {.keepsPlace = true});
}

void figure::ReleaseGoal(inkyChain* chain, actor* part) {
    // Where the chain held it counted nothing while that was off, and would tear it away now.
    if (!chain->IsOn() && part->parent != part->inkyParent) {
        for (int axis = 0; axis < 3; ++axis)
            if (CChannel* const channel = part->FindChannelById(kTranslateXId + axis))
                ChannelChangeValues(channel, [](float) { return 0.0f; });
    }
    if (chain->IsOn() && HangsUnderRoot(part) && part->nonInkyParent)
        part->SetParent(part->nonInkyParent, {.keepsPlace = true});
    part->nonInkyParent = part->inkyParent = nullptr;
    part->goalOfChain = nullptr;
    part->ikFlags &= ~kIsGoal;
    SetRotationClamping(part, true);
    if (chain->Goal() == part) chain->SetGoal(nullptr);
}

int figure::FindOrAddLink(inkyChain* chain, actor* part) {
    const int index = chain->FindLink(part);
    if (index >= 0) return index;
    const int added = chain->AddLink(1, part->origin, part->endPoint, nullptr, JointKind::Ball);
    chain->SetLinkActor(added, part);
    return added;
}

void figure::AddToChain(inkyChain* chain, actor* part, bool asGoal) {
    if (!chain || !part || chain->FindLink(part) >= 0 || chain->Goal() == part) return;

    // Two chains would pull a part away from its neighbours.
    for (inkyChain* former : {part->linkOfChain.Get(), part->goalOfChain.Get()}) RemoveFromChain(former, part);

    const auto addLink = [&](actor* linkActor) {
        const int index = FindOrAddLink(chain, linkActor);
        linkActor->linkOfChain = chain;
        if (index > 0) chain->SetLinkParentKeep(index, index - 1, true);
    };
    if (asGoal) {
        if (actor* former = chain->Goal()) {
            ReleaseGoal(chain, former);
            addLink(former);
        }
        MakeGoal(chain, part);
    } else {
        addLink(part);
    }

    // A part follows all that come after it in the chain. Each weighs a fifth of the one before.
    for (int i = 0; i < chain->LinkCount(); ++i) {
        actor* link = chain->LinkActor(i);
        for (int later = i + 1; later < chain->LinkCount(); ++later) chain->LinkActor(later)->AddDependent(link);
        if (link != part) part->AddDependent(link);
        chain->SetLinkWeight(i, std::pow(0.2f, float(i)));
    }
    chainsDirty = true;
    if (scene) scene->sceneFlags |= kActorAdded;
}

void figure::RemoveFromChain(inkyChain* chain, actor* part) {
    if (!chain || !part) return;

    const auto removeLink = [&](actor* linkActor) {
        chain->RemoveLink(chain->FindLink(linkActor));
        linkActor->linkOfChain = nullptr;
    };
    if (chain->FindLink(part) >= 0) removeLink(part);
    if (chain->Goal() == part) {
        ReleaseGoal(chain, part);
        if (chain->LinkCount()) {
            actor* last = chain->LinkActor(chain->LinkCount() - 1);
            removeLink(last);
            MakeGoal(chain, last);
        }
    }
    if (scene) scene->InvalidateCaches();
}

void figure::DeleteInkyChain(inkyChain* chain) {
    const auto place = std::find_if(chains.begin(), chains.end(), [&](auto& own) { return own.get() == chain; });
    if (place == chains.end()) return;

    if (chain->IsOn()) StoreForSwitchedLimb(*this, *chain);
    BakeChain(chain, false);
    // What points to the chain forgets it by itself.
    if (actor* goal = chain->Goal()) ReleaseGoal(chain, goal);
    chains.erase(place);
    if (scene) scene->InvalidateCaches();
}

template <typename Visit>
void figure::ForEachChain(inkyChain* only, Visit visit) {
    for (const auto& chain : chains) {
        if (!only || only == chain.get()) visit(*chain);
    }
}

void figure::AttachInkyGoals(inkyChain* only) {
    ForEachChain(only, [this](inkyChain& chain) {
        actor* goal = chain.Goal();
        if (!goal || !chain.LinkCount()) return;
        if (!goal->inkyParent) goal->inkyParent = root;  // what it was to hang on is deleted
        ActorHangOn(goal, goal->inkyParent);
        SetTranslationHidden(goal, false);
    });
}

void figure::ReleaseInkyGoals(inkyChain* only, bool keepGoal) {
    if (keepGoal) return;
    ForEachChain(only, [](inkyChain& chain) {
        actor* goal = chain.Goal();
        if (!goal || !goal->nonInkyParent) return;
        ActorHangOn(goal, goal->nonInkyParent);
        if (chain.LinkCount() && goal->nonInkyParent == chain.LinkActor(chain.LinkCount() - 1)) {
            SetTranslationHidden(goal, true);
        }
    });
}

void figure::UpdateInkyChannels() {
    for (const auto& chain : chains) {
        if (chain->Goal()) SetRotationClamping(chain->Goal(), !chain->IsOn());
    }
}

// ---- The links' own pose ----

bool inkyChain::LeadsToGoal() const {
    const class actor* part = CanBeSolved(*this) ? goal->nonInkyParent.Get() : nullptr;
    for (int i = LinkCount(); part && i-- > 0; part = part->parent)
        if (part != LinkActor(i)) return false;
    return part;
}

// At the other keys of the goal it stays as it is: each solve starts from it.
void inkyChain::KeepPose() {
    for (const InkyLink& link : links) {
        for (CChannel* channel : link.actor->RotationOrder().channels) {
            if (!channel) continue;
            std::set<int> frames;
            ActorKeyFrames(goal, frames);
            KeyTurnAsShown(*channel, std::vector(frames.begin(), frames.end()));
            for (const int frame : frames) channel->track->AddKeyAtFrame(frame);
        }
        link.actor->Invalidate();
    }
    const Restoring now(baking, true);
    links[0].actor->BakePoseToChannels(true);
}

// Only the legs of the usual build end where feet have been modelled.
void inkyChain::PutGoalAtEnd() {
    constexpr float kNear = 1e-4f;
    const class actor* const link = goal ? goal->nonInkyParent.Get() : nullptr;
    if (!link || !on || links.empty()) return;
    links[0].actor->UpdateTransforms();
    goal->UpdateTransforms();
    const Vector3 way = MatrixTransformPoint(goal->origin, link->displayMatrix) -
                        MatrixTransformPoint(goal->origin, goal->displayMatrix);
    if (Length(way) > kNear) goal->MoveInWorld(way);
}

// ---- Baking ----

void inkyChain::KeyFrameRange(int first, int last) {
    for (const InkyLink& link : links) ActorKeyRange(link.actor, first, last);
    if (goal) ActorKeyRange(goal, first, last);
}

// Calls the step at every key frame of the figure, and of what carries a hand or foot that hangs on something else.
template <typename Step>
void figure::BakeAtKeyFrames(Step step) {
    CAnimController* controller = scene->animController.get();
    const int frameCount = controller->FrameCount();
    std::set<int> frames = {0};
    for (const actor* part : actors) ActorKeyFrames(part, frames);
    for (const auto& chain : chains) {
        const actor* carrier = chain->Goal() ? chain->Goal()->inkyParent.Get() : nullptr;
        for (; carrier && carrier->figure != this; carrier = carrier->parent) ActorKeyFrames(carrier, frames);
    }

    const float frame = controller->CurrentFrame();
    for (const int at : frames) {
        if (at > 0 && (at >= frameCount || !GoesOn(at, frameCount))) break;
        controller->SetCurrentFrame(float(at), false, false);
        step();
    }
    controller->SetCurrentFrame(frame, false, false);
}

// Wherever the figure has a key, the parts of the chain get one. Between keys they would follow those that are already
// baked, which count from another parent.
void figure::PrepareBakeKeys(inkyChain* only) {
    BakeAtKeyFrames([&] {
        ForEachChain(only, [](inkyChain& chain) {
            if (!chain.Goal() || !chain.LinkCount()) return;
            for (const InkyLink& link : chain.links) link.actor->KeyMotionChannelsAtCurrentFrame();
            chain.Goal()->KeyMotionChannelsAtCurrentFrame();
        });
    });
}

// The goal has just changed its parent, so its present angles say nothing about the new ones. These go on from the
// given ones: otherwise it spins between the keys.
void figure::BakeWithGoalFrom(inkyChain* chain, Vector3& angles) {
    actor* goal = chain->Goal();
    if (goal) goal->rotationAngles = angles;
    root->BakePoseToChannels(true);
    if (goal && !Carries(*root, goal)) goal->BakePoseToChannels(true);
    if (goal) angles = goal->rotationAngles;
}

void figure::BakeChain(inkyChain* chain, bool keepGoal) {
    if (!root || !chain || !chain->IsOn()) return;

    Unlocked parts;
    ForEachPart(*chain, [&](actor& part) { parts.Add(part); });
    if (chain->Goal()) ActorHangWithoutStretch(chain->Goal());
    const WithoutKeysOfRest limb(*chain);
    NotifyOwner(cmdWatchCursor);
    chain->baking = true;
    {
        const Restoring batch(gBatchUpdate, true);
        PrepareBakeKeys(chain);
        // The limits are for the angles that the goal gets at its limb, not for those that it has had.
        const auto limitGoal = [chain](bool on) {
            if (chain->Goal()) SetRotationClamping(chain->Goal(), on);
        };
        Vector3 goalAngles;
        BakeAtKeyFrames([&] {
            limitGoal(false);
            scene->UpdateAndSolve();  // a limb may hold this one, too
            ReleaseInkyGoals(chain, keepGoal);
            limitGoal(true);
            goalAngles = goalAngles * (2.0f / 3);  // whole turns would wring the hand; nearer to rest it would spin
            BakeWithGoalFrom(chain, goalAngles);
            AttachInkyGoals(chain);
        });
        ReleaseInkyGoals(chain, keepGoal);
        chain->SetOn(false);
        scene->UpdateFigure(this);
        NotifyOwner(cmdBodyPartMoved);
    }
    chain->baking = false;
}

void figure::BakeChainFromOff(inkyChain* chain, bool keepGoal) {
    if (!root || !chain || chain->IsOn()) return;

    Unlocked parts;
    ForEachPart(*chain, [&](actor& part) { parts.Add(part); });
    const WithoutKeysOfRest limb(*chain);
    NotifyOwner(cmdWatchCursor);
    chain->baking = true;
    {
        const Restoring batch(gBatchUpdate, true);
        PrepareBakeKeys(chain);
        actor* const goal = chain->Goal();
        actor* const holder = goal ? goal->parent.Get() : nullptr;  // from which its keys count until they are baked
        if (goal) SetRotationClamping(goal, false);
        Vector3 goalAngles;
        BakeAtKeyFrames([&] {
            scene->UpdateAndSolve();
            AttachInkyGoals(chain);
            BakeWithGoalFrom(chain, goalAngles);
            if (goal && !keepGoal) ActorHangOn(goal, holder);
        });
        AttachInkyGoals(chain);
        chain->SetOn(true);
        scene->UpdateFigure(this);
        NotifyOwner(cmdBodyPartMoved);
    }
    chain->baking = false;
}

void figure::SwitchLegChainsOn() {
    for (const char* name : {"leftLeg", "rightLeg"}) {
        inkyChain* const leg = FindInkyChain(name);
        if (!leg || leg->IsOn()) continue;
        StoreForSwitchedLimb(*this, *leg);
        BakeChainFromOff(leg, false);
    }
}

void figure::BakeAllChains(bool keepGoal) {
    if (!root) return;
    for (const auto& chain : chains) {
        const bool wasOn = chain->IsOn();
        BakeChain(chain.get(), keepGoal);
        chain->SetOn(wasOn);
    }
}

void figure::BakeAllChainsFromOff(bool keepGoal) {
    if (!root) return;
    for (const auto& chain : chains) {
        if (!chain->IsOn()) continue;
        chain->SetOn(false);
        BakeChainFromOff(chain.get(), keepGoal);
    }
}

int figure::BakeEveryChain() {
    for (const auto& chain : chains) BakeChain(chain.get(), false);
    return int(chains.size());
}

void figure::BakeChainRange(int index, int first, int last) {
    inkyChain* chain = ChainAt(index);
    if (!chain) return;

    NotifyOwner(cmdWatchCursor);
    StoreForSwitchedLimb(*this, *chain);
    chain->KeyFrameRange(first, last);
    chain->IsOn() ? BakeChain(chain, false) : BakeChainFromOff(chain, false);
    NotifyOwner(cmdSceneChanged);
    if (scene) scene->Notify(cmdEvaluateRedraw);
}
