// Where the actor stands and what concerns all of its channels at once: another parent, the floor.

#include <limits>
#include <optional>
#include <set>

#include "tavex/base/arrays.h"
#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/turn_keys.h"
#include "tavex/scene/actor/unlocked.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/worn_sizes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/scene_editing.h"
#include "tavex/scene/universe/universe.h"

namespace {

using Axes = std::array<Vector3, 3>;  // where the three axes of an actor point, as long as they are

Axes AxesOf(const Matrix4& matrix) {
    return {Vector3{matrix[0], matrix[1], matrix[2]},
            {matrix[4], matrix[5], matrix[6]},
            {matrix[8], matrix[9], matrix[10]}};
}

// The turned axes along which a matrix stretches, as near to the present ones as there are. In degrees.
Vector3 AxesOfStretch(const Matrix4& matrix) {
    Matrix4 turn;
    Axes axes = AxesOf(turn), stretched = AxesOf(matrix);
    constexpr int kRounds = 10;  // each pair is set upright in its plane, which tips the others a little again
    for (int round = 0; round < kRounds; ++round) {
        for (const auto& [a, b] : {std::pair(0, 1), std::pair(1, 2), std::pair(2, 0)}) {
            const float lean = 2 * Dot(stretched[a], stretched[b]);
            const float longer = Dot(stretched[a], stretched[a]) - Dot(stretched[b], stretched[b]);
            if (lean == 0) continue;
            const float angle = std::atan(lean / longer) / 2;
            for (Axes* each : {&axes, &stretched}) {
                const Vector3 first = (*each)[a], second = (*each)[b];
                (*each)[a] = first * std::cos(angle) + second * std::sin(angle);
                (*each)[b] = second * std::cos(angle) - first * std::sin(angle);
            }
        }
    }
    for (int axis = 0; axis < 3; ++axis)
        for (int k = 0; k < 3; ++k) turn[4 * axis + k] = axes[axis][k];
    Vector3 degrees;
    MatrixToAnglesDirect(turn, degrees, {0, 1, 2});
    return degrees;
}

bool AreSkewed(const Axes& axes) {
    constexpr float kRightAngle = 1e-3f;
    const auto leans = [&](int a, int b) {
        return std::abs(Dot(axes[a], axes[b])) > kRightAngle * Length(axes[a]) * Length(axes[b]);
    };
    return leans(0, 1) || leans(1, 2) || leans(2, 0);
}

// A turn that is none yet: the first axis keeps its direction, the second comes as near to its own as it can.
Axes UprightFrom(const Axes& axes, int first, int second) {
    Axes turn;
    turn[first] = Normalized(axes[first]);
    turn[second] = Normalized(axes[second] - turn[first] * Dot(turn[first], axes[second]));
    const Vector3 across = Cross(turn[first], turn[second]);
    turn[3 - first - second] = second == (first + 1) % 3 ? across : -across;
    return turn;
}

// Of these turns the one after which the axes point most nearly where they did in the world. They count by their
// weights.
Axes NearestTurn(const Axes& axes, const Matrix4& toWorld, const Vector3& weights) {
    const auto inWorld = [&](const Vector3& axis) { return Normalized(MatrixTransformDirection(axis, toWorld)); };
    Axes nearest = axes;
    float least = std::numeric_limits<float>::max();
    for (int first = 0; first < 3; ++first) {
        for (const int second : {(first + 1) % 3, (first + 2) % 3}) {
            const Axes turn = UprightFrom(axes, first, second);
            float error = 0;
            for (int axis = 0; axis < 3; ++axis)
                error += weights[axis] * (1 - Dot(inWorld(turn[axis]), inWorld(axes[axis])));
            if (error < least) least = error, nearest = turn;
        }
    }
    return nearest;
}

// Under a parent that is stretched across an actor its dials hold its place only along the axes of that stretch. The
// joints of a body part lie in its own axes: these stay.
Vector3 OrientationUnder(const Matrix4& parentWorld, actor& object) {
    if (object.IsKindOf(kLightType)) return {};  // only the way that it shines counts
    Matrix4 fromWorld;
    if (object.FindChannelOfKind(kAnyZoneChannel) || !MatrixInvert(parentWorld, fromWorld)) return object.orientation;
    const Matrix4 place = AffineProduct(object.worldMatrix, fromWorld);
    const bool wasStretched = AreSkewed(AxesOf(object.localMatrix)), isStretched = AreSkewed(AxesOf(place));
    if (!isStretched) return wasStretched ? Vector3{} : object.orientation;
    const Matrix4 inOwnAxes =
        AffineProduct(AffineProduct(object.inverseOrientationMatrix, place), object.orientationMatrix);
    return AreSkewed(AxesOf(inOwnAxes)) ? AxesOfStretch(place) : object.orientation;
}

// Whether one has moved for the other between the first frame and the current one. Null is the scene.
bool HaveMovedApart(const actor* a, const actor* b, CAnimController& time) {
    const float frame = time.CurrentFrame();
    CUniverse* const scene = a ? a->scene : b ? b->scene : nullptr;
    if (frame <= 0 || !scene) return false;
    const auto placeOfOther = [&] {
        Matrix4 fromA;
        if (a) MatrixInvert(a->GetWorldMatrix(), fromA);
        return b ? AffineProduct(b->GetWorldMatrix(), fromA) : fromA;
    };
    const Matrix4 now = placeOfOther();
    time.SetCurrentFrame(0, false, false);
    scene->UpdateAndSolve();
    const Matrix4 first = placeOfOther();
    time.SetCurrentFrame(frame, false, false);
    constexpr float kSame = 1e-5f;
    for (int i = 0; i < 16; ++i)
        if (std::abs(now[i] - first[i]) > kSame) return true;
    return false;
}

}  // namespace

