// Whether the user wants a long computation to stop.
#pragma once

// Asks the program; where it has no answer, Escape, Command-period and Command-backquote in the queue of events count.
bool UserCancelled();
// The second half of it: takes the keys out of the queue when one of them counts.
bool CancelKeyWaits();
