// From the track ball and the roller to a member's rotation, and back.
#include <algorithm>

#include "kelidra/avatar/keyframer/posing.h"
#include "kelidra/avatar/motion/gestures.h"

namespace kelidra {
namespace {

constexpr float kAlmostOne = 0.999f;
constexpr float kLeastRootW = 0.1f;  // keeps the root from tilting through the point opposite its axis

// The cosine to a sine, and the other way round.
float Complement(float value) {
    return std::sqrt(std::max(0.0f, 1 - value * value));
}

CQuaternion Quaternion(const CVector& vectorPart, float w) {
    return {vectorPart.x, vectorPart.y, vectorPart.z, w};
}
CQuaternion ByHalfSine(const CVector& axis, float sine) {
    return Normalized(Quaternion(axis.Scaled(sine), Complement(sine)));
}
CQuaternion TwistBySine(const CVector& axis, float sine) {
    return Normalized(Quaternion(axis.Scaled(sine), 1 + Complement(sine)));
}

CVector Turned(const CQuaternion& rotation, const CVector& vector) {
    CMatrix turn;
    turn.FromQuaternion(rotation);
    return turn.Rotate(vector);
}

CQuaternion SwingTo(const PoseMember& member, const CVector& ballPoint) {
    return Normalized(RotationBetween(member.reference, member.frame.Rotate(ballPoint)));
}

CVector BoneOnBall(const PoseMember& member) {
    return member.frame.RotateInverse(Turned(member.node->rotation, member.reference));
}

CQuaternion TwistOf(const PoseMember& member, const CQuaternion& rotation) {
    const CQuaternion swing = Normalized(RotationBetween(member.reference, Turned(rotation, member.reference)));
    return Normalized(swing.Conjugate().Times(rotation));
}

// Of a rotation about the member's bone: the sine of half its angle.
float HalfSine(const PoseMember& member, const CQuaternion& twist) {
    const CVector& bone = member.reference;
    if (std::abs(bone.y) < std::abs(bone.x)) return twist.x / bone.x;
    return bone.y == 0 ? 0 : twist.y / bone.y;
}

// Sine and cosine of a whole limb's twist, of which its upper member has half.
CVector LimbTwist(const PoseMember& upper) {
    const float w = upper.twist.w, cosine = 2 * w * w - 1, sine = 2 * w * HalfSine(upper, upper.twist);
    return {2 * sine * cosine, 2 * cosine * cosine - 1, 0};
}

void ApplyEnd(PoseMember& member, const BallControls& controls) {
    member.swing = SwingTo(member, BallVector(controls.roller.x, controls.ballDirection.y));
    member.twist = TwistBySine(member.reference, controls.ballDirection.x * member.twistFactor).Times(member.twistBase);
    member.SetRotation(member.swing.Times(member.twist));
}

void ApplyRoot(PoseMember& member, const BallControls& controls) {
    CQuaternion tilt = RotationBetween(member.reference, controls.ballDirection);
    tilt.w = std::max(tilt.w, kLeastRootW);
    member.SetRotation(tilt.Times(Normalized({0, 0, -controls.roller.x, controls.roller.y + 1})));
}

BallControls ReadBackEnd(const PoseMember& member) {
    const CVector bone = BoneOnBall(member);
    const CQuaternion twist = member.twistBase.Conjugate().Times(member.twist);
    const float sine = 2 * twist.w * HalfSine(member, twist);
    return {{sine / member.twistFactor, bone.y, bone.z}, {bone.x, -Complement(bone.x), 0}};
}

BallControls ReadBackHinge(const PoseMember& member, const PoseMember& upper) {
    const float bendCosine = 2 * member.swing.w * member.swing.w - 1;
    const float twist = std::clamp(2 * HalfSine(member, member.twist), -1.0f, 1.0f);
    return {{LimbTwist(upper).x, bendCosine / member.bendFactor, 0}, {twist, Complement(twist), 0}};
}

BallControls ReadBackSpine(const PoseMember& base) {
    const CVector bone = BoneOnBall(base);
    return {{-2 * HalfSine(base, base.twist), bone.y, bone.z}, {-bone.x, Complement(bone.x), 0}};
}

BallControls ReadBackRoot(const PoseMember& member) {
    const CVector facing = BoneOnBall(member);
    const CVector up = Turned(SwingTo(member, facing).Conjugate().Times(member.node->rotation), VectorY);
    return {facing, CVector{up.x, up.y, 0}.Normalized()};
}

}  // namespace

CVector BallVector(float u, float v) {
    const float squared = u * u + v * v;
    return squared >= 1 ? CVector{u, v, 0}.Normalized() : CVector{u, v, std::sqrt(1 - squared)};
}

void BallControls::NudgeBall(float dx, float dy) {
    ballDirection = BallVector(ballDirection.x + dx, ballDirection.y + dy);
}

void BallControls::TurnRoller(float radians) {
    const float angle = roller.y >= 0 ? radians : -radians, sine = std::sin(angle), cosine = std::cos(angle);
    roller = {cosine * roller.x - sine * roller.y, cosine * roller.y + sine * roller.x, 0};
}

void CSkeleton::ApplyControls(int index, BallControls controls) {
    PoseMember& member = members[index];
    const CQuaternion before = member.node->rotation;
    switch (member.kind) {
        case MemberKind::Base: return;
        case MemberKind::Free: return ApplyFree(member, controls);
        case MemberKind::Hinge: return ApplyHinge(member, controls);
        case MemberKind::Spine: return ApplySpine(member, controls);
        case MemberKind::End: return ApplyEnd(member, controls);
        case MemberKind::Root: return ApplyRoot(member, controls);
        case MemberKind::Pelvis: ApplyEnd(member, controls); return CompensatePelvis(before, member.node->rotation);
    }
}

void CSkeleton::ApplyFree(PoseMember& member, const BallControls& controls) {
    member.swing = SwingTo(member, controls.ballDirection);
    member.twist =
        HalfRotation(Normalized(Quaternion(member.reference.Scaled(controls.roller.x), controls.roller.y + 1)));
    member.SetRotation(member.swing.Times(member.twist));
    if (member.follower == kNoMember) return;
    PoseMember& follower = members[member.follower];
    follower.SetRotation(member.twist.Times(follower.swing).Times(follower.twist));
}

void CSkeleton::ApplyHinge(PoseMember& member, const BallControls& controls) {
    const float bendCosine = std::clamp(controls.ballDirection.y * member.bendFactor, -kAlmostOne, 1.0f);
    member.swing = ByHalfSine(member.hingeAxis, std::sqrt((1 - bendCosine) / 2));

    PoseMember& upper = members[member.parent];
    upper.twist = HalfRotation(TwistBySine(upper.reference, controls.ballDirection.x));
    upper.SetRotation(upper.swing.Times(upper.twist));

    const CVector& roller = controls.roller;
    const float twist = roller.y >= 0 ? roller.x : roller.x > 0 ? kAlmostOne : -kAlmostOne;
    member.twist = ByHalfSine(member.reference, twist / 2);
    member.SetRotation(upper.twist.Times(member.swing).Times(member.twist));
}

void CSkeleton::ApplySpine(PoseMember& member, const BallControls& controls) {
    PoseMember& base = members[member.parent];
    member.swing = base.swing = SwingTo(base, BallVector(-controls.roller.x, controls.ballDirection.y));
    member.twist = base.twist = ByHalfSine(member.reference, controls.ballDirection.x / 2);
    for (PoseMember* joint : {&base, &member}) joint->SetRotation(joint->swing.Times(joint->twist));
}

void CSkeleton::CompensatePelvis(const CQuaternion& before, const CQuaternion& after) {
    const CQuaternion back = after.Conjugate().Times(before);
    const CQuaternion spine = back.Times(members[kBelly].node->rotation).Times(members[kBack].node->rotation);
    for (int joint : {kBelly, kBack}) members[joint].SetRotation(HalfRotation(Normalized(spine)));
    for (int hip : {kLeftHip, kRightHip}) members[hip].SetRotation(back.Times(members[hip].node->rotation));
}

void CSkeleton::TurnAlong(int index, const CQuaternion& before) {
    const PoseMember& member = members[index];
    const CQuaternion& after = member.node->rotation;
    if (member.kind == MemberKind::Pelvis) CompensatePelvis(before, after);
    if (member.follower == kNoMember) return;
    PoseMember& follower = members[member.follower];
    const CQuaternion untwisted = TwistOf(member, before).Conjugate().Times(follower.node->rotation);
    follower.SetRotation(TwistOf(member, after).Times(untwisted));
}

BallControls CSkeleton::ReadBackMember(int index) const {
    const PoseMember& member = members[index];
    switch (member.kind) {
        case MemberKind::Free: return {BoneOnBall(member), LimbTwist(member)};
        case MemberKind::Hinge: return ReadBackHinge(member, members[member.parent]);
        case MemberKind::Base: return ReadBackSpine(member);
        case MemberKind::Spine: return ReadBackSpine(members[member.parent]);
        case MemberKind::Root: return ReadBackRoot(member);
        case MemberKind::Pelvis:
        case MemberKind::End: break;
    }
    return ReadBackEnd(member);
}

}  // namespace kelidra
