// File formats of plug-ins in the menus Import and Export.
#pragma once

#include <cstdint>

class TUIDoc;

void ConnectPlugIns();  // at the start, when the menus are there

// False: the command is not the menu item of a format.
bool RunPlugInCommand(TUIDoc& document, int32_t command);
void UpdatePlugInMenus(bool canRun);
