// Balls that show where something acts: the joint editor's handles for the zones of a joint, and the zone that limits
// a deformer to the vertices inside.
#pragma once

#include "tavex/base/math_types.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/deform/falloff_zones.h"

class CZoneChannel;

// Edits one matrix of a zone channel: SetTarget, SetMatrix, and StoreMatrix after each drag. Never written to files.
class CMatSphere : public actor {
  public:
    using actor::actor;
    void Reset() override;
    void BuildGeometry();  // the ball of radius 1

    void SetTarget(CZoneChannel* channel);
    void SetMatrix(Matrix4* matrix);  // a matrix inside the target
    void StoreMatrix();
    bool IsActive() const;  // stands for matrices that were given explicitly
    int EffectiveDisplayMode() { return DisplayMode(false); }

    void UpdateWorldMatrix() override;
    void BuildBoxGeometry(float, float, float, float, float, float) override { CopyGeometryAsAlternate(); }
    bool IsFreeMoving() const override { return false; }
    void Write(SceneWriter&) override {}
    int WriteRib(std::FILE* file) override { return 0; }

  private:
    ObjectRef<CZoneChannel> target;
    Matrix4* editedMatrix = nullptr;
    Matrix4 handleMatrix;
};

// A zone in the form of a ball. The falloff curve runs from its centre to its surface.
class sphereZoneProp : public CZoneProp {
  public:
    using CZoneProp::CZoneProp;
    void Reset() override;

    void BuildGeometry() override;
    void ZoneWeights(const Vector3* positions, int count, float* weights, actor* target) override;
    void FitToParent();

    int Draw(const Matrix4& view) override;
    void BuildBoxGeometry(float, float, float, float, float, float) override { CopyGeometryAsAlternate(); }
    int ReadOldParameters(std::FILE*) override { return 0; }
    void Write(SceneWriter& out) override;  // tavex/fileformat
};
