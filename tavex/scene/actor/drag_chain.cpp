// The drag of a body part's end: the parts above it turn along, as a person's would.
//
// The chain goes up from the dragged part to one that holds still. In each round every joint takes a share of the turn
// that brings the end to where it is pulled, the lighter what hangs on it the more. The first joints alone try it, an
// arm without the trunk; the others help when those can't reach. The last part of a limb doesn't give way itself: a
// hand goes on in line with its arm, a foot, which stands across its leg, stays level.

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int kRounds = 10, kRoundsOfFirstJoints = 7;
constexpr float kCloseEnough = 0.0005f;  // of the chain's length
constexpr float kHeld = 0.00001f;        // likewise, where small errors would add up
constexpr float kLargestTurn = 0.35f;    // radians, of one joint in one round
constexpr float kLean = 0.6f;            // of its range that the trunk gives to help a limb
constexpr float kDamping = 0.001f;       // keeps a stretched chain from trembling

struct Joint {
    actor* part;
    float freedom;
    Vector3 toEnd = {};  // from the joint to the dragged point, in the world
};

float VolumeBelow(const actor& part) {
    const Vector3 size = part.boundsMax - part.boundsMin;
    float volume = part.geometry ? size.x * size.y * size.z : 0;
    for (const actor* child : part.children) volume += VolumeBelow(*child);
    return volume;
}

Vector3 OriginInWorld(const actor& part) {
    return MatrixTransformPoint(part.origin, part.displayMatrix);
}
Vector3 EndInWorld(const actor& part) {
    return MatrixTransformPoint(part.endPoint, part.displayMatrix);
}

// Solves a symmetric system of three equations.
Vector3 Solve(const Vector3 rows[3], const Vector3& right) {
    Matrix4 matrix, inverse;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) matrix[4 * i + j] = rows[i][j];
    return MatrixInvert(matrix, inverse) ? MatrixTransformDirection(right, inverse) : Vector3{};
}

// Nobody bends a knee forwards. Beyond the limits of its dials, or a share of them, a joint hardly gives way, also when
// the scene doesn't use them, and soon not at all: the other joints take over, and what is out of reach stays so.
void EaseIntoLimits(actor& part, const Vector3& before, float range) {
    constexpr float kShareBeyond = 0.05f, kGive = 0.1f;  // of a turn; of the range
    const RotationChannels rotations = part.RotationOrder();
    for (int axis = 0; axis < 3; ++axis) {
        CChannel* channel = rotations.channels[axis];
        if (!channel) continue;
        const float value = channel->GetValue(), start = before[axis];
        const float low = channel->min * range, high = channel->max * range;
        const float border = std::clamp(value, std::min(low, start), std::max(high, start));
        if (value == border) continue;
        const float beyond = std::abs(border - std::clamp(border, low, high));
        const float give = std::max(0.0f, 1 - beyond / (kGive * (high - low)));
        channel->SetValue(border + (value - border) * kShareBeyond * give);
    }
}

void Turn(actor& part, const Matrix4& turn, float range = 1) {
    const Vector3 before = part.rotationAngles;
    part.TurnInWorld(turn, false);
    EaseIntoLimits(part, before, range);
}

void Update(actor& part) {
    part.UpdateLocalMatrix();
    part.UpdateWorldMatrix();
    part.UpdateInverseDisplayMatrix();
}

bool CarriesOthers(const actor& part) {
    int limbs = 0;
    for (const actor* child : part.children) limbs += child->IsKindOf(kBodyPartType);
    return limbs > 1;
}

class ChainPull {
  public:
    ChainPull(actor& dragged, bool limbAlone) : dragged(dragged), tolerance(limbAlone ? kHeld : kCloseEnough) {
        float lightest = 0;
        for (actor* part = &dragged; part; part = part->parent) {
            const bool isLocked = part->dynamicsLock && !part->IsCurrentActor();
            if (limbAlone ? CarriesOthers(*part) : !part->endPointFollows || isLocked) break;
            const float load = std::max(VolumeBelow(*part), 1e-9f);
            if (joints.size() <= 1) lightest = load;
            joints.push_back({part, lightest / load});
        }
        firstJoints = CountFirstJoints();
        isLastPart = firstJoints > 1 && (limbAlone || dragged.HasOwnEnd());
        staysLevel = isLastPart && (limbAlone || StandsAcross());
    }

    void Run() {
        for (int round = 0; round < kRounds && !joints.empty(); ++round) {
            const std::span<Joint> all(joints), first = all.first(firstJoints).subspan(isLastPart);
            if (!Round(round < kRoundsOfFirstJoints ? first : all, round == 0)) return;
        }
    }

  private:
    // Those before the first part that also carries others.
    size_t CountFirstJoints() const {
        const auto branches = [](const Joint& joint) { return CarriesOthers(*joint.part); };
        return size_t(std::find_if(joints.begin() + !joints.empty(), joints.end(), branches) - joints.begin());
    }

