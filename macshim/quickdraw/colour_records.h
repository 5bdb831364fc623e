// Pixel maps, pixel patterns, colour tables, devices, colour icons: making, loading and disposing of them.
#pragma once

#include "macshim/quickdraw/port_types.h"

PixMapHandle NewPixMap();
void DisposePixMap(PixMapHandle pixels);
PixMap* MSH_SetPixBM(PixMapHandle pixels, host::HBITMAP bitmap);
host::HBITMAP MSH_GetPixBM(PixMapHandle pixels, host::HDC* dc);
int32_t MSH_GetPixMapSize(PixMapHandle pixels);  // bytes of its rows

PixPatHandle NewPixPat();
PixPatHandle GetPixPat(int16_t id);
void DisposePixPat(PixPatHandle pattern);

CTabHandle GetCTable(int16_t id);  // a copy
void DisposeCTable(CTabHandle table);
CTabHandle NewColorTable(int entries);
CTabHandle CopyColorTable(CTabHandle table);
constexpr int ColorTableBytes(int entries) {
    return int(offsetof(ColorTable, ctTable) + size_t(entries) * sizeof(ColorSpec));
}

CIconHandle GetCIcon(int16_t id);
void DisposeCIcon(CIconHandle icon);
CCrsrHandle GetCCursor(int16_t id);
void DisposeCCursor(CCrsrHandle cursor);

GDHandle NewGDevice(int16_t refNum, int32_t mode);
void InitGDevice(int16_t refNum, int32_t mode, GDHandle device);
void DisposeGDevice(GDHandle device);
GDHandle GetDeviceList();
GDHandle GetMainDevice();
GDHandle GetGDevice();
GDHandle GetNextDevice(GDHandle device);
GDHandle GetMaxDevice(const Rect* r);
GDHandle SetGDevice(GDHandle device);
CTabHandle MainDeviceColors();  // of the current device
void MSH_GetAppWinRect(Rect* r);

void SaveFore(ColorSpec* colour);
void SaveBack(ColorSpec* colour);
void RestoreFore(const ColorSpec* colour);
void RestoreBack(const ColorSpec* colour);
Boolean GetGray(GDHandle device, const RGBColor* background, RGBColor* colour);
OSErr SetDepth(GDHandle device, int16_t depth, int16_t which, int16_t flags);
int16_t HasDepth(GDHandle device, int16_t depth, int16_t which, int16_t flags);
Handle GetMCInfo();
Handle GetMCEntry(int16_t menu, int16_t item);

// How a pixel of so many bits is described.
void SetPixelFormat(PixMap& pixels, int depth);
int ToolboxRowBytes(int width, int depth);  // even; 0: no such depth
// The pixels' context when baseAddr names one instead of memory.
inline bool IsInMemory(const BitMap& bits) {
    return uintptr_t(bits.baseAddr) >= kLowestRealBase;
}
