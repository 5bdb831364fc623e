#include <array>

#include "platform/gdi/context.h"

namespace host {

HPALETTE CreatePalette(const LOGPALETTE* source) {
    if (!source || source->palNumEntries == 0) return nullptr;
    auto* palette = new Palette;
    palette->entries.assign(source->palPalEntry, source->palPalEntry + source->palNumEntries);
    return palette;
}

UINT GetPaletteEntries(HPALETTE handle, UINT first, UINT count, PALETTEENTRY* entries) {
    const Palette* palette = ObjectBehind<Palette>(handle);
    if (!palette) return 0;
    const auto& known = palette->entries;
    if (!entries) return UINT(known.size());
    if (first >= known.size()) return 0;
    count = std::min(count, UINT(known.size()) - first);
    std::copy_n(known.begin() + first, count, entries);
    return count;
}

UINT SetPaletteEntries(HPALETTE handle, UINT first, UINT count, const PALETTEENTRY* entries) {
    Palette* palette = ObjectBehind<Palette>(handle);
    if (!palette || palette->stock || !entries || first >= palette->entries.size()) return 0;
    count = std::min(count, UINT(palette->entries.size()) - first);
    std::copy_n(entries, count, palette->entries.begin() + first);
    return count;
}

BOOL AnimatePalette(HPALETTE palette, UINT first, UINT count, const PALETTEENTRY* entries) {
    return SetPaletteEntries(palette, first, count, entries) != 0;
}

BOOL ResizePalette(HPALETTE handle, UINT count) {
    Palette* palette = ObjectBehind<Palette>(handle);
    if (!palette || palette->stock || count == 0 || count > 1024) return 0;
    palette->entries.resize(count);
    return 1;
}

HPALETTE SelectPalette(HDC dc, HPALETTE handle, BOOL) {
    Palette* palette = ObjectBehind<Palette>(handle);
    if (!dc || !palette) return nullptr;
    HPALETTE before = dc->state.palette.get();
    dc->state.palette = Use<Palette>(palette);
    return before;
}

// ---- A screen's own palette ----------------------------------------------------------------------------------------

// The colours at both ends belong to the system, all between them to who realizes a palette.
UINT RealizePalette(HDC dc) {
    std::vector<PALETTEENTRY>& system = TheScreen().palette;
    if (!dc || system.empty()) return 0;
    const auto sameColour = [](const PALETTEENTRY& a, const PALETTEENTRY& b) {
        return a.peRed == b.peRed && a.peGreen == b.peGreen && a.peBlue == b.peBlue;
    };
    const size_t kept = TheScreen().keepsStaticColours ? 10 : 1, end = system.size() - kept;
    size_t next = kept;
    UINT changed = 0;
    for (const PALETTEENTRY& wanted : dc->state.palette->entries) {
        if (next == end) break;
        const auto isWanted = [&](const PALETTEENTRY& entry) { return sameColour(entry, wanted); };
        const bool shared = !(wanted.peFlags & PC_RESERVED) &&
                            (std::any_of(system.begin(), system.begin() + ptrdiff_t(next), isWanted) ||
                             std::any_of(system.begin() + ptrdiff_t(end), system.end(), isWanted));
        if (shared) continue;
        changed += !isWanted(system[next]);
        system[next++] = wanted;
    }
    return changed;
}

UINT GetSystemPaletteEntries(HDC, UINT first, UINT count, PALETTEENTRY* entries) {
    const std::vector<PALETTEENTRY>& system = TheScreen().palette;
    if (!entries || first >= system.size()) return UINT(system.size());
    count = std::min(count, UINT(system.size()) - first);
    std::copy_n(system.begin() + first, count, entries);
    return count;
}

UINT SetSystemPaletteUse(HDC, UINT use) {
    ScreenPicture& screen = TheScreen();
    if (screen.palette.empty()) return 0;
    return std::exchange(screen.keepsStaticColours, use == SYSPAL_STATIC) ? SYSPAL_STATIC : SYSPAL_NOSTATIC;
}

}  // namespace host
