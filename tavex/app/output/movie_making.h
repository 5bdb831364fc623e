// Movies of the animation: an AVI file, or an image for each frame.
#pragma once

class TUIDoc;

void AskAndMakeMovie(TUIDoc& document);
void PlayMovieFile();  // one that the user chooses, with the system's player
