// Whether the user wants a long computation to stop.
#pragma once

// Asks the program; where it has no answer, Escape, Command-period and Command-backquote in the queue of events count.
bool UserCancelled();
// The same for a loop that tells how far it is. Of a loop over frames the user sees that it goes on, and can end it.
bool GoesOn(int done, int total);
// The second half of it: takes the keys out of the queue when one of them counts.
bool CancelKeyWaits();
