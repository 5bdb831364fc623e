#include "kelidra/avatar/keyframer/posing.h"

#include <algorithm>

#include "kelidra/avatar/motion/gestures.h"

namespace kelidra {
namespace {

using enum MemberKind;

constexpr CVector kUp = VectorY, kDown{0, -1, 0}, kLeft{-1, 0, 0}, kFront = VectorZ, kBehind{0, 0, -1};
constexpr CMatrix kFrameDown{{{{1, 0, 0, 0}, {0, 0, -1, 0}, {0, 1, 0, 0}}}};
constexpr CMatrix kFrameLeftArm{{{{0, 0, -1, 0}, {0, 1, 0, 0}, {1, 0, 0, 0}}}};
constexpr CMatrix kFrameRightArm{{{{0, 0, 1, 0}, {0, 1, 0, 0}, {-1, 0, 0, 0}}}};
constexpr CMatrix kFrameHand{{{{0, 0, -1, 0}, {-1, 0, 0, 0}, {0, 1, 0, 0}}}};
constexpr CQuaternion kPalmDown{0.707f, 0, 0, 0.707f};

struct MemberRow {
    const char* part;
    MemberKind kind;
    int parent;
    CVector reference;  // zero: the bone that leads to the next member of the table
    CMatrix frame;
    CVector bendsTo;
    float bendFactor = 1.2f;
};

constexpr MemberRow kMemberRows[kMemberCount] = {
    {"center", Root, kNoMember, kFront},
    {"bassin", Pelvis, kCenter, kDown, kFrameDown},
    {"cuisse-g", Free, kPelvis, {}, kFrameDown},
    {"jambe-g", Hinge, kLeftHip, {}, {}, kBehind, -1.2f},
    {"pied-g", End, kLeftKnee, kDown, kFrameDown},
    {"cuisse-d", Free, kPelvis, {}, kFrameDown},
    {"jambe-d", Hinge, kRightHip, {}, {}, kBehind, -1.2f},
    {"pied-d", End, kRightKnee, kDown, kFrameDown},
    {"ventre", Base, kPelvis, kDown, kFrameDown},
    {"dos", Spine, kBelly, kUp},
    {"cou", Base, kBack, kDown, kFrameDown},
    {"dummy-tet", Spine, kNeck, kUp},
    {"bras-g", Free, kBack, {}, kFrameLeftArm},
    {"avbras-g", Hinge, kLeftShoulder, {}, {}, kFront},
    {"main-g", End, kLeftElbow, kLeft, kFrameHand},
    {"bras-d", Free, kBack, {}, kFrameRightArm},
    {"avbras-d", Hinge, kRightShoulder, {}, {}, kFront, -1.2f},
    {"main-d", End, kRightElbow, kLeft, kFrameHand},
};

constexpr const char* kBlendParts[] = {"epaul-d", "epaul-g", "coude-d", "coude-g",
                                       "fesse-d", "fesse-g", "genou-d", "genou-g"};

// A figure this close to the ground is left alone: correcting rounding errors would keep the picture from resting.
constexpr float kOnTheGround = 0.001f;
constexpr float kInTheAir = 1;

void InitMember(PoseMember& member, const MemberRow& row, const CVector& bone) {
    member.kind = row.kind;
    member.parent = row.parent;
    member.reference = bone.Normalized();
    member.frame = row.frame;
    member.hingeAxis = member.reference.Cross(row.bendsTo).Normalized();
    member.bendFactor = row.bendFactor;
}

float LowestBelow(const CMesh& mesh, const CTransformNode& node, const CMatrix& placement) {
    float lowest = CBox3::kFar;
    const CVector up = placement[1].Xyz();
    for (const CVector& vertex : mesh.VerticesOf(mesh.parts[node.index])) lowest = std::min(lowest, up.Dot(vertex));
    lowest += placement.Translation().y;

    for (const CTransformNode* child = node.firstChild; child; child = child->nextSibling) {
        CMatrix below = child->local;
        below.SetTranslation(child->position);
        below.Multiply(placement, below);
        lowest = std::min(lowest, LowestBelow(mesh, *child, below));
    }
    return lowest;
}

}  // namespace

CQuaternion RotationBetween(const CVector& a, const CVector& b) {
    if (b.Length() <= 0.0001f) return {};
    const CVector unit = b.Normalized(), axis = a.Cross(unit);
    return {axis.x, axis.y, axis.z, 1 + a.Dot(unit)};
}

CQuaternion HalfRotation(const CQuaternion& q) {
    return Normalized({q.x, q.y, q.z, q.w + (q.w < 0 ? -1 : 1)});  // half of the shorter way round
}

void SetNodeRotation(CTransformNode& node, const CQuaternion& rotation) {
    node.rotation = rotation;
    node.local.FromQuaternion(rotation);
}

void TurnHandsToRest(CMesh& mesh) {
    CMatrix turn;
    turn.FromQuaternion(kPalmDown);
    for (const MemberIndex wrist : {kLeftWrist, kRightWrist}) {
        const int hand = mesh.FindPart(kMemberRows[wrist].part);
        if (hand == kNoPart) continue;
        for (CVector& vertex : mesh.VerticesOf(mesh.parts[hand])) vertex = turn.Rotate(vertex);
    }
}

void PoseMember::SetRotation(const CQuaternion& rotation) {
    SetNodeRotation(*node, Normalized(rotation));
    turned = true;
}

std::string CSkeleton::BuildSkeleton(CSceneObject& newModel) {
    *this = {};
    model = &newModel;
    for (int i = 0; i < kMemberCount; ++i) {
        members[i].node = model->FindNode(kMemberRows[i].part);
        if (!members[i].node) return kMemberRows[i].part;
    }
    for (int i = 0; i < kMemberCount; ++i) {
        const MemberRow& row = kMemberRows[i];
        InitMember(members[i], row, row.reference == VectorZero ? members[i + 1].node->position : row.reference);
    }
    members[kLeftHip].follower = kLeftKnee;
    members[kRightHip].follower = kRightKnee;
    for (int wrist : {kLeftWrist, kRightWrist}) {
        members[wrist].twistFactor = 1;
        members[wrist].twistBase = kPalmDown;
    }
    MapBlendNodes();
    DecomposeMembers();
    return {};
}

CSkeleton CSkeleton::On(CSceneObject& copyOfModel) const {
    CSkeleton copy = *this;
    copy.model = &copyOfModel;
    const auto rebind = [&](CTransformNode*& node) {
        if (node) node = &copyOfModel.nodes[node->index];
    };
    for (PoseMember& member : copy.members) rebind(member.node);
    for (BlendNode& blend : copy.blendNodes) rebind(blend.node), rebind(blend.parent);
    rebind(copy.crotch);
    return copy;
}

void CSkeleton::MapBlendNodes() {
    for (const char* name : kBlendParts)
        if (CTransformNode* node = model->FindNode(name); node && !node->top)
            blendNodes.push_back({node, node->parent});
    crotch = model->FindNode("sex");
}

int CSkeleton::MemberOfPart(int part) const {
    const std::vector<MeshPart>& parts = model->mesh->parts;
    for (; part > 0 && part < std::ssize(parts); part = parts[part].parent) {
        const auto found = std::ranges::find(members, &model->nodes[part], &PoseMember::node);
        if (found != members.end()) return static_cast<int>(found - members.begin());
    }
    return kNoMember;
}

bool CSkeleton::IsDerivedPart(int part) const {
    return (crotch && crotch->index == part) ||
           std::ranges::any_of(blendNodes, [=](const BlendNode& blend) { return blend.node->index == part; });
}

void CSkeleton::DecomposeMembers() {
    for (PoseMember& member : members) {
        CQuaternion own = member.node->rotation;
        // Left in, the half twist that a hinge has from its limb would be added again by the next touch of the ball.
        if (member.kind == Hinge) own = members[member.parent].twist.Conjugate().Times(own);
        CMatrix turn;
        turn.FromQuaternion(own);
        member.swing = Normalized(RotationBetween(member.reference, turn.Rotate(member.reference)));
        member.twist = Normalized(member.swing.Conjugate().Times(own));
    }
}

void CSkeleton::SmoothJoints() {
    for (const BlendNode& blend : blendNodes)
        SetNodeRotation(*blend.node, HalfRotation(blend.parent->rotation.Conjugate()));
    if (!crotch) return;
    const CQuaternion &left = members[kLeftHip].node->rotation, &right = members[kRightHip].node->rotation;
    SetNodeRotation(*crotch, Normalized(HalfRotation(left.Conjugate().Times(right)).Times(left)));
}

float CSkeleton::LowestPoint() const {
    const float lowest = LowestBelow(*model->mesh, model->Root(), IdentityMatrix);
    return std::abs(lowest) < kOnTheGround || model->mesh->vertices.empty() ? 0 : lowest;
}

bool CSkeleton::IsInTheAir() const {
    return LowestPoint() >= kInTheAir;
}

void CSkeleton::ApplyGroundContact() {
    if (const float lowest = LowestPoint(); lowest < kInTheAir) RootNode().position.y -= lowest;
}

void CSkeleton::SetDown() {
    RootNode().position.y -= LowestPoint();
}

}  // namespace kelidra
