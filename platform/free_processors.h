// For work that is worth sharing only where others would do it at once.
#pragma once

namespace host {

// The processors that stand idle at this moment, and the one that this thread runs on.
int FreeProcessorCount();

}  // namespace host
