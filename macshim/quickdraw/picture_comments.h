// Comments in pictures: notes for whoever plays them, some of them for this library.
#pragma once

#include "macshim/quickdraw/port_types.h"

void PicComment(int16_t kind, int16_t size, Handle data);
void StdComment(int16_t kind, int16_t size, Handle data);

void SwapCommentData(int16_t kind, Handle data);  // between the order of pictures and the machine's
int TextRotation();                               // of text drawn from now on, in tenths of a degree
