// The look of the Toolbox's windows, for programs that draw items of their own in them.
#pragma once

#include "macshim/toolbox_types.h"

enum class LookColor { Panel, Field, Line, Text };
RGBColor GetLookColor(LookColor which);

// All in the current port. The frame of an editable text, with its ground.
void DrawFieldBox(const Rect* frame, Boolean active, Boolean focused);

enum class ButtonGround { None, Pressed, Chosen };
void DrawButtonGround(const Rect* frame, ButtonGround ground);  // of a button that shows a picture

// Pixels 0xAARRGGBB, colours not multiplied by alpha, laid over what is there.
void DrawTranslucentPixels(const uint32_t* pixels, int width, int height, int h, int v);
