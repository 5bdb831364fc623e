// Drags of handles in the view. Each is one step of undo; a press without motion is none.
#pragma once

#include "classlib/bureaucrat.h"
#include "tavex/app/view/handle_channels.h"

class TUIPane;

// The handle under the point, the first of several; -1 without one.
int ZoneHandleAt(const ZoneHandles& handles, Point where);

void DragZoneHandle(TUIPane& pane, CZoneChannel& channel, ZoneHandles& handles, int handle, Point where);

// The same without a drag. All that is typed into a field is one step.
void ChangeSettings(CZoneChannel& channel, ZoneHandles& handles, const HandleSettings& settings,
                    const CCollaborator* field = nullptr);

// The points before are those that undo puts back; the drag itself may come after a change that was made already.
void DragControlPoint(TUIPane& pane, TUICurveProp& curve, int index, Point where, std::vector<Vector3d> before);

// A change that needs no drag.
void KeepForUndo(TUICurveProp& curve, std::vector<Vector3d> before);
