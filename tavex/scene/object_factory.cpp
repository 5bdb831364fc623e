#include "tavex/scene/object_factory.h"

#include "tavex/scene/actor/prop.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/hand_channels.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/deform/curve.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/deform/morph_target.h"
#include "tavex/scene/deform/smooth_scale.h"
#include "tavex/scene/deform/wave.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/props/sphere_handles.h"

ObjectFactoryHook gObjectFactoryHook = nullptr;

namespace {

using Make = CSceneElement* (*)(ObjectTypeCode typeCode, CUniverse* scene, CSceneListener* listener);

template <typename Kind>
CSceneElement* MakeActor(ObjectTypeCode typeCode, CUniverse* scene, CSceneListener* listener) {
    return new Kind(typeCode, scene, listener);
}

// Channels get their scene from the actor that they are set up for.
template <typename Kind>
CSceneElement* MakeChannel(ObjectTypeCode typeCode, CUniverse*, CSceneListener*) {
    return new Kind(typeCode);
}

CSceneElement* MakeFigure(ObjectTypeCode, CUniverse* scene, CSceneListener* listener) {
    return new figure(scene, listener);
}

CSceneElement* MakeBodyPart(ObjectTypeCode typeCode, CUniverse* scene, CSceneListener* listener) {
    auto part = std::make_unique<actor>(typeCode, scene, listener);
    part->Reset();
    return part.release();
}

CSceneElement* MakeSphereHandle(ObjectTypeCode typeCode, CUniverse* scene, CSceneListener*) {
    return new CMatSphere(typeCode, scene, nullptr);
}

// All codes from the first to the last.
struct Kinds {
    uint32_t first, last;
    Make make;
};
constexpr Kinds kKinds[] = {
    {kFigureType, kFigureType, MakeFigure},
    {kBodyPartType, kBodyPartType, MakeBodyPart},
    {kCameraType, kCameraType, MakeActor<camera>},
    {kLightType, kLightType, MakeActor<light>},
    {kMatSphereType, kMatSphereType, MakeSphereHandle},

    {kPropType, kPropType, MakeActor<prop>},
    {kCurvePropType, kCurvePropType, MakeActor<curveProp>},
    {kBasePropType, kBasePropType, MakeActor<baseProp>},
    {kMagnetPropType, kMagnetPropType, MakeActor<magnetDeformerProp>},
    {kWavePropType, kWavePropType, MakeActor<waveDeformerProp>},
    {kSphereZonePropType, kSphereZonePropType, MakeActor<sphereZoneProp>},
    {kSpheres2ZonePropType, kSpheres2ZonePropType, MakeActor<spheres2ZoneProp>},

    {kApertureChannel, kApertureChannel, MakeChannel<CCameraFieldChannel>},
    {kAspectChannel, kAspectChannel, MakeChannel<CChannel>},
    {kCamAutoCenterXChannel, kCamAutoScaleChannel, MakeChannel<CCameraFramingChannel>},
    {0x8000D, 0x8000D, MakeChannel<CChannel>},
    {kDepthMapSizeChannel, kDepthMapStrengthChannel, MakeChannel<CDepthMapChannel>},
    {kFocalChannel, kFocalChannel, MakeChannel<CFocalChannel>},
    {kGeomChannel, kGeomChannel, MakeChannel<CGeomChannel>},
    {kHitherChannel, kYonChannel, MakeChannel<CCameraFieldChannel>},
    {kKdBlueChannel, kKdIntensityChannel, MakeChannel<CLightColourChannel>},
    {kPropagatingScaleChannel, kScaleChannel, MakeChannel<CScaleChannel>},
    {kTaperXChannel, kTaperZChannel, MakeChannel<CTaperChannel>},
    {kTargetGeomChannel, kTargetGeomChannel, MakeChannel<targetGeom>},
    {kXOffsetChannel, kZOffsetChannel, MakeChannel<COffsetChannel>},
    {kPropagatingScaleXChannel, kPropagatingScaleZChannel, MakeChannel<CScaleChannel>},
    {kRotateXChannel, kRotateZChannel, MakeChannel<CRotateChannel>},
    {kScaleXChannel, kScaleZChannel, MakeChannel<CScaleChannel>},
    {kTranslateXChannel, kTranslateZChannel, MakeChannel<CTranslateChannel>},
    {kHandGraspChannel, kHandSpreadChannel, MakeChannel<CHandChannel>},
    {kDeformerPropChannel, kDeformerPropChannel, MakeChannel<deformerPropChan>},
    {kWaveLengthChannel, kWaveStretchChannel, MakeChannel<CWaveChannel>},
    {kWaveFrequencyChannel, kWaveTurbulenceChannel, MakeChannel<CWaveChannel>},
    {kCamAutoFocalChannel, kCamAutoFocalChannel, MakeChannel<CCameraFramingChannel>},
    {kLiteFalloffStartChannel, kLiteAttenStartChannel, MakeChannel<CLightRangeChannel>},
    {kWavePhaseChannel, kWaveOffsetChannel, MakeChannel<CWaveChannel>},
    {kValueParmChannel, kValueParmChannel, MakeChannel<CChannel>},
    {kPointAtChannel, kPointAtChannel, MakeChannel<pointAtParm>},
    {kLiteAttenEndChannel, kLiteAttenEndChannel, MakeChannel<CLightRangeChannel>},

    {kSmoothScaleChannel, kSmoothScaleChannel, MakeChannel<CSmoothScaleChannel>},
    {kJointChannel, kJointChannel, MakeChannel<CJointChannel>},
    {kJointPreviewChannel, kJointPreviewChannel, MakeChannel<CPreviewZoneChannel>},
    {kCurveChannel, kCurveChannel, MakeChannel<CCurveChannel>},

    {kValueOpPlus, kValueOpDivideInto, MakeActor<CValueOp>},
    {kValueOpDeltaAdd, kValueOpDeltaAdd, MakeActor<CValueOp>},
};

}  // namespace

uint32_t PlainKind(uint32_t typeCode) {
    switch (typeCode) {
        case kAnyProp: return kPropType;
        case kAnyCurveProp:
        case kCurvePropWithHandles: return kCurvePropType;
        case kSmoothScaleWithHandles: return kSmoothScaleChannel;
        case kJointWithHandles: return kJointChannel;
        case kJointPreviewWithHandles: return kJointPreviewChannel;
        default: return typeCode;
    }
}

CSceneElement* NewSceneObject(uint32_t typeCode, CUniverse* scene, CSceneListener* listener) {
    if (!scene) scene = gCurrentScene;
    if (gObjectFactoryHook)
        if (CSceneElement* object = gObjectFactoryHook(typeCode, scene, listener)) return object;

    typeCode = PlainKind(typeCode);
    for (const Kinds& kinds : kKinds)
        if (typeCode >= kinds.first && typeCode <= kinds.last)
            return kinds.make(ObjectTypeCode(typeCode), scene, listener);
    return nullptr;
}