bool actor::ForEachChannel32() {
    if (keySummary && gCurrentAnimController) keySummary->TrimToFrameCount(gCurrentAnimController->FrameCount());
    Invalidate();
    return !gMemoryFailed;
}

// At every frame where one channel has a key all of them get one, first with their present values: then changing one
// frame leaves the others alone.
void actor::KeepWorldUnder(actor* newParent) {
    const WornStays worn(*this);
    Unlocked values;
    values.Add(*this);
    // A camera that follows a part of a figure counts from its joint, not from its axes.
    auto* const view = dynamic_cast<camera*>(this);
    const ObjectRef<actor> followed(view ? PartToFollow(*view, newParent) : nullptr);
    const Vector3 axesBefore = orientation;
    const bool isResized = newParent != parent;  // and not only turned, as when it stops pointing at something
    std::optional<Vector3> axes;
    const auto turnAxes = [&](const Vector3& angles) {
        if (angles != orientation) SetOrientation(angles.x, angles.y, angles.z, true);
    };
    const auto reexpress = [&] {
        const Matrix4 identity;
        if (!view) {
            if (!axes) axes = OrientationUnder(newParent ? newParent->worldMatrix : identity, *this);
            turnAxes(*axes);
            return ReexpressUnderParent(newParent ? newParent->worldMatrix : identity,
                                        newParent ? newParent->scaleMatrix : identity, isResized);
        }
        const Restoring target(view->target, followed);
        ReexpressUnderParent(newParent && !followed ? view->FrameUnder(*newParent) : identity, identity, isResized);
    };
    CAnimController* controller = gCurrentAnimController;
    if (!controller) return reexpress();

    const float frameBefore = controller->CurrentFrame();
    std::set<int> frames = {0};
    ActorKeyFrames(this, frames);
    // It stays where the user sees it now, too. What is not animated has no other place.
    if (IsStatic())
        frames = {int(frameBefore)};
    else if (HaveMovedApart(parent, newParent, *controller) ||
             (PointingShare() > 0 && HaveMovedApart(parent, pointAtChannel->target, *controller)))
        frames.insert(int(frameBefore));
    for (CChannel* channel : channels) {
        KeyTurnAsShown(*channel, std::vector(frames.begin(), frames.end()));
        const CKeyTrack before = *channel->track;  // each new key bends the curve between the others
        for (const int frame : frames) channel->track->SetKey(frame, before.ValueAt(float(frame)));
    }

    Vector3 angles;
    for (const int frame : frames) {
        turnAxes(axesBefore);  // in which this key was set
        controller->SetCurrentFrame(float(frame), false, false);
        if (scene) scene->UpdateAndSolve();      // a hand may not reach where its keys want it
        if (frame > 0) rotationAngles = angles;  // they go on from the key before, or it would spin between the two
        reexpress();
        angles = rotationAngles;
    }
    RotationTrack();
    controller->SetCurrentFrame(frameBefore, false, false);
}

