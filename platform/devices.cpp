#include "platform/devices.h"

#include <fcntl.h>
#include <unistd.h>

#include "platform/locale.h"

namespace host {

struct MidiOutput {};

struct MidiInput {
    MidiInProc callback = nullptr;
    uintptr_t instance = 0;
    bool started = false;
};

namespace {

std::array<int, 10> serialPorts = {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1};
void (*midiReceiver)(DWORD message) = nullptr;
bool hasMidiInput = false;
MidiOutput midiOutput;
MidiInput midiInput;

}  // namespace

BOOL SetCommMask(HANDLE port, DWORD) {
    return DescriptorOf(port) >= 0;
}
BOOL SetupComm(HANDLE port, DWORD, DWORD) {
    return DescriptorOf(port) >= 0;
}

int SerialPortDescriptor(std::string_view path) {
    if (path.size() != 4 || !EqualIgnoringCase(path.substr(0, 3), "COM") || path[3] < '1' || path[3] > '9') return -1;
    const int descriptor = serialPorts[path[3] - '0'];
    return descriptor < 0 ? -1 : fcntl(descriptor, F_DUPFD_CLOEXEC, 0);
}

void PlugSerialPort(int number, int descriptor) {
    if (descriptor >= 0) fcntl(descriptor, F_SETFL, fcntl(descriptor, F_GETFL) | O_NONBLOCK);
    serialPorts.at(number) = descriptor;
}

UINT midiOutOpen(HMIDIOUT* output, UINT device) {
    *output = midiReceiver && device == 0 ? &midiOutput : nullptr;
    return *output ? 0 : MMSYSERR_BADDEVICEID;
}

UINT midiOutShortMsg(HMIDIOUT output, DWORD message) {
    if (!output || !midiReceiver) return MMSYSERR_BADDEVICEID;
    midiReceiver(message);
    return 0;
}

UINT midiOutClose(HMIDIOUT output) {
    return output ? 0 : MMSYSERR_BADDEVICEID;
}

UINT midiInOpen(HMIDIIN* input, UINT device, MidiInProc callback, uintptr_t instance) {
    *input = nullptr;
    if (!hasMidiInput || device != 0) return MMSYSERR_BADDEVICEID;
    midiInput = {callback, instance};
    *input = &midiInput;
    return 0;
}

UINT midiInStart(HMIDIIN input) {
    if (!input) return MMSYSERR_BADDEVICEID;
    input->started = true;
    return 0;
}

UINT midiInClose(HMIDIIN input) {
    if (!input) return MMSYSERR_BADDEVICEID;
    *input = {};
    return 0;
}

void PlugMidi(void (*receive)(DWORD message), bool hasInput) {
    midiReceiver = receive;
    hasMidiInput = hasInput;
}

void SendToMidiInput(UINT event, DWORD message, DWORD milliseconds) {
    if (midiInput.started && midiInput.callback)
        midiInput.callback(&midiInput, event, midiInput.instance, message, milliseconds);
}

}  // namespace host
