// Pictures of the Toolbox: files of drawing commands. Ours hold one image.
#pragma once

#include "macshim/quickdraw/port_types.h"
#include "tavex/interchange/image_formats.h"

// The image as a picture in memory, as resource files and the clipboard take it. Null without memory.
PicHandle MakePicture(const ImagePixels& image);
