// What Undo does not know ends the step before: a change of the scene that no step and no task covers can't be taken
// back, and Undo must not take back what was done earlier in its place.
#pragma once

extern bool gHasUnknownChange;  // since the last step
