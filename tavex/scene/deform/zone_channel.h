// Base of the channels that deform a body part by zones around its joint: joint bend, twist, smooth scaling and the
// bending along a curve.
#pragma once

#include "macshim/toolbox_types.h"
#include "tavex/scene/channels/channel.h"

struct Region;
class TUIPane;

// An ellipsoid, as the matrix that makes it from the unit sphere.
struct ZoneSphere {
    Matrix4 matrix;
    Matrix4 inverse;

    explicit ZoneSphere(float radius);
    void Set(const Matrix4& newMatrix);
};

class CZoneChannel : public CChannel {
  public:
    explicit CZoneChannel(ObjectTypeCode typeCode, CSceneListener* listener = nullptr);

    void ZoneSetup(actor* newOtherActor, std::string_view name, int group, int channelId, actor* owner, int flags);
    void SetSphereMatrices(const Matrix4& inner, const Matrix4& outer, bool on);
    void SetNullZoneSphere(const Matrix4& matrix, bool on);
    bool IsFlipped() const { return flags & kFlippedZone; }

    // Brings the weights of the owner's vertices up to date after a change of the zones, of a reference actor's
    // orientation or of the mesh. They don't depend on the pose.
    virtual void RecalcWeights() {}

    void Apply(float weight) override {}
    CChannel* Clone(actor* newOwner) override;
    void CopyFrom(const CChannel* source) override;

    // True for a part at the end of a limb, where no bend along a curve can be set up.
    bool IsTerminalPart() const;

    // The joint editor works through handles in the view, which its own classes draw and drag.
    virtual void DrawHandles() {}
    virtual bool ClickHandles(TUIPane* pane, Point where, int modifiers, int64_t when) { return false; }
    virtual bool HandleCursor(Point where, Region** mouseRegion) { return false; }

    ObjectRef<actor> otherActor;   // the neighbour across the joint
    ObjectRef<actor> matrixActor;  // measured in place of the owner when a bend is taken
    Vector3 center = {};           // of the joint, in the owner's mesh coordinates
    ZoneSphere innerSphere{0.15f};
    ZoneSphere outerSphere{0.2f};
    ZoneSphere nullZoneSphere{0.1f};
    bool hasSphereMats = false;
    bool hasNullZoneSphere = false;

  protected:
    // 1 in the inner sphere, falling to 0 at the surface of the outer one. The fallback is for spheres that don't lie
    // in each other.
    float SphereFactor(const Vector3& vertex, float fallback) const;
    bool IsInNullZone(const Vector3& vertex) const;
};

// Where the ray from a point inside the unit sphere through a second point leaves the sphere.
std::optional<Vector3> RayUnitSphereExit(const Vector3& inside, const Vector3& through);
