// What the desktop shows for the program: in its title bar, its task bar and its list of windows.
#pragma once

#include "platform/gdi.h"

host::HICON ProgramIcon();
