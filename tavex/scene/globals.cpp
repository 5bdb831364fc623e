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
bool gImportingScene = false;
bool gOpeningDocument = false;
bool gPixFileSpaceOK = true;

bool gBendBodies = true;
bool gUseLimits = false;
bool gHoldJointPoints = false;
bool gLoopInterpolation = false;
bool gChannelTracking = false;

int32_t gCurrentTool = 0;
int32_t gCurrentMode = 0;
