// Other printers than the one that writes PDF files, and the faces of fixed sizes that they and old screens have.
#pragma once

#include <string>

#include "platform/gdi.h"

namespace host {

// The printer that documents go to when nobody chooses one.
struct PrinterKind {
    std::string driver = "PDF", device = "PDF file";
    bool hasOwnFonts = false;  // besides those of the screen
    int colours = 1 << 24;
};
PrinterKind DefaultPrinter();

// Questions to a printer's driver and commands for it. 0: it does not know them, like the one that writes PDF files.
enum PrinterEscape {
    NEXTBAND = 3,           // out: a RECT, the part of the page to draw now; empty after the last one
    QUERYESCSUPPORT = 8,    // in: an escape as int
    GETSCALINGFACTOR = 14,  // out: a POINT, how often the size of a dot doubles for drawings
    GETTECHNOLOGY = 20,     // out: a text, "PostScript" for one
    PASSTHROUGH = 4115,     // in: a 16-bit length and so many bytes for the printer itself
};
int Escape(HDC dc, PrinterEscape escape, int size, const void* in, void* out);

// Kinds of faces that EnumFontFamiliesA tells, besides TRUETYPE_FONTTYPE.
enum { RASTER_FONTTYPE = 1, DEVICE_FONTTYPE = 2 };

}  // namespace host
