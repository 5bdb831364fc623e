// A default printer of another kind than the one that writes PDF files: it understands PostScript, has faces of its own
// and wants its pages in bands.
#pragma once

#include <string>
#include <vector>

#include "platform/printers.h"

namespace host {

struct StandInPrinter {
    bool takesPostScript = true;
    int scaling = 0;          // dots of drawings are 2^scaling dots of text wide
    std::vector<RECT> bands;  // of each page; none: pages come whole
    size_t nextBand = 0;
    std::string received;  // what was passed through
};
StandInPrinter& PlugStandInPrinter(int colours = 1 << 24);
void UnplugStandInPrinter();

// Faces of fixed sizes, of the screen or of the printer only.
void AddRasterFace(const std::string& name, std::vector<int> sizes, bool isPrinters = false);
void RemoveRasterFaces();

}  // namespace host
