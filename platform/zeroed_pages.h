// Memory for a large array that is mostly left at zero: each page is taken only when something is written to it.
#pragma once

#include <cstddef>

namespace host {

void* NewZeroedPages(size_t bytes);  // null when there is no memory
void FreeZeroedPages(void* pages, size_t bytes);

}  // namespace host