void actor::ReexpressUnderParent(const Matrix4& parentWorld, const Matrix4& parentScale, bool setScale) {
    Matrix4 fromWorld, place, scaled;
    MatrixInvert(parentWorld, fromWorld);
    MatrixMultiplyAffine(worldMatrix, fromWorld, place);
    MatrixMultiplyAffine(scaleMatrix, place, scaled);
    const auto set = [&](int id, float value) {
        if (CChannel* channel = FindChannelById(id)) channel->SetValue(value);
    };
    Matrix4 turn = WithoutOrientation(place);
    Vector3 scale = MatrixGetScale(WithoutOrientation(scaled));

    // The dials would still have to hold a skew when the actor turns from key to key, or is a body part. Only that is
    // given up: each axis stays as long as it is in the world.
    if (const Axes axes = AxesOf(turn); AreSkewed(axes)) {
        const Matrix4 toWorld =
            flags & kActorOriented ? AffineProduct(inverseOrientationMatrix, parentWorld) : parentWorld;
        const auto lengthInWorld = [&](const Vector3& axis) { return Length(MatrixTransformDirection(axis, toWorld)); };
        const Vector3 present = MatrixGetScale(WithoutOrientation(AffineProduct(scaleMatrix, localMatrix)));
        const bool looksAlongZ = IsKindOf(kLightType) || IsKindOf(kCameraType);
        const Axes before = AxesOf(WithoutOrientation(scaled));
        const Axes after = looksAlongZ ? UprightFrom(axes, 2, 1) : NearestTurn(axes, toWorld, present);
        for (int axis = 0; axis < 3; ++axis) {
            scale[axis] = lengthInWorld(before[axis]) / std::max(lengthInWorld(after[axis]), 1e-6f);
            for (int k = 0; k < 3; ++k) turn[4 * axis + k] = after[axis][k];
        }
    }
    if (setScale) {
        float common = 1;  // of the axes that have no dial of their own, as with waves
        for (int axis = 0; axis < 3; ++axis)
            if (!FindChannelById(kScaleXId + axis)) common = scale[axis];
        for (int axis = 0; axis < 3; ++axis) set(kScaleXId + axis, scale[axis] / common);
        set(kScaleId, common);
    }
    const Vector3 joint = JointInWorld();
    SetRotationFromMatrix(turn);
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
    if (IsKindOf(kCameraType)) return MatrixTransformPoint(origin, worldMatrix);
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

// The point about which an object turns has one place for all frames.
static bool CanMove(const CChannel& channel) {
    return channel.track && (channel.channelId < kXOffsetAId || channel.channelId > kZOffsetBId);
}

void actor::SetStatic(bool on) {
    if (on && !IsStatic()) {
        const Restoring raw(scene->rawValues, true);
        for (CChannel* channel : channels) channel->staticValue = channel->GetValue();
    }
    if (keySummary) keySummary->SetStatic(on);
    for (CChannel* channel : channels)
        if (CanMove(*channel)) channel->track->SetStatic(on);
}

bool actor::IsStatic() const {
    return channels.Find([](const CChannel* channel) { return CanMove(*channel) && channel->track->IsStatic(); });
}

void actor::SetTranslationHidden(bool hidden) {
    for (int axis = 0; axis < 3; ++axis)
        if (CChannel* channel = FindChannelById(kTranslateXId + axis)) channel->SetHidden(hidden);
}

void actor::DropToFloor(float floorHeight) {
    const BoundingBox box = WorldBounds();
    if (!box.IsEmpty()) MoveInWorld({0, floorHeight - box.minimum.y, 0});
    UpdateTransforms();
}

// Of the same figure: what it hangs on may be the hand of another.
actor* actor::HandAncestor() {
    const class figure* owner = figure;
    for (actor* above = parent; above; above = above->parent) {
        if (!owner) owner = above->figure;  // of a prop that is held
        if (above->figure != owner) return nullptr;
        if (above->HasBaseName("rHand") || above->HasBaseName("lHand")) return above;
    }
    return nullptr;
}
