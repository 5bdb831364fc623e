// Where the actor stands and what concerns all of its channels at once: another parent, the floor.

#include <limits>
#include <optional>
#include <set>

#include "tavex/base/arrays.h"
#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/actor/turn_keys.h"
#include "tavex/scene/actor/unlocked.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/worn_sizes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/restoring.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

namespace {

// Under a parent that is stretched across an actor its dials hold its place only along the axes of that stretch. The
// joints of a body part lie in its own axes: these stay.
Vector3 OrientationUnder(const Matrix4& parentWorld, actor& object) {
    if (object.IsKindOf(kLightType)) return {};  // only the way that it shines counts
    if (object.FindChannelOfKind(kAnyZoneChannel)) return object.orientation;
    const Matrix4& place = object.displayMatrix;
    const bool wasTurnedForThat = !AreHeld({}, object.localMatrix, {}), needsNone = AreHeld(parentWorld, place, {});
    const bool isHeld = AreHeld(parentWorld, place, {object.orientationMatrix, object.inverseOrientationMatrix});
    if (isHeld && !(needsNone && wasTurnedForThat)) return object.orientation;
    return needsNone ? Vector3{} : AxesThatHold(parentWorld, place);
}

// A key between others bends the curves around it. It goes where these hold the same place without it. A hand or foot
// that is still on its limb shows no translation: there the values count, too.
void LeaveOutNeedlessKey(actor& object, int currentFrame) {
    const auto areNear = [](const auto& a, const auto& b) {
        constexpr float kSame = 1e-4f;
        return std::ranges::equal(a, b, [](float x, float y) { return std::abs(x - y) < kSame; });
    };
    const auto valuesNow = [&] {
        std::vector<float> values;
        for (const CChannel* channel : object.channels) values.push_back(channel->track->ValueAt(float(currentFrame)));
        return values;
    };
    object.UpdateLocalMatrix();
    const Matrix4 place = object.localMatrix, size = object.scaleMatrix;
    const std::vector<float> values = valuesNow();
    object.DeleteKeysAtCurrentFrame(true);
    object.UpdateLocalMatrix();
    const bool hasSameDials = !object.IsChainGoal() || areNear(valuesNow(), values);
    if (hasSameDials && areNear(object.localMatrix.m, place.m) && areNear(object.scaleMatrix.m, size.m)) return;
    auto value = values.begin();
    for (CChannel* channel : object.channels) channel->track->SetKey(currentFrame, *value++);
    object.RotationTrack();
}

// Whether its place follows from the dials of all that carries it, and from nothing that happens elsewhere.
bool StandsByDials(actor* object) {
    const auto isOn = [](const inkyChain* chain) { return chain && chain->IsOn(); };
    for (; object; object = object->parent) {
        const bool conforms = object->conformingTarget || (object->figure && object->figure->flags & kFigureConforming);
        const bool isAimed = object->pointAtChannel && object->pointAtChannel->target;
        if (conforms || isAimed || isOn(object->linkOfChain) || isOn(object->goalOfChain)) return false;
        if (object->IsKindOf(kCameraType) || object->FindChannelOfKind(kDeformerPropChannel)) return false;
    }
    return true;
}

bool CarriesRiders(const actor& object) {
    return object.children.Find(
        [](const actor* child) { return (child->isRigid && !child->IsKindOf(kCameraType)) || CarriesRiders(*child); });
}

// They have their size from that dial. The single axes make up for it.
void GiveScale(actor& object, float value) {
    CChannel* const scale = object.FindChannelById(kScaleId);
    if (!scale) return;
    const float factor = value / scale->GetValue();
    for (const int id : {kScaleXId, kScaleYId, kScaleZId}) {
        CChannel* const axis = object.FindChannelById(id);
        if (!axis) return;  // as with waves, which have none of the first
        axis->SetValue(axis->GetValue() / factor);
    }
    scale->SetValue(value);
}

}  // namespace

