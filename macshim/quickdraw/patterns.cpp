#include "macshim/quickdraw/patterns.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/copy_bits.h"
#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/session.h"
#include "platform/ui.h"

namespace {

enum PatternType { kOldPattern, kFullColour, kOneColour };

PixPatHandle& PixelPatternOf(GrafPtr port, PatternSelector selector) {
    return selector == PatternSelector::Pen          ? port->pnPixPat
           : selector == PatternSelector::Background ? port->bkPixPat
                                                     : port->fillPixPat;
}

PixPatHandle& OwnPatternOf(PortRecord& record, PatternSelector selector) {
    return selector == PatternSelector::Pen          ? record.ownPnPixPat
           : selector == PatternSelector::Background ? record.ownBkPixPat
                                                     : record.ownFillPixPat;
}

Pattern& PlainPatternOf(GrafPtr port, PatternSelector selector) {
    return selector == PatternSelector::Pen          ? port->pnPat
           : selector == PatternSelector::Background ? port->bkPat
                                                     : port->fillPat;
}

// The pixel pattern of a colour port, null for a plain one.
PixPat* PixelPattern(PatternSelector selector) {
    if (!IsColorPort(current.port)) return nullptr;
    const PixPatHandle pattern = PixelPatternOf(current.port, selector);
    return HasRecord(pattern) ? *pattern : nullptr;
}

const Pattern& TwoColourPattern(PatternSelector selector) {
    const PixPat* pixels = PixelPattern(selector);
    return pixels ? pixels->pat1Data : PlainPatternOf(current.port, selector);
}

host::HBRUSH SolidBrush(const RGBColor& colour) {
    PortRecord& record = *current.record;
    if (!record.solidBrush || record.solidColour != colour) {
        host::DeleteObject(std::exchange(record.solidBrush, host::CreateSolidBrush(RGBToColorRef(colour))));
        record.solidColour = colour;
    }
    return record.solidBrush;
}

host::HBRUSH TwoColourBrush(const Pattern& pattern) {
    PortRecord& record = *current.record;
    if (!record.patternBrush || !(record.brushPattern == pattern)) {
        const host::HBITMAP bits = PatternBitmap(pattern);
        host::DeleteObject(std::exchange(record.patternBrush, host::CreatePatternBrush(bits)));
        host::DeleteObject(bits);
        record.brushPattern = pattern;
    }
    return record.patternBrush;
}

// A full-colour pattern keeps its brush until it is changed.
host::HBRUSH ColourBrush(PixPat& pattern) {
    if (pattern.patXValid != -1 && pattern.patBrush) return pattern.patBrush;
    InvalidatePixPatBrush(&pattern);
    if (!HasRecord(pattern.patMap) || !pattern.patData) return nullptr;
    const PixMap& map = **pattern.patMap;
    const int width = Width(map.bounds), height = Height(map.bounds), rowBytes = RowBytesOf(map);
    if (width <= 0 || height <= 0 || GetHandleSize(pattern.patData) < rowBytes * height ||
        rowBytes * 8 < width * map.pixelSize) {
        return nullptr;
    }
    std::vector<uint8_t> packed(sizeof(host::BITMAPINFOHEADER) + size_t(width) * size_t(height) * 4);
    const host::BITMAPINFOHEADER header{.biWidth = width, .biHeight = -height, .biBitCount = 32};
    std::memcpy(packed.data(), &header, sizeof header);
    const host::HDC from = host::CreatePixelDC(
        {*pattern.patData, rowBytes, width, height, map.pixelSize, ColoursOf(map.pmTable, map.pixelSize)});
    const host::HDC to = host::CreateDCA("DIB", nullptr, nullptr, packed.data());
    host::BitBlt(to, 0, 0, width, height, from, 0, 0, host::SRCCOPY);
    host::DeleteDC(from), host::DeleteDC(to);
    pattern.patBrush = host::CreateDIBPatternBrush(packed.data(), host::DIB_RGB_COLORS);
    pattern.patXValid = 0;
    return pattern.patBrush;
}

// ---- Printers with one ink -----------------------------------------------------------------------------------------

// Greys from black to white as dots, a byte for each of eight rows, the top one highest; 1 is black.
constexpr uint64_t kGreys[] = {
    0xFFFFFFFFFFFFFFFF, 0xFFFFFF77FFFFFF77, 0xFFDDFF77FFDDFF77, 0xFFDDFF55FFDDFF55, 0xFF55FF55FF55FF55,
    0xFF55BB55FF55BB55, 0xEE55BB55EE55BB55, 0xEE55AA55EE55AA55, 0xAA55AA55AA55AA55, 0xAA55AA51AA55AA15,
    0xAA55AA11AA55AA11, 0xAA54AA11AA45AA11, 0xAA44AA11AA44AA11, 0xAA40AA11AA04AA11, 0xAA00AA11AA00AA11,
    0xAA00AA10AA00AA01, 0xAA00AA00AA00AA00, 0xAA00A200AA002A00, 0xAA002200AA002200, 0xA80022008A002200,
    0x8800220088002200, 0x8800200088000200, 0x8800000088000000, 0x8000000008000000, 0x0000000000000000};

uint64_t GreyOf(const RGBColor& colour) {
    const int brightness = 30 * (colour.red >> 8) + 59 * (colour.green >> 8) + 11 * (colour.blue >> 8);
    return kGreys[host::MulDiv(brightness, std::size(kGreys) - 1, 25500)];
}

// Both colours of the pattern become greys.
host::HBRUSH OneInkBrush(PatternSelector selector) {
    const PixPat* pixels = PixelPattern(selector);
    const bool isOneColour = pixels && pixels->patType == kOneColour;
    const uint64_t ink = GreyOf(isOneColour ? pixels->patForeColor : current.port->rgbFgColor);
    const uint64_t paper = GreyOf(current.port->rgbBkColor);
    uint64_t bits;
    std::memcpy(&bits, TwoColourPattern(selector).pat, sizeof bits);
    bits = __builtin_bswap64(bits);
    bits = __builtin_bswap64((paper & ~bits) | (ink & bits));
    Pattern mixed;
    std::memcpy(mixed.pat, &bits, sizeof bits);
    host::SetTextColor(current.dc, host::RGB(0, 0, 0));
    host::SetBkColor(current.dc, host::RGB(255, 255, 255));
    return TwoColourBrush(mixed);
}

}  // namespace

