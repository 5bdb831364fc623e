// Drivers by name: the graphics tablet and the two serial ports.
#pragma once

#include "macshim/toolbox_types.h"

// The File Manager's reading and writing for the reference numbers of serial ports.
OSErr SerialRead(int16_t refNum, int32_t* count, void* buffer);
OSErr SerialWrite(int16_t refNum, int32_t* count, const void* buffer);
