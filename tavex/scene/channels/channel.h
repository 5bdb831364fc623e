// A channel is one animated value of an actor: a bend, a scale, a colour, the strength of a morph target. The base
// holds names, limits, keys and value operations; the kinds (channel_kinds.h, hand_channels.h and those of deform/)
// say what the value does to the actor.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string_view>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/scene/channels/key_track.h"
#include "tavex/scene/object_ref.h"
#include "tavex/scene/scene_object_types.h"

class actor;
class CValueOp;
class SceneWriter;
struct GeomMesh;

enum ChannelFlag : int32_t {
    kChannelHidden = 1,
    kDisposeOnApply = 2,     // the channel removes itself when it is next applied
    kForceLimits = 4,        // limits hold even when the scene doesn't use them
    kRelativeChannel = 8,    // its dial returns to 0 after every drag
    kChannelChanged = 0x40,  // since the file was read
    kFlippedZone = 0x80,     // a zone channel that works from the other actor's side
};

// The role of a channel: alike for channels of different kinds that turn the same thing.
enum ChannelId : int32_t {
    kRotateXId = 1,
    kRotateYId,
    kRotateZId,
    kTranslateXId,
    kTranslateYId,
    kTranslateZId,
    kScaleXId,
    kScaleYId,
    kScaleZId,
    kScaleId,
    kFocalId = 12,
    kXOffsetAId = 17,
    kXOffsetBId,
    kYOffsetAId,
    kYOffsetBId,
    kZOffsetAId,
    kZOffsetBId,
    kKdRedId,
    kKdGreenId,
    kKdBlueId,
    kTaperXId,
    kTaperYId,
    kTaperZId,
    kKdIntensityId,
    kJointXId,
    kJointYId,
    kJointZId,
    kTwistXId,
    kTwistYId,
    kTwistZId,
    kSmoothScaleId,
    kCamAutoCenterXId,
    kCamAutoCenterYId,
    kCamAutoScaleId,
    kDepthMapSizeId,
    kDepthMapStrengthId,
    kTargetGeomId,
    kGeomChanId,
    kCurveId = 45,
    kHandGraspId,
    kThumbGraspId,
    kHandSpreadId,
    kDeformerPropChanId,
    kWaveAmplitudeId,
    kWaveFrequencyId,
    kWaveLengthId,
    kWaveStretchId,
    kWaveSinusoidalId,
    kWaveRectangularId,
    kWaveTriangularId,
    kWaveTurbulenceId,
    kCamAutoFocalId,
    kLiteFalloffStartId,
    kLiteFalloffEndId,
    kLiteAttenStartId,
    kWavePhaseId,
    kWaveAmplitudeNoiseId,
    kWaveOffsetId,
    kValueParmId,
    kPointAtParmId,
    kLiteAttenEndId,
};

class CChannel : public CSceneElement {
  public:
    explicit CChannel(ObjectTypeCode typeCode, CSceneListener* listener = nullptr);
    ~CChannel() override;

    virtual void Init(std::string_view name, int group, int channelId, actor* owner, int flags);
    void SetInternalName(std::string_view name);
    void SetDisplayName(std::string_view name);

    // What the kind does with its value: to the owner's matrices (the weight scales the effect), and to the owner's
    // vertices in their rest space. The origin is the owner's joint centre.
    virtual void Apply(float weight);
    virtual void Deform(Vector3* vertices, int count, const Vector3& origin) {}
    // The owner has a new mesh.
    virtual void SetZoneGeometry(GeomMesh* mesh) {}

    // The value at the current frame. Setting it makes a key there.
    virtual void SetValue(float value);
    virtual float GetValue();
    void SetValueAtFrame(float value, int frame);
    float ValueAtFrame(float frame);

