// The system's tablet library, when there is one. It is loaded by the first call; a call without it, or one that it
// lacks, answers 0.
#pragma once

#include "platform/basics.h"

using TabletHandle = struct TabletContextImpl*;
using TabletManagerHandle = struct TabletManagerImpl*;

constexpr uint32_t kTabletStatus = 0x0002, kTabletButtons = 0x0040, kTabletX = 0x0080, kTabletY = 0x0100,
                   kTabletPressure = 0x0400, kTabletOrientation = 0x1000;
// What the packets of this library carry.
constexpr uint32_t kTabletPacketData =
    kTabletStatus | kTabletButtons | kTabletX | kTabletY | kTabletPressure | kTabletOrientation;

struct TabletPacket {
    uint32_t status = 0;  // bit 0: the pen is out of the context
    uint32_t buttons = 0;
    int32_t x = 0, y = 0;
    uint32_t pressure = 0;
    int32_t azimuth = 0, altitude = 0, twist = 0;
};

struct TabletAxis {
    int32_t minimum = 0, maximum = 0;
    uint32_t units = 0;
    int32_t resolution = 0;  // 16.16
};

struct TabletContext {
    char name[40] = {};
    uint32_t options = 0, status = 0, locks = 0, messageBase = 0, device = 0, packetRate = 0;
    uint32_t packetData = 0, packetMode = 0, moveMask = 0, buttonDownMask = 0, buttonUpMask = 0;
    int32_t inputX = 0, inputY = 0, inputWidth = 0, inputHeight = 0;
    int32_t outputX = 0, outputY = 0, outputWidth = 0, outputHeight = 0;
    int32_t systemMode = 0, systemX = 0, systemY = 0, systemWidth = 0, systemHeight = 0;
};

void* LoadWintabFunction(int ordinal);  // null when it is missing
void UnloadWintab();

template <int ordinal, typename Result, typename... Arguments>
struct TabletCall {
    Result operator()(Arguments... arguments) const {
        const auto function = reinterpret_cast<Result (*)(Arguments...)>(LoadWintabFunction(ordinal));
        return function ? function(arguments...) : Result();
    }
};

inline constexpr TabletCall<20, uint32_t, uint32_t, uint32_t, void*> WTInfoA;  // category, index: size of the answer
inline constexpr TabletCall<21, TabletHandle, host::HWND, TabletContext*, host::BOOL> WTOpenA;
inline constexpr TabletCall<22, host::BOOL, TabletHandle> WTClose;
inline constexpr TabletCall<23, int, TabletHandle, int, void*> WTPacketsGet;
inline constexpr TabletCall<24, host::BOOL, TabletHandle, uint32_t, void*> WTPacket;
inline constexpr TabletCall<40, host::BOOL, TabletHandle, host::BOOL> WTEnable;
inline constexpr TabletCall<41, host::BOOL, TabletHandle, host::BOOL> WTOverlap;
inline constexpr TabletCall<60, host::BOOL, TabletHandle, host::HWND> WTConfig;
inline constexpr TabletCall<61, host::BOOL, TabletHandle, TabletContext*> WTGetA;
inline constexpr TabletCall<62, host::BOOL, TabletHandle, TabletContext*> WTSetA;
inline constexpr TabletCall<63, host::BOOL, TabletHandle, uint32_t, void*> WTExtGet;
inline constexpr TabletCall<64, host::BOOL, TabletHandle, uint32_t, void*> WTExtSet;
inline constexpr TabletCall<65, host::BOOL, TabletHandle, void*> WTSave;
inline constexpr TabletCall<66, TabletHandle, host::HWND, void*, host::BOOL> WTRestore;
inline constexpr TabletCall<80, int, TabletHandle, int, void*> WTPacketsPeek;
inline constexpr TabletCall<81, int, TabletHandle, uint32_t, uint32_t, int, void*, int*> WTDataGet;
inline constexpr TabletCall<82, int, TabletHandle, uint32_t, uint32_t, int, void*, int*> WTDataPeek;
inline constexpr TabletCall<84, int, TabletHandle> WTQueueSizeGet;
inline constexpr TabletCall<85, host::BOOL, TabletHandle, int> WTQueueSizeSet;
inline constexpr TabletCall<100, TabletManagerHandle, host::HWND, uint32_t> WTMgrOpen;
inline constexpr TabletCall<101, host::BOOL, TabletManagerHandle> WTMgrClose;
inline constexpr TabletCall<120, host::BOOL, TabletManagerHandle, void*, host::LPARAM> WTMgrContextEnum;
inline constexpr TabletCall<121, host::HWND, TabletManagerHandle, TabletHandle> WTMgrContextOwner;
inline constexpr TabletCall<122, TabletHandle, TabletManagerHandle, host::BOOL> WTMgrDefContext;
inline constexpr TabletCall<140, uint32_t, TabletManagerHandle, uint32_t, host::HWND> WTMgrDeviceConfig;
inline constexpr TabletCall<180, host::BOOL, TabletManagerHandle, uint32_t, void*> WTMgrExt;
inline constexpr TabletCall<181, host::BOOL, TabletManagerHandle, uint32_t, host::BOOL> WTMgrCsrEnable;
inline constexpr TabletCall<182, host::BOOL, TabletManagerHandle, uint32_t, void*, void*> WTMgrCsrButtonMap;
inline constexpr TabletCall<183, host::BOOL, TabletManagerHandle, uint32_t, uint32_t*, uint32_t*>
    WTMgrCsrPressureBtnMarks;
inline constexpr TabletCall<184, host::BOOL, TabletManagerHandle, uint32_t, uint32_t*, uint32_t*>
    WTMgrCsrPressureResponse;
inline constexpr TabletCall<185, host::BOOL, TabletManagerHandle, uint32_t, uint32_t, void*> WTMgrCsrExt;
inline constexpr TabletCall<200, host::BOOL, TabletHandle, uint32_t*, uint32_t*> WTQueuePacketsEx;
