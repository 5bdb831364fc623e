// Scene objects whose handles are dragged in the view: the zones of a joint, while the joint editor shows them, and the
// control points of a curve. Everybody else knows them as the plain kinds that they derive from.
#pragma once

#include <array>

#include "tavex/scene/deform/curve.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/smooth_scale.h"

// What a drag changes, and undo puts back.
using HandleSettings = std::array<float, 9>;

// The handles of a channel. Points are in the world.
class ZoneHandles {
  public:
    virtual ~ZoneHandles() = default;
    virtual std::vector<Vector3> HandlePlaces() const = 0;
    virtual void MoveHandle(int handle, const Vector3& from, const Vector3& to) = 0;
    virtual HandleSettings GetSettings() const = 0;
    virtual void SetSettings(const HandleSettings& settings) = 0;  // the other side of the joint follows
};

template <typename Channel>
class WithHandles : public Channel, public ZoneHandles {
  public:
    using Channel::Channel;
    bool ClickHandles(TUIPane* pane, Point where, int modifiers, int64_t when) override;
    bool HandleCursor(Point where, Region** mouseRegion) override;
};

// Where the part begins and ends. The joint editor marks both.
class TUICenterChannel : public WithHandles<CPreviewZoneChannel> {
  public:
    using WithHandles::WithHandles;
    std::vector<Vector3> HandlePlaces() const override;
    void MoveHandle(int handle, const Vector3& from, const Vector3& to) override;
    HandleSettings GetSettings() const override;
    void SetSettings(const HandleSettings& settings) override;
};

// A bend has its centre and four angles around it, a twist its two ends.
class TUIJointChannel : public WithHandles<CJointChannel> {
  public:
    using WithHandles::WithHandles;
    void DrawHandles() override;
    std::vector<Vector3> HandlePlaces() const override;
    void MoveHandle(int handle, const Vector3& from, const Vector3& to) override;
    HandleSettings GetSettings() const override;
    void SetSettings(const HandleSettings& settings) override;

  private:
    float AngleOf(int handle, const Vector3& place) const;
};

// Four places along the part.
class TUISmoothScaleChannel : public WithHandles<CSmoothScaleChannel> {
  public:
    using WithHandles::WithHandles;
    void DrawHandles() override;
    std::vector<Vector3> HandlePlaces() const override;
    void MoveHandle(int handle, const Vector3& from, const Vector3& to) override;
    HandleSettings GetSettings() const override;
    void SetSettings(const HandleSettings& settings) override;
};

// Its control points are dragged over the ground. A click on the line adds one, with Option a click takes one away.
class TUICurveProp : public curveProp {
  public:
    using curveProp::curveProp;
    void DrawHandles() const;  // into the view's port
    bool ClickHandles(TUIPane* pane, Point where);
    bool HandleCursor(Point where) const;
    float CurveDistance(Point where);  // squared, in pixels

    const std::vector<Vector3d>& ControlPoints() const { return path->Controls(); }
    void SetControlPoints(std::vector<Vector3d> points);

  private:
    std::optional<Vector3> PixelOf(const Vector3d& point) const;  // none behind the camera
    int HandleAt(Point where) const;                              // -1: none
    int SegmentAt(Point where, Vector3d* place) const;
};
