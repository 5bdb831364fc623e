#include "tavex/scene/figure/ik_chains.h"

#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"

namespace {

constexpr float kLeastWeight = 1e-6f;
constexpr float kNoTurn = 1e-5f;  // as a share, or in radians

void Translate(Matrix4& matrix, const Vector3& offset) {
    matrix[12] += offset.x;
    matrix[13] += offset.y;
    matrix[14] += offset.z;
}

// The turn about a hinge that brings the current direction nearest to the target, in degrees. The search walks towards
// the better neighbour, and halves its step where there is none.
float BestHingeAngle(const Vector3& target, const Vector3& current, const Vector3& axis) {
    constexpr int kTries = 51;
    constexpr float kFirstStep = 45, kFineStep = 0.5f;
    const auto score = [&](float degrees) {
        Matrix4 rotation;
        MatrixRotationAboutAxis(axis, degrees, rotation);
        return Dot(MatrixTransformDirection(current, rotation), target);
    };
    float angle = 0, step = kFirstStep;
    for (int tries = 0; tries < kTries; ++tries) {
        const float left = score(angle - step), centre = score(angle), right = score(angle + step);
        if (centre > left && centre > right) {
            if (step < kFineStep) break;
            step /= 2;
        } else {
            angle += left > centre && left > right ? -step : step;
        }
    }
    return angle;
}

Matrix4 HingeRotationTowards(const Vector3& target, const Vector3& current, float fraction, InkyLink& link) {
    const Vector3 axis = Normalized(link.axisWorld - link.startWorld);
    const bool isAlongHinge = std::abs(std::abs(Dot(axis, target)) - 1) < 1e-6f;
    if (std::abs(fraction) < kNoTurn || isAlongHinge || axis == Vector3{}) return {};

    const float wanted = link.accumulatedAngle + BestHingeAngle(target, current, axis) * fraction;
    const float allowed = wanted > link.maxAngle ? link.maxAngle : std::max(wanted, link.minAngle);
    Matrix4 rotation;
    MatrixRotationAboutAxis(axis, allowed - link.accumulatedAngle, rotation);
    link.accumulatedAngle = allowed;
    return rotation;
}

}  // namespace

Matrix4 RotationTowards(const Vector3& target, const Vector3& current, float fraction) {
    constexpr float kAligned = 1e-4f;  // below, the last digits would choose the axis
    if (std::abs(fraction) < kNoTurn || target == Vector3{} || current == Vector3{}) return {};
    // Its cosine says nothing of a small angle, and a leg that is nearly straight bends by many of these.
    const float angle = std::atan2(Length(Cross(current, target)), Dot(current, target));
    if (angle < kAligned) return {};
    return RotationFromAxisAngle(target, current, fraction * angle);
}

Matrix4 RotationFromAxisAngle(const Vector3& target, const Vector3& current, double angle) {
    if (std::abs(angle) < kNoTurn) return {};
    Vector3 axis = Cross(current, target);
    // Between opposite directions any axis across them will do.
    if (Length(axis) < 1e-6f) axis = {0, current.z, -current.y};
    if (Length(axis) < 1e-6f) axis = {0, 0, 1};
    Matrix4 rotation;
    MatrixRotationAboutAxis(Normalized(axis), RadiansToDegrees(angle), rotation);
    return rotation;
}

int inkyChain::AddDefaultLink() {
    links.emplace_back();
    return LinkCount() - 1;
}

int inkyChain::AddLink(float weight, const Vector3& start, const Vector3& end, const Vector3* axisPoint,
                       JointKind kind) {
    InsertLink(weight, start, end, axisPoint, kind, LinkCount());
    return LinkCount() - 1;
}

int inkyChain::InsertLink(float weight, const Vector3& start, const Vector3& end, const Vector3* axisPoint,
                          JointKind kind, int index) {
    if (index < 0 || index > LinkCount()) return LinkCount();

    for (InkyLink& link : links) {
        if (link.parent >= index) ++link.parent;
    }
    InkyLink link;
    link.weight = std::abs(weight);
    link.start = start;
    link.end = end;
    if (axisPoint) link.axisPoint = *axisPoint;
    link.kind = kind;
    links.insert(links.begin() + index, link);
    return LinkCount();
}

void inkyChain::CopyLink(int to, int from) {
    const int parent = links[to].parent;
    links[to] = links[from];
    links[to].parent = parent;
}

int inkyChain::RemoveLink(int index) {
    if (index < 0 || index >= LinkCount()) return -1;

    // What hung on the link hangs on its parent now.
    const int parent = links[index].parent;
    links.erase(links.begin() + index);
    for (InkyLink& link : links) {
        if (link.parent == index) link.parent = parent;
        if (link.parent > index) --link.parent;
    }
    return 0;
}

int inkyChain::FindLink(const class actor* part) const {
    const auto found =
        std::find_if(links.begin(), links.end(), [&](const InkyLink& link) { return link.actor == part; });
    return found == links.end() ? -1 : int(found - links.begin());
}

void inkyChain::SetLinkWeight(int index, float weight) {
    links[index].weight = std::abs(weight);
    ShareOutWeights();
}

