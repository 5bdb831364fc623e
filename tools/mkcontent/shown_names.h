// Names as users read them. Those that the program's texts list are written as references, so that they are translated
// with the program.
#pragma once

#include <string>

// For a body part, light or dial: "lShldr", "LIGHT1", "xtran", "bend". A name that is not listed comes back as it is.
std::string ShownName(const std::string& internalName);
