// Joint channels bend and twist the skin of a body part smoothly towards its neighbour.
//
// Each part is a rigid piece moved by its own matrix. A joint channel turns the vertices near the joint back by a share
// of the joint's present rotation, so that the pieces don't crack apart. A bend (jointX, jointY, jointZ) takes the
// share from the angle of a vertex around the joint, a twist (twistX, twistY, twistZ) from its place along the part's
// axis. The rotation is measured from the actors' matrices: it follows every pose and needs no keys.
#pragma once

#include <array>

#include "tavex/scene/deform/zone_channel.h"

class CJointChannel : public CZoneChannel {
  public:
    explicit CJointChannel(ObjectTypeCode typeCode = kJointChannel, CSceneListener* listener = nullptr);

    // The id chooses bend or twist and the axis. Weights are made at once when a mesh and a centre are given.
    void Setup(actor* newOtherActor, std::string_view name, int group, int channelId, actor* owner, int flags,
               GeomMesh* mesh, const Vector3* newCenter, float a, float b, float c, float d, float newStartPt,
               float newEndPt);

    // The four angles, in degrees around the joint, between which the bend rises (d to c), is full (c to b) and falls
    // off (b to a).
    void SetAngles(float a, float b, float c, float d);
    std::array<float, 4> GetAngles() const;
    // As they are stored, to be put back exactly.
    std::array<float, 4> StoredAngles() const { return {angleA, angleB, angleC, angleOffset}; }
    void PutBackAngles(const std::array<float, 4>& stored);
    // The same four as scene files keep them: all relative to one turn that starts at d.
    std::array<float, 4> FileAngles() const;

    void SetDoBulge(bool on);
    bool HasBulges() const { return posBulgeLeft || posBulgeRight || negBulgeLeft || negBulgeRight; }
    void SetPosBulgeLeft(float amount) { posBulgeLeft = amount; }
    void SetPosBulgeRight(float amount) { posBulgeRight = amount; }
    void SetNegBulgeLeft(float amount) { negBulgeLeft = amount; }
    void SetNegBulgeRight(float amount) { negBulgeRight = amount; }
    void TakeBulges(const CJointChannel& source);
    void SetJointMult(float factor) { jointMult = factor; }

    void Deform(Vector3* vertices, int count, const Vector3& origin) override;
    void SetZoneGeometry(GeomMesh* mesh) override;
    void RecalcWeights() override;
    void CalcWeights(GeomMesh* mesh);
    void CalcTwistWeights(GeomMesh* mesh, float newStartPt, float newEndPt);

    void CopyFrom(const CChannel* source) override;

    bool IsTwist() const { return channelId >= kTwistXId; }
    int Axis() const { return (channelId - kJointXId) % 3; }

    // The share of the joint's rotation that a vertex takes, and how far it swells.
    float ZoneWeight(float angle, const Vector3& vertex) const;
    float TwistWeight(float coordinate, const Vector3& vertex) const;
    float BulgeWeight(float angle, const Vector3& vertex) const;

    float posBulgeLeft = 0;
    float posBulgeRight = 0;
    float negBulgeLeft = 0;
    float negBulgeRight = 0;
    float jointMult = 1;  // of the measured bend angle
    float startPt = 0;    // where along the axis a twist begins and is complete
    float endPt = 0;
    bool doBulge = false;

  private:
    float JointAngle() const;
    float WithSpheres(float share, const Vector3& vertex) const;
    void Bulge(Vector3* vertices, float degrees) const;

    // Angles in 0 .. 360 from the fourth one on, which is angleOffset = 360 - d itself.
    float angleA = 0;
    float angleB = 0;
    float angleC = 0;
    float angleOffset = 360;

    std::vector<float> weights;       // one for each vertex of the owner's mesh
    std::vector<float> bulgeWeights;  // likewise, while bulging is on
};

// Keeps the four angles of a zone in order while one of them is edited (changed: 1 the first, 2 the second, 3 the
// third, else none of these).
void ComputeZoneAngles(float* a, float* b, float* c, float* d, int changed);
