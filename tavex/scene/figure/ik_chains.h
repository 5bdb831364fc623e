// An inverse-kinematics chain: body parts from its root to its tip, and a goal that the tip reaches for.
//
// The solver knows points and matrices only. The figure fills it from the actors before each solve and carries the
// result back (ik_driving.cpp). Points are in the link's own coordinates unless they are named "World".
#pragma once

#include <cstdint>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/scene/object_ref.h"

class actor;
class SceneWriter;

enum class JointKind : int32_t { Ball, Hinge, Fixed };

struct InkyLink {
    Matrix4 matrix;              // own coordinates to world
    Matrix4 parentFrame;         // world matrix of what the first link hangs on
    Matrix4 parentFrameInverse;  // for links that follow another: the fixed step between the two
    Vector3 start, end;          // the joint, and where the next link begins
    Vector3 startWorld, endWorld;
    Vector3 axisPoint, axisWorld;  // a hinge turns about the line from start to here
    float minAngle = std::numeric_limits<float>::lowest();
    float maxAngle = std::numeric_limits<float>::max();
    float accumulatedAngle = 0;  // degrees that a hinge has turned in this solve
    float weight = 1;
    float normalWeight = 1;  // share of the link in the first, soft passes
    Vector3 referenceAngles;
    JointKind kind = JointKind::Ball;
    int32_t parent = -1;  // index of the link this one hangs on
    bool keepParentFrame = false;
    ObjectRef<class actor> actor;
};

class inkyChain : public Referable {
  public:
    // At most 31 characters are kept.
    void SetDisplayName(std::string_view name) { displayName = name.substr(0, 31); }
    void SetInternalName(std::string_view name) { internalName = name.substr(0, 31); }

    // Links. Indices count from 0 and must exist.
    int LinkCount() const { return int(links.size()); }
    int AddDefaultLink();  // the new link's index, as AddLink
    int AddLink(float weight, const Vector3& start, const Vector3& end, const Vector3* axisPoint, JointKind kind);
    int InsertLink(float weight, const Vector3& start, const Vector3& end, const Vector3* axisPoint, JointKind kind,
                   int index);              // answers the link count
    int RemoveLink(int index);              // -1 when there is no such link
    int FindLink(const actor* part) const;  // -1 when it is none
    actor* LinkActor(int index) const { return links[index].actor; }
    void SetLinkActor(int index, actor* part);

    // Heavy links turn first. The weights of all links are shared out again.
    void SetLinkWeight(int index, float weight);
    void SetLinkAxisPoint(int index, const Vector3& point);  // makes the link a hinge
    void SetLinkLimits(int index, float minimum, float maximum);
    void SetLinkParent(int index, int parent) { links[index].parent = parent; }
    void SetLinkParentKeep(int index, int parent, bool keep);
    void SetLinkKind(int index, JointKind kind) { links[index].kind = kind; }
    void SetLinkAxis(int index, const Vector3& point) { links[index].axisPoint = point; }
    void CopyLink(int to, int from);  // all but the parent

    actor* Goal() const { return goal; }
    void SetGoal(actor* part);
    bool IsOn() const { return on; }
    void SetOn(bool value) { on = value; }

    // A solve: matrices, starts and ends of the links, the goal, PrepareLinks, Solve, and read the matrices.
    void SetLinkMatrix(int index, const Matrix4& matrix) { links[index].matrix = matrix; }
    void GetLinkMatrix(int index, Matrix4* out) const { *out = links[index].matrix; }
    void SetLinkFrame(int index, const Matrix4& matrix) { links[index].parentFrame = matrix; }
    void SetLinkStart(int index, const Vector3& point) { links[index].start = point; }
    void SetLinkEnd(int index, const Vector3& point) { links[index].end = point; }
    void SetLinkReferenceAngles(int index, const Vector3& angles) { links[index].referenceAngles = angles; }
    void SetBaseMatrix(const Matrix4& matrix) { baseMatrix = matrix; }
    void SetGoalMatrix(const Matrix4& matrix) { goalMatrix = matrix; }
    void SetGoalPoint(const Vector3& point) { goalPoint = point; }
    void TransformLinkPoints(int index);
    void PrepareLinks();
    // Turns the links until the tip is within the tolerance of the goal, or as near as it can come.
    void Solve(float tolerance);
    void SetMaxIterations(int count) { maxIterations = count; }
    void SetWeightsConsumed(bool value) { weightsConsumed = value; }

    // The link relative to its parent: as a matrix, and as angles in degrees (x, y, z) for a rotation order.
    void LinkRelativeMatrix(int index, Matrix4* out) const;
    void LinkAngles(int index, const AxisOrder& order, Vector3* angles, Vector3* translation) const;

    // In ik_driving.cpp:
    void KeyFrameRange(int first, int last);  // every link and the goal, at each frame
    bool LeadsToGoal() const;                 // each link hangs on the one before it, and the goal belongs to the last
    void KeepPose();                          // the links' own pose becomes the one that the solver has found
    void PutGoalAtEnd();                      // of the links' own pose

    void Write(SceneWriter& out) const;  // tavex/fileformat

    std::string displayName;
    std::string internalName;
    std::vector<InkyLink> links;

    bool on = false;
    bool outOfReach = false;  // after the last solve
    bool baking = false;      // the figure turns the chain's effect into keys

    float chainLength = 0;
    Vector3 goalWorld;
    Vector3 residual;  // from the tip to the goal after the last solve
    Matrix4 goalMatrix;
    Matrix4 baseMatrix;            // places the start of the first link
    Vector3 goalPoint;             // in the goal's own coordinates
    bool weightsConsumed = false;  // each link's share counts only the links from it to the tip
    int32_t maxIterations = 100;

  private:
    void ShareOutWeights();
    void MoveLink(InkyLink& link, const Vector3& offset);
    void AnchorLinks();
    void TurnTowardsGoal(int index, float fade);

    ObjectRef<actor> goal;
};

// The rotation that carries one direction towards another by a part of the angle between them. Unit vectors.
Matrix4 RotationTowards(const Vector3& target, const Vector3& current, float fraction);
// The same by an angle in radians.
Matrix4 RotationFromAxisAngle(const Vector3& target, const Vector3& current, double angle);
