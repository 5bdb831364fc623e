// Makes another resource file the current one for the length of a block.
#pragma once

#include "macshim/resources/resource_manager.h"

class CurrentResourceFile {
  public:
    explicit CurrentResourceFile(int file) {  // -1 = the present one
        if (file != -1) UseResFile(int16_t(file));
    }
    ~CurrentResourceFile() { UseResFile(before); }
    CurrentResourceFile(const CurrentResourceFile&) = delete;

  private:
    const int16_t before = CurResFile();
};
