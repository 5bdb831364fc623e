// Turning one body part: by a drag, to meet given points, and the order of its rotations.

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/zone_partners.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/deform/zone_channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

namespace {

double AngleBetween(const Vector3& a, const Vector3& b) {
    return std::acos(std::clamp(Dot(a, b), -1.0f, 1.0f));
}

Matrix4 Turn(const Vector3& axis, double angle) {
    Matrix4 turn;
    MatrixRotationAboutAxis(axis, RadiansToDegrees(angle), turn);
    return turn;
}

// The part of the direction that lies across the axis, or nothing where it runs along the axis.
Vector3 Across(const Vector3& v, const Vector3& axis) {
    const Vector3 part = v - axis * Dot(v, axis);
    return Length(part) > 0.001f * Length(v) ? part : Vector3{};
}

// How far the one direction lies round the axis from the other; 0 where one runs along the axis.
double AngleAbout(const Vector3& axis, const Vector3& from, const Vector3& to) {
    const Vector3 a = Across(from, axis), b = Across(to, axis);
    return std::atan2(Dot(axis, Cross(a, b)), Dot(a, b));
}

// Puts the three channels in the places that they now share, in this order.
void Rearrange(PointerListOf<CChannel>& channels, const std::array<CChannel*, 3>& order) {
    std::array<int32_t, 3> places;
    for (int i = 0; i < 3; ++i) places[i] = channels.IndexOf(order[i]);
    std::sort(places.begin(), places.end());
    for (CChannel* channel : order) channels.Remove(channel);
    for (int i = 0; i < 3; ++i) channels.InsertAt(order[i], places[i]);
}

// The axis about which the last bend tipped a part: used again while the bone points away from the viewer.
Vector3 gBendTwistAxis;

}  // namespace

RotationChannels actor::RotationOrder() {
    RotationChannels result;
    std::array<int32_t, 3> places = {};
    int32_t place = 0;
    for (CChannel* channel : channels) {
        ++place;
        const int axis = channel->channelId - kRotateXId;
        if (axis < 0 || axis > 2 || result.channels[axis]) continue;
        result.channels[axis] = channel;
        places[axis] = place;
        if (result.AreComplete()) break;
    }
    // Those that are missing come first.
    std::ranges::sort(result.order = {2, 1, 0}, {}, [&](int axis) { return std::pair(places[axis], -axis); });
    return result;
}

std::array<Vector3, 3> actor::RotationAxes() {
    const RotationChannels rotations = RotationOrder();
    Matrix4 toWorld = ParentFrame();
    if (HasFlag(kActorOriented)) toWorld = AffineProduct(inverseOrientationMatrix, toWorld);
    std::array<Vector3, 3> axes;
    for (int place = 2; place >= 0; --place) {  // the last one turns those before it
        const int axis = rotations.order[place];
        Vector3 unit;
        unit[axis] = 1;
        axes[axis] = Normalized(MatrixTransformDirection(unit, toWorld));
        Matrix4 turn;
        MatrixRotation(axis, DegreesToRadians(rotationAngles[axis]), turn);
        toWorld = AffineProduct(turn, toWorld);
    }
    return axes;
}

CZoneChannel* actor::FindJointChannel(int kind) {
    constexpr const char* kNames[] = {"jointx", "jointy", "jointz", "twistx", "twisty", "twistz"};
    if (kind < kJointXId || kind > kTwistZId) return nullptr;
    return static_cast<CZoneChannel*>(channels.Find([&](const CChannel* channel) {
        return channel->IsKindOf(kAnyZoneChannel) && channel->channelId == kind &&
               channel->internalName == kNames[kind - kJointXId];
    }));
}

// The joint channels stand in the reverse order of the rotations that they smooth, on both sides of the joint.
int actor::SetRotationOrder(const AxisOrder& order) {
    const RotationChannels present = RotationOrder();
    if (present.order == order) return 2;
    if (!present.AreComplete()) return 3;
    Rearrange(channels, {present.channels[order[0]], present.channels[order[1]], present.channels[order[2]]});

    std::array<CChannel*, 3> zones, partners;
    for (int i = 0; i < 3; ++i) {
        CZoneChannel* zone = FindJointChannel(kTwistXId + order[2 - i]);
        if (!zone) zone = FindJointChannel(kJointXId + order[2 - i]);
        zones[i] = zone;
        partners[i] = zone ? FindPartner(*zone) : nullptr;
    }
    const auto areComplete = [](const std::array<CChannel*, 3>& all) { return all[0] && all[1] && all[2]; };
    if (areComplete(zones)) Rearrange(channels, zones);
    if (areComplete(partners) && partners[0]->owner == partners[1]->owner && partners[0]->owner == partners[2]->owner)
        Rearrange(partners[0]->owner->channels, partners);
    return order[0] != present.order[0];
}

