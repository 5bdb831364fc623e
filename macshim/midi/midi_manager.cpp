#include "macshim/midi/midi_manager.h"

#include <atomic>

#include "macshim/utilities/system.h"
#include "platform/clock.h"
#include "platform/devices.h"

namespace {

constexpr int16_t kPorts = 9, kInputPort = 1, kOutputPort = 2;
constexpr int32_t kTickMilliseconds = 20, kVersion = 0x02022000;
constexpr size_t kRingSize = 2400;

std::array<MIDIPortParams, kPorts> ports;
host::HMIDIOUT output = nullptr;
host::HMIDIIN input = nullptr;
host::HMIDIOUT thruOutput = nullptr;  // the output there was when the input was opened
std::atomic<bool> thru = true;
std::atomic<int32_t> currentTime = 0;
host::UINT resolutionResult = 0;

// The input's thread writes, the program reads; each moves only its own place.
struct InputRing {
    std::array<MIDIInputPacket, kRingSize + 1> packets;
    std::atomic<size_t> write = 0, read = 0;
    std::atomic<bool> overflow = false;
} ring;

void ReceiveInput(host::HMIDIIN, host::UINT event, uintptr_t, host::DWORD message, host::DWORD milliseconds) {
    if (event != host::MIM_DATA && event != host::MIM_ERROR) return;
    if (thruOutput && thru) host::midiOutShortMsg(thruOutput, message);
    const size_t place = ring.write, next = (place + 1) % ring.packets.size();
    if (next == ring.read) {
        ring.overflow = true;
        return;
    }
    ring.packets[place] = {.time = milliseconds, .message = message};
    ring.write = next;
}

// Runs on a thread of its own; only it writes the client's record.
void Tick(host::UINT, host::UINT, uintptr_t client, uintptr_t, uintptr_t) {
    auto& beat = *reinterpret_cast<MIDIBeat*>(client);
    const int64_t sum = int64_t{beat.fraction} + 4 * int64_t{beat.increment};
    beat.count += static_cast<int32_t>(sum >> 16);
    beat.fraction = static_cast<int32_t>(sum & 0xFFFF);
    currentTime += kTickMilliseconds;
}

// The clock must not run into memory that the library has left.
struct Clock {
    host::UINT timer = 0;
    void Stop() {
        if (timer) host::timeKillEvent(std::exchange(timer, 0));
    }
    ~Clock() { Stop(); }
} midiClock;

MIDIPortParams* Find(int16_t refNum) {
    return refNum >= 1 && refNum <= kPorts && ports[refNum - 1].refCon ? &ports[refNum - 1] : nullptr;
}

}  // namespace

OSErr MIDISignIn(OSType, intptr_t, Handle, ConstStringPtr) {
    return noErr;
}
Handle MIDIGetPorts(OSType) {
    return nullptr;
}

Handle MIDIGetPortInfo(OSType, OSType) {
    DebugStr(" MIDIGetPortInfo");
    return nullptr;
}

OSErr MIDIConnectData(OSType, OSType, OSType, OSType) {
    DebugStr(" MIDIConnectData");
    return noErr;
}

OSErr MIDIAddPort(OSType, int16_t, int16_t* refNum, const MIDIPortParams* parameters) {
    const auto place =
        std::find_if(ports.begin(), ports.end(), [](const MIDIPortParams& port) { return !port.refCon; });
    if (place == ports.end()) return midiTooManyPortsErr;
    *refNum = static_cast<int16_t>(place - ports.begin() + 1);
    *place = *parameters;
    if (parameters->portType == kOutputPort && !output && host::midiOutOpen(&output, 0))
        DebugStr(" No MIDI output found, Silent mode enabled");
    if (parameters->portType == kInputPort && !input) {
        thruOutput = output;
        if (host::midiInOpen(&input, 0, ReceiveInput, 0))
            DebugStr(" Device: 0 midiInOpen failed");
        else
            host::midiInStart(input);
    }
    return noErr;
}

void MIDIFlush(int16_t) {}

OSErr MIDIWritePacket(int16_t, const MIDIPacket* packet) {
    constexpr int kHeader = 6, kShortMessage = 4;
    const int length = packet->len - kHeader;
    if (length < 1 || length > kShortMessage || !output) return noErr;
    host::DWORD message = 0;
    for (int i = 0; i < length; ++i) message |= static_cast<host::DWORD>(packet->data[i]) << 8 * i;
    host::midiOutShortMsg(output, message);
    return noErr;
}

OSErr MIDIWakeUp(int16_t, int32_t, int32_t period, ProcPtr) {
    if (!resolutionResult) {
        resolutionResult = host::timeBeginPeriod(static_cast<host::UINT>(std::max(period, 0)));
        if (resolutionResult) DebugStr(" timer period too short, try a lower resolution");
    }
    return static_cast<OSErr>(resolutionResult);
}

int32_t MIDIGetCurTime(int16_t) {
    return currentTime;
}
void MIDISetCurTime(int16_t, int32_t time) {
    currentTime = time;
}
void MIDISetOffsetTime(int16_t, int32_t) {}

void MIDIStartTime(int16_t refNum) {
    const MIDIPortParams* port = Find(refNum);
    if (!port) return DebugStr(" bad refnum in MIDIStartTime");
    thru = false;
    midiClock.Stop();
    midiClock.timer =
        host::timeSetEvent(kTickMilliseconds, 1, Tick, static_cast<uintptr_t>(port->refCon), host::TIME_PERIODIC);
    if (!midiClock.timer) DebugStr(" timeSetEvent failed");
}

int32_t SndDispVersion() {
    for (MIDIPortParams& port : ports) port.refCon = 0;
    currentTime = 0;
    if (input) host::midiInClose(std::exchange(input, nullptr));
    if (output) host::midiOutClose(std::exchange(output, nullptr));
    thruOutput = nullptr;
    return kVersion;
}

bool TakeMIDIInput(MIDIInputPacket* packet) {
    const size_t place = ring.read;
    if (place == ring.write) return false;
    *packet = ring.packets[place];
    ring.read = (place + 1) % ring.packets.size();
    return true;
}