    void SetMin(float value) { min = value; }
    void SetMax(float value) { max = value; }
    void SetClampMin(bool on) { clampMin = on; }
    void SetClampMax(bool on) { clampMax = on; }
    void SetStoredValue(float value) { initValue = value; }
    void SetTrackingScale(float value) { trackingScale = value; }
    float GetTrackingScale() const { return trackingScale; }
    void SetSensitivity(float value) { sensitivity = value; }
    float GetSensitivity() const { return sensitivity; }
    virtual float DefaultSensitivity() const { return 1; }
    virtual float ThinningTolerance() const { return 0.01f; }

    bool IsHidden() const { return flags & kChannelHidden; }
    void SetHidden(bool on) { flags = on ? flags | kChannelHidden : flags & ~kChannelHidden; }
    bool IsRelative() const { return flags & kRelativeChannel; }
    bool IsChanged() const { return flags & kChannelChanged; }
    bool LimitsApply() const;  // the scene uses limits, or this channel always does
    float Clamped(float value) const;

    // The value that the channel restores to.
    virtual void Reapply();
    virtual void RefreshValue();

    // Keys. Those that follow others are brought in line with them: before somebody reads the track (worn_sizes.h).
    virtual void KeepInStep() {}
    void SetTrack(std::shared_ptr<CKeyTrack> newTrack) { track = std::move(newTrack); }
    virtual void KeyAtCurrentFrame();
    void KeyAllWithValue(float value);
    void SetForGood(float value) {  // in all keys and as what a reset brings back
        KeyAllWithValue(value);
        SetStoredValue(value);
    }
    void NegateKeysInRange(int fromFrame, int toFrame);
    void KeyEveryNth(int fromFrame, int toFrame, int n);
    void MoveKeys(int fromFrame, int toFrame, int offset, bool keepSource);
    void ThinKeys(int fromFrame, int toFrame);
    void ClampKeys();
    void NextKeyAfterCurrent(int* frame);  // moves the frame to this channel's next key when that comes earlier
    void PrevKeyBeforeCurrent(int* frame);
    virtual void InvalidateSpline();
    virtual CKeyTrack* RotationTrack() { return nullptr; }

    // A linked channel receives every value set on this one.
    void SetLink(CChannel* channel) { link = channel; }
    void PushToLink();

    // Takes the operation unless one with the same source is there. The answer is the operation when it was taken.
    CValueOp* AddValueOp(std::unique_ptr<CValueOp> op);
    void RemoveValueOp(CValueOp* op);

    // Around the drag of a dial.
    void BeginTracking();
    void EndTracking();

    // A channel of the same kind and settings for another actor, without the keys. Null when the kind is unknown.
    virtual CChannel* Clone(actor* newOwner);
    virtual void CopyFrom(const CChannel* source);

    // The channel's block in scene files: tavex/fileformat.
    void Write(SceneWriter& out);
    // Values, one for each frame, of old scene files. -1 when the file ends early.
    virtual int ReadOldValues(std::FILE* file);

    std::vector<std::unique_ptr<CValueOp>> valueOps;  // applied in this order
    int32_t group = 0;
    int32_t channelId = 0;
    bool fresh = true;  // no old-format values have been read
    bool clampMin = true;
    bool clampMax = true;
    float initValue = 0;
    float min = -100000;
    float max = 100000;
    float staticValue = 0;  // the value set last, shown while the track is static
    float dragStartValue = 0;
    float trackingScale = 1;  // change of the value for each unit of dial movement
    float sensitivity = 1;
    int32_t flags = 0;
    class actor* owner = nullptr;
    std::shared_ptr<CKeyTrack> track = std::make_shared<CKeyTrack>();  // never null, may be shared
    ObjectRef<CChannel> link;

    // Interpolated values of rotate channels, for cacheWindow frames from cacheFirstFrame on. Empty = none.
    static constexpr int cacheWindow = 100;
    std::vector<float> frameCache;
    int32_t cacheFirstFrame = -1;

  protected:
    // The animated value, before value operations and limits.
    virtual float TrackValue();

    bool isEvaluated = false;  // its value operations are at work
};

// Keys a channel at the current frame: for walks over an actor's channels.
void KeyChannelAtCurrentFrame(CChannel* channel);