int actor::SetRotationOrder3(int a, int b, int c) {
    return SetRotationOrder({a, b, c});
}

void actor::ResetTransformChannels(bool allKeys) {
    for (int id = kRotateXId; id <= kScaleId; ++id) {
        CChannel* channel = FindChannelById(id);
        if (!channel) continue;
        const float value = id >= kScaleXId ? 1 : 0;
        allKeys ? channel->SetForGood(value) : channel->SetValue(value);
    }
}

void actor::RefreshChannels() {
    channels.ForEach([](CChannel* channel) { channel->RefreshValue(); });
}

bool actor::IsFreeMoving() const {
    return typeCode != kBodyPartType || (IsChainGoal() && parent != nonInkyParent && internalName != "GROUND");
}

// A point near the end of the part that a drag can take hold of.
Vector3 actor::BendHandle() {
    if (flags & kActorOriented) return endPoint;

    // These swing about the middle of what is below or above them, not about where the next part begins.
    constexpr struct {
        const char* name;
        int side;
    } kAlongTwistAxis[] = {{"chest", 1}, {"head", 1}, {"lHand", 1}, {"hip", -1}, {"rHand", -1}};
    for (const auto& part : kAlongTwistAxis) {
        if (!HasBaseName(part.name)) continue;
        RecomputeBounds();
        const int axis = RotationOrder().order[0];
        Vector3 handle = origin;
        handle[axis] += float(part.side) * std::max(boundsMax[axis] - boundsMin[axis], 0.1f);
        return handle;
    }

    EndWhereChildBegins();
    return endPoint;
}

void actor::Bend(float dx, float dy, float dz, float twist) {
    const Vector3 handle = MatrixTransformPoint(BendHandle(), displayMatrix);
    const Vector3 target = handle + Vector3{dx, dy, dz};
    const Vector3 joint = MatrixTransformPoint(origin, displayMatrix);
    const Matrix4 cameraWorld = scene && scene->currentCamera ? scene->CurrentCameraWorldMatrix() : Matrix4{};
    const Vector3 cameraAxis = MatrixTransformDirection({0, 0, 1}, cameraWorld);

    // How the drag runs on the screen, against the bone.
    const auto onScreen = [](const Vector3& point) {
        Vector3 pixel = MatrixTransformPoint(point, gViewMatrix);
        pixel.z = 0;
        return pixel;
    };
    const Vector3 drag = Normalized(onScreen(target) - onScreen(handle));
    const Vector3 boneOnScreen = Normalized(onScreen(handle) - onScreen(joint));
    const float alongBone = Dot(boneOnScreen, drag);

    // In the parent's space.
    Matrix4 fromWorld;
    MatrixInvert(ParentFrame(), fromWorld);
    const Vector3 view = Normalized(MatrixTransformDirection(cameraAxis, fromWorld));
    const Vector3 bone = Normalized(MatrixTransformDirection(handle - joint, fromWorld));
    const Vector3 pull = Normalized(MatrixTransformDirection(target - joint, fromWorld));
    const float towardsViewer = Dot(bone, view);

    // The swing takes the bone half way to the target.
    Vector3 axis = Normalized(Cross(bone, pull));
    double angle = AngleBetween(pull, bone) / 2;

    constexpr float kParallel = 0.95f, kStartOfTipping = 0.85f;
    const bool pointsAway = towardsViewer <= -kParallel;
    const bool tipsForward = pointsAway || (towardsViewer <= kParallel && alongBone > kStartOfTipping);
    const bool tipsBack = !tipsForward && towardsViewer <= kParallel && alongBone < -kStartOfTipping;
    if (tipsForward || tipsBack) {
        if (!pointsAway) gBendTwistAxis = Normalized(Cross(pull, view));
        double tipping = twist * (tipsForward ? -0.025 : 0.025);
        const float share = (std::abs(alongBone) - kStartOfTipping) * 10;
        if (!pointsAway && share < 1) {
            gBendTwistAxis = Normalized(axis + (gBendTwistAxis - axis) * share);
            tipping = angle + (tipping - angle) * share;
        }
        axis = gBendTwistAxis;
        angle = tipping;
    }
    if (axis == Vector3{}) return;
    ApplyRotationMatrix(Turn(axis, angle), false, false);
    RefreshAfterPose();
}

