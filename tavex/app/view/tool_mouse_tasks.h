// What the tools do while the mouse is dragged in the view. Each tool drags channels of the current actor, or of what
// it is told to hold.
#pragma once

#include "classlib/bureaucrat.h"

class actor;

// Numbers of gCurrentTool.
enum Tool : int32_t {
    kTranslateTool = 1,
    kRotateTool = 2,
    kScaleTool = 3,
    kTaperTool = 4,
    kDynamicsTool = 5,
    kLockTool = 6,
    kTwistTool = 15,
    kTranslateInOutTool = 16,
    kFocalTool = 17,
    kColourTool = 18,
    kGroupTool = 19,
};

// There is one drag at a time, and one task of each kind for the whole run.
CMouseTask* TranslateTask();
CMouseTask* RotateTask();
CMouseTask* ScaleTask();
CMouseTask* TaperTask();
CMouseTask* TwistTask();
CMouseTask* DynamicsTask();   // pulls the end of a body part, and the parts above it follow
CMouseTask* ParameterTask();  // turns the parameter dial that is selected in the mode palette

// The next drag moves this, whatever is chosen.
CMouseTask* Holding(actor& object, CMouseTask* task);

// What the tool drags with; null for tools that only click.
CMouseTask* TaskOfTool(int tool);

// Directions in which a camera is moved and turned.
struct DragAxes {
    bool x = true, y = true, z = true;
};
extern DragAxes gTranslateAxes, gRotateAxes;
void ResetTranslateAxes();  // in the plane of the picture
void ResetRotateAxes();

// Change for each pixel of a drag.
struct ToolSensitivities {
    float translate = 1, rotate = 1, scale = 0.5f, taper = 0.04f, dynamics = 1, twist = 1;
};
extern ToolSensitivities gToolSensitivities;

enum ToolCursor : int16_t {
    kMoveCursor = 143,
    kRotateCursor = 144,
    kScaleCursor = 145,
    kTaperCursor = 147,
    kLockCursor = 148,
    kOrbitCursor = 149,
    kTwistCursor = 150,
    kFocalCursor = 152,
    kInOutCursor = 153,
    kColourCursor = 10010,
    kGroupAddCursor = 10011,
    kGroupRemoveCursor = 10012,
};
void ShowToolCursor(int16_t id);
