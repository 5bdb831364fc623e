// "wing.dll" of the oldest systems: six calls for bitmaps of 256 colours, the top row first.
#pragma once

namespace host {

struct WinGCounts {
    int contexts = 0, bitmaps = 0, colours = 0, copies = 0;
};
WinGCounts& PlugWinG();
void UnplugWinG();

}  // namespace host
