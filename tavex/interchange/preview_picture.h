// The small picture of a library entry, in the resource file of the entry's name.
//
// Its alpha is that of older versions: 0 where something is drawn, 255 around it. Pictures of lights and cameras show
// the whole view, background included.
#pragma once

#include <string>

#include "macshim/quickdraw/quickdraw.h"

constexpr int kPreviewSize = 91;  // width and height

// What the view of the open scene shows. A close-up shows only what the entry keeps and fills the picture with it.
// Nothing is kept when there is no selected object, and so no scene. False when the file can't be written; the host's
// last error tells why.
bool WritePreviewPicture(const std::string& entryPath, bool closeUp = false);

// For the caller to keep and to dispose of. An entry without a picture has the one of the program that says so.
PicHandle ReadPreviewPicture(const std::string& entryPath);
