// The skeleton of eighteen members that is laid over the avatar's parts, and how the track ball and the roller turn
// each of them. Every mapping is closed-form; nothing here allocates once the skeleton is built.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "kelidra/engine/scene/scene_object.h"

namespace kelidra {

// Parents come before their children.
enum MemberIndex : int {
    kNoMember = -1,
    kCenter,
    kPelvis,
    kLeftHip,
    kLeftKnee,
    kLeftAnkle,
    kRightHip,
    kRightKnee,
    kRightAnkle,
    kBelly,
    kBack,
    kNeck,
    kHead,
    kLeftShoulder,
    kLeftElbow,
    kLeftWrist,
    kRightShoulder,
    kRightElbow,
    kRightWrist,
    kMemberCount
};

enum class MemberKind {
    Base,    // belly and neck: they turn with the member above them
    Free,    // hips and shoulders. Ball: the bone's direction; roller: twist
    Hinge,   // knees and elbows. Ball y: bend; ball x: twist of the limb; roller: twist of its own
    Pelvis,  // as End, but spine and thighs stay as they are seen
    Spine,   // back and head. Ball y and roller: direction; ball x: twist; shared with the base
    End,     // ankles and wrists. Ball y and roller: direction; ball x: twist
    Root,    // ball: where the figure faces; roller: a turn about that
};

struct PoseMember {
    CTransformNode* node = nullptr;
    MemberKind kind = MemberKind::Base;
    int parent = kNoMember;
    int follower = kNoMember;  // takes half of the twist
    CQuaternion twistBase;
    float twistFactor = -1, bendFactor = 1.2f;
    CVector reference;  // the bone at rest, in the parent's space
    CVector hingeAxis;
    CMatrix frame;             // from the ball's space into the member's
    CQuaternion swing, twist;  // the node's rotation is their product; a hinge's comes after its parent's twist
    bool turned = false, moved = false;  // since the last key was stored

    bool IsPending() const { return turned || moved; }
    void SetRotation(const CQuaternion& rotation);  // and marks it as turned
};

// Unit vectors, as the board shows them.
struct BallControls {
    CVector ballDirection{0, 0, -1};
    CVector roller{0, -1, 0};

    void NudgeBall(float dx, float dy);
    void TurnRoller(float radians);
};

// A part that smooths the skin at a joint by turning back half of its parent's turn.
struct BlendNode {
    CTransformNode *node = nullptr, *parent = nullptr;
};

CVector BallVector(float u, float v);  // the point of the unit ball in front of (u, v), or on its rim
// From unit vector a onto the direction of b. Not normalised.
CQuaternion RotationBetween(const CVector& a, const CVector& b);
CQuaternion HalfRotation(const CQuaternion& q);
void SetNodeRotation(CTransformNode& node, const CQuaternion& rotation);
// A model's hands are made a quarter turn off, which the resting wrists take back. Programs that get the mesh without
// its pose need it turned.
void TurnHandsToRest(CMesh& mesh);

// Valid while the model lives.
class CSkeleton {
  public:
    std::array<PoseMember, kMemberCount> members;
    std::vector<BlendNode> blendNodes;
    CTransformNode* crotch = nullptr;

    // The name of a part that the model lacks; empty when the skeleton is built.
    std::string BuildSkeleton(CSceneObject& newModel);
    CSkeleton On(CSceneObject& copyOfModel) const;  // the same, with what is pending
    CSceneObject& Model() const { return *model; }
    CTransformNode& RootNode() const { return *members[kCenter].node; }
    int MemberOfPart(int part) const;    // the nearest at or above it
    bool IsDerivedPart(int part) const;  // SmoothJoints turns it

    void DecomposeMembers();
    void SmoothJoints();

    // ball_mapping.cpp
    void ApplyControls(int member, BallControls controls);
    BallControls ReadBackMember(int member) const;
    void CompensatePelvis(const CQuaternion& before, const CQuaternion& after);
    void TurnAlong(int member, const CQuaternion& before);  // what ApplyControls turns with it, after a turn by a key

    // Heights are measured from the model's origin, whatever its root's scale.
    float LowestPoint() const;
    bool IsInTheAir() const;
    void ApplyGroundContact();  // a figure in the air stays there
    void SetDown();             // from any height

  private:
    void MapBlendNodes();
    void ApplyFree(PoseMember& member, const BallControls& controls);
    void ApplyHinge(PoseMember& member, const BallControls& controls);
    void ApplySpine(PoseMember& member, const BallControls& controls);

    CSceneObject* model = nullptr;
};

}  // namespace kelidra
