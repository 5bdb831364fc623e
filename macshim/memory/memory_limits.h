// How much memory there is, in use and allowed. All answers fit a signed 32-bit number, however large the machine.
#pragma once

#include "macshim/toolbox_types.h"

Size FreeMem();
Size MaxBlock();
Size MaxMem(Size* grow);
Size CompactMem(Size wanted);  // purges; answers what one block can get of what is wanted
void PurgeMem(Size wanted);
void PurgeSpace(Size* total, Size* contiguous);
Ptr GetApplLimit();
Size StackSpace();

// Requests of at least `smallest` bytes fail when they would pass the limit and purging does not help. Blocks count one
// unit and one more for every 64 KB; 0 units = 32767.
void MSH_SetMemoryLimits(Boolean enable, Size limit, Size smallest, int16_t mostUnits);
void MSH_ComputeMemorySize(Size* totalPageFile, Size* availablePageFile, Size* totalPhysical, Size* availablePhysical,
                           Size* inUse);            // null = not wanted
int16_t MSH_GetFreeSystemResources(int16_t which);  // per cent free: 1 drawing objects, 2 windows, 0 the smaller

// The accounting behind it, kept by the Memory Manager.
struct MemoryAccount {
    int64_t bytesInUse = 0;
    int32_t units = 0;
    bool limited = false;
    Size limit = 0, smallestChecked = 0;
    int32_t mostUnits = 32767;
    Size pageFileReserve = 0;  // kept free for the system
};
extern MemoryAccount memoryAccount;
bool MakeRoomUnderLimit(int64_t bytes);
Size CallGrowZone(Size needed);  // 0 without a procedure
