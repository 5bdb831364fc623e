// Drivers by name: the graphics tablet (".Wacom", the mouse where there is no tablet) and the two serial ports (".Ain",
// ".Aout", ".Bin", ".Bout").
#pragma once

#include "macshim/toolbox_types.h"
#include "platform/ui.h"

OSErr OpenDriver(ConstStringPtr name, int16_t* refNum);
OSErr CloseDriver(int16_t refNum);
OSErr Control(int16_t refNum, int16_t code, const void* parameters);

struct TabletButton {
    uint8_t number = 0, kind = 0;
    int16_t reserved = 0;
};

// The pen's latest sample and what is known of the tablet. It stays where it is, and programs know the places in it.
struct TabletRecord {
    uint8_t reserved[36] = {};
    OSType signature = 'TBLT';
    uint8_t state = 6;         // 0x30: the eraser's end is in use
    uint8_t capabilities = 0;  // 0x22: reports azimuth and tilt
    int16_t pressureLevels = 0;
    uint8_t reserved2[8] = {};
    uint8_t proximity = 0;  // 128 near, 160 the mouse
    uint8_t always2 = 2;
    uint8_t reserved3[4] = {};
    int16_t tip = 0;
    int16_t reserved4 = 0;
    int16_t pressure = 0;
    uint32_t sample = 0;
    int32_t x = 0, y = 0, reserved5 = 0;
    int16_t azimuth = 0, tilt = 0;  // degrees
    int32_t reserved6 = 0;
    int16_t width = 0, height = 0;
    int16_t screenLeft = 0, screenTop = 0, screenRight = 0, screenBottom = 0;
    int32_t noRoomForButtons = 0;  // an address is longer by now
    int16_t always4 = 4;
    const TabletButton* buttons = nullptr;
};
static_assert(offsetof(TabletRecord, signature) == 0x24 && offsetof(TabletRecord, tip) == 0x3A &&
              offsetof(TabletRecord, azimuth) == 0x50 && offsetof(TabletRecord, always4) == 0x68);
constexpr int16_t kTabletRefNum = 1, kGetTabletRecord = 20;
OSErr Status(int16_t refNum, int16_t code, void* parameters);  // code 20: stores the record's address there

// The File Manager's reading and writing for the reference numbers of serial ports.
OSErr SerialRead(int16_t refNum, int32_t* count, void* buffer);
OSErr SerialWrite(int16_t refNum, int32_t* count, const void* buffer);

// For the event pump and the window procedures.
bool ReadTabletSample(const host::MSG* message);  // true when there was a new one
void StartTabletSampling();
void StopTabletSampling();
void TabletDisable();
void TabletEnable();
int32_t MSH_WinTabMessage(uint32_t message, host::WPARAM wParam, host::LPARAM lParam);
bool DeviceHasPacketData(uint32_t device, uint32_t mask, bool skipCursors);

// Samples of the mouse taken by a timer, in a ring of the caller's. The reader moves only the read position.
struct MouseSample {
    int16_t x = 0, y = 0, reserved = 0;
    uint8_t button = 0;
};
struct MouseSampleRing {
    uint8_t enabled = 0, button = 0;
    uint32_t calls = 0;
    MouseSample *write = nullptr, *read = nullptr, *first = nullptr, *end = nullptr;
};
void mouseTimerFunction(host::UINT timer, host::UINT message, uintptr_t ring, uintptr_t, uintptr_t);

// Not supported.
Handle GetDCtlEntry(int16_t refNum);
Boolean SetChooserAlert(Boolean on);
OSErr PBStatus(struct ParamBlockRec* block, Boolean async);
