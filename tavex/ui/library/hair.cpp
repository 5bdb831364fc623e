#include "tavex/ui/library/hair.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/object_factory.h"

namespace {

// Like clothes, hair bends where the skin does: what hangs below the head stays on the back, wherever the head turns. A
// turn spreads over the whole neck, as the strands are long.
void BendWithNeck(actor& hair, actor& head) {
    const AxisOrder order = hair.RotationOrder().order;
    for (const int axis : {order[2], order[1], order[0]}) {
        for (const int kind : {kJointXId + axis, kTwistXId + axis}) {
            CZoneChannel* const source = head.FindJointChannel(kind);
            auto* const joint = source ? dynamic_cast<CJointChannel*>(source->Clone(&hair)) : nullptr;
            if (!joint) continue;
            hair.AddChannel(joint, true);
            if (joint->IsTwist() && joint->otherActor)
                joint->CalcTwistWeights(hair.geometry, joint->otherActor->origin[axis], joint->endPt);
        }
    }
}

}  // namespace

actor* FindHair(const figure& person) {
    return person.actors.Find([](const actor* part) { return IsHair(*part); });
}

bool HairBeginsAt(const actor& hair, const Vector3& joint) {
    constexpr float kNear = 1e-3f;
    return Length(hair.origin - joint) < kNear;
}

void FitHair(actor& hair, actor& head) {
    while (CChannel* joint = hair.FindChannelOfKind(kAnyZoneChannel)) hair.ChannelRemoved(joint);  // of the old head
    constexpr float kNear = 1e-3f, kFarthest = 0.1f, kSame = 0.01f, kLeast = 0.8f, kMost = 1.25f;
    const Vector3 from = hair.origin, to = head.origin;
    const float size = Length(head.endPoint - to) / std::max(Length(hair.endPoint - from), kNear);
    if (!hair.geometry || Length(to - from) > kFarthest || size < kLeast || size > kMost) return;
    if (Length(to - from) > kNear || std::abs(size - 1) > kSame) {
        for (Vector3& vertex : hair.EditGeometry()->Vertices()) vertex = to + (vertex - from) * size;
        hair.SetEndPoint(head.endPoint);
        hair.SetOriginPoint(to, true);
    }
    if (!hair.FindChannelById(kXOffsetAId)) hair.CreateOffsetChannels(head.origin);
    for (const int id : {kScaleId, kScaleXId, kScaleYId, kScaleZId}) {
        CChannel *const own = hair.FindChannelById(id), *const source = head.FindChannelById(id);
        if (!own || !source) continue;
        while (!own->valueOps.empty()) own->RemoveValueOp(own->valueOps.back().get());  // of the head it was saved on
        std::unique_ptr<CValueOp> factor(NewObject<CValueOp>(kValueOpTimes, hair.scene, hair.listener));
        factor->SetSource(source);
        own->AddValueOp(std::move(factor));
    }
    BendWithNeck(hair, head);
}
