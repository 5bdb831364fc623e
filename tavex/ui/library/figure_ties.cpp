#include "tavex/ui/library/figure_ties.h"

#include "tavex/fileformat/internal_names.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/ik_chains.h"
#include "tavex/scene/figure/restoring.h"
#include "tavex/scene/figure/switched_limbs.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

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

void Wear(figure& person, figure& worn) {
    if (worn.canonType != person.canonType) {
        FigureCentreBody(&worn);
        worn.ApplyCanonType(person.CanonTypeCommand());
    }
    worn.ConformTo(&person);
}

}  // namespace

actor* HolderOf(const actor& part) {
    actor* const holder = part.IsChainGoal() ? part.inkyParent.Get() : part.parent.Get();
    return holder && holder->figure != part.figure ? holder : nullptr;
}

HungEnds::HungEnds(figure& old) {
    for (const auto& chain : old.chains) {
        actor* const end = chain->Goal();
        if (!end || !end->nonInkyParent) continue;
        actor *const holder = end->parent, *const usual = chain->IsOn() ? old.root : end->nonInkyParent;
        const bool isOwn = holder->figure == &old;
        const auto fitsLimb = [&] {
            return !chain->IsOn() && StaysAtLimb(*end, 0, old.scene->animController->LastFrame());
        };
        if (holder == usual || !(isOwn || fitsLimb())) continue;
        ends.push_back({std::string(BaseName(end->internalName)), ObjectRef(isOwn ? nullptr : holder),
                        std::string(isOwn ? BaseName(holder->internalName) : "")});
        end->SetParent(usual, {.keepsPlace = true});
    }
}

void HungEnds::HangAgain(figure& made) const {
    for (const auto& [name, holder, ownHolder] : ends) {
        actor *const end = made.PartNamed(name), *const parent = holder ? holder.Get() : made.PartNamed(ownHolder);
        if (end && parent) end->SetParent(parent, {.keepsPlace = true});
    }
}

actor* TiesOfProps::End::In(const figure& made) const {
    if (object) return object;
    return made.actors.Find([&](const actor* each) { return IsSameThing(*each, prop); });
}

void TiesOfProps::PutOn(const figure& made) const {
    for (const auto& [object, carrier, joint] : carried) {
        actor* const prop = carrier.In(made);
        if (object && prop) CarryOn(*object, *prop, joint);
    }
    for (const auto& [pointer, target] : aims) {
        actor *const from = pointer.In(made), *const to = target.In(made);
        if (from && to) from->SetPointAtTarget(to);
    }
}

TiesOfProps HangInPlaceOf(const figure& old, figure& made, bool takesProps) {
    TiesOfProps later;
    const auto newPart = [&](const actor& part) { return made.PartNamed(BaseName(part.internalName)); };
    const std::vector<actor*> apart = EndsApart(old);
    for (actor* part : old.actors) {
        actor *const holder = HolderOf(*part), *const own = newPart(*part);
        if (!holder || !own) continue;
        if (own->IsChainGoal()) {
            own->inkyParent = holder;  // once its chain is on
            if (!std::ranges::count(apart, part)) continue;
            made.BakeChain(own->goalOfChain, false);
        }
        part == old.root ? HangInSizeOf(*part, *own) : ActorHangOn(own, holder);
        own->SetParent(holder, {.joinsFigure = true});  // it may belong to the figure of that now
    }
    const auto endOf = [&](actor& object) -> TiesOfProps::End {
        if (object.figure != &old) return {ObjectRef<actor>(&object), {}};
        actor* const part = newPart(object);
        const bool comesLater = !part && takesProps && object.IsKindOf(kAnyProp) && !IsDeformerPart(object);
        return {ObjectRef<actor>(part), comesLater ? KnownAs(object) : KnownThing()};
    };

    std::vector<actor*> carried;
    made.scene->ForEachActor([&](actor* object) {
        const auto* view = dynamic_cast<const camera*>(object);
        const bool follows = view && view->target;
        if (object->parent && object->parent->figure == &old && object->figure != &old && !follows)
            carried.push_back(object);

        actor* const target = object->pointAtChannel ? object->pointAtChannel->target.Get() : nullptr;
        if (!target || (object->figure != &old && target->figure != &old)) return;
        const TiesOfProps::End pointer = endOf(*object), aim = endOf(*target);
        if (!pointer.IsKnown() || !aim.IsKnown()) return;
        if (pointer.object) pointer.object->SetPointAtTarget(aim.object);  // or at nothing, and its dials stay
        if (!pointer.object || !aim.object) later.aims.push_back({pointer, aim});
    });
    for (actor* object : carried) {
        const TiesOfProps::End part = endOf(*object->parent);
        if (!part.IsKnown()) continue;
        const Vector3 joint = object->parent->origin;
        if (part.object) {
            CarryOn(*object, *part.object, joint);
        } else {
            later.carried.push_back({ObjectRef<actor>(object), part, joint});
            object->SetParent(made.scene->rootActor);  // with the dials that it has on the prop
        }
    }
    return later;
}

Dressing::Dressing(figure& old) : wearer(WearerOf(&old) == &old ? nullptr : WearerOf(&old)), clothes(WornOver(old)) {}

void Dressing::PutOn(figure& made) const {
    if (wearer) Wear(*wearer, made);
    for (figure* worn : clothes) Wear(made, *worn);
}
