// Final images of the document: the Render commands and their dialogs, and the redraw that makes the image.
#pragma once

#include <cstdint>

class TUIDoc;

// False for any other command.
bool DoRenderCommand(TUIDoc& document, int32_t command);

// In place of the ordinary redraw while gCustomRendered is set: images, shadows, then the image itself.
void DrawFinalImage(TUIDoc& document);

// Fills what the engine needs for final images in gServices. At the start of the program.
void ConnectRendering();
