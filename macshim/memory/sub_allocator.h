// Small blocks carved out of larger ones, for programs that make many of them. Each block has tags that tell damage: a
// call on a damaged block changes nothing.
#pragma once

#include "macshim/toolbox_types.h"

void* SubBlockAlloc(Size length);                 // zero-filled, aligned to 16 bytes; null when memory is short
void* SubBlockRealloc(void* block, Size length);  // new bytes are 0; null leaves the old block as it was
bool ResizeSubBlock(void* block, Size length);    // where it stands, or not at all
void SubBlockFree(void* block);
Size SubBlockSize(const void* block);  // as asked for
// Checks every tag, of the segment used last or of all. Only done with the library's debug option; damage is reported
// to the application's frame window.
bool ValidateHeaps(bool all);
void ReleaseAllSegments();
bool ReportDamage(const void* where);  // always false
bool IsSubBlock(const void* block);    // of this allocator, not one of NewPtr's own
