// C file streams on Windows paths.
#pragma once

#include <cstdio>

#include "platform/files.h"

namespace host {

// Modes as the C library knows them. Text that is written ("w", "a", "a+") ends its lines with CR LF on disk; text that
// is read comes as the bytes are. Code that writes CR LF itself, and binary data, need a mode with "b". Null = not
// opened, the last error tells why.
FILE* OpenStream(const char* path, const char* mode);

}  // namespace host
