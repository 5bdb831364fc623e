// For plug-ins that show dialogs of their own.
#pragma once

#include "macshim/toolboxui/toolboxui.h"

// Of several other screens, the last.
void GetScreenBounds(Rect* main, Rect* other, bool* hasOther);

// On the main screen: in the middle from left to right, and with this share of the free height above it.
DialogPtr NewDialogAtPercent(int16_t id, void* storage, WindowPtr behind, int16_t percent);
DialogPtr NewDialogCentred(int16_t id, void* storage, WindowPtr behind);
void CentreAlert(int16_t id);                                      // the next time that it is shown
bool DragDialogEvent(const EventRecord& event, DialogPtr dialog);  // keeps a movable modal dialog in front

void SetForeColorHex(uint32_t colour);                                    // 0xRRGGBB
void DrawTitledFrame(DialogPtr dialog, const Rect& frame, int16_t item);  // the title is the text of the next item
// Procedures of user items.
void DrawTitledFrameItem(DialogPtr dialog, int16_t item);
void DrawDefaultButtonOutline(DialogPtr dialog, int16_t item);

// False, with a beep, for what is no number in the range. A minimum above the maximum asks for no range and no beep.
bool GetNumericItem(Handle item, int16_t* number, int16_t minimum, int16_t maximum);
void SetNumericItem(Handle item, int16_t number);
