// Operating-system utilities: waiting, the beep, date and time, what the machine can do, processes, notifications.
#pragma once

#include "macshim/toolbox_types.h"

void Delay(uint32_t ticks, uint32_t* finalTicks);
void SysBeep(int16_t ticks);

// Seconds since midnight, 1 January 1904, local time.
struct DateTimeRec {
    int16_t year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    int16_t dayOfWeek = 0;  // 1 = Sunday
};
void GetDateTime(uint32_t* seconds);
OSErr ReadDateTime(uint32_t* seconds);
OSErr SetDateTime(uint32_t seconds);  // not supported: -1
void GetTime(DateTimeRec* time);

bool EqualString(ConstStringPtr a, ConstStringPtr b, Boolean caseSensitive, Boolean diacSensitive);
bool IsMetric();

struct SysEnvRec {
    int16_t environsVersion = 0, machineType = 0, systemVersion = 0, processor = 0;
    Boolean hasFPU = 0, hasColorQD = 0;
    int16_t keyBoardType = 0, atDrvrVersNum = 0, sysVRefNum = 0;
};
OSErr SysEnvirons(int16_t version, SysEnvRec* environment);
void Environs(int16_t* rom, int16_t* machine);
constexpr OSErr gestaltUndefSelectorErr = -5550;
OSErr Gestalt(OSType selector, int32_t* response);

struct ProcessSerialNumber {
    uint32_t highLongOfPSN = 0;
    intptr_t lowLongOfPSN = 0;  // the program's instance
};
constexpr OSErr procNotFound = -600;
OSErr GetCurrentProcess(ProcessSerialNumber* process);
OSErr GetFrontProcess(ProcessSerialNumber* process);
OSErr GetNextProcess(ProcessSerialNumber* process);
OSErr GetProcessInformation(const ProcessSerialNumber* process, void* information);
OSErr SetFrontProcess(const ProcessSerialNumber* process);
OSErr SameProcess(const ProcessSerialNumber* a, const ProcessSerialNumber* b, Boolean* same);

struct LaunchParamBlockRec {
    int16_t launchControlFlags = 0;
    FSSpec* launchAppSpec = nullptr;
};
OSErr LaunchApplication(LaunchParamBlockRec* block);

// A small sign in the frame of the main window; its first 32 bytes are the 16 x 16 picture.
struct NMRec {
    Handle nmIcon = nullptr;
};
constexpr OSErr nmTypErr = -299;
OSErr NMInstall(NMRec* notification);
OSErr NMRemove(NMRec* notification);
const uint8_t* NotificationIcon();  // null while there is none

// Reports of calls that do nothing here end in DebugStr, which has no effect: a place for a debugger to stop.
void DebugStr(const void* text);
void Debugger();
void SysError(int16_t code);

int32_t KeyTranslate(const void* table, uint16_t key, uint32_t* state);
intptr_t SetA5(intptr_t value);
intptr_t SetCurrentA5();
void ClearIntlResourceCache();
intptr_t CallPascal(...);
Boolean CallPascalB(...);
int16_t CallPascalW(...);
int32_t CallPascalL(...);
