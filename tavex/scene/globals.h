// The state of the whole process that scene, files and renderer share. Whoever changes one for a while saves it, sets
// it and restores it (see Restoring).
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "macshim/toolbox_types.h"
#include "tavex/base/math_types.h"
#include "tavex/scene/object_ref.h"
#include "tavex/scene/selection.h"

class CAnimController;
class CUniverse;
class TVLRenderContext;
class actor;

extern CAnimController* gCurrentAnimController;  // frames and keys of the open document
extern CUniverse* gCurrentScene;
extern TVLRenderContext* gCurrentRenderContext;  // set by CGWorldBuffer::BeginDrawing only

extern bool gCustomRendered;      // actors hand their meshes to the image renderer, not to the preview
extern bool gShadowPass;          // a light's depth map is being made
extern bool gShadowPixMapActive;  // shadows on the ground are being drawn
extern bool gAnimationPlaying;    // playing, or any mouse drag: drawing has to be quick
extern bool gUseOffscreen;        // the main view draws into its buffer first
extern bool gBatchUpdate;         // many changes follow: no redraw yet
extern bool gMakingMovie;
extern bool gOverlayDraw;  // one actor is drawn again, on top of the picture, as if it was chosen
extern bool gFourViews;
extern bool gPrinting;
extern bool gOffscreenOutput;  // an image or movie is being made
extern bool gUsePresetMaterials;

extern uint32_t gSceneIOFlags;   // what is read and written: see tavex/fileformat/scene_io.h
extern float gSceneFileVersion;  // of the file that is being read
extern bool gImportingScene;
extern bool gOpeningDocument;
// Open resource files that geometry comes from: of the scene file, and of the figure that is read next.
struct ResourceFileRef {
    int16_t reference = -1;  // -1 = none
    std::string name = "none";
};
extern ResourceFileRef gCurrentResFile, gFigureResFile;
extern bool gPixFileSpaceOK;  // there is disk space for the pixel file

extern bool gHoldJointPoints;
extern bool gChannelTracking;  // a dial is being dragged

extern ObjectRef<actor> gDraggedActor;  // its end point is being dragged

// Settings of the open scene that drawing and posing ask for everywhere. These are the only copies; the scene's file
// keeps them.
extern bool gBendBodies;         // joints bend meshes; off: stiff parts
extern bool gUseLimits;          // of all channels
extern bool gDoBalance;          // a figure keeps its weight over its feet while a part is dragged
extern bool gLoopInterpolation;  // the last key runs on to the first
extern bool gQuatInterpolation;  // new actors interpolate their rotations along the shortest way
extern bool gBoxesAlways;        // boxes in place of meshes
extern bool gFastTracking;       // the same while something moves
extern bool gDepthCue;           // far things fade into the background
extern bool gGroundShadows;
extern RGBColor gForegroundColor, gBackgroundColor, gShadowColor;

// All of them at once, as they stand when it is made: whoever puts another scene in front gives them back.
class SceneSettings {
  public:
    SceneSettings();
    void PutBack() const;

  private:
    std::array<bool, 10> switches;
    std::array<RGBColor, 3> colours;
};
void BeginSceneSettings();  // as when the program starts, for a new scene

extern bool gShowLights;  // where lights stand and point; the user's choice for every scene

// The camera that drew last: from the world to pixels, and the range of depth in the picture.
extern Matrix4 gViewMatrix;
extern float gDepthMin, gDepthMax;

extern Vector3 gGeomHandlerOffset;  // added to the vertices of geometry read from records

extern int32_t gCurrentTool;  // of the editing-mode palette
extern int32_t gCurrentMode;

// Sets a variable for the length of a block.
template <typename T>
class Restoring {
  public:
    Restoring(T& variable, T value) : variable(variable), old(variable) { variable = value; }
    ~Restoring() { variable = old; }
    Restoring(const Restoring&) = delete;

  private:
    T& variable;
    T old;
};