    bool StandsAcross() const {
        const Vector3 bone = Normalized(dragged.endPoint - dragged.origin);
        return std::abs(Dot(bone, Normalized(dragged.origin - dragged.parent->origin))) < 0.7f;
    }

    // False when the end has arrived.
    bool Round(std::span<Joint> active, bool isFirst) {
        const Vector3 way = dragged.dragTarget - EndInWorld(dragged);
        const Vector3 held = staysLevel ? OriginInWorld(dragged) : EndInWorld(dragged);
        float reach = 0, largest = 0;
        for (Joint& joint : active) {
            joint.toEnd = held - OriginInWorld(*joint.part);
            reach = std::max(reach, Length(joint.toEnd));
        }
        if (Length(way) <= tolerance * reach) return false;
        if (isFirst) LoosenStretchedJoints(active, way);

        const Vector3 pull = PullFor(active, way, reach);
        for (const Joint& joint : active) largest = std::max(largest, joint.freedom * Length(Cross(joint.toEnd, pull)));
        const float share = largest > kLargestTurn ? kLargestTurn / largest : 1;
        for (const Joint& joint : active) {
            const Vector3 turn = Cross(joint.toEnd, pull) * (joint.freedom * share);
            Matrix4 matrix;
            MatrixRotationAboutAxis(Normalized(turn), RadiansToDegrees(Length(turn)), matrix);
            const bool isFirstJoint = &joint < joints.data() + firstJoints;
            if (joint.part != &dragged || !isLastPart) Turn(*joint.part, matrix, isFirstJoint ? 1 : kLean);
        }
        UpdateChain();
        return true;
    }

    // The direction in which every joint is to give way, each by its freedom, to move the end by the way together.
    static Vector3 PullFor(std::span<const Joint> active, const Vector3& way, float reach) {
        Vector3 rows[3];
        for (const Joint& joint : active) {
            for (int i = 0; i < 3; ++i) {
                rows[i][i] += joint.freedom * Dot(joint.toEnd, joint.toEnd);
                rows[i] -= joint.toEnd * (joint.freedom * joint.toEnd[i]);
            }
        }
        for (int i = 0; i < 3; ++i) rows[i][i] += kDamping * reach * reach;
        return Solve(rows, way);
    }

    void UpdateChain() {
        const Matrix4 before = dragged.worldMatrix;
        for (size_t i = joints.size(); i-- > 0;) Update(*joints[i].part);
        Matrix4 back;
        if (!staysLevel || !MatrixInvert(dragged.worldMatrix, back)) return;
        MatrixMultiplyAffine(back, before, back);
        Turn(dragged, back);
        Update(dragged);
    }

    // A stretched chain has to fold before its end can come nearer. Its joints begin to bend the way their limits show.
    void LoosenStretchedJoints(std::span<const Joint> active, const Vector3& way) {
        constexpr float kStretched = 0.998f, kFirstBend = 5;
        if (active.size() < 2 || Dot(way, active.back().toEnd) >= 0) return;
        float length = Length(active[0].toEnd);
        for (size_t i = 1; i < active.size(); ++i) length += Length(active[i].toEnd - active[i - 1].toEnd);
        if (Length(active.back().toEnd) < kStretched * length) return;

        for (const Joint& joint : active.first(active.size() - 1)) {
            CChannel* bend = nullptr;
            float furthest = kFirstBend;
            for (CChannel* channel : joint.part->RotationOrder().channels) {
                if (!channel || channel->max - channel->min > 360) continue;
                const float toMiddle = (channel->min + channel->max) / 2 - channel->GetValue();
                if (std::abs(toMiddle) <= std::abs(furthest)) continue;
                furthest = toMiddle;
                bend = channel;
            }
            if (bend) bend->SetValue(bend->GetValue() + std::copysign(kFirstBend, furthest));
        }
        UpdateChain();
    }

    actor& dragged;
    float tolerance;
    std::vector<Joint> joints;  // from the dragged part up
    size_t firstJoints = 0;
    bool isLastPart = false;  // of its limb
    bool staysLevel = false;
};

}  // namespace

void actor::MoveEndPoint(float dx, float dy, float dz) {
    gDraggedActor = this;
    EndWhereChildBegins();
    dragTarget = EndInWorld(*this) + Vector3{dx, dy, dz};
    if (scene) scene->Notify(cmdDragEndPoint);
}

void actor::MarkDragChain() {
    endPointFollows = true;
    for (actor* part = parent; part; part = part->parent) {
        part->endPointFollows = true;
        if (part->dynamicsLock) return;

        // The part below the root of the figure holds still: otherwise every drag would carry the whole body away.
        const actor* above = part->parent;
        if (above && part->figure && above != part->inkyParent && above == part->figure->root) {
            part->dynamicsLock = true;
            return;
        }
    }
}

void actor::PullChain() {
    ChainPull(*this, false).Run();
}

void actor::PullLimb(const Vector3& place) {
    const Restoring target(dragTarget, place);
    ChainPull(*this, true).Run();
}
