// The library that once drew images faster than the system did: "MSVFW32.DLL" with DrawDib.
#pragma once

namespace host {

struct DrawDibCounts {
    int opened = 0, drawn = 0, closed = 0;
};
DrawDibCounts& PlugDrawDib();
void UnplugDrawDib();

}  // namespace host
