// The short sounds of the interface: wave files that are registered once and played by number.
#pragma once

#include <string>

namespace kelidra {

inline constexpr int kNoSound = -1;

inline bool gInterfaceSoundsEnabled = true;

int RegisterSound(const std::string& path);  // the same number for the same file; kNoSound for a 41st
bool PlayInterfaceSound(int index);          // cuts off the one before; false when nothing is played

}  // namespace kelidra
