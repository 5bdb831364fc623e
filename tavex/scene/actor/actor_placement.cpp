// Where the actor stands and what concerns all of its channels at once: another parent, the floor.

#include "tavex/base/arrays.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

bool actor::ForEachChannel32() {
    if (keySummary && gCurrentAnimController) keySummary->TrimToFrameCount(gCurrentAnimController->FrameCount());
    Invalidate();
    return !gMemoryFailed;
}

void actor::ReexpressUnderParent(const Matrix4& parentWorld, const Matrix4& parentScale, bool setScale) {
    Matrix4 fromWorld, place, scaled;
    MatrixInvert(parentWorld, fromWorld);
    MatrixMultiplyAffine(worldMatrix, fromWorld, place);
    MatrixMultiplyAffine(scaleMatrix, place, scaled);
    const auto set = [&](int id, float value) {
        if (CChannel* channel = FindChannelById(id)) channel->SetValue(value);
    };
    if (setScale) {
        const Vector3 scale = MatrixGetScale(WithoutOrientation(scaled));
        for (int axis = 0; axis < 3; ++axis) set(kScaleXId + axis, scale[axis]);
        set(kScaleId, 1);
    }
    const Vector3 joint = JointInWorld();
    SetRotationFromMatrix(WithoutOrientation(place));
    for (int axis = 0; axis < 3; ++axis) set(kTranslateXId + axis, place[12 + axis]);

    // What the rotation about the joint has moved it by goes back into the translation.
    UpdateTransforms();
    Matrix4 fromScale;
    MatrixInvert(parentScale, fromScale);
    const Vector3 wanted = MatrixTransformPoint(MatrixTransformPoint(joint, fromWorld), fromScale);
    const Vector3 error = TranslationFor(MatrixTransformPoint(origin, GetLocalMatrix()) - wanted);
    for (int axis = 0; axis < 3; ++axis)
        if (CChannel* channel = FindChannelById(kTranslateXId + axis))
            channel->SetValue(channel->GetValue() - error[axis]);
}

Vector3 actor::JointInWorld() {
    const Vector3 joint = MatrixTransformPoint(origin, GetLocalMatrix());
    return parent ? MatrixTransformPoint(MatrixTransformPoint(joint, parent->scaleMatrix), parent->worldMatrix) : joint;
}

void actor::MoveInWorld(const Vector3& way) {
    Matrix4 fromWorld;
    if (parent && !MatrixInvert(AffineProduct(parent->scaleMatrix, parent->worldMatrix), fromWorld)) return;
    const Vector3 move = TranslationFor(MatrixTransformDirection(way, fromWorld));
    for (int axis = 0; axis < 3; ++axis)
        if (CChannel* channel = FindChannelById(kTranslateXId + axis))
            channel->SetValue(channel->GetValue() + move[axis]);
}

void actor::SetStatic(bool on) {
    if (on && !IsStatic()) {
        const Restoring raw(scene->rawValues, true);
        for (CChannel* channel : channels) channel->staticValue = channel->GetValue();
    }
    if (keySummary) keySummary->SetStatic(on);
    for (CChannel* channel : channels) channel->track->SetStatic(on);
}

bool actor::IsStatic() const {
    return channels.Find([](const CChannel* channel) { return channel->track && channel->track->IsStatic(); });
}

void actor::SetTranslationHidden(bool hidden) {
    for (int axis = 0; axis < 3; ++axis)
        if (CChannel* channel = FindChannelById(kTranslateXId + axis)) channel->SetHidden(hidden);
}

void actor::DropToFloor(float floorHeight) {
    const BoundingBox box = WorldBounds();
    CChannel* height = FindChannelById(kTranslateYId);
    if (height && !box.IsEmpty()) height->SetValue(height->GetValue() + floorHeight - box.minimum.y);
    UpdateTransforms();
}

actor* actor::HandAncestor() {
    actor* above = parent;
    while (above && !above->HasBaseName("rHand") && !above->HasBaseName("lHand")) above = above->parent;
    return above;
}
