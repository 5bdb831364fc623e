// The kinds of channels that move, turn, scale and taper an actor, set its light or camera, or aim it.
//
// One class serves all axes of a kind: the type code tells the axis. All matrices take row vectors.
#pragma once

#include "tavex/scene/channels/worn_sizes.h"

// translateX, translateY, translateZ (0x8002A to 0x8002C)
class CTranslateChannel : public CChannel {
  public:
    using CChannel::CChannel;
    void Apply(float weight) override;
    float GetValue() override;
    float ThinningTolerance() const override { return 0.0001f; }
};

// rotateX, rotateY, rotateZ (0x80024 to 0x80026), in degrees. The order in the actor's list is the order of rotation.
class CRotateChannel : public CChannel {
  public:
    using CChannel::CChannel;
    void Apply(float weight) override;
    float ThinningTolerance() const override { return 0.15f; }
    void InvalidateSpline() override;
    CKeyTrack* RotationTrack() override { return track.get(); }

  protected:
    float TrackValue() override;
};

// scale, scaleX, scaleY, scaleZ (0x80019, 0x80027 to 0x80029) scale the actor alone; propagatingScale and
// propagatingScaleX, Y, Z (0x80018, 0x80021 to 0x80023) also its children.
class CScaleChannel : public CFittedChannel {
  public:
    using CFittedChannel::CFittedChannel;
    void Apply(float weight) override;
    void SetValue(float value) override;
    float GetValue() override;
    float ThinningTolerance() const override { return 0.001f; }
    float DefaultSensitivity() const override { return 100; }
    bool Propagates() const;
};

// The coordinates of the joint centre (0x8001E to 0x80020). The A channels at the head of an actor's list move it to
// the centre, the B channels at the end move it back, so that all between acts about the centre. They have no keys.
class COffsetChannel : public CChannel {
  public:
    using CChannel::CChannel;
    void Apply(float weight) override;
    void SetValue(float value) override;
    float GetValue() override { return staticValue; }
    void Reapply() override { staticValue = initValue; }
    void RefreshValue() override { initValue = staticValue; }
    int ReadOldValues(std::FILE* file) override;

  private:
    bool IsA() const { return channelId == kXOffsetAId || channelId == kYOffsetAId || channelId == kZOffsetAId; }
};

// taperX, taperY, taperZ (0x8001A to 0x8001C) narrow or widen the mesh along an axis.
class CTaperChannel : public CFittedChannel {
  public:
    using CFittedChannel::CFittedChannel;
    void Apply(float weight) override;
    void Deform(Vector3* vertices, int count, const Vector3& origin) override;
    float DefaultSensitivity() const override { return 10; }
};

constexpr int32_t kLightColourChanged = 5000;  // listeners of the scene hear of it

// kdRed, kdGreen, kdBlue, kdIntensity (0x80014 to 0x80017): never below 0.
class CLightColourChannel : public CChannel {
  public:
    using CChannel::CChannel;
    void Apply(float weight) override;
    void SetValue(float value) override;
    float DefaultSensitivity() const override;
};

// liteFalloffStart and liteFalloffEnd, the angles of a spot light's cone, liteAttenStart and liteAttenEnd, the
// distances over which a light fades (0x8004A to 0x8004C, 0x8005C).
class CLightRangeChannel : public CChannel {
  public:
    using CChannel::CChannel;
    void Apply(float weight) override;
};

// depthMapSize and depthMapStrength of a light's shadows (0x8000E, 0x8000F). Their limits always hold.
class CDepthMapChannel : public CChannel {
  public:
    using CChannel::CChannel;
    void Apply(float weight) override;
    void SetValue(float value) override;
};

// geomChan (0x80011): chooses among the actor's alternate geometries.
class CGeomChannel : public CChannel {
  public:
    using CChannel::CChannel;
    void Apply(float weight) override;
    void SetValue(float value) override;
};

// aperture, hither and yon of a camera (0x80008, 0x80012, 0x80013).
class CCameraFieldChannel : public CChannel {
  public:
    using CChannel::CChannel;
    void Apply(float weight) override;
};

// focal (0x80010), in millimetres. Changing it moves the camera's scale along, so that the picture keeps its size.
class CFocalChannel : public CChannel {
  public:
    using CChannel::CChannel;
    void Apply(float weight) override;
    void SetValue(float value) override;
    float GetValue() override;
    void Reapply() override;
    void KeyAtCurrentFrame() override;

  private:
    CChannel* ScaleChannel() const;
    void MoveDollies(float factor);
};

// camAutoCenterX, camAutoCenterY, camAutoScale, camAutoFocal (0x8000A to 0x8000C, 0x80049): they frame the scene in a
// light's shadow camera.
class CCameraFramingChannel : public CChannel {
  public:
    using CChannel::CChannel;
    void Apply(float weight) override;

  private:
    void ApplyFocal(class camera* view);
};

// pointAtParm (0x8005B): how far the owner turns towards a target. Hidden while there is none.
class pointAtParm : public CChannel {
  public:
    using CChannel::CChannel;
    void SetTarget(actor* newTarget);
    void DropProvider(CDependency* object) override;

    ObjectRef<actor> target;
};
