// Libraries that only older systems have: the kernel that tells how full its heaps are, the one with the owner's name,
// and the one that draws controls in three dimensions.
#pragma once

namespace host {

// Heaps of 1000 bytes with so many free.
void PlugOldKernel(int freeForDrawing, int freeForWindows, const char* ownerName);
void UnplugOldKernel();

struct ThreeDCalls {
    int registered = 0, subclassed = 0, unregistered = 0;
};
ThreeDCalls& PlugThreeDLibrary();
void UnplugThreeDLibrary();

}  // namespace host
