// Serial ports and a MIDI device over byte queues.
#pragma once

#include <string>
#include <vector>

#include "platform/devices.h"

namespace host {

// The device at the other end of "COM1" to "COM9".
class StandInSerialPort {
  public:
    explicit StandInSerialPort(int number);
    ~StandInSerialPort();
    StandInSerialPort(const StandInSerialPort&) = delete;
    void Send(const std::string& bytes);
    std::string Received();

  private:
    int number, ends[2];
};

// Everything sent to the MIDI output; SendToMidiInput plays the input.
std::vector<DWORD>& PlugStandInMidi();
void UnplugStandInMidi();

}  // namespace host
