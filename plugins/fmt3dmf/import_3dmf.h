// Reads a 3D metafile of any form into one prop. Unless all goes well, the scene stays as it was.
#pragma once

#include <cstdint>
#include <string>

int32_t Import3dmf(const std::string& path);
