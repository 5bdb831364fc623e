// Makes bump maps of pictures that an artist has painted as heights.
#pragma once

#include <string>

// Asks first. The path of the picture becomes that of the bump map, which is written beside it. False: the user said no
// or stopped it, or a file could not be read or written.
bool MakeBumpMap(std::string& path);
