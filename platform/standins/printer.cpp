#include "platform/standins/printer.h"

#include <cstring>

#include "platform/gdi/font.h"
#include "platform/gdi/print.h"

namespace host {
namespace {

StandInPrinter printer;

template <typename T>
int Answer(void* out, const T& value) {
    std::memcpy(out, &value, sizeof value);
    return 1;
}

int Answer(PrinterEscape escape, int size, const void* in, void* out) {
    switch (escape) {
        case QUERYESCSUPPORT: {
            int asked = 0;
            std::memcpy(&asked, in, sizeof asked);
            return asked == PASSTHROUGH ? printer.takesPostScript : asked == NEXTBAND ? !printer.bands.empty() : 1;
        }
        case GETTECHNOLOGY: return Answer(out, printer.takesPostScript ? "PostScript" : "Ink       ");
        case GETSCALINGFACTOR: return Answer(out, POINT{printer.scaling, printer.scaling});
        case NEXTBAND:
            if (printer.nextBand < printer.bands.size()) return Answer(out, printer.bands[printer.nextBand++]);
            printer.nextBand = 0;
            return Answer(out, RECT{});
        case PASSTHROUGH: {
            if (!printer.takesPostScript) return 0;
            uint16_t length = 0;
            std::memcpy(&length, in, sizeof length);
            if (size < int(sizeof length) + length) return -1;
            printer.received.append(static_cast<const char*>(in) + sizeof length, length);
            return length;
        }
    }
    return 0;
}

}  // namespace

StandInPrinter& PlugStandInPrinter(int colours) {
    printer = {};
    PlugPrinter({"STANDIN", "Stand-in on LPT1:", true, colours}, Answer);
    return printer;
}

void UnplugStandInPrinter() {
    PlugPrinter({}, nullptr);
}

void AddRasterFace(const std::string& name, std::vector<int> sizes, bool isPrinters) {
    deviceFaces.push_back({name, RASTER_FONTTYPE, std::move(sizes), isPrinters});
}

void RemoveRasterFaces() {
    deviceFaces.clear();
}

}  // namespace host