bool TurnsAcrossStretch(actor& object, const actor* carrier) {
    CAnimController* const controller = gCurrentAnimController;
    if (!object.scene || object.typeCode != kPropType || !carrier || !carrier->IsKindOf(kAnyProp) || !controller)
        return false;
    std::set<int> frames;
    ActorKeyFrames(&object, frames);

    std::vector<Matrix4> places;  // at the keys and halfway between them
    const float frameBefore = controller->CurrentFrame();
    const auto goTo = [&](float frame) {
        controller->SetCurrentFrame(frame, false, false);
        object.UpdateTransforms();
    };
    for (auto frame = frames.rbegin(); frame != frames.rend(); ++frame) {
        if (!places.empty()) goTo(float(*std::prev(frame) + *frame) / 2), places.push_back(object.displayMatrix);
        goTo(float(*frame)), places.push_back(object.displayMatrix);
    }
    const Vector3 axesBefore = object.orientation, axes = OrientationUnder(carrier->worldMatrix, object);
    object.SetOrientation(axes.x, axes.y, axes.z, true);
    const DialAxes there = {object.orientationMatrix, object.inverseOrientationMatrix};
    object.SetOrientation(axesBefore.x, axesBefore.y, axesBefore.z, true);
    goTo(frameBefore);
    const auto isHeld = [&](const Matrix4& place) { return AreHeld(carrier->worldMatrix, place, there); };
    bool areHeld = !IsStretched(carrier->worldMatrix) || std::ranges::all_of(places, isHeld);
    if (areHeld) WithStoredPose(object, [&] { areHeld = isHeld(object.displayMatrix); });
    return !areHeld;
}

bool actor::ForEachChannel32() {
    if (keySummary && gCurrentAnimController) keySummary->TrimToFrameCount(gCurrentAnimController->FrameCount());
    Invalidate();
    return !gMemoryFailed;
}

