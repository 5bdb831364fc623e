// The look of the Toolbox's windows, for programs that draw items of their own in them.
#pragma once

#include "macshim/toolbox_types.h"

enum class LookColor { Panel, Field, Line, Text, Label, DisabledField, DisabledText };
RGBColor GetLookColor(LookColor which);

// All in the current port. The frame of an editable text, with its ground.
void DrawFieldBox(const Rect* frame, Boolean active, Boolean focused);

void DrawKeyboardFrame(const Rect* frame);  // around what takes the keys
constexpr uint8_t kTakesKeys = 254;         // contrlHilite of a control that does

enum class ButtonGround { None, Pressed, Chosen };
void DrawButtonGround(const Rect* frame, ButtonGround ground);  // of a button that shows a picture

// Pixels 0xAARRGGBB, colours not multiplied by alpha, laid over what is there.
void DrawTranslucentPixels(const uint32_t* pixels, int width, int height, int h, int v);
// The top left part of a picture with rows of this length, in place of what is there.
void DrawOpaquePixels(const uint32_t* pixels, int rowLength, int width, int height, int h, int v);

// A slider's groove with its thumb at `thumb`, and the arrows that step it.
void DrawSlider(const Rect* groove, int16_t thumb, Boolean active, Boolean dragged);
void DrawStepArrow(const Rect* frame, Boolean forward, Boolean active);
// A field that shows a colour.
void DrawColorBox(const Rect* frame, const RGBColor* color, Boolean active);
// One small line, in the middle of the frame's height; justification as in TETextBox.
void DrawSmallLabel(const Rect* frame, ConstStringPtr text, LookColor color, int16_t justification);

// A line through all points with soft edges, cut off at the frame.
struct FinePoint {
    float h = 0, v = 0;
};
void DrawFineLine(const FinePoint* points, int count, float width, RGBColor colour, const Rect* frame);
