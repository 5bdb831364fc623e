#include "tavex/scene/deform/joint_bend.h"

#include "tavex/base/fast_loops.h"
#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/globals.h"

namespace {

// Turns every vertex about a line by its weight's share of an angle.
FAST_LOOP void TurnByWeights(Vector3* vertices, const float* weights, int count, const Vector3& centre,
                             const Vector3& axis, float angle) {
    const float cx = centre.x, cy = centre.y, cz = centre.z, ax = axis.x, ay = axis.y, az = axis.z;
    for (int i = 0; i < count; ++i) {
        // Sine and 1 - cosine of the angle: reduced to a quarter turn on either side of 0, then by their series.
        const float turn = weights[i] * angle;
        const float halfTurns = std::floor(turn * float(1 / kPi) + 0.5f);
        const float x = turn - halfTurns * float(kPi), x2 = x * x;
        const float odd = halfTurns - 2 * std::floor(halfTurns * 0.5f);
        const float sign = 1 - 2 * odd;
        const float sine = sign * x * (1 + x2 * (-1 / 6.0f + x2 * (1 / 120.0f + x2 * (-1 / 5040.0f + x2 / 362880.0f))));
        const float versine =
            x2 * (1 / 2.0f + x2 * (-1 / 24.0f + x2 * (1 / 720.0f + x2 * (-1 / 40320.0f + x2 / 3628800.0f))));
        const float rise = 2 * odd + sign * versine;

        const float dx = vertices[i].x - cx, dy = vertices[i].y - cy, dz = vertices[i].z - cz;
        const float along = ax * dx + ay * dy + az * dz;
        vertices[i].x += sine * (ay * dz - az * dy) + rise * (ax * along - dx);
        vertices[i].y += sine * (az * dx - ax * dz) + rise * (ay * along - dy);
        vertices[i].z += sine * (ax * dy - ay * dx) + rise * (az * along - dz);
    }
}

// The rotation in a matrix that may also scale along its axes.
Matrix4 RotationOf(const Matrix4& matrix) {
    Matrix4 rotation;
    for (int column = 0; column < 3; ++column) {
        const Vector3 axis = Normalized({matrix[column], matrix[4 + column], matrix[8 + column]});
        for (int row = 0; row < 3; ++row) rotation[4 * row + column] = axis[row];
    }
    return rotation;
}

// Smooth scaling puts the part's scale into the vertices, for the channels that come after it.
bool GetsScaledVertices(const CChannel& channel) {
    if (!channel.owner->hasSmoothScaling) return false;
    for (const CChannel* earlier : channel.owner->channels) {
        if (earlier == &channel) break;
        if (earlier->IsKindOf(kAnySmoothScaleChannel)) return true;
    }
    return false;
}

}  // namespace

CJointChannel::CJointChannel(ObjectTypeCode typeCode, CSceneListener* listener) : CZoneChannel(typeCode, listener) {}

void CJointChannel::Setup(actor* newOtherActor, std::string_view name, int group, int channelId, actor* owner,
                          int flags, GeomMesh* mesh, const Vector3* newCenter, float a, float b, float c, float d,
                          float newStartPt, float newEndPt) {
    ZoneSetup(newOtherActor, name, group, channelId, owner, flags);
    SetAngles(a, b, c, d);
    startPt = newStartPt;
    endPt = newEndPt;
    if (newCenter) center = *newCenter;
    if (mesh && newCenter) CalcWeights(mesh);
}

void CJointChannel::SetAngles(float a, float b, float c, float d) {
    angleOffset = 360 - d;
    angleA = NormalizeAngle360(a + angleOffset);
    angleB = NormalizeAngle360(b + angleOffset);
    angleC = NormalizeAngle360(c + angleOffset);
}

std::array<float, 4> CJointChannel::GetAngles() const {
    std::array<float, 4> angles = {angleA, angleB, angleC, 0};
    for (float& angle : angles) angle = NormalizeAngle360(angle - angleOffset);
    return angles;
}

void CJointChannel::PutBackAngles(const std::array<float, 4>& stored) {
    angleA = stored[0], angleB = stored[1], angleC = stored[2], angleOffset = stored[3];
}

std::array<float, 4> CJointChannel::FileAngles() const {
    return {angleA - angleOffset, angleB - angleOffset, angleC - angleOffset, 360 - angleOffset};
}

void CJointChannel::SetDoBulge(bool on) {
    doBulge = on;
    if (!on) bulgeWeights.clear();
    if (on && bulgeWeights.size() != weights.size()) RecalcWeights();
}

