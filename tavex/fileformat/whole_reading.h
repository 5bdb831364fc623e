// A file comes into the scene whole or not at all.
#pragma once

#include <functional>
#include <string>

class CUniverse;

// False when memory has run out: whatever had come into the scene has left again, and the user was told.
bool ReadWhollyOrNot(CUniverse& scene, const std::string& path, const std::function<void()>& read);
