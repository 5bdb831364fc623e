// The scene drawn with brush strokes, in the style that the document keeps.
#pragma once

class CGWorldBuffer;
class TUIDoc;

// As large as the buffer. What stands over the document shows how far it is. False when the user has stopped it.
bool DrawSketch(TUIDoc& document, CGWorldBuffer& buffer);

void FollowInSketchDesigner(TUIDoc& document);  // what has changed in the scene
