#include "macshim/quickdraw/text.h"

#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/copy_bits.h"
#include "macshim/quickdraw/fonts.h"
#include "macshim/quickdraw/lines.h"
#include "macshim/quickdraw/offscreen_drawing.h"
#include "macshim/quickdraw/picture_recording.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/ports.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/regions.h"
#include "macshim/quickdraw/shapes.h"
#include "macshim/session.h"
#include "macshim/utilities/text_conversion.h"

namespace {

constexpr uint8_t kCheckMarkCharacter = 18;

struct ExtendedMode {
    bool on = false, onDevice = false;
    const Fixed* widths = nullptr;
    int16_t* positions = nullptr;
} extended, savedExtended;

// Text as it is drawn: characters of the host and, where widths do not come from the font, each one's advance.
struct Run {
    std::string text;
    std::vector<int> advances;
    int width = 0, spaces = 0;
    bool isCheckMark = false;
};

Run MeasureRun(const void* text, int count) {
    RealizePortFont();
    const auto* characters = static_cast<const uint8_t*>(text);
    const GrafPort& port = *current.port;
    Run run;
    if (count == 1 && characters[0] == kCheckMarkCharacter && windowHooks.checkMark) {
        host::BITMAP mark;
        host::GetObject(windowHooks.checkMark, sizeof mark, &mark);
        run.isCheckMark = true;
        run.width = std::min(mark.bmWidth, current.record->textMetrics.tmMaxCharWidth);
        return run;
    }
    if (count == 1 && characters[0] <= 13) return run;

    run.text = TextForFont(text, count);
    run.spaces = textConversion.spaces;
    if (current.record->deviceIndependentText) {
        const PortMapping& mapping = current.record->mapping;
        int64_t carried = 0x8000;  // advances are rounded so that their sum stays right
        int local = 0;
        for (const char drawn : run.text) {
            const int64_t width =
                int64_t{extended.widths[MacFromAnsi(uint8_t(drawn))]} + (drawn == ' ' ? port.spExtra : 0);
            carried += width * mapping.deviceExtent.h / mapping.sourceExtent.h;
            const int advance = int(carried >> 16);
            carried &= 0xFFFF;
            run.advances.push_back(advance);
            run.width += advance;
            if (extended.positions && local < count) extended.positions[local++] = int16_t((width + 0x8000) >> 16);
        }
        return run;
    }

    const int64_t wider = std::clamp<int64_t>(int64_t{port.spExtra} * run.spaces, INT32_MIN, INT32_MAX);
    const int extra = port.spExtra ? ScaleRoundH(Fixed(wider)) : 0;
    host::SetTextJustification(current.dc, extra, run.spaces);
    host::SIZE size;
    host::GetTextExtentPoint32A(current.dc, run.text.data(), int(run.text.size()), &size);
    run.width = size.cx;
    return run;
}

void DrawCheckMark(const Run& run, Point pen) {
    const host::HDC mark = host::CreateCompatibleDC(current.dc);
    host::SelectObject(mark, windowHooks.checkMark);
    host::BITMAP size;
    host::GetObject(windowHooks.checkMark, sizeof size, &size);
    const host::TEXTMETRICA& metrics = current.record->textMetrics;
    host::BitBlt(current.dc, pen.h, pen.v - metrics.tmAscent + 1, run.width, std::min(size.bmHeight, metrics.tmHeight),
                 mark, 0, 0, host::SRCAND);
    host::DeleteDC(mark);
}

void PrepareTextColours() {
    RGBColor ink = DrawnForeground();
    const RGBColor paper = DrawnBackground();
    if (current.port->txMode == grayishTextOr) {  // what cannot be chosen now
        const auto middle = [](int a, int b) { return uint16_t((a + b) / 2); };
        ink = {middle(ink.red, paper.red), middle(ink.green, paper.green), middle(ink.blue, paper.blue)};
        if (current.record->depth == 1) ink = MonoReduce(ink);
    }
    host::SetTextColor(current.dc, RGBToColorRef(ink));
    host::SetBkColor(current.dc, RGBToColorRef(paper));
    host::SetBkMode(current.dc, host::TRANSPARENT);
}

void Output(const Run& run) {
    const Point pen = current.record->devicePen;
    PrepareTextColours();
    if (run.isCheckMark) return DrawCheckMark(run, pen);
    host::ExtTextOutA(current.dc, pen.h, pen.v, 0, nullptr, run.text.data(), host::UINT(run.text.size()),
                      run.advances.empty() ? nullptr : run.advances.data());
}

// The letters as a shape, combined with what is there.
void MixRun(const Run& run, int mode) {
    const host::TEXTMETRICA& metrics = current.record->textMetrics;
    const Point pen = current.record->devicePen;
    const int margin = metrics.tmHeight;  // slanted letters lean out of their box
    const Rect box = {int16_t(pen.v - margin), int16_t(pen.h - margin), int16_t(pen.v + margin),
                      int16_t(pen.h + run.width + margin)};
    const int rowBytes = (Width(box) + 15) / 16 * 2;
    std::vector<char> rows(size_t(rowBytes) * size_t(Height(box)));
    const BitMap bits = {rows.data(), int16_t(rowBytes), box};
    const host::HDC dc = host::CreatePixelDC({rows.data(), rowBytes, Width(box), Height(box), 1, {0xFFFFFF, 0x000000}});
    host::SetWindowOrgEx(dc, box.left, box.top);
    host::SetTextAlign(dc, host::TA_BASELINE);
    host::SetBkMode(dc, host::TRANSPARENT);
    host::SelectObject(dc, current.record->font);
    host::ExtTextOutA(dc, pen.h, pen.v, 0, nullptr, run.text.data(), host::UINT(run.text.size()),
                      run.advances.empty() ? nullptr : run.advances.data());
    host::DeleteDC(dc);

    const RgnHandle letters = NewRgn();
    if (BitMapToRegion(letters, &bits) == noErr) {
        const HostRegion area(HostRegionOf(letters));
        const host::HBRUSH ink = host::CreateSolidBrush(RGBToColorRef(DrawnForeground()));
        MixBrushIntoPort(area.get(), ink, mode);
        host::DeleteObject(ink);
    }
    DisposeRgn(letters);
}

void DrawRun(const Run& run) {
    const int mode = current.port->txMode;
    const bool isInk = mode == srcOr || mode == patOr || mode == grayishTextOr || mode == transparent;
    if (isInk || run.isCheckMark) return Output(run);
    if (IsMixingMode(mode)) return MixRun(run, mode);

    const host::TEXTMETRICA& metrics = current.record->textMetrics;
    const Point pen = current.record->devicePen;
    const host::RECT box =
        MapRectToLocal({pen.h - 1, pen.v - metrics.tmAscent, pen.h + run.width + 1, pen.v + metrics.tmDescent});
    const Rect local = ToRect(box);
    if (mode == srcCopy || mode == patCopy) {
        const Rect exact = {local.top, int16_t(local.left + 1), local.bottom, int16_t(local.right - 1)};
        EraseRect(&exact);
        return Output(run);
    }
    // Other modes combine the finished picture of the text with what is there; a bracket cannot stand in another.
    if (!MSH_BeginOffScreen(true, &local)) return Output(run);
    host::SetTextAlign(current.dc, host::TA_BASELINE);
    RealizePortFont();
    Output(run);
    MSH_EndOffScreen(true, false, int16_t(mode));
}

// The pen goes on by the width, along a turned line, too.
void AdvancePen(int width) {
    Point& pen = current.record->devicePen;
    switch (current.record->mapping.rotation) {
        case 90: pen.v = int16_t(pen.v + width); break;
        case 180: pen.h = int16_t(pen.h - width); break;
        case 270: pen.v = int16_t(pen.v - width); break;
        default: pen.h = int16_t(pen.h + width);
    }
    const Point after = pen;
    current.port->pnLoc = MapPointToLocal(after);
}

int16_t LocalWidth(int deviceWidth) {
    return current.record->mapping.scaled ? MapSizeToLocal({0, int16_t(deviceWidth)}).h : int16_t(deviceWidth);
}

void DrawTextRun(int16_t count, const void* text, Point numer, Point denom) {
    const GrafPtr port = current.port;
    if (port->grafProcs && port->grafProcs->textProc && port->grafProcs->textProc != StdText) {
        return port->grafProcs->textProc(count, text, numer, denom);
    }
    if (count <= 0) return;
    constexpr int16_t kMostInPictures = 255;
    for (; port->picSave && count > kMostInPictures; count -= kMostInPictures) {
        DrawTextRun(kMostInPictures, text, numer, denom);
        text = static_cast<const char*>(text) + kMostInPictures;
    }
    const int16_t size = port->txSize;
    const bool scales = numer != denom && denom.v != 0;
    if (scales) TextSize(int16_t(size * numer.v / denom.v));
    picture::RecordText(count, text, numer, denom);
    if (CanDraw() || port->picSave) {
        const Run run = MeasureRun(text, count);
        if (CanDraw() && (run.isCheckMark || !run.text.empty())) DrawRun(run);
        AdvancePen(run.width);
    }
    if (scales) TextSize(size);
}

template <typename Value>
void SetTextField(Value GrafPort::*field, Value value) {
    if (std::exchange(current.port->*field, value) != value) current.record->textDirty = true;
}

}  // namespace

