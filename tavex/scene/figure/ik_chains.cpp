#include "tavex/scene/figure/ik_chains.h"

#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"

namespace {

constexpr float kLeastWeight = 1e-6f;
constexpr float kExact = 1e-5f;  // a smaller gap is none, as a share of the chain's length

void Translate(Matrix4& matrix, const Vector3& offset) {
    matrix[12] += offset.x;
    matrix[13] += offset.y;
    matrix[14] += offset.z;
}

// The turn about a hinge that brings the current direction nearest to the target, in degrees.
float BestHingeAngle(const Vector3& target, const Vector3& current, const Vector3& axis) {
    // Only what lies across the axis can be turned.
    const Vector3 from = current - axis * Dot(current, axis);
    const Vector3 to = target - axis * Dot(target, axis);
    return float(RadiansToDegrees(std::atan2(Dot(Cross(from, to), axis), Dot(from, to))));
}

Matrix4 HingeRotationTowards(InkyLink& link, const Vector3& target, const Vector3& current, float fraction) {
    const Vector3 axis = Normalized(link.axisWorld - link.startWorld);
    if (std::abs(std::abs(Dot(axis, target)) - 1) < 1e-6f) return {};  // the goal lies along the hinge

    const float turn = std::clamp(link.accumulatedAngle + BestHingeAngle(target, current, axis) * fraction,
                                  link.minAngle, link.maxAngle) -
                       link.accumulatedAngle;
    link.accumulatedAngle += turn;
    Matrix4 rotation;
    MatrixRotationAboutAxis(axis, turn, rotation);
    return rotation;
}

}  // namespace

