// Comments in pictures: notes for whoever plays them, some of them for this library.
#pragma once

#include "macshim/quickdraw/port_types.h"

// The shape of a clip region that is no rectangle, as the host's region data, before the opcode with its box.
constexpr int16_t kClipShapeComment = 31062;

void PicComment(int16_t kind, int16_t size, Handle data);
void StdComment(int16_t kind, int16_t size, Handle data);

void SwapCommentData(int16_t kind, Handle data);  // between the order of pictures and the machine's
int TextRotation();                               // of text drawn from now on, in tenths of a degree