// ---- State ---------------------------------------------------------------------------------------------------------

void TextFont(int16_t font) {
    SetTextField(&GrafPort::txFont, font);
}
void TextFace(Style face) {
    SetTextField(&GrafPort::txFace, face);
}
void TextSize(int16_t size) {
    SetTextField(&GrafPort::txSize, int16_t(size ? size : 12));
}
void TextMode(int16_t mode) {
    current.port->txMode = mode;
}
void SpaceExtra(Fixed extra) {
    current.port->spExtra = extra;
}
void CharExtra(Fixed) {}

// ---- Drawing -------------------------------------------------------------------------------------------------------

void DrawText(const void* text, int16_t first, int16_t count) {
    DrawTextRun(count, static_cast<const uint8_t*>(text) + first, {1, 1}, {1, 1});
    MarkDrawn();
}

void DrawChar(int16_t character) {
    const uint8_t text = uint8_t(character);
    DrawText(&text, 0, 1);
}

void DrawString(ConstStringPtr string) {
    DrawText(string, 1, string[0]);
}

void StdText(int16_t count, const void* text, Point numer, Point denom) {
    const StandardProcedure scope(&QDProcs::textProc);
    DrawTextRun(count, text, numer, denom);
}

// ---- Measuring -----------------------------------------------------------------------------------------------------

