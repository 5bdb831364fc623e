// The way from the system into the program: its one frame window, the session with the Toolbox, its resource files.
#pragma once

#include <cstdint>
#include <string>

#include "macshim/toolbox_types.h"
#include "platform/basics.h"

// The whole run of the program; the result is its exit code. A second copy hands its file to the first and ends.
int WinMain(const std::string& commandLine);

constexpr char kFrameClass[] = "TavexWndClass";

// The types of the program's resources that nobody else can bring into the order of bytes in memory.
void SwapOwnResource(int32_t fromFile, int32_t index, int32_t size, void* data);

// What Help opens: the guide as PDF when there is one beside the program.
extern std::string gHelpFile, gGuideFile;

std::string ProgramString(host::UINT id);
