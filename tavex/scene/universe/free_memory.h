// Whether there is memory for what comes into the scene.
#pragma once

#include <cstdint>

// Bytes that adding a built-in figure takes, by the number of its command.
int32_t BuiltInFigureMemory(int command);
// Tells the user when there is too little.
bool CheckFreeMemory(int32_t bytes);
