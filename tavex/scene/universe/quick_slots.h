// Numbered files in one folder beside the program: cameras, poses and window layouts that a key brings back.
#pragma once

#include <string>
#include <string_view>

enum class QuickSlot : int32_t { Cameras = 1, Pose, WindowLayout };

// As a colon path from the program's folder. Each screen size has window layouts of its own.
std::string QuickSlotPath(int slot, QuickSlot kind);

bool QuickSlotExists(int slot, QuickSlot kind);
bool DeleteQuickSlot(int slot, QuickSlot kind);  // tells the user when there is none
bool EnsureQuickSlotFolder();

// Of a colon path from the program's folder.
bool FileExistsInProgramFolder(std::string_view path);
