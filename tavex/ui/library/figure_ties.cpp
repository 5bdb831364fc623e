#include "tavex/ui/library/figure_ties.h"

#include <ranges>

#include "tavex/fileformat/internal_names.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/ik_chains.h"
#include "tavex/scene/figure/restoring.h"
#include "tavex/scene/figure/switched_limbs.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"
#include "tavex/ui/dialogs/geometry_choice_dialogs.h"

namespace {

// What carries the body may have changed its size since the old one came there, and that with it. The pose that it
// takes over turns about the centre of the old one.
void HangInSizeOf(actor& old, actor& made) {
    made.SetOriginPoint(old.origin, true);
    made.SetParent(old.parent);
    made.isRigid = old.isRigid;
    Vector3 size = SizeOfHolder(made);
    for (int axis = 0; axis < 3; ++axis)
        if (const CChannel* scale = old.FindChannelById(kScaleXId + axis)) size[axis] *= scale->initValue;
    ActorKeepSize(&made, size);
}

void CarryOn(actor& object, actor& carrier, const Vector3& oldJoint) {
    ActorMoveAtAllKeys(&object, carrier.origin - oldJoint);
    object.SetParent(&carrier, {.joinsFigure = true});
}

// With the pose.
bool IsBrought(const actor& object, const KeptGeometry& kept) {
    return object.IsKindOf(kAnyProp) && (IsDeformerPart(object) ? kept.deformers : kept.props);
}

// As far, too.
void PointLike(actor& object, const actor& old) {
    object.SetPointAtTarget(old.pointAtChannel->target);
    object.pointAtChannel->CopyFrom(old.pointAtChannel);
    object.pointAtChannel->SetTrack(std::make_shared<CKeyTrack>(*old.pointAtChannel->track));
}

// What comes with the pose keeps its name. Things of the new figure that have the same get another.
void LeaveNames(const figure& old, const figure& made, const KeptGeometry& kept) {
    const auto isTaken = [&](const std::string& name) { return old.PartNamed(name) || made.PartNamed(name); };
    for (actor* own : made.actors) {
        const auto takesIts = [&](const actor* each) {
            return IsBrought(*each, kept) && each->HasBaseName(own->internalName);
        };
        if (!own->IsKindOf(kAnyProp) || !old.actors.Find(takesIts)) continue;
        own->SetInternalName(FreeName(own->internalName, isTaken));
        if (const auto* const deformer = dynamic_cast<const CDeformerProp*>(own))
            for (deformerPropChan* strength : deformer->targetChannels)
                if (strength) strength->SetInternalName(own->internalName);  // which is called so, too
    }
}

// What comes with the pose, but not what it hangs on. On a magnet that stays behind it hangs where that did, as when
// somebody deletes it. Where a horse has no finger, the ring keeps its place in the world.
void LeaveLostCarriers(const figure& old, const figure& made, const KeptGeometry& kept) {
    const auto staysBehind = [&](const actor* carrier) {
        return carrier->figure == &old && carrier->IsKindOf(kAnyProp) && !IsBrought(*carrier, kept);
    };
    for (actor* object : std::vector(old.actors.begin(), old.actors.end())) {
        if (!IsBrought(*object, kept) || !object->parent) continue;
        actor* heir = object->parent;
        while (staysBehind(heir) && heir->parent) heir = heir->parent;
        if (heir->typeCode == kBodyPartType && heir->figure == &old && !made.PartNamed(BaseName(heir->internalName)))
            heir = old.scene->rootActor;
        if (heir != object->parent) object->SetParent(heir, {.keepsPlace = true, .joinsFigure = true});
    }
}

void Wear(figure& person, figure& worn) {
    if (worn.canonType != person.canonType) {
        // Scaled unevenly about another centre than the body, it would tear.
        const actor *const body = person.root, *const own = worn.root;
        if (body && own && own->origin != body->origin) FigureCentreBody(&worn);
        worn.NoteCanonType(person.CanonTypeCommand());
    }
    worn.ConformTo(&person);
}

}  // namespace

