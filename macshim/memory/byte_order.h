// Numbers of resource files and pictures are big-endian; in memory they have the machine's order. Here are the swapping
// primitives, and the converter that knows where the numbers of each resource type stand. It never touches bytes beyond
// the resource, whatever its counts say.
#pragma once

#include <cstddef>

#include "macshim/toolbox_types.h"
#include "platform/basics.h"

uint32_t MSH_GetByteSwapLONG(const void* address);
uint16_t MSH_GetByteSwapWORD(const void* address);
void MSH_GetByteSwapRect(const void* source, Rect* destination);

// In place. Byte counts that are no multiple leave the last bytes alone.
void MSH_ByteSwapWORD(void* address);
void MSH_ByteSwapLONG(void* address);
void MSH_ByteSwapRect(void* address);
void MSH_ByteSwapWORDS(void* address, int32_t bytes);
void MSH_ByteSwapLONGS(void* address, int32_t bytes);
void MSH_ByteSwapFLOAT(void* address);
void MSH_ByteSwapFLOATS(void* address, int16_t bytes);
void MSH_ByteSwapDOUBLE(void* address);
void MSH_ByteSwapEXTENDED(void* address);  // 80 bits
void MSH_ByteSwap881(void* address);       // 96 bits

// fromFile: not 0 = file order becomes the machine's, 0 = the other way.
void MSH_ByteSwapCLUT(int32_t fromFile, void* colourTable);
void MSH_ByteSwap(int32_t fromFile, ResType type, int16_t id, int32_t size, void* data);

void MSH_ConvMRtoWR(const Rect* rect, host::RECT* windowsRect);
void MSH_ConvWRtoMR(const host::RECT* windowsRect, Rect* rect);

// Types that the library does not know go to the application, if they are on its list, then to the file's own
// procedure.
using SwapResourceProc = void (*)(int32_t fromFile, ResType type, int16_t id, int32_t size, void* data);
bool HoldsCursor(ResType type, int32_t size);  // a whole one, plain or in colour
void SwapResourceByType(int32_t fromFile, ResType type, int16_t id, int32_t size, void* data,
                        SwapResourceProc fileProcedure);
// How the application converts its own types: by their place on its list.
using SwapOwnResourceProc = void (*)(int32_t fromFile, int32_t index, int32_t size, void* data);
using SwapOwnResourceWithIDProc = void (*)(int32_t fromFile, int32_t index, int16_t id, int32_t size, void* data);
