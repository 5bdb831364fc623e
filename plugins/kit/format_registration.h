// How a plug-in makes its format known and answers when the user imports or exports a file.
#pragma once

#include "plugins/host_interface/suites.h"

int32_t RegisterFormats(const PlugInMessage& message);
int32_t GetFormatParameters(const FileFormatMessage& message);  // asks for the options of an import
int32_t GoFileFormat(const FileFormatMessage& message);
int32_t CheckFileFormat(const PlugInMessage& message);  // any file is worth a try
