// The pen: where it stands, its size, mode and visibility, and the lines it draws.
#pragma once

#include "macshim/quickdraw/port_types.h"

void PenSize(int16_t width, int16_t height);
void PenMode(int16_t mode);
void PenNormal();
void HidePen();
void ShowPen();
void GetPen(Point* pt);
void GetPenState(PenState* state);
void SetPenState(const PenState* state);

void MoveTo(int16_t h, int16_t v);
void Move(int16_t dh, int16_t dv);
void LineTo(int16_t h, int16_t v);
void Line(int16_t dh, int16_t dv);
void StdLine(Point newPt);

void MSH_MoveFixedAmount(int32_t on, Fixed dh, Fixed dv);  // with the fraction, on devices finer than the port
void MSH_UseRectForLine(int32_t on);

bool CanDraw();                         // pen, window and clipping let something through
void MarkDrawn();                       // highlighting lasts for one drawing call
void SetWideLineOption(int16_t value);  // of a picture comment: thick lines are drawn as outlines
