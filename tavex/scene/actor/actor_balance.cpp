// A figure keeps its balance while one of its parts is dragged: every other part shifts or turns a little, so that the
// centre of mass comes back over its reference point. Head and neck go on looking where they looked before.

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"

namespace {

constexpr float kSmallestShift = 0.001f;

// What hangs on these parts is light: it is neither counted nor moved.
bool EndsTheWalk(const actor& part) {
    return part.HasBaseName("head") || part.HasBaseName("lHand") || part.HasBaseName("rHand");
}

// A neck can't: who drags the head turns it.
bool KeepsDirection(const actor& part, const actor& dragged) {
    for (const actor* above = &dragged; above; above = above->parent)
        if (above == &part) return false;
    return part.HasBaseName("head") || part.HasBaseName("neck");
}

Vector3 BoneDirection(const actor& part) {
    return Normalized(MatrixTransformPoint(part.endPoint, part.displayMatrix) -
                      MatrixTransformPoint(part.origin, part.displayMatrix));
}

bool IsOn(const inkyChain* chain) {
    return chain && chain->IsOn();
}

}  // namespace

void actor::SetMassFraction(double total) {
    massFraction = total != 0 ? float(mass / total) : 1;
}

void actor::UpdateMassCentre() {
    massCentre = MatrixTransformPoint(geometryCentre, displayMatrix);
}

void actor::UpdateHeadDirection(const actor& dragged) {
    if (KeepsDirection(*this, dragged)) headDirection = BoneDirection(*this);
}

void actor::AccumulateSubtreeMass() {
    childMass = 0;
    childMassCentre = {};
    for (actor* child : children)
        if (!EndsTheWalk(*child)) child->AccumulateSubtreeMass();
    if (!parent) return;
    parent->childMass += childMass + massFraction;
    parent->childMassCentre += childMassCentre + massCentre * massFraction;
}

void actor::TurnInWorld(const Matrix4& turn, bool keyNow) {
    const Matrix4 frame = ParentFrame();
    Matrix4 local = turn, inverse;
    if (MatrixInvert(frame, inverse)) {
        MatrixMultiplyAffine(frame, turn, local);
        MatrixMultiplyAffine(local, inverse, local);
    }
    ApplyRotationMatrix(local, keyNow, false);
}

bool actor::IsMovedByBalance(const actor& dragged) const {
    return !IsOn(linkOfChain) && !IsOn(goalOfChain) && this != &dragged && parent && parent->parent &&
           !(figure && figure->root == this);
}

// The parts work with the matrices from before the correction; the figure evaluates the scene afterwards. Only a part
// that keeps its direction has to know how the others have turned it.
void actor::CorrectBalance(const actor& dragged) {
    if (!figure) return;
    if (IsMovedByBalance(dragged)) {
        const float weight = massFraction + float(childMass);
        if (weight == 0) return;
        Vector3 shift = figure->referenceCentre - figure->centreOfMass;
        shift.y = 0;
        for (float* component : {&shift.x, &shift.z})
            if (std::abs(*component) < kSmallestShift) *component = 0;

        if (!parent->parent->parent) {
            for (int axis = 0; axis < 3; ++axis)
                if (CChannel* channel = FindChannelById(kTranslateXId + axis))
                    channel->SetValue(channel->GetValue() + shift[axis] * massFraction);
        } else {
            const Vector3 centre = (massCentre * massFraction + childMassCentre) * (1 / weight);
            const Vector3 joint = MatrixTransformPoint(origin, displayMatrix);
            const Vector3 present = Normalized(centre - joint);
            const Vector3 wanted = Normalized(centre + shift * weight - joint);
            constexpr float kTooFar = 0.6f;  // the cosine of a turn that would look odd
            TurnInWorld(Dot(wanted, present) > kTooFar ? RotationTowards(wanted, present, weight) : Matrix4{}, true);
        }
    }
    if (KeepsDirection(*this, dragged)) {
        UpdateDownFrom(*figure->root);
        TurnInWorld(RotationTowards(headDirection, BoneDirection(*this), 1), true);
    }

    if (EndsTheWalk(*this)) return;
    for (actor* child : children)
        if (child->typeCode == kBodyPartType) child->CorrectBalance(dragged);
}
