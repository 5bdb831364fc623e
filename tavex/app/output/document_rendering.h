// Final images of the document, beside the Render commands and their dialogs: the redraw that makes the image.
#pragma once

class CGWorldBuffer;
class TUIDoc;

// In place of the ordinary redraw while gCustomRendered is set: images, shadows, then the image itself.
void DrawFinalImage(TUIDoc& document);

// The scene as it stands, as large as the buffer, which needs a render context: a frame of a movie, a page.
enum class PictureStyle { AsDisplayed, SmoothEdges, FullRender, Sketch };
bool DrawPicture(TUIDoc& document, CGWorldBuffer& buffer, PictureStyle style);  // false: cancelled, or no memory

// What the view shows, for others to keep: without the marks of the pointer and of what is selected. Only a finished
// image is as it is; anything else is drawn once more, into the given buffer. Null when memory does not suffice for
// that: the user knows.
CGWorldBuffer* PictureOfView(TUIDoc& document, CGWorldBuffer& own);

// Fills what the engine needs for final images in gServices. At the start of the program.
void ConnectRendering();
