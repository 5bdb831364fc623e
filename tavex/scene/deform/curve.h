// Bending along a smooth path. The curve channel bends a chain of body parts, such as a tail, as if it had no joints.
// The curve prop is a path drawn through control points that can be moved.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "tavex/base/curves/path_curves.h"
#include "tavex/scene/actor/prop.h"
#include "tavex/scene/deform/zone_channel.h"

class CCurveChannel : public CZoneChannel {
  public:
    explicit CCurveChannel(ObjectTypeCode typeCode = kCurveChannel, CSceneListener* listener = nullptr)
        : CZoneChannel(typeCode, listener) {}

    void Setup(actor* newOtherActor, std::string_view name, int group, int channelId, actor* owner, int flags,
               GeomMesh* mesh);

    void Deform(Vector3* vertices, int count, const Vector3& origin) override;
    void SetZoneGeometry(GeomMesh* mesh) override;
    void RecalcWeights() override;

  private:
    // The ends of the bones from the grandparent's to the grandchild's, in the meshes of the actors they belong to.
    struct JointPoint {
        actor* part = nullptr;
        Vector3 point = {};
    };
    std::array<JointPoint, 6> FindJointPoints() const;
    void CalcCurveParameters(GeomMesh* mesh);

    // Which bone a vertex lies along (1 parent, 2 owner, 3 child) and how far: 0 at its start, 1 at its end.
    struct BonePlace {
        int32_t bone = 2;
        float share = 0;
    };
    std::vector<BonePlace> places;
    std::array<Vector3, 6> bonesOfPlaces;  // other parts may have come into the limb, or left it
};

class curveProp : public prop {
  public:
    using prop::prop;
    void Reset() override;
    void CreateCurvePropChannels();

    void AddControlPoint(const Vector3& point);
    void SetControlPoint(int index, const Vector3& point);
    bool GetControlPoint(int index, Vector3* point) const;
    int ControlPointCount() const;
    void ClearCurve();
    // The path in world coordinates, as 300 points; null without a path.
    CPathCurve* WorldPath();

    void BuildGeometry();
    void BuildBoxGeometry(float, float, float, float, float, float) override { CopyGeometryAsAlternate(); }
    int Draw(const Matrix4& view) override;
    void Write(SceneWriter& out) override;  // tavex/fileformat

  protected:
    std::unique_ptr<CPathCurve> path;

  private:
    std::unique_ptr<CPathCurve> worldPath;
};
