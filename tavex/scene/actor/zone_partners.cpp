#include "tavex/scene/actor/zone_partners.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/smooth_scale.h"

namespace {

bool ArePartners(const CZoneChannel& a, const CZoneChannel& b) {
    return a.channelId == b.channelId && a.owner == b.otherActor && b.owner == a.otherActor;
}

// Spheres may limit the joint on one side only: those stay.
void TakeSpheres(CZoneChannel& channel, const CZoneChannel& source) {
    if (source.hasSphereMats) channel.SetSphereMatrices(source.innerSphere.matrix, source.outerSphere.matrix, true);
    channel.RecalcWeights();
}

void SyncJointPartner(CJointChannel& channel, CJointChannel& edited) {
    if (channel.IsTwist()) {
        const actor* side = channel.IsFlipped() ? channel.otherActor : channel.owner;
        if (side != edited.owner) return;
        channel.center = edited.center;
        channel.RecalcWeights();
        return;
    }
    if (!ArePartners(channel, edited)) return;
    channel.center = edited.center;
    const std::array<float, 4> angles = edited.GetAngles();
    channel.SetAngles(angles[0], angles[1], angles[2], angles[3]);
    channel.TakeBulges(edited);
    TakeSpheres(channel, edited);
}

void SyncZoneFramePartner(CJointChannel& channel, CJointChannel& edited) {
    if (!ArePartners(channel, edited)) return;
    channel.center = edited.center;
    channel.startPt = edited.startPt;
    channel.endPt = edited.endPt;
    TakeSpheres(channel, edited);
}

// The partner's ramp goes on where the edited one ends. One of the two works from the other's side.
void SyncSmoothScalePartner(CSmoothScaleChannel& channel, CSmoothScaleChannel& edited) {
    if (!ArePartners(channel, edited)) return;
    if (!channel.IsFlipped() && !edited.IsFlipped()) channel.flags |= kFlippedZone;
    const std::array<float, 4>& limits = edited.limits;
    if (limits[0] == -100 && limits[3] == 100)
        channel.SetLimits(-100, -99, 99, 100);
    else if (limits[0] == -100)
        channel.SetLimits(limits[2], limits[3], 99, 100);
    else
        channel.SetLimits(-100, -99, limits[0], limits[1]);
    TakeSpheres(channel, edited);
}

template <typename Kind>
void ForEachOfKind(actor* object, ObjectTypeCode kind, CZoneChannel* edited, void (*sync)(Kind&, Kind&)) {
    if (!object || !edited || !edited->IsKindOf(kind)) return;
    for (CChannel* channel : object->channels)
        if (channel != edited && channel->IsKindOf(kind))
            sync(static_cast<Kind&>(*channel), static_cast<Kind&>(*edited));
}

}  // namespace

CZoneChannel* FindPartner(const CZoneChannel& channel) {
    if (!channel.otherActor) return nullptr;
    return static_cast<CZoneChannel*>(channel.otherActor->channels.Find([&](const CChannel* other) {
        return other->IsKindOf(kAnyZoneChannel) && ArePartners(static_cast<const CZoneChannel&>(*other), channel);
    }));
}

void SyncJointPartnersInActor(actor* object, CZoneChannel* edited) {
    ForEachOfKind(object, kAnyJointChannel, edited, SyncJointPartner);
}

void SyncZoneFramePartnersInActor(actor* object, CZoneChannel* edited) {
    ForEachOfKind(object, kAnyJointChannel, edited, SyncZoneFramePartner);
}

void SyncSmoothScalePartnersInActor(actor* object, CZoneChannel* edited) {
    ForEachOfKind(object, kAnySmoothScaleChannel, edited, SyncSmoothScalePartner);
}