void inkyChain::SetLinkAxisPoint(int index, const Vector3& point) {
    links[index].axisPoint = point;
    links[index].kind = JointKind::Hinge;
}

void inkyChain::SetLinkLimits(int index, float minimum, float maximum) {
    links[index].minAngle = minimum;
    links[index].maxAngle = maximum;
}

void inkyChain::SetLinkParentKeep(int index, int parent, bool keep) {
    links[index].parent = parent;
    links[index].keepParentFrame = keep;
}

void inkyChain::ShareOutWeights() {
    float sum = 0;
    for (const InkyLink& link : links) sum += link.weight;
    for (InkyLink& link : links) {
        link.normalWeight = sum > kLeastWeight ? std::max(link.weight / sum, kLeastWeight) : kLeastWeight;
        if (weightsConsumed) sum -= link.weight;
    }
}

void inkyChain::TransformLinkPoints(int index) {
    InkyLink& link = links[index];
    link.startWorld = MatrixTransformPoint(link.start, link.matrix);
    link.endWorld = MatrixTransformPoint(link.end, link.matrix);
    link.axisWorld = MatrixTransformPoint(link.axisPoint, link.matrix);
}

void inkyChain::MoveLink(InkyLink& link, const Vector3& offset) {
    Translate(link.matrix, offset);
    link.startWorld += offset;
    link.endWorld += offset;
    link.axisWorld += offset;
}

void inkyChain::PrepareLinks() {
    if (links.empty()) return;

    ShareOutWeights();
    for (int i = 0; i < LinkCount(); ++i) TransformLinkPoints(i);
    for (InkyLink& link : links) {
        if (link.parent < 0) {
            MatrixInvert(link.parentFrame, link.parentFrameInverse);
        } else if (!link.keepParentFrame) {
            Matrix4 inverse;
            MatrixInvert(links[link.parent].matrix, inverse);
            MatrixMultiplyAffine(link.parentFrame, inverse, link.parentFrameInverse);
        }
    }
    baseMatrix = links[0].matrix;
}

// Each pass turns every link towards the goal, from the root on. The first passes turn the heavy links most, later ones
// all alike, so that the body moves before the fingers do.
void inkyChain::Solve(float tolerance) {
    if (links.empty()) return;

    goalWorld = MatrixTransformPoint(goalPoint, goalMatrix);
    AnchorLinks();
    outOfReach = Length(goalWorld - links[0].startWorld) > chainLength;

    const Vector3& tip = links.back().endWorld;
    for (int pass = 0; pass <= maxIterations && Length(goalWorld - tip) > tolerance; ++pass) {
        const float fade = std::sqrt(float(pass) / float(std::max(maxIterations, 1)));
        for (int i = 0; i < LinkCount(); ++i) TurnTowardsGoal(i, fade);
    }
    residual = goalWorld - tip;
    outOfReach |= Length(residual) > tolerance;
}

// Every link begins where the one before it ends, the first one at its base.
void inkyChain::AnchorLinks() {
    Vector3 joint = MatrixTransformPoint(links[0].start, baseMatrix);
    chainLength = 0;
    for (InkyLink& link : links) {
        link.accumulatedAngle = 0;
        MoveLink(link, joint - link.startWorld);
        joint = link.endWorld;
        chainLength += Length(link.endWorld - link.startWorld);
    }
}

// The link turns about its start, and all that follow with it.
void inkyChain::TurnTowardsGoal(int index, float fade) {
    InkyLink& link = links[index];
    if (link.kind != JointKind::Ball && link.kind != JointKind::Hinge) return;

    const Vector3 current = Normalized(links.back().endWorld - link.startWorld);
    const Vector3 target = Normalized(goalWorld - link.startWorld);
    const float share = link.normalWeight + (1 - link.normalWeight) * fade;
    const Matrix4 rotation = link.kind == JointKind::Ball ? RotationTowards(target, current, share)
                                                          : HingeRotationTowards(target, current, share, link);
    Vector3 joint = link.startWorld;
    for (int i = index; i < LinkCount(); ++i) {
        MatrixMultiplyAffine(links[i].matrix, rotation, links[i].matrix);
        TransformLinkPoints(i);
        MoveLink(links[i], joint - links[i].startWorld);
        joint = links[i].endWorld;
    }
}

void inkyChain::LinkRelativeMatrix(int index, Matrix4* out) const {
    const InkyLink& link = links[index];
    Matrix4 step = link.parentFrameInverse;
    if (link.parent >= 0) {
        Matrix4 parent = links[link.parent].matrix;
        if (!link.keepParentFrame) MatrixMultiplyAffine(link.parentFrameInverse, parent, parent);
        MatrixInvert(parent, step);
    }
    MatrixMultiplyAffine(link.matrix, step, *out);
}

void inkyChain::LinkAngles(int index, const AxisOrder& order, Vector3* angles, Vector3* translation) const {
    Matrix4 relative;
    LinkRelativeMatrix(index, &relative);
    MatrixToAngles(relative, *angles, order, links[index].referenceAngles);
    *translation = relative.Translation();
}