bool IsDot(const RGBColor& colour, int x, int y) {
    return GreyOf(colour) >> (63 - (y & 7) * 8 - (x & 7)) & 1;
}

host::HBITMAP PatternBitmap(const Pattern& pattern) {
    uint8_t rows[16] = {};  // 1 bits draw the background colour
    for (int i = 0; i < 8; ++i) rows[2 * i] = uint8_t(~pattern.pat[i]);
    return host::CreateBitmap(8, 8, 1, 1, rows);
}

Ink InkOfPattern(PatternSelector selector) {
    const PixPat* pixels = PixelPattern(selector);
    if (pixels && pixels->patType == kOneColour) return {true, pixels->patForeColor};
    if (pixels && pixels->patType == kFullColour) return {false, DrawnForeground()};
    const Pattern& pattern = TwoColourPattern(selector);
    if (pattern == kWhitePattern) return {true, DrawnBackground()};
    return {pattern == kBlackPattern, DrawnForeground()};
}

host::HBRUSH RealizeBrush(PatternSelector selector) {
    const Ink ink = InkOfPattern(selector);
    PixPat* pixels = PixelPattern(selector);
    host::HBRUSH brush = nullptr;
    if (HasOneInk(current.dc)) {
        brush = OneInkBrush(selector);
    } else {
        if (pixels && pixels->patType == kFullColour) brush = ColourBrush(*pixels);
        if (!brush) brush = ink.solid ? SolidBrush(ink.colour) : TwoColourBrush(TwoColourPattern(selector));
        host::SetTextColor(current.dc, RGBToColorRef(DrawnForeground()));
        host::SetBkColor(current.dc, RGBToColorRef(DrawnBackground()));
    }
    if (current.record->brushAlignment) {
        host::SetBrushOrgEx(current.dc, current.record->brushOrigin.h, current.record->brushOrigin.v);
    }
    SelectGdiObject(current.dc, brush);
    return brush;
}

host::HBRUSH RealizeBrushForLines() {
    const Point pen = current.record->hairline ? Point{1, 1} : DevicePenSize();
    const int thin = printingState.drawingDot;
    if (!HasOneInk(current.dc) || pen.h > thin || pen.v > thin) return RealizeBrush(PatternSelector::Pen);
    const bool isBlack = MonoReduce(InkOfPattern(PatternSelector::Pen).colour) == RGBColor{};
    const host::HGDIOBJ brush = host::GetStockObject(isBlack ? host::BLACK_BRUSH : host::WHITE_BRUSH);
    SelectGdiObject(current.dc, brush);
    return static_cast<host::HBRUSH>(brush);
}

