// What is too small for the rings of the body. Each adds the left one.
#pragma once

#include "tools/mkavatars/figure/figure.h"

void AddHand(Surface& skin, const Figure& figure, const std::vector<Vec>& wrist, Detail detail);
void AddEar(Surface& skin, Detail detail);
