#include "tavex/scene/dragging/kept_direction.h"

#include <algorithm>
#include <cmath>

#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

// Who is beyond the limits of the joint may stay there.
void KeptDirection::Begin(actor& goal, actor& link) {
    const Restoring raw(goal.scene->rawValues, true);
    part = &goal;
    limb = &link;
    MatrixInvert(link.worldMatrix, fromLimb);
    const RotationChannels rotations = goal.RotationOrder();
    const Matrix4 toWorld = AffineProduct(goal.inverseOrientationMatrix, goal.worldMatrix);
    Vector3 bend;
    const Matrix4 joint = AffineProduct(AffineProduct(toWorld, fromLimb), goal.orientationMatrix);
    MatrixToAnglesDirect(joint, bend, rotations.order);
    for (size_t i = 0; i < 3; ++i) {
        CChannel* channel = rotations.channels[i];
        rest[i] = {ObjectRef<CChannel>(channel), channel ? channel->GetValue() : 0};
        Vector3 unit;
        unit[i] = 1;
        axes[i].way = Normalized(MatrixTransformDirection(unit, toWorld));
        axes[i].least = channel ? std::min(channel->min - bend[i], 0.0f) : 0;
        axes[i].greatest = channel ? std::max(channel->max - bend[i], 0.0f) : 0;
    }
}

Matrix4 KeptDirection::TurnOfLimb() const {
    return AffineProduct(fromLimb, limb->worldMatrix);
}

Matrix4 KeptDirection::Turn() const {
    const Matrix4 turn = TurnOfLimb();
    Vector3 about;
    float along = -1;
    for (const Axis& axis : axes) {
        const Vector3 turned = MatrixTransformDirection(axis.way, turn);
        about += Cross(axis.way, turned);
        along += Dot(axis.way, turned);
    }
    // Half a turn would bend it as far to one side as to the other. So it gives in before, and nothing leaps.
    const float angle = float(RadiansToDegrees(std::atan2(Length(about), along)));
    const float most = std::min(angle, 180 - angle);
    bool isKept = most == angle;
    Vector3 bend;
    for (const Axis& axis : axes) {
        const float wanted = -most * Dot(Normalized(about), axis.way);
        const float given = std::clamp(wanted, axis.least, axis.greatest);
        isKept &= given == wanted;
        bend += axis.way * given;
    }
    if (isKept) return {};
    Matrix4 bent;
    MatrixRotationAboutAxis(Normalized(bend), Length(bend), bent);
    return AffineProduct(bent, turn);
}

void KeptDirection::Follow() const {
    const Restoring raw(part->scene->rawValues, true);
    for (const auto& [channel, value] : rest)
        if (channel && channel->GetValue() != value) channel->SetValue(value);
    part->UpdateTransforms();  // or the dials would count from where it was before
    Matrix4 back;              // what hangs on the limb has turned with it
    if (part->parent == limb) MatrixInvert(TurnOfLimb(), back);
    if (const Matrix4 turn = AffineProduct(back, Turn()); turn != Matrix4{}) part->TurnInWorld(turn, false);
}
