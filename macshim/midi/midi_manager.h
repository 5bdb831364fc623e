// MIDI ports over the system's first MIDI input and output, and a clock for their clients.
#pragma once

#include "macshim/toolbox_types.h"

constexpr OSErr midiTooManyPortsErr = -252;

struct MIDIClkInfo {
    int16_t syncType = 0;
    int32_t curTime = 0;
    int16_t format = 0;
};
struct MIDIPortParams {
    OSType portID = 0;
    int16_t portType = 0;  // 1 input, 2 output
    int16_t timeBase = 0;
    int32_t offsetTime = 0;
    ProcPtr readHook = nullptr;
    intptr_t refCon = 0;  // a port counts as long as this is not 0
    MIDIClkInfo initClock;
    Str255 name = {};
};

struct MIDIPacket {
    uint8_t flags = 0, len = 0;  // 6 and the bytes of data
    int32_t tStamp = 0;
    uint8_t data[249] = {};
};

// What the clock counts for a client, whose record the port's refCon points to.
struct MIDIBeat {
    uint8_t client[28] = {};  // its own
    int32_t count = 0;
    int32_t increment = 0;  // 16.16, added four times every 20 milliseconds
    int32_t fraction = 0;
};
static_assert(sizeof(MIDIBeat) == 40);

OSErr MIDISignIn(OSType client, intptr_t refCon, Handle icon, ConstStringPtr name);
Handle MIDIGetPorts(OSType client);
Handle MIDIGetPortInfo(OSType client, OSType port);
OSErr MIDIAddPort(OSType client, int16_t bufferSize, int16_t* refNum, const MIDIPortParams* parameters);
OSErr MIDIConnectData(OSType sourceClient, OSType sourcePort, OSType client, OSType port);
void MIDIFlush(int16_t refNum);
OSErr MIDIWritePacket(int16_t refNum, const MIDIPacket* packet);  // longer messages than four bytes are not sent
OSErr MIDIWakeUp(int16_t refNum, int32_t time, int32_t period, ProcPtr procedure);
int32_t MIDIGetCurTime(int16_t refNum);  // milliseconds
void MIDISetCurTime(int16_t refNum, int32_t time);
void MIDIStartTime(int16_t refNum);
void MIDISetOffsetTime(int16_t refNum, int32_t offset);
int32_t SndDispVersion();  // forgets all ports

// Messages that have come in, with the milliseconds since the input was opened. False when none waits.
struct MIDIInputPacket {
    uint32_t kind = 3;
    uint32_t time = 0, message = 0;
};
bool TakeMIDIInput(MIDIInputPacket* packet);