void CJointChannel::TakeBulges(const CJointChannel& source) {
    posBulgeLeft = source.posBulgeLeft;
    posBulgeRight = source.posBulgeRight;
    negBulgeLeft = source.negBulgeLeft;
    negBulgeRight = source.negBulgeRight;
    SetDoBulge(source.doBulge);
}

// ---- Weights ----

void CJointChannel::SetZoneGeometry(GeomMesh* mesh) {
    weights.clear();
    bulgeWeights.clear();
    if (mesh) CalcWeights(mesh);
}

void CJointChannel::RecalcWeights() {
    if (owner && owner->geometry) CalcWeights(owner->geometry);
}

void CJointChannel::CalcWeights(GeomMesh* mesh) {
    // Zones are measured in the frame of the actor that turns.
    const actor* turning = IsFlipped() ? otherActor.Get() : owner;
    if (!turning || !mesh) return;
    std::vector<Vector3> vertices(mesh->verts, mesh->verts + mesh->numbVerts);
    if (turning->HasFlag(kActorOriented))
        MatrixTransformPoints(vertices.data(), vertices.data(), mesh->numbVerts, turning->orientationMatrix);

    const int axis = Axis(), right = axis == 0 ? 2 : 0, up = axis == 1 ? 2 : 1;
    weights.resize(vertices.size());
    bulgeWeights.resize(doBulge && !IsTwist() ? vertices.size() : 0);
    for (size_t i = 0; i < vertices.size(); ++i) {
        if (IsTwist()) {
            weights[i] = TwistWeight(vertices[i][axis], vertices[i]);
            continue;
        }
        const Vector3 arm = vertices[i] - center;
        const double radians = std::atan2(arm[up], axis == 0 ? -arm[right] : arm[right]);
        const float degrees = float(RadiansToDegrees(radians)) + (radians < 0 ? 360 : 0);
        const float angle = NormalizeAngle360(degrees + angleOffset);
        weights[i] = ZoneWeight(angle, vertices[i]);
        if (doBulge) bulgeWeights[i] = BulgeWeight(angle, vertices[i]);
    }
}

void CJointChannel::CalcTwistWeights(GeomMesh* mesh, float newStartPt, float newEndPt) {
    startPt = newStartPt;
    endPt = newEndPt;
    SetZoneGeometry(mesh);
}

float CJointChannel::ZoneWeight(float angle, const Vector3& vertex) const {
    float share = 1;
    if (angle >= angleA) {
        share = 0;
    } else if (angle < angleC) {
        share = angle / angleC;
    } else if (angle > angleB) {
        share = (angleA - angle) / (angleA - angleB);
    }
    return WithSpheres(share, vertex);
}

float CJointChannel::TwistWeight(float coordinate, const Vector3& vertex) const {
    const float length = endPt - startPt, way = coordinate - startPt;
    const float share = length != 0 ? std::clamp(way / length, 0.0f, 1.0f) : way > 0 ? 0 : 1;
    return WithSpheres(share, vertex);
}

float CJointChannel::WithSpheres(float share, const Vector3& vertex) const {
    if (hasSphereMats) share *= SphereFactor(vertex, 1);
    if (IsInNullZone(vertex)) share = 0;
    return IsFlipped() ? share : 1 - share;
}

float CJointChannel::BulgeWeight(float angle, const Vector3& vertex) const {
    auto tent = [](float t) { return t <= 1 ? t : 2 - t; };
    const float inPlane = 1 - std::abs(Normalized(vertex - center)[Axis()]);
    if (angle >= angleA) return 0;
    if (angle < angleC) return inPlane * tent(2 * angle / angleC);
    if (angle > angleB) return -inPlane * tent(2 * (angleA - angle) / (angleA - angleB));
    return 0;
}

// ---- Deformation ----

// How far the joint is turned about the channel's axis, in degrees. A flipped channel sits on the part that stays, and
// its vertices follow; otherwise they are turned back.
float CJointChannel::JointAngle() const {
    actor* turning = IsFlipped() ? otherActor.Get() : owner;
    const actor* measured = matrixActor && !IsTwist() ? matrixActor.Get() : owner;
    Matrix4 matrix;
    if (otherActor) {
        MatrixMultiply(otherActor->worldMatrix, measured->inverseDisplayMatrix, matrix);
    } else {
        MatrixInvert(measured->worldMatrix, matrix);
    }
    // Vertices that are scaled after the bend need another angle to come out at that of the joint.
    if (GetsScaledVertices(*this)) matrix = RotationOf(matrix);
    if (turning->HasFlag(kActorOriented)) {
        MatrixMultiply(turning->inverseOrientationMatrix, matrix, matrix);
        MatrixMultiply(matrix, turning->orientationMatrix, matrix);
    }

    AxisOrder order = turning->RotationOrder().order;
    // The angles of a hand or foot that inverse kinematics holds count from another part than the limb.
    const bool isHeld = turning->IsChainGoal() && turning->parent != turning->nonInkyParent;
    Vector3 reference = isHeld ? Vector3{} : turning->rotationAngles;
    if (!IsFlipped()) {
        std::swap(order[0], order[2]);
        reference = -reference;
    }
    // The three channels of a joint ask for the same, one after the other.
    static struct {
        Matrix4 matrix;
        AxisOrder order;
        Vector3 reference, angles;
    } last;
    if (matrix != last.matrix || order != last.order || reference != last.reference) {
        last = {matrix, order, reference};
        MatrixToAngles(matrix, last.angles, order, reference);
    }
    return last.angles[Axis()];
}

