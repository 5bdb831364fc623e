// A graphics tablet that plays back packets: "WINTAB32.DLL" with the calls that a driver needs.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/basics.h"

namespace host {

// One packet as the library stores it: eight numbers of 32 bits.
struct StandInPacket {
    uint32_t status = 0, buttons = 0;
    int32_t x = 0, y = 0;
    uint32_t pressure = 0;
    int32_t azimuth = 0, altitude = 0, twist = 0;
};

struct StandInTablet {
    std::string name = "WACOM Stand-in";
    uint32_t packetRate = 300;
    int32_t width = 5000, height = 4000;
    int32_t highestPressure = 1023;
    int queueSize = 100, largestQueue = 1000;
    bool enabled = false, open = false;
    std::vector<StandInPacket> packets;  // waiting, the oldest first
};

StandInTablet& PlugTablet();
void UnplugTablet();

}  // namespace host