actor* HolderOf(const actor& part) {
    actor* const holder = part.IsChainGoal() ? part.inkyParent.Get() : part.parent.Get();
    return holder && holder->figure != part.figure ? holder : nullptr;
}

TieEnd::TieEnd(actor& object, const figure& old, const KeptGeometry& kept) {
    if (object.figure != &old) {
        outside = &object;
        return;
    }
    own = KnownAs(object);
    isBrought = IsBrought(object, kept);
    if (isBrought) own = {.kind = own.kind, .name = own.name};  // which it alone has there
}

actor* TieEnd::In(const figure& made) const {
    if (own.name.empty()) return outside;
    if (own.kind == kBodyPartType) return made.PartNamed(BaseName(own.name));
    return FindThing(made.actors, own);
}

HungEnds::HungEnds(figure& old, const KeptGeometry& kept) {
    for (const auto& chain : old.chains) {
        actor* const end = chain->Goal();
        if (!end || !end->nonInkyParent) continue;
        actor *const holder = end->parent, *usual = old.root;
        const bool isOwn = holder->figure == &old;
        if (!chain->IsOn()) {
            usual = end->nonInkyParent;
            const bool isAway = holder != usual && !StaysAtLimb(*end, 0, old.scene->animController->LastFrame());
            if (isAway) usual = old.scene->rootActor;  // no dials hold it there on its limb
        }
        const bool keepsDials = !isOwn && (chain->IsOn() || usual == old.scene->rootActor);
        if (holder == usual || keepsDials) continue;
        ends.push_back({TieEnd(*end, old, kept), TieEnd(*holder, old, kept)});
        end->SetParent(usual, {.keepsPlace = true});
    }
}

void HungEnds::HangAgain(const figure& made) const {
    for (const auto& [limb, holder] : ends) {
        actor *const end = limb.In(made), *const parent = holder.In(made);
        if (end && parent) end->SetParent(parent, {.keepsPlace = true});
    }
}

Pulls::Pulls(const figure& old, const KeptGeometry& kept) {
    if (!kept.deformers) return;
    const auto isOwn = [&](const actor* object) { return object->figure == &old; };
    const auto comes = [&](const actor* object) {
        return isOwn(object) && (!object->IsKindOf(kAnyProp) || IsBrought(*object, kept));
    };
    old.scene->ForEachActor([&](actor* object) {
        auto* const deformer = dynamic_cast<CDeformerProp*>(object);
        if (!deformer) return;
        const TieEnd end(*deformer, old, kept);
        const auto isApart = [&](const actor* other) {
            return other && (isOwn(deformer) ? !comes(other) : isOwn(other));
        };
        if (isApart(deformer->base)) parts.push_back({end, TieEnd(*deformer->base, old, kept)});
        for (CZoneProp* zone : deformer->zones)
            if (isApart(zone)) parts.push_back({end, TieEnd(*zone, old, kept)});
        for (deformerPropChan* strength : std::vector(deformer->targetChannels)) {
            if (!strength || !isApart(strength->owner)) continue;
            actor& target = *strength->owner;
            strength->SetDeformer(nullptr);
            const int32_t place = target.channels.IndexOf(strength);
            target.channels.RemoveAt(place);
            pulls.push_back({end, TieEnd(target, old, kept), std::unique_ptr<deformerPropChan>(strength), place});
        }
    });
}

Pulls::~Pulls() = default;

