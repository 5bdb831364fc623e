// Movies of the animation: an AVI file, or an image for each frame.
#pragma once

class TUIDoc;

void AskAndMakeMovie(TUIDoc& document);
