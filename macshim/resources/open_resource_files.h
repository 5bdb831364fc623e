// The chain of open resource files, for the library's start and end.
#pragma once

#include "macshim/resources/resource_file.h"

int16_t OpenResourceFile(const std::string& path, bool readOnly);  // -1 and ResError; it becomes the current file
ResourceFile* ResourceFileInSlot(int slot);                        // 0 the library's, 1 the application's; or null
void ForgetResourceFiles();                                        // without writing or closing anything
void CloseAllResourceFiles();                                      // newest first
