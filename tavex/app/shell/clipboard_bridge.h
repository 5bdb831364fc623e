// How the Toolbox's scrap and the system's clipboard see each other's pictures.
#pragma once

#include "macshim/session.h"

int32_t ClipboardBridge(ClipboardOperation operation, host::UINT format, host::HDC screen, Handle destination,
                        ResType type, void* data, int32_t* result);
