// The Toolbox's relocatable blocks (handles) and fixed blocks (pointers). Blocks come zero-filled and never move behind
// the caller's back: a handle's data gets another address only when its size changes. A block marked purgeable may be
// emptied when memory runs out: its master pointer is then null.
#pragma once

#include "macshim/toolbox_types.h"

// The application heap, as callers know it. Only moreMast means something here.
struct Zone {
    Ptr bkLim = nullptr, purgePtr = nullptr, hFstFree = nullptr;
    int32_t zcbFree = 0;
    ProcPtr gzProc = nullptr;
    int16_t moreMast = 0;  // master pointers made together
    int16_t flags = 0;
};
using THz = Zone*;

Handle NewHandle(Size size);  // null and memFullErr when memory is short
Handle NewHandleClear(Size size);
Handle NewHandleSys(Size size);
Handle NewHandleSysClear(Size size);
Handle NewEmptyHandle();            // without storage: the master pointer is null
void DisposeHandle(Handle handle);  // a resource goes back to its file's map instead
void EmptyHandle(Handle handle);
Size GetHandleSize(Handle handle);
bool SetHandleSize(Handle handle, Size size);  // new bytes are 0
bool ReallocateHandle(Handle handle, Size size);
Handle RecoverHandle(const void* data);  // the handle whose data begins there
bool IsHandle(const void* handle);       // one that is in use; any address may be asked for

// 0x80 has storage (such handles are always locked), 0x40 purgeable, 0x20 resource.
constexpr int8_t kHandleLocked = -0x80, kHandlePurgeable = 0x40, kHandleResource = 0x20;
int8_t HGetState(Handle handle);
void HSetState(Handle handle, int8_t state);
void HPurge(Handle handle);
void HNoPurge(Handle handle);
void HSetRBit(Handle handle);
void HClrRBit(Handle handle);
void HSetCBit(Handle handle);  // marks pictures that hold a device-independent bitmap
bool HGetCBit(Handle handle);

Ptr NewPtr(Size size);
Ptr NewPtrClear(Size size);
Ptr NewPtrSys(Size size);
Ptr NewPtrSysClear(Size size);
void DisposePtr(void* pointer);
Size GetPtrSize(const void* pointer);
bool SetPtrSize(void* pointer, Size size);  // where it stands, or not at all

// Copies. A null handle or source changes nothing.
OSErr HandToHand(Handle* handle);  // puts a copy in place of the handle
OSErr PtrToHand(const void* source, Handle* handle, Size count);
OSErr PtrToXHand(const void* source, Handle handle, Size count);
OSErr HandAndHand(Handle source, Handle destination);  // appends
OSErr PtrAndHand(const void* source, Handle handle, Size count);
void BlockMove(const void* source, void* destination, Size count);  // ranges may overlap

Handle TempNewHandle(Size size, OSErr* error);
void TempDisposeHandle(Handle handle, OSErr* error);

OSErr MemError();
void MoreMasters();
// Asked for so many bytes when purging was not enough; answers how many it has freed.
using GrowZoneProc = int32_t (*)(Size needed);
GrowZoneProc SetGrowZone(GrowZoneProc procedure);
THz GetZone();
THz ApplicationZone();
THz HandleZone(Handle handle);
OSErr HoldMemory(void* address, uint32_t count);
OSErr UnholdMemory(void* address, uint32_t count);

// There is one heap, as large as it needs to be: nothing is done.
void InitZone(GrowZoneProc growZone, int16_t masters, Ptr limit, Ptr start);
void SetZone(THz zone);
void ReserveMem(Size needed);
void SetApplLimit(Ptr limit);
void MaxApplZone();
THz SystemZone();    // null
Ptr TopMem();        // null
Handle GZSaveHnd();  // null
Size TempFreeMem();  // 0

// For the other managers of the library.
void MemoryInit();
void MemoryShutdown();                           // every handle of the session is gone afterwards
void SetHandleResSlot(Handle handle, int slot);  // the resource file that a handle came from, 0 to 63
int GetHandleResSlot(Handle handle);
bool PurgeHandles(int64_t bytes);                   // true when so many were freed
void* AllocLocalBlock(uint32_t flags, Size bytes);  // with purging and the grow-zone procedure behind it
void* ReallocLocalBlock(void* block, Size bytes, uint32_t flags);
void FreeLocalBlock(void* block);