void GetFontInfo(FontInfo* info) {
    RealizePortFont();
    const host::TEXTMETRICA& metrics = current.record->textMetrics;
    const intptr_t flags = librarySettings[kSettingFontInfoFlags];
    const intptr_t adjust = current.record->deviceIndependentText ? flags >> 8 : flags;
    int ascent = metrics.tmAscent, leading = 0;
    if (adjust & 0x01) ascent += metrics.tmInternalLeading;
    if (adjust & 0x02) ascent += metrics.tmExternalLeading;
    if (adjust & 0x04) ascent -= metrics.tmInternalLeading;
    if (adjust & 0x08) ascent -= metrics.tmExternalLeading + (ascent >= 8 ? 2 : 1);
    if (adjust & 0x10) leading = metrics.tmInternalLeading;
    if (adjust & 0x20) leading += metrics.tmExternalLeading;
    if (adjust & 0x40) leading -= metrics.tmInternalLeading;
    if (adjust & 0x80) leading -= metrics.tmExternalLeading;
    *info = {int16_t(ascent), int16_t(metrics.tmDescent), int16_t(metrics.tmMaxCharWidth), int16_t(leading)};
    if (!current.record->mapping.scaled) return;
    for (int16_t* height : {&info->ascent, &info->descent, &info->leading}) *height = MapSizeToLocal({*height, 0}).v;
    info->widMax = LocalWidth(info->widMax);
}

int16_t StdTxMeas(int16_t count, const void* text, Point*, Point*, FontInfo* info) {
    if (info) GetFontInfo(info);
    return count > 0 ? LocalWidth(MeasureRun(text, count).width) : int16_t(0);
}

int16_t TextWidth(const void* text, int16_t first, int16_t count) {
    const QDProcsPtr procs = current.port->grafProcs;
    const auto measure = procs && procs->txMeasProc ? procs->txMeasProc : StdTxMeas;
    Point numer = {1, 1}, denom = {1, 1};
    FontInfo info;
    GetFontInfo(&info);
    return measure(count, static_cast<const uint8_t*>(text) + first, &numer, &denom, &info);
}

int16_t CharWidth(int16_t character) {
    const uint8_t text = uint8_t(character);
    return TextWidth(&text, 0, 1);
}

int16_t StringWidth(ConstStringPtr string) {
    return TextWidth(string, 1, string[0]);
}

void MeasureText(int16_t count, const void* text, int16_t* places) {
    places[0] = 0;
    for (int i = 0; i < count; ++i) {
        places[i + 1] =
            int16_t(places[i] + StdTxMeas(1, static_cast<const uint8_t*>(text) + i, nullptr, nullptr, nullptr));
    }
}

PortRecord* MSH_ExtDrawText(uint16_t mode, const Fixed* widths, int16_t* positions) {
    constexpr uint16_t kKeep = 0x8000;
    PortRecord& record = *current.record;
    if (mode == kKeep) {
        extended = savedExtended;
    } else {
        if (mode & kKeep) savedExtended = extended;
        const int kind = mode & 0x7FFF;
        extended = {kind != 0, kind == 2, widths, positions};
    }
    record.deviceIndependentText = extended.on, record.measureOnDevice = extended.onDevice;
    if (extended.on && !extended.widths) extended.widths = PortWidthTable().widths;
    return extended.on ? &record : nullptr;
}
