// Cursors: images of 16 by 16 pixels with a mask and a hot spot, made into cursors of the host once.
#pragma once

#include "macshim/quickdraw/port_types.h"

void InitCursor();  // the arrow
void SetCursor(const Cursor* cursor);
void SetCCursor(CCrsrHandle cursor);
void HideCursor();
void ShowCursor();
void ObscureCursor();        // until the mouse moves
void RestoreHiddenCursor();  // called by who sees the mouse move
void AllocCursor();

enum StandardCursor { kArrowCursor, kIBeamCursor, kCrossCursor, kPlusCursor, kWatchCursor, kStandardCursors };
const Cursor* GetStandardCursor(int which);  // stands for its slot of the table
host::HCURSOR CurrentCursor();               // to be shown over the library's windows

// Converts a cursor. Remembered, the record stands for the host's cursor from then on; `create` 0 forgets it.
host::HCURSOR MSH_DrovixCursor(int32_t create, int32_t isColour, void* cursor, int32_t makeImage, int32_t remember);
bool ApplyWindowsCursor(host::HCURSOR cursor);

void InitCursorTable();
void FreeCursors();
