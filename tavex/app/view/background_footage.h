// A movie behind the scene: each frame of the animation shows its own.
#pragma once

#include <cstdint>

class TUIDoc;

void ChooseFootage(TUIDoc& document);
// Of the current scene, into the current port.
void DrawFootage(int32_t width, int32_t height);
