#include "tavex/scene/globals.h"

#include <algorithm>

CAnimController* gCurrentAnimController = nullptr;
CUniverse* gCurrentScene = nullptr;
TVLRenderContext* gCurrentRenderContext = nullptr;

bool gCustomRendered = false;
bool gShadowPass = false;
bool gShadowPixMapActive = false;
bool gAnimationPlaying = false;
bool gUseOffscreen = true;
bool gBatchUpdate = false;
bool gMakingMovie = false;
bool gOverlayDraw = false;
bool gFourViews = false;
bool gPrinting = false;
bool gOffscreenOutput = false;
bool gUsePresetMaterials = false;

uint32_t gSceneIOFlags = 33;
float gSceneFileVersion = 1.4f;
bool gImportingScene = false;
bool gOpeningDocument = false;
ResourceFileRef gCurrentResFile, gFigureResFile;
bool gPixFileSpaceOK = true;

bool gHoldJointPoints = false;
bool gChannelTracking = false;

ObjectRef<actor> gDraggedActor;

bool gBendBodies = true;
bool gUseLimits = false;
bool gDoBalance = false;
bool gLoopInterpolation = false;
bool gQuatInterpolation = false;
bool gBoxesAlways = false;
bool gFastTracking = false;
bool gDepthCue = false;
bool gGroundShadows = true;
RGBColor gForegroundColor = {16000, 16000, 16000};
RGBColor gBackgroundColor = {49000, 49000, 49000};
RGBColor gShadowColor = {32000, 32000, 32000};

static constexpr std::array kSwitches = {
    &gBendBodies,  &gUseLimits,    &gDoBalance, &gLoopInterpolation, &gQuatInterpolation,
    &gBoxesAlways, &gFastTracking, &gDepthCue,  &gGroundShadows,     &gCustomRendered,
};
static constexpr std::array kColours = {&gForegroundColor, &gBackgroundColor, &gShadowColor};

SceneSettings::SceneSettings() {
    std::ranges::transform(kSwitches, switches.begin(), [](const bool* on) { return *on; });
    std::ranges::transform(kColours, colours.begin(), [](const RGBColor* colour) { return *colour; });
}

void SceneSettings::PutBack() const {
    for (size_t i = 0; i < switches.size(); ++i) *kSwitches[i] = switches[i];
    for (size_t i = 0; i < colours.size(); ++i) *kColours[i] = colours[i];
}

static const SceneSettings kAtStart;

void BeginSceneSettings() {
    kAtStart.PutBack();
}

bool gShowLights = false;

Matrix4 gViewMatrix;
float gDepthMin = 0;
float gDepthMax = 1;

Vector3 gGeomHandlerOffset = {0, 0.3487f, 0};

int32_t gCurrentTool = 0;
int32_t gCurrentMode = 0;
