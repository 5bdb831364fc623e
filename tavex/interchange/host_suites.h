// The tables of functions that plug-ins ask the program for.
#pragma once

#include <string>

#include "plugins/host_interface/suites.h"

extern const BasicSuite kBasicSuite;
extern const BlockSuite kBlockSuite;
extern const UserSuite kUserSuite;

// Before each call of a plug-in: no progress is shown.
void ResetPlugInProgress();

// Steps of the program's own work for a plug-in, with the same display. True: the user wants it to stop.
class PlugInProgress {
  public:
    PlugInProgress(const std::string& text, int32_t steps);
    ~PlugInProgress();
    bool Step();

  private:
    int32_t done = 0, steps;
};
