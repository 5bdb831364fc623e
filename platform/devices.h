// Serial ports and MIDI devices. This host offers none; tests plug them in.
#pragma once

#include "platform/files.h"

namespace host {

// A port is opened as a file named "COM1" to "COM9".
BOOL SetCommMask(HANDLE port, DWORD events);
BOOL SetupComm(HANDLE port, DWORD inputQueue, DWORD outputQueue);

// 0 = done. Messages have their status in the lowest byte, then the data.
using HMIDIOUT = struct MidiOutput*;
using HMIDIIN = struct MidiInput*;
constexpr UINT MMSYSERR_BADDEVICEID = 2;
UINT midiOutOpen(HMIDIOUT* output, UINT device);
UINT midiOutShortMsg(HMIDIOUT output, DWORD message);
UINT midiOutClose(HMIDIOUT output);

// The callback runs on a thread of its own.
constexpr UINT MIM_DATA = 0x3C3, MIM_ERROR = 0x3C5;
using MidiInProc = void (*)(HMIDIIN input, UINT event, uintptr_t instance, DWORD message, DWORD milliseconds);
UINT midiInOpen(HMIDIIN* input, UINT device, MidiInProc callback, uintptr_t instance);
UINT midiInStart(HMIDIIN input);
UINT midiInClose(HMIDIIN input);

// For tests.
void PlugSerialPort(int number, int descriptor);               // one end of a socket; -1 = unplugged
void PlugMidi(void (*receive)(DWORD message), bool hasInput);  // null = no output
void SendToMidiInput(UINT event, DWORD message, DWORD milliseconds);
int SerialPortDescriptor(std::string_view path);  // a new descriptor of a port plugged in, or -1

}  // namespace host
