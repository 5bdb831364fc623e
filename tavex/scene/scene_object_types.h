// What every object of a scene is built on: its type code, its names, and the links that tell it when something it
// depends on dies.
#pragma once

#include <cstdint>
#include <string>

#include "tavex/base/pointer_list.h"
#include "tavex/base/small_blocks.h"
#include "tavex/scene/object_ref.h"

class CUniverse;
class CSceneListener;

// The high half holds a bit for each class on the way from the root, the low half the serial number of the class.
// A code whose serial is 0 stands for the whole branch.
enum ObjectTypeCode : uint32_t {
    kNoObject = 0,
    kSceneType = 0x10001,
    kFigureType = 0x20002,

    kAnyActor = 0x40000,
    kBodyPartType = 0x40003,
    kCameraType = 0x40004,
    kLightType = 0x40005,
    kMatSphereType = 0x40007,
    kAnyProp = 0xC0000,
    kPropType = 0xC0006,
    kAnyCurveProp = 0x1C0000,
    kCurvePropType = 0x1C0036,
    kBasePropType = 0x2C003B,
    kAnyDeformerProp = 0x4C0000,
    kMagnetPropType = 0x4C003C,
    kWavePropType = 0x4C0043,
    kAnyZoneProp = 0x8C0000,
    kSphereZonePropType = 0x8C003D,
    kSpheres2ZonePropType = 0x8C003E,

    kAnyChannel = 0x80000,
    kApertureChannel = 0x80008,
    kAspectChannel = 0x80009,
    kCamAutoCenterXChannel = 0x8000A,
    kCamAutoCenterYChannel = 0x8000B,
    kCamAutoScaleChannel = 0x8000C,
    kDepthMapSizeChannel = 0x8000E,
    kDepthMapStrengthChannel = 0x8000F,
    kFocalChannel = 0x80010,
    kGeomChannel = 0x80011,
    kHitherChannel = 0x80012,
    kYonChannel = 0x80013,
    kKdBlueChannel = 0x80014,
    kKdGreenChannel = 0x80015,
    kKdRedChannel = 0x80016,
    kKdIntensityChannel = 0x80017,
    kPropagatingScaleChannel = 0x80018,
    kScaleChannel = 0x80019,
    kTaperXChannel = 0x8001A,
    kTaperYChannel = 0x8001B,
    kTaperZChannel = 0x8001C,
    kTargetGeomChannel = 0x8001D,
    kXOffsetChannel = 0x8001E,
    kYOffsetChannel = 0x8001F,
    kZOffsetChannel = 0x80020,
    kPropagatingScaleXChannel = 0x80021,
    kPropagatingScaleYChannel = 0x80022,
    kPropagatingScaleZChannel = 0x80023,
    kRotateXChannel = 0x80024,
    kRotateYChannel = 0x80025,
    kRotateZChannel = 0x80026,
    kScaleXChannel = 0x80027,
    kScaleYChannel = 0x80028,
    kScaleZChannel = 0x80029,
    kTranslateXChannel = 0x8002A,
    kTranslateYChannel = 0x8002B,
    kTranslateZChannel = 0x8002C,
    kHandGraspChannel = 0x80038,
    kThumbGraspChannel = 0x80039,
    kHandSpreadChannel = 0x8003A,
    kDeformerPropChannel = 0x8003F,
    kWaveLengthChannel = 0x80040,
    kWaveAmplitudeNoiseChannel = 0x80041,
    kWaveStretchChannel = 0x80042,
    kWaveFrequencyChannel = 0x80044,
    kWaveSinusoidalChannel = 0x80045,
    kWaveRectangularChannel = 0x80046,
    kWaveTriangularChannel = 0x80047,
    kWaveTurbulenceChannel = 0x80048,
    kCamAutoFocalChannel = 0x80049,
    kLiteFalloffStartChannel = 0x8004A,
    kLiteFalloffEndChannel = 0x8004B,
    kLiteAttenStartChannel = 0x8004C,
    kWavePhaseChannel = 0x8004D,
    kWaveAmplitudeChannel = 0x8004E,
    kWaveOffsetChannel = 0x8004F,
    kValueParmChannel = 0x80055,
    kPointAtChannel = 0x8005B,
    kLiteAttenEndChannel = 0x8005C,
    kAnyZoneChannel = 0x180000,
    kAnySmoothScaleChannel = 0x380000,
    kSmoothScaleChannel = 0x38002D,
    kAnyJointChannel = 0x580000,
    kJointChannel = 0x58002F,
    kJointPreviewChannel = 0x1180033,
    kAnyCurveChannel = 0x2180000,
    kCurveChannel = 0x2180035,

    kAnyValueOp = 0x4000000,
    kValueOpPlus = 0x4000050,
    kValueOpMinus = 0x4000051,
    kValueOpTimes = 0x4000052,
    kValueOpDivideBy = 0x4000053,
    kValueOpDivideInto = 0x4000054,
    kValueOpDeltaAdd = 0x4000056,

    kAnyTreeNode = 0x8000000,
};

constexpr bool IsKindOf(uint32_t code, uint32_t kind) {
    return code == kind || ((kind & 0xFFFF) == 0 && (code & kind) == kind);
}

// Two-way links between objects: whoever dies tells the other side, in any order. What only needs a pointer that turns
// null takes an ObjectRef.
class CDependency : public SmallBlockObject, public Referable {
  public:
    CDependency() = default;
    CDependency(const CDependency&) = delete;
    CDependency& operator=(const CDependency&) = delete;
    virtual ~CDependency();

    void AddDependent(CDependency* object);  // this one becomes a provider of the object
    // Called with an object that dies, or that is to be let go. The first ends only this side of the link; kinds add
    // what else they know of the object.
    virtual void DropProvider(CDependency* object);
    virtual void DropDependent(CDependency* object);

    PointerListOf<CDependency> dependents;
    PointerListOf<CDependency> providers;
};

class CSceneElement : public CDependency {
  public:
    // Tells the listener of this object; 0 without one.
    virtual int32_t NotifyOwner(int32_t a, int32_t b = 0);
    bool IsKindOf(uint32_t kind) const { return ::IsKindOf(typeCode, kind); }

    std::string displayName;   // what menus, dials and titles show
    std::string internalName;  // what files and references use: lHand:1
    ObjectTypeCode typeCode = kNoObject;
    CUniverse* scene = nullptr;
    CSceneListener* listener = nullptr;
};