void CJointChannel::Deform(Vector3* vertices, int count, const Vector3& origin) {
    if (!owner || size_t(count) != weights.size() || !owner->IsBendingOn() || (IsFlipped() && !otherActor)) return;
    const float degrees = JointAngle() * (IsTwist() ? 1 : jointMult);
    if (degrees == 0) return;

    const actor* turning = IsFlipped() ? otherActor.Get() : owner;
    Vector3 centre = center, axis;
    axis[Axis()] = 1;
    if (turning->HasFlag(kActorOriented)) {
        centre = MatrixTransformPoint(center, turning->inverseOrientationMatrix);
        axis = MatrixTransformDirection(axis, turning->inverseOrientationMatrix);
    }
    TurnByWeights(vertices, weights.data(), count, centre, axis, float(DegreesToRadians(degrees)));
    if (!bulgeWeights.empty()) Bulge(vertices, degrees);
}

// The skin swells on the inside of a bend and thins on the outside, as far as the joint is bent.
void CJointChannel::Bulge(Vector3* vertices, float degrees) const {
    const bool negative = (degrees > 0) != IsFlipped();
    const float left = negative ? negBulgeLeft : posBulgeLeft, right = negative ? negBulgeRight : posBulgeRight;
    const float bend = std::abs(degrees) / 360;
    for (size_t i = 0; i < weights.size(); ++i) {
        const float bulge = bulgeWeights[i];
        if (bulge == 0 || weights[i] == 0 || weights[i] == 1) continue;
        Vector3 outwards = Normalized(vertices[i] - center);
        outwards[Axis()] = 0;
        vertices[i] += outwards * (std::abs(bulge) * bend * (bulge < 0 ? left : right));
    }
}

// ---- Copies ----

void CJointChannel::CopyFrom(const CChannel* source) {
    CZoneChannel::CopyFrom(source);
    if (!source->IsKindOf(kAnyJointChannel)) return;
    const auto* joint = static_cast<const CJointChannel*>(source);
    angleA = joint->angleA;
    angleB = joint->angleB;
    angleC = joint->angleC;
    angleOffset = joint->angleOffset;
    jointMult = joint->jointMult;
    startPt = joint->startPt;
    endPt = joint->endPt;
    TakeBulges(*joint);
}

// ---- Angles of the zone while one of them is edited ----

void ComputeZoneAngles(float* a, float* b, float* c, float* d, int changed) {
    auto distanceFromZero = [](float angle) { return std::min(std::abs(angle), 360 - std::abs(angle)); };
    float offset = 360 - *d;
    float angleA = 0, angleB = 0, angleC = 0;
    auto takeRelative = [&] {
        angleA = NormalizeAngle360(*a + offset);
        angleB = NormalizeAngle360(*b + offset);
        angleC = NormalizeAngle360(*c + offset);
    };
    takeRelative();

    // The zone runs from 0 up through c, b and a. An edited angle pushes the others before it.
    if (angleA < angleC) {
        if (changed == 1 || changed == 3) {
            const float neighbour = changed == 1 ? angleA + 1 : angleC - 1;
            offset = 360 - NormalizeAngle360(NormalizeAngle360(neighbour) - offset);
            takeRelative();
        } else if (distanceFromZero(angleA) <= distanceFromZero(angleC)) {
            angleA = 359;
        } else {
            angleC = 1;
        }
    }
    if (angleA < angleB) (changed == 1 ? angleB : angleA) = NormalizeAngle360(changed == 1 ? angleA - 1 : angleB + 1);
    if (angleB < angleC) (changed == 2 ? angleC : angleB) = NormalizeAngle360(changed == 2 ? angleB - 1 : angleC + 1);
    angleA = std::max(angleA, angleB);
    *a = NormalizeAngle360(angleA - offset);
    *b = NormalizeAngle360(angleB - offset);
    *c = NormalizeAngle360(angleC - offset);
    *d = NormalizeAngle360(-offset);
}
