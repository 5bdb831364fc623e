// What the foundation calls of QuickDraw, which stands above it.
#pragma once

#include "macshim/toolbox_types.h"
#include "platform/gdi.h"

struct Cursor;

void InitCursorTable();
void FreeCursors();
const Cursor* GetStandardCursor(int which);
host::HCURSOR MSH_DrovixCursor(int32_t create, int32_t isColour, void* cursor, int32_t makeImage, int32_t remember);
int16_t CountFontsOfKind(int32_t trueType);
void SetLibraryOptions(uint32_t mask, uint32_t values);
void QuickDrawShutdown();
