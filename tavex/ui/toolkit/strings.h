// The texts and layout numbers of the composited interface, as the program's resources hold them.
#pragma once

#include <string>

#include "tavex/base/vlcore/PublicAPI/geometry.h"

std::string InterfaceText(int16_t item);
std::string ElementCaption(int number);  // of an element around the view

// Lists whose items are decimal numbers. 0 when one is missing.
constexpr int16_t kAnimPaletteNumbers = 4120, kLibraryNumbers = 4210;
int32_t InterfaceNumber(int16_t list, int16_t item);
TVLRect InterfaceRect(int16_t list, int index);  // four numbers each, from 0