void Pulls::TieAgain(const figure& made) {
    for (const auto& [puller, baseOrZone] : parts) {
        auto* const deformer = dynamic_cast<CDeformerProp*>(puller.In(made));
        actor* const part = baseOrZone.In(made);
        if (!deformer || !part) continue;
        if (auto* const zone = dynamic_cast<CZoneProp*>(part)) {
            deformer->AddZone(zone);
            continue;
        }
        deformer->base = part;
        part->AddDependent(deformer);
        if (auto* const base = dynamic_cast<baseProp*>(part)) base->deformer = deformer;
    }
    for (auto& [puller, pulled, strength, place] : std::views::reverse(pulls)) {  // each to its place among the others
        auto* const deformer = dynamic_cast<CDeformerProp*>(puller.In(made));
        actor* const target = pulled.In(made);
        if (!deformer || !target) continue;
        deformerPropChan* const channel = strength.release();
        if (channel->owner != target) channel->SetInternalName(FreeChannelName(*target, channel->internalName));
        channel->owner = target;
        channel->SetZoneGeometry(target->geometry);
        target->AddChannel(channel);
        target->channels.MoveTo(channel, place);
        channel->SetDeformer(deformer);
        for (CZoneProp* zone : deformer->zones)
            if (zone) channel->AddZone(zone, 1);
    }
}

TiesToScene::TiesToScene(const figure& old, figure& made, const KeptGeometry& kept) {
    LeaveLostCarriers(old, made, kept);
    LeaveNames(old, made, kept);
    const std::vector<actor*> apart = EndsApart(old);
    for (actor* part : old.actors) {
        actor *const holder = HolderOf(*part), *const own = made.PartNamed(BaseName(part->internalName));
        if (!holder || !own) continue;
        if (own->IsChainGoal()) {
            own->inkyParent = holder;  // once its chain is on
            if (!std::ranges::count(apart, part)) continue;
            made.BakeChain(own->goalOfChain, false);
        }
        part == old.root ? HangInSizeOf(*part, *own) : ActorHangOn(own, holder);
        own->SetParent(holder, {.joinsFigure = true});  // it may belong to the figure of that now
    }

    const auto isLost = [&](const TieEnd& end) { return !end.ComesWithPose() && !end.In(made); };
    std::vector<actor*> onOld;
    made.scene->ForEachActor([&](actor* object) {
        const auto* view = dynamic_cast<const camera*>(object);
        const bool follows = view && view->target;
        if (object->parent && object->parent->figure == &old && object->figure != &old && !follows)
            onOld.push_back(object);

        actor* const target = object->pointAtChannel ? object->pointAtChannel->target.Get() : nullptr;
        if (!target || (object->figure != &old && target->figure != &old)) return;
        const TieEnd pointer(*object, old, kept), aim(*target, old, kept);
        if (isLost(pointer) || isLost(aim)) return;
        // While its aim is still to come, it keeps its dials.
        if (actor* const from = pointer.In(made)) {
            if (from != object) PointLike(*from, *object);
            from->SetPointAtTarget(aim.In(made));
        }
        if (pointer.ComesWithPose() || aim.ComesWithPose()) aims.push_back({pointer, aim});
    });
    for (actor* object : onOld) {
        const TieEnd carrier(*object->parent, old, kept);
        if (isLost(carrier)) continue;
        const Vector3 joint = object->parent->origin;
        if (carrier.ComesWithPose()) {
            carried.push_back({ObjectRef<actor>(object), carrier, joint});
            object->SetParent(made.scene->rootActor);  // with the dials that it has on the prop
        } else {
            CarryOn(*object, *carrier.In(made), joint);
        }
    }
}

void TiesToScene::TieThingsOfPose(const figure& made) const {
    for (const auto& [object, carrier, joint] : carried) {
        actor* const thing = carrier.In(made);
        if (object && thing) CarryOn(*object, *thing, joint);
    }
    for (const auto& [pointer, target] : aims) {
        actor *const from = pointer.In(made), *const to = target.In(made);
        if (from && to) from->SetPointAtTarget(to);
    }
}

Dressing::Dressing(figure& old) : wearer(WearerOf(&old) == &old ? nullptr : WearerOf(&old)), clothes(WornOver(old)) {}

void Dressing::PutOn(figure& made) const {
    if (wearer) Wear(*wearer, made);
    for (figure* worn : clothes) Wear(made, *worn);
}
