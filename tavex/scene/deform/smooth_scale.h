// Smooth scaling blends, vertex by vertex, between the scale of a body part and that of its neighbour, so that the two
// still meet at the joint when only one of them is scaled.
#pragma once

#include <array>

#include "tavex/scene/deform/zone_channel.h"

class CSmoothScaleChannel : public CZoneChannel {
  public:
    explicit CSmoothScaleChannel(ObjectTypeCode typeCode = kSmoothScaleChannel, CSceneListener* listener = nullptr);

    // The axis is 0, 1 or 2. Along it the part keeps its own scale between the second and the third limit and takes
    // its neighbour's outside the first and the fourth.
    void Setup(actor* newOtherActor, std::string_view name, int group, int channelId, actor* owner, int flags,
               GeomMesh* mesh, const Vector3* newCenter, int newAxis, float limit1, float limit2, float limit3,
               float limit4);
    void SetLimits(float limit1, float limit2, float limit3, float limit4) {
        limits = {limit1, limit2, limit3, limit4};
    }

    void Deform(Vector3* vertices, int count, const Vector3& origin) override;
    void SetZoneGeometry(GeomMesh* mesh) override;
    void RecalcWeights() override;
    void CalcWeights(GeomMesh* mesh);

    void CopyFrom(const CChannel* source) override;

    int32_t axis = 0;
    std::array<float, 4> limits = {};
    bool preScale = false;  // the first such channel of an actor also applies the actor's own scale

  private:
    actor* ScaledPart() const;
    Matrix4 PlaceInScaledPart() const;
    const actor* UpperPart() const;
    float ZoneWeight(float coordinate, const Vector3& vertex) const;

    std::vector<float> weights;
    // When they were made: where the owner stood in the scaled part, and whose axes they follow.
    Matrix4 weightedPlace;
    const actor* weightedBy = nullptr;  // only compared
};

// Two points that the joint editor shows while it works on an actor. Deforms nothing and is never written.
class CPreviewZoneChannel : public CZoneChannel {
  public:
    explicit CPreviewZoneChannel(ObjectTypeCode typeCode = kJointPreviewChannel, CSceneListener* listener = nullptr)
        : CZoneChannel(typeCode, listener) {}

    void Setup(actor* newOtherActor, std::string_view name, int group, int channelId, actor* owner, int flags);
    void SetStartPoint(const Vector3& point) { startPoint = point; }
    void SetEndPoint(const Vector3& point) { endPoint = point; }

    Vector3 startPoint = {};
    Vector3 endPoint = {};
};
