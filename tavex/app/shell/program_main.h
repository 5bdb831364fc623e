// What runs between the start of the session and the end of the program.
#pragma once

#include <cstdint>

int32_t ProgramMain();

// The program goes to the background, and comes back.
void SuspendProgram();
void ResumeProgram();
