#include "tavex/scene/universe/carried_sizes.h"

#include <cmath>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/worn_sizes.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/restoring.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

static void ChangeSize(CChannel& scale, float factor) {
    ChannelChangeValues(&scale, [&](float value) { return value * factor; });
}

static float MiddleOf(const Vector3& size) {
    return std::max(std::min(size.x, size.y), std::min(std::max(size.x, size.y), size.z));
}

// A person who hangs on something makes up for the size of that by all three axes, so that the middle one tells it.
float SizeForRiders(const actor& carrier) {
    float size = 1;
    for (const actor* each = &carrier; each; each = each->parent) {
        Vector3 axes = {1, 1, 1};
        for (CChannel* channel : each->channels) {
            const uint32_t axis = channel->typeCode - kPropagatingScaleXChannel;
            if (channel->typeCode == kPropagatingScaleChannel) size *= channel->GetValue();
            if (axis < 3 && each->typeCode == kBodyPartType) axes[axis] = channel->GetValue();
        }
        size *= MiddleOf(axes);
    }
    return size;
}

CarrierPlace PlaceForRiders(const actor& carrier) {
    return Upright({carrier.GetWorldMatrix(), carrier.GetScaleMatrix()}, SizeForRiders(carrier));
}

void ActorHangOn(actor* object, actor* parent) {
    const Vector3 before = SizeOfHolder(*object);
    const bool isRigidThere = object->IsRigidOn(parent);
    object->SetParent(parent);
    object->isRigid = isRigidThere;
    ActorKeepSize(object, before);
}

void ActorHangWithoutStretch(actor* object) {
    actor* const holder = object->parent;
    if (object->typeCode != kBodyPartType || object->isRigid || !IsHeldFromOutside(*object)) return;
    if (!IsStretched(holder->GetWorldMatrix())) return;
    const Restoring batch(gBatchUpdate, true);
    for (actor* parent : {object->scene->rootActor.Get(), holder}) object->SetParent(parent, {.keepsPlace = true});
}

void ActorCarryByMiddleAxis(actor* carrier) {
    constexpr float kSame = 1e-4f;
    if (!carrier->IsKindOf(kAnyProp)) return;
    carrier->UpdateDownFrom(*carrier->scene->rootActor);
    const float factor = MiddleOf(MatrixGetScale(carrier->GetWorldMatrix())) / SizeForRiders(*carrier);
    if (std::abs(factor - 1) <= kSame) return;

    for (const int id : {kScaleXId, kScaleYId, kScaleZId, kScaleId}) {
        CChannel* const scale = carrier->FindChannelById(id);
        if (!scale) return;  // as with waves, before anything has changed
        const float change = id == kScaleId ? factor : 1 / factor;
        scale->SetStoredValue(scale->initValue * change);
        ChangeSize(*scale, change);
    }
}

void ActorGrow(actor* object, float factor) {
    CChannel* const scale = factor == 1 ? nullptr : object->FindChannelById(kScaleId);
    if (!scale) return;
    const WornStays worn(*object);
    scale->SetStoredValue(scale->initValue * factor);
    ChangeSize(*scale, factor);
}

bool FollowsSizeOfHolder(actor& part) {
    const CChannel* const width = part.FindChannelById(kScaleXId);
    return width && !width->valueOps.empty();
}

// What a hand holds has the size of all that carries the hand, but not that of the hand's own dials. Limbs that don't
// follow these are as small or large as the holder, with all that hangs on them.
static void ChangeSizeOfHeld(actor& part, float factor) {
    const auto* const own = dynamic_cast<const CScaleChannel*>(part.FindChannelById(kScaleXId));
    if (!own || own->Propagates()) return;
    for (actor* child : part.children) {
        const bool follows = FollowsSizeOfHolder(*child);
        if (!follows && IsFigureBodyPart(child) && !IsHeldFromOutside(*child)) continue;
        if (!follows && IsPlainActor(child)) ActorGrow(child, factor);
        ChangeSizeOfHeld(*child, factor);
    }
}

// By axis, what makes up for another holder.
static Vector3 ChangeForHolder(const actor& object, const Vector3& sizeOfOldHolder) {
    constexpr float kSame = 1e-4f;
    const Vector3 now = SizeOfHolder(object);
    Vector3 change = {1, 1, 1};
    for (int axis = 0; axis < 3; ++axis) {
        const float factor = sizeOfOldHolder[axis] / now[axis];
        if (std::abs(factor - 1) > kSame) change[axis] = factor;
    }
    return change;
}

void ActorKeepSizeOfHeld(actor* object, const Vector3& sizeOfOldHolder) {
    const WornStays worn(*object);
    const Vector3 change = ChangeForHolder(*object, sizeOfOldHolder);
    if (change != Vector3{1, 1, 1}) ChangeSizeOfHeld(*object, std::cbrt(change.x * change.y * change.z));
}

void ActorKeepStoredSize(actor* object, const Vector3& sizeOfOldHolder) {
    const Vector3 change = ChangeForHolder(*object, sizeOfOldHolder);
    const bool isBody = object->figure && object->figure->root == object;
    const Vector3 centre = isBody ? CentreOfStoredPlace(*object) : Vector3{};
    for (int axis = 0; axis < 3; ++axis) {
        const float factor = change[axis];
        if (factor == 1) continue;
        if (CChannel* const scale = object->FindChannelById(kScaleXId + axis))
            scale->SetStoredValue(scale->initValue * factor);
        // A whole figure would sink or float: it grows about its centre.
        CChannel* const place = isBody ? object->FindChannelById(kTranslateXId + axis) : nullptr;
        if (place) place->SetStoredValue((place->initValue + centre[axis]) * factor - centre[axis]);
    }
}

void ActorKeepSize(actor* object, const Vector3& sizeOfOldHolder) {
    const WornStays worn(*object);
    const Vector3 change = ChangeForHolder(*object, sizeOfOldHolder);
    ActorKeepStoredSize(object, sizeOfOldHolder);
    for (int axis = 0; axis < 3; ++axis) {
        CChannel* const scale = object->FindChannelById(kScaleXId + axis);
        if (scale && change[axis] != 1) ChangeSize(*scale, change[axis]);
    }
    ActorKeepSizeOfHeld(object, sizeOfOldHolder);
}

static Vector3 SeatOf(const actor& rider) {
    const actor* const hip = TrunkOf(*rider.figure);
    Matrix4 toCarrier;
    if (!hip || !MatrixInvert(rider.parent->displayMatrix, toCarrier)) return {};
    return MatrixTransformPoint(MatrixTransformPoint(hip->origin, hip->displayMatrix), toCarrier) -
           rider.parent->origin;
}

CarriedOthers::CarriedOthers(const figure& holder) {
    if (!holder.scene) return;
    holder.scene->ForEachActor([&](actor* object) {
        if (!object->figure || object->figure == &holder || !object->parent || object->parent->figure != &holder)
            return;
        const bool isRider = object->figure->root == object;
        if (isRider || object->IsChainGoal())
            carried.push_back({object, SizeOfHolder(*object), isRider ? SeatOf(*object) : Vector3{}});
    });
}

void CarriedOthers::KeepSizeOn(const figure& holder) const {
    for (const auto& [part, sizeOfHolder, seat] : carried) {
        if (!part->parent || part->parent->figure != &holder) continue;
        ActorKeepSize(part, sizeOfHolder);
        if (part->IsChainGoal()) continue;
        part->UpdateTransforms();
        ActorMoveAtAllKeys(part, part->TranslationFor(seat - SeatOf(*part)));
    }
}
