// The links that are installed with the program, below the Help menu: a folder is a sub-menu, a script file an item
// that opens what its first line names.
#pragma once

#include <cstdint>

void BuildScriptMenu();
bool OpenScriptOfItem(uint16_t command);
