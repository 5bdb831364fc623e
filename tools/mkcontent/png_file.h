// Pictures as files.
#pragma once

#include <functional>
#include <string>

#include "tools/mkcontent/vectors.h"

// Red, green and blue from 0 to 1; rows from the top.
void SavePng(const std::string& path, int width, int height, const std::function<Vec(int x, int y)>& colourAt);
