// Opening the library's and the application's own resource files, and procedures that stand for code resources.
#pragma once

#include "macshim/toolbox_types.h"

// The library's resource file's reference number, or the application's when the library has none; 0 = a file is
// missing. The folder named by RSRPATH goes before the program's own.
int16_t InitResources();

// Operations on the table of procedures.
enum : int16_t {
    kCodeUnregister = 0,
    kCodeRegister = 1,
    kCodeClear = 2,
    kCodeFind = 3,
    kCodeUnregisterAtEnd = 4,
    kCodeIsRegistered = 5,  // whatever the ID
};
ProcPtr MSH_CodeResource(int16_t operation, ResType type, int16_t id, ProcPtr procedure);
