// How an import or an export ends early.
#pragma once

#include <new>

#include "plugins/fmt3dmf/mf3d/errors.h"

// Beside the library's errors and the program's results.
enum MetafileResult : int32_t {
    kNoPathInReference = -2,
    kImportStopped = 1,
    kNoPhotometry = 1,
    kNoMeshView = 2,
    kNoObjectCount = 3,
    kUnsupportedTexture = 111,
    kTooManyTextures = 20000,
    kTooManyMaps = 20001,
};

[[noreturn]] inline void StopWith(int32_t result) {
    throw MF3DFailure{MF3DError(result)};
}

inline void CheckHost(int32_t result) {
    if (result) StopWith(result);
}

// Four characters, which the program reports itself; of the small numbers the plug-in has told the user.
inline bool IsHostResult(int32_t result) {
    return result > 0xFFFFFF;
}