Matrix4 RotationTowards(const Vector3& target, const Vector3& current, float fraction) {
    Vector3 axis = Cross(current, target);
    const float sine = Length(axis), cosine = Dot(current, target);
    if (sine < 1e-6f && cosine > 0) return {};
    if (sine < 1e-3f && cosine < 0) {
        // Opposite directions: any axis across them will do.
        axis = Vector3{0, current.z, -current.y};
        if (Length(axis) < 1e-5f) axis = {0, 0, 1};
    }
    Matrix4 rotation;
    MatrixRotationAboutAxis(Normalized(axis), RadiansToDegrees(std::atan2(sine, cosine)) * fraction, rotation);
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

void inkyChain::Solve(float tolerance) {
    if (links.empty()) return;

    goalWorld = MatrixTransformPoint(goalPoint, goalMatrix);

    // Every link begins where the one before it ends, the first one at its base.
    Vector3 joint = MatrixTransformPoint(links[0].start, baseMatrix);
    const Vector3 base = joint;
    chainLength = 0;
    for (InkyLink& link : links) {
        link.accumulatedAngle = 0;
        MoveLink(link, joint - link.startWorld);
        joint = link.endWorld;
        chainLength += Length(link.endWorld - link.startWorld);
    }
    outOfReach = Length(goalWorld - base) > chainLength;

    const Vector3& tip = links.back().endWorld;
    const bool isLimb = LinkCount() == 2 && links[0].kind == JointKind::Ball && links[1].kind == JointKind::Ball &&
                        links[1].bendAxis != Vector3{};
    if (isLimb) {
        if (Length(goalWorld - tip) > kExact * chainLength) FoldLimb();
    } else {
        if (Length(goalWorld - tip) > tolerance) StartBending();

        // Each pass turns every link towards the goal, from the root on. The first passes turn the heavy links most,
        // later ones all alike, so that the body moves before the fingers do.
        for (int pass = 0; pass <= maxIterations && Length(goalWorld - tip) > tolerance; ++pass) {
            const float fade = std::sqrt(float(pass) / float(std::max(maxIterations, 1)));
            for (int j = 0; j < LinkCount(); ++j) {
                InkyLink& link = links[j];
                if (link.kind == JointKind::Fixed) continue;

                const Vector3 current = Normalized(tip - link.startWorld);
                const Vector3 target = Normalized(goalWorld - link.startWorld);
                const float share = link.normalWeight + (1 - link.normalWeight) * fade;
                TurnFrom(j, link.kind == JointKind::Ball ? RotationTowards(target, current, share)
                                                         : HingeRotationTowards(link, target, current, share));
            }
        }
        CloseGap();
    }
    residual = goalWorld - tip;
    outOfReach |= Length(residual) > tolerance;
}

// Turns a link and all that follow about its start.
void inkyChain::TurnFrom(int index, const Matrix4& rotation) {
    Vector3 joint = links[index].startWorld;
    for (int i = index; i < LinkCount(); ++i) {
        MatrixMultiplyAffine(links[i].matrix, rotation, links[i].matrix);
        TransformLinkPoints(i);
        MoveLink(links[i], joint - links[i].startWorld);
        joint = links[i].endWorld;
    }
}

// A stretched limb could fold to any side: its joints begin to bend the way they are made for.
void inkyChain::StartBending() {
    constexpr float kFirstBend = 8;
    for (int i = 1; i < LinkCount(); ++i) {
        const InkyLink& link = links[i];
        if (link.kind != JointKind::Ball || link.bendAxis == Vector3{}) continue;
        const float bend =
            BestHingeAngle(link.endWorld - link.startWorld, link.startWorld - links[i - 1].startWorld, link.bendAxis);
        if (bend >= kFirstBend) continue;
        Matrix4 rotation;
        MatrixRotationAboutAxis(link.bendAxis, kFirstBend - bend, rotation);
        TurnFrom(i, rotation);
    }
}

// Two bones need no search: the knee turns about its own axis until the distance is right, as far as it can, then the
// limb turns onto the goal.
void inkyChain::FoldLimb() {
    const InkyLink& knee = links[1];
    const Vector3 base = links[0].startWorld, toBase = base - knee.startWorld, bone = knee.endWorld - knee.startWorld;
    const Vector3 along = knee.bendAxis * Dot(bone, knee.bendAxis), across = bone - along;
    const Vector3 toGoal = goalWorld - base;

    // How much the bone points back to the base is a wave over its turn: highest where the limb is folded up.
    const double cosine = Dot(toBase, across), sine = Dot(toBase, Cross(knee.bendAxis, across));
    const double height = std::hypot(cosine, sine);
    const double wanted = (Dot(bone, bone) + Dot(toBase, toBase) - Dot(toGoal, toGoal)) / 2 - Dot(toBase, along);
    if (height < 1e-9) return;
    const double turn = std::atan2(sine, cosine) - std::acos(std::clamp(wanted / height, -1.0, 1.0));
    const double degrees = std::remainder(RadiansToDegrees(turn), 360.0);
    Matrix4 rotation;
    MatrixRotationAboutAxis(knee.bendAxis, std::clamp<double>(degrees, knee.minAngle, knee.maxAngle), rotation);
    TurnFrom(1, rotation);

    const Vector3 toTip = links[1].endWorld - base;
    if (Length(toTip) > 1e-6f && Length(toGoal) > 1e-6f)
        TurnFrom(0, RotationTowards(Normalized(toGoal), Normalized(toTip), 1));
}

// The passes come near quickly and then creep, and where they stop would jump about while the goal moves evenly. So the
// last bit is exact: the joint in the middle opens or closes until the distance is right, then all turns onto the goal.
void inkyChain::CloseGap() {
    int middle = 0;
    for (float length = 0; middle < LinkCount() - 1 && length < 0.5f * chainLength; ++middle) {
        length += Length(links[middle].endWorld - links[middle].startWorld);
    }
    if (middle == 0 || links[0].kind != JointKind::Ball || links[middle].kind != JointKind::Ball) return;

    const Vector3& tip = links.back().endWorld;
    const Vector3 base = links[0].startWorld;
    if (Length(goalWorld - tip) < kExact * chainLength) return;

    const Vector3 toBase = base - links[middle].startWorld, toTip = tip - links[middle].startWorld;
    const double a = Length(toBase), b = Length(toTip);
    const double distance = std::clamp<double>(Length(goalWorld - base), std::abs(a - b), a + b);
    const Vector3 axis = Cross(toBase, toTip);
    if (Length(axis) < 1e-6f * a * b) return;  // straight: no telling which way to bend

    const double opening = std::acos(std::clamp((a * a + b * b - distance * distance) / (2 * a * b), -1.0, 1.0));
    Matrix4 rotation;
    MatrixRotationAboutAxis(Normalized(axis), RadiansToDegrees(opening - std::atan2(Length(axis), Dot(toBase, toTip))),
                            rotation);
    TurnFrom(middle, rotation);
    TurnFrom(0, RotationTowards(Normalized(goalWorld - base), Normalized(tip - base), 1));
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
