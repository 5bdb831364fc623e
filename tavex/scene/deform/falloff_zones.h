// Zone props limit where a deformer acts: they give every vertex of a target a weight, from its distance by a falloff
// curve, and only in the named groups of the target's mesh if there are any.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "tavex/base/curves/spline_curves.h"
#include "tavex/scene/actor/prop.h"

class CZoneProp : public prop {
  public:
    using prop::prop;
    ~CZoneProp() override;

    void Reset() override;
    virtual void BuildGeometry() {}

    // One weight for each vertex of the target's mesh.
    virtual void ZoneWeights(const Vector3* vertices, int count, float* weights, actor* target) {}

    // By distance: 0 in the middle, 1 at the border of the zone.
    float FalloffAt(float distance) const;
    void ResetFalloffCurve();
    // 1 for the vertices of the zone's groups, 0 for others. Does nothing without groups or a mesh.
    void ZoneGroupMask(const actor* target, float* weights, int count) const;
    void WriteFalloff(SceneWriter& out) const;  // tavex/fileformat

    CTensionSpline falloffCurve;
    std::vector<std::string> zoneGroups;
    bool hasZoneGroups = false;
    bool clampFalloff = false;          // the curve may overshoot 0 .. 1 otherwise
    std::function<void()> onDestroyed;  // tells the window that edits the curve
};

// A zone in the form of two balls, kept for the files that have one. It limits nothing.
class spheres2ZoneProp : public CZoneProp {
  public:
    using CZoneProp::CZoneProp;
    void BuildGeometry() override;
    int Draw(const Matrix4& view) override;
    void Write(SceneWriter& out) override;  // tavex/fileformat
};
