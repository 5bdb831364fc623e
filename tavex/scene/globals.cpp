#include "tavex/scene/globals.h"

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

bool gBendBodies = true;
bool gUseLimits = false;
bool gHoldJointPoints = false;
bool gDoBalance = false;
bool gLoopInterpolation = false;
bool gChannelTracking = false;
bool gQuatInterpolation = false;

ObjectRef<actor> gCurrentActor;
ObjectRef<actor> gDraggedActor;

RGBColor gForegroundColor = {16000, 16000, 16000};
RGBColor gBackgroundColor = {49000, 49000, 49000};
RGBColor gShadowColor = {32000, 32000, 32000};
bool gBoxesAlways = false;
bool gFastTracking = false;
bool gDepthCue = false;
bool gGroundShadows = true;
bool gShowLights = false;

Matrix4 gViewMatrix;
float gDepthMin = 0;
float gDepthMax = 1;

Vector3 gGeomHandlerOffset = {0, 0.3487f, 0};

int32_t gCurrentTool = 0;
int32_t gCurrentMode = 0;