void actor::AlignToJoint(bool moveOrigin, bool setMatrices, const Vector3* newOrigin, const Vector3* newEnd) {
    const bool move = moveOrigin || (IsChainGoal() && parent != nonInkyParent);
    if (!moveOrigin && HasBaseName("BODY")) {
        UpdateLocalMatrix();
        UpdateWorldMatrix();
        return;
    }

    // From here on in the parent's space.
    const Matrix4 frame = ParentFrame();
    Matrix4 fromWorld;
    MatrixInvert(frame, fromWorld);
    const Vector3 start = MatrixTransformPoint(newOrigin ? *newOrigin : worldOrigin, fromWorld);
    const Vector3 end = MatrixTransformPoint(newEnd ? *newEnd : worldEndPoint, fromWorld);
    const Vector3 side = MatrixTransformPoint(worldSidePoint, fromWorld);
    const Vector3 joint = move ? start : MatrixTransformPoint(worldOrigin, fromWorld);
    const Vector3 shift = start - origin;

    // First the bone, then the roll about it. The points to be met are those of a scaled part, whose bone leans
    // otherwise at rest, too.
    const Matrix4& scale = setMatrices && conformingTarget ? conformingTarget->scaleMatrix : scaleMatrix;
    const Vector3 reach = end - joint;
    const bool isAtEnd = Length(reach) < 0.005f * Length(end - start);  // where the reach has no direction
    const Vector3 bone = Normalized(isAtEnd ? end - start : reach);
    Matrix4 swing;
    MatrixRotationBetween(MatrixTransformDirection(endPoint - origin, scale), bone, swing);
    const Vector3 restSide = MatrixTransformDirection(MatrixTransformDirection(sidePoint - origin, scale), swing);
    // Across the bone that is given: a joint that stands elsewhere leans, but does not roll.
    const Vector3 newSide = Across(side - start, Normalized(end - start));
    const Matrix4 turn = AffineProduct(swing, Turn(bone, AngleAbout(bone, restSide, newSide)));

    if (setMatrices) {
        // In place of the pose that the channels give: about the joint, in the parent's space. A scaled parent has
        // moved it.
        const Vector3 from = move ? origin : joint, back = move ? start : joint;
        const auto align = [&](Matrix4& matrix) {
            matrix = AffineProduct(matrix, fromWorld);
            MatrixTranslateBy(matrix, -from.x, -from.y, -from.z, matrix);
            matrix = AffineProduct(matrix, turn);
            MatrixTranslateBy(matrix, back.x, back.y, back.z, matrix);
            matrix = AffineProduct(matrix, frame);
        };
        align(worldMatrix);
        align(displayMatrix);
        return;
    }

    SetRotationFromMatrix(WithoutOrientation(turn));
    if (move) {
        for (int axis = 0; axis < 3; ++axis)
            if (CChannel* channel = FindChannelById(kTranslateXId + axis)) channel->SetValue(shift[axis]);
    }
    UpdateLocalMatrix();
    UpdateWorldMatrix();

    // A scaled part moves what hangs on it.
    constexpr float kNear = 1e-5f;
    const Vector3 missed = (newOrigin ? *newOrigin : worldOrigin) - MatrixTransformPoint(origin, worldMatrix);
    if (!move || !(Length(missed) > kNear)) return;
    MoveInWorld(missed);
    UpdateLocalMatrix();
    UpdateWorldMatrix();
}

void actor::BakePoseToChannels(bool onlyChainParts) {
    SetChangedForDisplay(true);
    const auto isBaking = [](const inkyChain* chain) { return chain && chain->baking; };
    if (!onlyChainParts || isBaking(linkOfChain) || isBaking(goalOfChain)) {
        TakeJointPoints(ComputeJointPoints());
        AlignToJoint(false, false, nullptr, nullptr);
    }
    for (actor* child : children) child->BakePoseToChannels(onlyChainParts);
}
