// What Undo does not know ends the step before: a change of the scene that no step and no task covers can't be taken
// back, and Undo must not take back what was done earlier in its place.
#pragma once

#include "tavex/app/document/tui_doc.h"
#include "tavex/scene/globals.h"

extern bool gHasUnknownChange;  // since the last step

// While a file is written, parts may be posed in passing: afterwards there is no more to save, and nothing that Undo
// would have to know.
class PosedInPassing {
  public:
    explicit PosedInPassing(TUIDoc& document) : dirty(document.dirty, document.dirty) {}

  private:
    const Restoring<bool> dirty, unknownChange{gHasUnknownChange, gHasUnknownChange};
};
