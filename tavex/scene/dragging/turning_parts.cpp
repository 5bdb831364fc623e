#include "tavex/scene/dragging/turning_parts.h"

#include <algorithm>
#include <cmath>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

Vector3 JointInWorld(const actor& part) {
    return MatrixTransformPoint(part.origin, part.displayMatrix);
}

Vector3 EndInWorld(const actor& part) {
    return MatrixTransformPoint(part.endPoint, part.displayMatrix);
}

// The power keeps a trunk of many small turns from doing the work of an arm.
float Give(const CChannel& dial) {
    if (!dial.clampMin || !dial.clampMax) return 1;
    return std::pow(std::clamp((dial.max - dial.min) / 180, 0.0f, 1.0f), 5.0f);
}

float GreatestGive(actor& part) {
    float greatest = 0;
    for (const CChannel* dial : part.RotationOrder().channels)
        if (dial) greatest = std::max(greatest, Give(*dial));
    return greatest;
}

TurningParts::TurningParts(actor& pulled, actor& top, const Vector3& end) : heldEnd(end) {
    for (actor* part = &pulled; part; part = part == &top ? nullptr : part->parent.Get()) parts.push_back(part);
}

Vector3 TurningParts::End() const {
    return MatrixTransformPoint(heldEnd, Pulled().displayMatrix);
}

float TurningParts::Length() const {
    float length = 0;
    Vector3 end = End();
    for (const actor* part : parts) length += ::Length(end - std::exchange(end, JointInWorld(*part)));
    return length;
}

Pose TurningParts::PresentPose() const {
    Pose pose;
    const Restoring raw(Pulled().scene->rawValues, true);
    for (actor* part : parts)
        for (CChannel* dial : part->RotationOrder().channels)
            if (dial) pose.emplace_back(dial, dial->GetValue());
    return pose;
}

void TurningParts::Take(const Pose& pose) const {
    for (const auto& [dial, value] : pose)
        if (dial) dial->SetValue(value);
    Update();
}

void TurningParts::Update() const {
    Pulled().UpdateDownFrom(Top());
}
