// Pictures that hold a device-independent bitmap instead of opcodes, as the clipboard exchanges them.
#pragma once

#include "macshim/quickdraw/port_types.h"

struct PixelOperand;

PicHandle NewDIBPicture(const Rect& frame);  // white; null for an empty frame
bool IsDIBPicture(PicHandle picture);
void CopyIntoDIBPicture(PicHandle picture, const PixelOperand& source, const Rect& from, const Rect& to);
void DrawDIBPicture(PicHandle picture, const Rect& to);
