// Keeps the program alive during long work.
#pragma once

// So many steps of the event loop; a single one does not wait when there is nothing to do.
void PumpEvents(int count);

// While it is above 0 somebody works on the document in the middle of an event: it can't be closed.
extern int gPumping;
