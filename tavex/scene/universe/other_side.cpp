#include "tavex/scene/universe/other_side.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/base/vlcore/PublicAPI/windows_and_events.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/zone_partners.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/smooth_scale.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

// ---- Values of single channels ----

namespace {

CChannel* FindByName(actor* object, std::string_view name) {
    CChannel* channel = object->FindChannelByName(name);
    return channel ? channel : object->FindChannelByDisplayName(name);
}

}  // namespace

void ChannelCopyValue(CChannel* source, CChannel* target, float factor) {
    float value = 0;
    {
        const Restoring raw(source->owner->scene->rawValues, true);
        value = source->GetValue();
    }
    target->SetValue(value * factor);
    if (!VLIsAltDown()) return;
    const auto [least, greatest] = std::minmax({source->min * factor, source->max * factor});
    target->SetMin(factor >= 0 ? source->min : least);
    target->SetMax(factor >= 0 ? source->max : greatest);
}

void CUniverse::CopyChannelValue(std::string_view sourceActor, std::string_view sourceChannel,
                                 std::string_view targetActor, std::string_view targetChannel, float factor, int id) {
    actor* from = FindForCurrentFigure(*this, sourceActor);
    actor* to = FindForCurrentFigure(*this, targetActor);
    if (!from || !to) return;

    CChannel* source = FindByName(from, sourceChannel);
    CChannel* target = FindByName(to, targetChannel);
    if (id != -1 && (!source || !target || source->channelId != id || target->channelId != id)) {
        source = from->FindChannelById(id);
        target = to->FindChannelById(id);
    }
    if (!source || !target) return;

    ChannelCopyValue(source, target, factor);
}

void CUniverse::NegateChannel(std::string_view actorName, std::string_view channelName, int id) {
    actor* object = FindForCurrentFigure(*this, actorName);
    if (!object) return;
    CChannel* channel = FindByName(object, channelName);
    if (!channel) channel = object->FindChannelById(id);
    if (channel) channel->SetValue(-channel->GetValue());
}

// ---- The joints of the other side ----

namespace {

Vector3 Mirrored(const Vector3& point) {
    return {-point.x, point.y, point.z};
}

Matrix4 Mirrored(const Matrix4& matrix) {
    Matrix4 mirror, result;
    MatrixScale(-1, 1, 1, mirror);
    MatrixMultiply(mirror, matrix, result);
    MatrixMultiply(result, mirror, result);
    return result;
}

void MirrorSpheres(const CZoneChannel& source, CZoneChannel& target) {
    target.SetSphereMatrices(Mirrored(source.innerSphere.matrix), Mirrored(source.outerSphere.matrix),
                             source.hasSphereMats);
}

void MirrorJoint(const CJointChannel& source, CJointChannel& target, actor* targetActor) {
    if (source.IsTwist()) {
        const float sign = source.Axis() == 0 ? -1 : 1;  // along x the twist runs the other way
        target.startPt = sign * source.startPt;
        target.endPt = sign * source.endPt;
    } else {
        target.center = Mirrored(source.center);
        targetActor->SetOriginPoint(target.center, true);

        const auto [a, b, c, d] = source.GetAngles();
        if (source.Axis() == 0) {
            target.SetAngles(a, b, c, d);
        } else {
            target.SetAngles(180 - d, 180 - c, 180 - b, 180 - a);
        }
        target.TakeBulges(source);
        target.SetJointMult(source.jointMult);
    }
    MirrorSpheres(source, target);
}

void MirrorSmoothScale(const CSmoothScaleChannel& source, CSmoothScaleChannel& target) {
    const auto [a, b, c, d] = source.limits;
    if (target.axis == 0) {
        target.SetLimits(-d, -c, -b, -a);
    } else {
        target.SetLimits(a, b, c, d);
    }
    MirrorSpheres(source, target);
}

// The channels of the same kinds that serve the joints of children are mirrored with those.
CJointChannel* OwnJoint(const actor& object, int id) {
    return dynamic_cast<CJointChannel*>(object.channels.Find([&](const CChannel* channel) {
        const auto* joint = dynamic_cast<const CJointChannel*>(channel);
        return joint && joint->channelId == id && !joint->IsFlipped();
    }));
}

// The neighbours across the joint keep channels of their own for it, with spheres of their own.
void MirrorPartners(const CZoneChannel& source, CZoneChannel& changed, void (*tell)(actor*, CZoneChannel*)) {
    changed.RecalcWeights();
    if (!changed.owner->figure) return;
    for (actor* part : changed.owner->figure->actors) tell(part, &changed);
    const CZoneChannel* across = FindPartner(source);
    CZoneChannel* mirrored = FindPartner(changed);
    if (!across || !mirrored) return;
    MirrorSpheres(*across, *mirrored);
    mirrored->RecalcWeights();
}

}  // namespace

void CUniverse::MirrorJointSetup(std::string_view sourceActor, std::string_view targetActor) {
    actor* from = FindForCurrentFigure(*this, sourceActor);
    actor* to = FindForCurrentFigure(*this, targetActor);
    if (from && to) ActorMirrorJoints(from, to);
}

void ActorMirrorJoints(const actor* from, actor* to) {
    to->SetEndPoint(Mirrored(from->endPoint));
    to->SetOrientation(from->orientation[0], -from->orientation[1], -from->orientation[2], false);

    for (int id = kJointXId; id <= kTwistZId; ++id) {
        auto* source = OwnJoint(*from, id);
        auto* target = OwnJoint(*to, id);
        if (!source || !target) continue;
        MirrorJoint(*source, *target, to);
        MirrorPartners(*source, *target, source->IsTwist() ? SyncZoneFramePartnersInActor : SyncJointPartnersInActor);
    }
    const int count = std::min(from->channels.GetCount(), to->channels.GetCount());
    for (int place = 1; place <= count; ++place) {
        const auto* source = dynamic_cast<CSmoothScaleChannel*>(from->channels.GetAt(place));
        auto* target = dynamic_cast<CSmoothScaleChannel*>(to->channels.GetAt(place));
        if (!source || !target) continue;
        MirrorSmoothScale(*source, *target);
        MirrorPartners(*source, *target, SyncSmoothScalePartnersInActor);
    }
    to->RefreshAfterPose();
}