// At every frame where one channel has a key all of them get one, first with their present values: then changing one
// frame leaves the others alone.
void actor::KeepWorldUnder(actor* newParent, bool isRigidThere) {
    const WornStays worn(*this);
    Unlocked values;
    values.Add(*this);
    // A camera that follows a part of a figure counts from its joint, not from its axes.
    auto* const view = dynamic_cast<camera*>(this);
    const ObjectRef<actor> followed(view ? PartToFollow(*view, newParent) : nullptr);
    const Vector3 axesBefore = orientation;
    const bool isResized = newParent != parent;  // and not only turned, as when it stops pointing at something
    const bool carriesRiders = isResized && IsKindOf(kAnyProp) && CarriesRiders(*this);
    std::optional<Vector3> axes;
    const auto turnAxes = [&](const Vector3& angles) {
        if (angles != orientation) SetOrientation(angles.x, angles.y, angles.z, true);
    };
    const auto reexpress = [&] {
        const Restoring limits(gUseLimits, gUseLimits && !IsChainGoal());  // they don't count from the new parent
        const Matrix4 identity;
        if (!view) {
            if (IsChainGoal() && newParent != nonInkyParent) UpdatePose();  // where its limb may not reach
            CarrierPlace there;
            if (newParent) there = {newParent->worldMatrix, newParent->scaleMatrix};
            if (isRigidThere) there = PlaceForRiders(*newParent);
            if (!axes) axes = OrientationUnder(there.world, *this);
            turnAxes(*axes);
            const float sizeForRiders = SizeForRiders(*this);
            ReexpressUnderParent(there.world, there.joints, isResized);
            if (carriesRiders) GiveScale(*this, sizeForRiders / (newParent ? SizeForRiders(*newParent) : 1));
            return;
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
    if (IsStatic()) frames.clear();
    const bool isBetweenKeys = frames.insert(int(frameBefore)).second && !IsStatic();
    for (CChannel* channel : channels) {
        KeyTurnAsShown(*channel, std::vector(frames.begin(), frames.end()));
        const CKeyTrack before = *channel->track;  // each new key bends the curve between the others
        for (const int frame : frames) channel->track->SetKey(frame, before.ValueAt(float(frame)));
    }

    // They go on from the key before, or it would spin between the two. A hand that returns to its arm is not turned
    // over there, whatever its angles were elsewhere.
    Vector3 angles;
    const bool returnsToLimb = isResized && IsChainGoal() && newParent == nonInkyParent;
    const bool standByDials = StandsByDials(this) && StandsByDials(newParent);
    const auto update = [&](int frame) {
        // A hand may not reach where its keys want it. In the end all stands at the same frame.
        if (!standByDials || frame == *frames.rbegin()) return scene->UpdateAndSolve();
        UpdateDownFrom(*scene->rootActor);
        if (newParent) newParent->UpdateDownFrom(*scene->rootActor);
    };
    for (const int frame : frames) {
        turnAxes(axesBefore);  // in which this key was set
        controller->SetCurrentFrame(float(frame), false, false);
        if (scene) update(frame);
        if (frame > 0 || returnsToLimb) rotationAngles = angles;
        reexpress();
        angles = rotationAngles;
    }
    RotationTrack();
    controller->SetCurrentFrame(frameBefore, false, false);
    if (isBetweenKeys) LeaveOutNeedlessKey(*this, int(frameBefore));
    if (!isResized || (view && FollowsParts(*view))) return;  // what such a camera returns to counts from any part

    const Vector3 axesThere = orientation;
    turnAxes(axesBefore);
    StoreUnder(*this, newParent, isRigidThere, [&] {
        CChannel* const scale = typeCode == kBodyPartType ? FindChannelById(kScaleId) : nullptr;
        const float height = scale ? scale->GetValue() : 1;  // as Figure Height has stored it
        reexpress();
        if (scale) GiveScale(*this, height);
    });
    turnAxes(axesThere);
}

void actor::ReexpressUnderParent(const Matrix4& parentWorld, const Matrix4& parentScale, bool setScale) {
    const auto set = [&](int id, float value) {
        if (CChannel* channel = FindChannelById(id)) channel->SetValue(value);
    };
    const bool looksAlongZ = IsKindOf(kLightType) || IsKindOf(kCameraType);
    const auto [turn, scale] =
        PlaceUnder(parentWorld, AffineProduct(scaleMatrix, worldMatrix), {orientationMatrix, inverseOrientationMatrix},
                   looksAlongZ ? Keeps::Sight : Keeps::Shape);
    if (setScale) {
        float common = 1;  // of the axes that have no dial of their own, as with waves
        for (int axis = 0; axis < 3; ++axis)
            if (!FindChannelById(kScaleXId + axis)) common = scale[axis];
        for (int axis = 0; axis < 3; ++axis) set(kScaleXId + axis, scale[axis] / common);
        set(kScaleId, common);
    }
    const Vector3 joint = JointInWorld();
    SetRotationFromMatrix(turn);

    // What the rotation about the joint has moved it by goes back into the translation.
    UpdateTransforms();
    Matrix4 fromWorld;
    MatrixInvert(AffineProduct(parentScale, parentWorld), fromWorld);
    const Vector3 wanted = MatrixTransformPoint(joint, fromWorld);
    const Vector3 error = TranslationFor(MatrixTransformPoint(origin, GetLocalMatrix()) - wanted);
    for (int axis = 0; axis < 3; ++axis)
        if (CChannel* channel = FindChannelById(kTranslateXId + axis))
            channel->SetValue(channel->GetValue() - error[axis]);
}

Vector3 actor::JointInWorld() {
    if (IsKindOf(kCameraType)) return MatrixTransformPoint(origin, worldMatrix);
    const Vector3 joint = MatrixTransformPoint(origin, GetLocalMatrix());
    const CarrierPlace carrier = CarriedBy(parent);
    return MatrixTransformPoint(MatrixTransformPoint(joint, carrier.joints), carrier.world);
}

Vector3 actor::DialsForWay(const Vector3& way) const {
    const CarrierPlace carrier = CarriedBy(parent);
    Matrix4 fromWorld;
    if (!MatrixInvert(AffineProduct(carrier.joints, carrier.world), fromWorld)) return {};
    return TranslationFor(MatrixTransformDirection(way, fromWorld));
}

void actor::MoveInWorld(const Vector3& way) {
    const Vector3 move = DialsForWay(way);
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
