#include "macshim/toolboxui/internal.h"
#include "macshim/utilities/text_conversion.h"

void CopyText(std::string_view text, StringPtr string) {
    const size_t length = std::min<size_t>(text.size(), 255);
    std::memmove(string + 1, text.data(), length);
    string[0] = uint8_t(length);
}

std::string WindowsText(std::string_view macText) {
    std::string text(macText);
    for (char& c : text) c = char(AnsiFromMac(uint8_t(c)));
    return text;
}

std::string MacText(std::string_view windowsText) {
    std::string text(windowsText);
    for (char& c : text) c = char(MacFromAnsi(uint8_t(c)));
    return text;
}

host::HDC PortContext() {
    return MSH_GetCurrentDC();
}
host::RECT OnDevice(const Rect& local) {
    return MapRectToDevice(ToRECT(local));
}

Point ToGlobal(Point local) {
    LocalToGlobal(&local);
    return local;
}

Rect ToGlobal(const Rect& local) {
    const Point a = ToGlobal(Point{local.top, local.left}), b = ToGlobal(Point{local.bottom, local.right});
    return {a.v, a.h, b.v, b.h};
}
