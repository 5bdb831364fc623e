// The library's one door: `StaticCvkFactory` points to the factory.
#pragma once

#include "cvkwriter/public/cvk_interfaces.h"

extern "C" ICvkFactory* const StaticCvkFactory;