PatternSelector PatternForVerb(GrafVerb verb) {
    return verb == kErase ? PatternSelector::Background : verb == kFill ? PatternSelector::Fill : PatternSelector::Pen;
}

bool PenPatIsPatterned() {
    return librarySettings[kSettingOutlinePatternedPens] && !InkOfPattern(PatternSelector::Pen).solid;
}

void ReleaseBrush() {
    SelectGdiObject(current.dc, host::GetStockObject(host::BLACK_BRUSH));
}

void DropPortBrushes() {
    ReleaseBrush();
    if (!IsColorPort(current.port)) return;
    for (const PatternSelector selector : {PatternSelector::Background, PatternSelector::Pen, PatternSelector::Fill}) {
        if (PixPat* pattern = PixelPattern(selector)) InvalidatePixPatBrush(pattern);
    }
}

void InvalidatePixPatBrush(PixPat* pattern) {
    pattern->patXValid = -1;
    host::DeleteObject(std::exchange(pattern->patBrush, nullptr));
}

// ---- Setting patterns ----------------------------------------------------------------------------------------------

bool SetPatternOfKind(PatternSelector kind, const Pattern& pattern) {
    if (!IsColorPort(current.port)) {
        Pattern& field = PlainPatternOf(current.port, kind);
        return !(std::exchange(field, pattern) == pattern);
    }
    PixPatHandle& field = PixelPatternOf(current.port, kind);
    if (!HasRecord(field) || (*field)->patType != kOldPattern) {
        // An application's pattern stays as it is; the port's own one takes its place.
        PixPatHandle& own = OwnPatternOf(*current.record, kind);
        if (!own) own = NewPixPat();
        if (!own) return false;
        field = own;
        (*own)->patType = kOldPattern;
    } else if ((*field)->pat1Data == pattern) {
        return false;
    }
    (*field)->pat1Data = pattern;
    InvalidatePixPatBrush(*field);
    return true;
}

void PenPat(const Pattern* pattern) {
    SetPatternOfKind(PatternSelector::Pen, *pattern);
}
void BackPat(const Pattern* pattern) {
    SetPatternOfKind(PatternSelector::Background, *pattern);
}
void SetFillPat(const Pattern* pattern) {
    SetPatternOfKind(PatternSelector::Fill, *pattern);
}

namespace {

void InstallPixPat(PatternSelector selector, PixPatHandle pattern) {
    if (!IsColorPort(current.port)) return;
    PixPatHandle& field = PixelPatternOf(current.port, selector);
    PixPatHandle& own = OwnPatternOf(*current.record, selector);
    if (field != pattern && field && field == own) DisposePixPat(std::exchange(own, nullptr));
    field = pattern;
}

}  // namespace

void PenPixPat(PixPatHandle pattern) {
    InstallPixPat(PatternSelector::Pen, pattern);
}
void BackPixPat(PixPatHandle pattern) {
    InstallPixPat(PatternSelector::Background, pattern);
}
void SetFillPixPat(PixPatHandle pattern) {
    if (IsColorPort(current.port)) current.port->fillPixPat = pattern;
}

void MakeRGBPat(PixPatHandle pattern, const RGBColor* colour) {
    InvalidatePixPatBrush(*pattern);
    (*pattern)->patType = kOneColour;
    (*pattern)->pat1Data = kBlackPattern;
    (*pattern)->patForeColor = *colour;
}

// ---- Where patterns begin ------------------------------------------------------------------------------------------

void MSH_BrushAlign(int16_t on) {
    int16_t& nesting = current.record->brushAlignment;
    nesting = int16_t(on < 0 ? 0 : on ? nesting + 1 : nesting - 1);
    AlignBrushOrigin();
}

void AlignBrushOrigin() {
    const PortRecord& record = *current.record;
    host::POINT corner = {current.port->portRect.left, current.port->portRect.top};
    if (record.offscreen) {
        corner.x -= record.offscreenShift.h, corner.y -= record.offscreenShift.v;
    } else if (record.window && !librarySettings[kSettingWindowBrushOrigins]) {
        host::ClientToScreen(record.window, &corner);
    }
    current.record->brushOrigin = {int16_t(-corner.y & 7), int16_t(-corner.x & 7)};
    if (!record.brushAlignment) host::SetBrushOrgEx(current.dc, 0, 0);
}
