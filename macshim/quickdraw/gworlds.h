// Graphics worlds: ports that draw into a picture of their own, which never moves and is never purged. The picture has
// 32-bit pixels (blue, green, red, fourth byte), the bottom row first.
#pragma once

#include "macshim/quickdraw/port_types.h"

enum GWorldFlag : uint32_t { pixPurge = 1, noNewDevice = 2, useTempMem = 4, keepLocal = 8 };
using GWorldFlags = uint32_t;

OSErr NewGWorld(GWorldPtr* world, int16_t pixelDepth, const Rect* bounds, CTabHandle colours, GDHandle device,
                GWorldFlags flags);  // 0 or -1
void DisposeGWorld(GWorldPtr world);
GWorldFlags UpdateGWorld(GWorldPtr* world, int16_t pixelDepth, const Rect* bounds, CTabHandle colours, GDHandle device,
                         GWorldFlags flags);  // worlds keep their size: dispose and make a new one
void GetGWorld(CGrafPtr* port, GDHandle* device);
void SetGWorld(CGrafPtr port, GDHandle device);

PixMapHandle GetGWorldPixMap(GWorldPtr world);
Ptr GetPixBaseAddr(PixMapHandle pixels);           // the bottom row
host::PixelBlock GetWorldPixels(GWorldPtr world);  // from the top row, however long the rows are
Boolean LockPixels(PixMapHandle pixels);
void UnlockPixels(PixMapHandle pixels);
void AllowPurgePixels(PixMapHandle pixels);
void NoPurgePixels(PixMapHandle pixels);
int32_t GetPixelsState(PixMapHandle pixels);
void SetPixelsState(PixMapHandle pixels, int32_t state);

void CTabChanged(CTabHandle table);
void PortChanged(GrafPtr port);
void GDeviceChanged(GDHandle device);
