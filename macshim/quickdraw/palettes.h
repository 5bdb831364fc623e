// Palettes: the colours that a window wishes for. Most screens grant every wish, and palettes are records that programs
// build, read and attach to windows; one that has a palette itself takes on the colours of the active one.
#pragma once

#include "macshim/quickdraw/port_types.h"

PaletteHandle NewPalette(int16_t entries, CTabHandle colours, int16_t usage, int16_t tolerance);
PaletteHandle GetNewPalette(int16_t id);
void DisposePalette(PaletteHandle palette);  // not the default one
void MakeStandardPalette();                  // a cube of colours, on screens that have a palette
void FreeStandardPalette();
PaletteHandle GetPalette(GrafPtr window);
void SetPalette(GrafPtr window, PaletteHandle palette, Boolean update);  // null window: the default palette
void ActivatePalette(GrafPtr window);

void PmForeColor(int16_t entry);
void PmBackColor(int16_t entry);
void GetEntryColor(PaletteHandle palette, int16_t entry, RGBColor* colour);
void SetEntryColor(PaletteHandle palette, int16_t entry, const RGBColor* colour);
void SetEntryUsage(PaletteHandle palette, int16_t entry, int16_t usage, int16_t tolerance);
void AnimatePalette(GrafPtr window, CTabHandle colours, int16_t from, int16_t to, int16_t count);
void CTab2Palette(CTabHandle colours, PaletteHandle palette, int16_t usage, int16_t tolerance);
void Palette2CTab(PaletteHandle palette, CTabHandle colours);
void CopyPalette(PaletteHandle from, PaletteHandle to, int16_t fromEntry, int16_t toEntry, int16_t count);

// On the current device's colour table; `count` is one less than the entries. Start -1: each entry names its place.
void SetEntries(int16_t start, int16_t count, const ColorSpec* colours);
void ProtectEntry(int16_t index, Boolean protect);
void ReserveEntry(int16_t index, Boolean reserve);

// Only screens with a palette are changed by these.
void MSH_ForcePalette();
void MSH_BeginPaletteAnimation();
void MSH_EndPaletteAnimation();
int32_t MSH_GetWindowsPalette(GrafPtr window, host::HPALETTE* palette);
int32_t MSH_QueryNewPalette(host::HWND window);  // whether colours changed
void MSH_PaletteChanged(host::HWND window, host::HWND changer);
// The program comes to the front or leaves it: others get the system's colours back.
void ShareScreenColours(bool programIsActive);
