// The font of lists and palettes, as the program's texts choose it.
#pragma once

void UseInterfaceFont();  // in the current port
