// Small things that the drawing of actors and of the view share.
#pragma once

#include <vector>

#include "macshim/quickdraw/port_types.h"
#include "tavex/base/math_types.h"

class actor;
class CUniverse;

// Where the view puts a lock sign, in pixels: actors that hold still in a drag add themselves while they are drawn in
// the tool that drags. The view empties the list before it draws the scene.
extern std::vector<Vector3> gLockMarkers;
// The same signs for views without a render context, as a picture that the view plays and disposes of. Null: none.
extern PicHandle gLockMarkerPicture;

// Whether what helps to edit the scene is drawn: handles, marks, guides, names, the colours of groups. It is in no
// picture that is kept, be it rendered, sketched, exported, printed, part of a movie or of the library.
bool ShowsAids();
extern bool gPicturesEntry;  // the library's picture of what is left in view, which may be a magnet

extern bool gHasOneStyle;  // that of the scene counts, whatever styles figures and objects have of their own

// Boxes are drawn in place of meshes.
bool IsBoxMode();

// Meshes are drawn from their projection on the screen, not from the world: without a render context, as an overlay,
// and by the image renderer.
bool IsDrawnOnScreen(const CUniverse* scene);

// Through a render context, without surfaces that leave their depth.
bool IsDrawnAsLines(const actor& object);

// From a space given by a matrix to pixels and the reciprocal of the distance.
void ProjectPoints(const Vector3* source, Vector3* out, int count, const Matrix4& matrix);

// A circle on the screen, through the current render context.
void DrawCircle(const Vector3& centre, float radius, float red, float green, float blue);

// Components of 0 to 65535 as 0 to 1.
Vector3 ColourFloats(const RGBColor& colour);
Vector3 GetShadowColorFloats();
// As lines are coloured: 0x00RRGGBB.
uint32_t LineColour(const Vector3& colour);

// The pen of sketched outlines. Shift and the keys 1 to 4 choose it while a sketched mesh gets its ground shadow.
extern int gSketchStroke;
void ChooseSketchStroke();
