#include "macshim/quickdraw/picture_comments.h"

#include "macshim/decimal_arithmetic.h"
#include "macshim/quickdraw/lines.h"
#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/picture_recording.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "platform/printers.h"

namespace {

enum CommentKind : int16_t {
    kTextBegin = 150,
    kTextCenter = 154,
    kSetLineWidth = 182,
    kPostScriptBegin = 190,
    kPostScriptEnd = 191,
    kPostScriptHandle = 192,
    kRotateBegin = 200,
    kRotateEnd = 201,
    kRotateCenter = 202,
    kTextRotation = 501,
    kWideLines = 502,
};

// The numbers in a comment's data, by place and width; the rest are single bytes.
struct Number {
    int16_t kind;
    int place, width;
};
constexpr Number kNumbers[] = {
    {kTextBegin, 2, 2},    {kTextBegin, 8, 4},    {kTextBegin, 12, 2},   {kTextCenter, 0, 4},  {kTextCenter, 4, 4},
    {kSetLineWidth, 0, 2}, {kSetLineWidth, 2, 2}, {kRotateBegin, 0, 2},  {kRotateBegin, 2, 2}, {kRotateBegin, 4, 4},
    {kRotateCenter, 0, 4}, {kRotateCenter, 4, 4}, {kTextRotation, 0, 2}, {kWideLines, 0, 2}};

int textRotation = 0;

template <typename Value>
Value NumberAt(Handle data, int place) {
    Value value{};
    if (data && *data && GetHandleSize(data) >= Size(place + int(sizeof value)))
        std::memcpy(&value, *data + place, sizeof value);
    return value;
}

// ---- Printers that understand PostScript ---------------------------------------------------------------------------

void SendToPrinter(std::string_view code) {
    if (!printingState.takesPostScript) return;
    const auto length = uint16_t(std::min<size_t>(code.size(), UINT16_MAX));
    std::string block(reinterpret_cast<const char*>(&length), sizeof length);
    block.append(code.substr(0, length));
    host::Escape(current.dc, host::PASSTHROUGH, int(block.size()), block.data(), nullptr);
}

std::string NumberText(double number) {
    constexpr decform kSixDigits = {FLOATDECIMAL, 6};
    uint8_t text[256];
    num2str(&kSixDigits, number, text);
    return {reinterpret_cast<const char*>(text + 1), text[0]};
}

// A state of its own for the code of a document, with a transfer function that also works on negatives, and the font
// and scale of the drawing around it.
void BeginPostScript() {
    SendToPrinter("\r\ngsave 30 dict begin\r\n");
    SendToPrinter("/_curtrans systemdict /currenttransfer get def\r\n");
    SendToPrinter("/_settrans systemdict /settransfer get def\r\n");
    SendToPrinter("/catprocs{/proc2 exch cvlit def/proc1 exch cvlit def\r\n");
    SendToPrinter(" /newproc proc1 length proc2 length add array def\r\n");
    SendToPrinter(" newproc 0 proc1 putinterval newproc proc1\r\n");
    SendToPrinter(" length proc2 putinterval newproc cvx} def\r\n");
    SendToPrinter("/Negative 0 _curtrans exec 1 _curtrans exec gt def\r\n");
    SendToPrinter("Negative {/settransfer {{1 exch sub} catprocs _settrans} bind def} if\r\n");

    const double scale = printingState.scalePercent * 0.01;
    const double dots = host::GetDeviceCaps(current.dc, host::LOGPIXELSX) / (scale * 72);
    const std::string across = NumberText(dots), down = NumberText(-1.1 * dots);
    SendToPrinter("currentfont [" + across + " 0 0 " + across + " 0 (M) stringwidth pop " + down +
                  " mul] makefont setfont\r\n");
    if (printingState.scalePercent != 100) {
        SendToPrinter(NumberText(scale) + " " + NumberText(scale) + " scale\r\n");
    }
}

// How the mapping's flips say what the printer was told: it mirrors by itself, and by which angle the page turns.
enum PrinterTurn : uint16_t {
    kMirrorsItself = 0x0800,
    kThreeQuarterTurn = 0x1000,
    kHalfTurn = 0x2000,
    kQuarterTurn = 0x4000,
    kOtherTurn = 0x8000,
};

void TellPrinterToTurn(PortMapping& mapping) {
    if (!printingState.takesPostScript) return;
    if (mapping.flips & 3) {
        const Point device = MapPointToDevice(printingState.rotationCentre);
        host::POINT centre = {device.h, device.v};
        host::LPtoDP(current.dc, &centre, 1);
        char code[128];
        std::snprintf(code, sizeof code, "\r\ngsave\r\n%d %d translate %d %d scale %d %d translate\r\n", centre.x,
                      centre.y, mapping.flips & 1 ? -1 : 1, mapping.flips & 2 ? -1 : 1, -centre.x, -centre.y);
        SendToPrinter(code);
        mapping.flips = kMirrorsItself;
    }
    mapping.flips |= mapping.rotation == 90    ? kQuarterTurn
                     : mapping.rotation == 180 ? kHalfTurn
                     : mapping.rotation == 270 ? kThreeQuarterTurn
                                               : kOtherTurn;
}

// What a printer does with a comment.
void Print(int16_t kind, Handle data) {
    PortRecord& record = *current.record;
    const bool isPostScript = kind >= kPostScriptBegin && kind <= kPostScriptHandle;
    if (isPostScript && !HasOption(kOptionPostScriptComments)) return;
    switch (kind) {
        case kPostScriptBegin: return BeginPostScript();
        case kPostScriptEnd: return SendToPrinter("\r\nend grestore\r\n");
        case kPostScriptHandle:
            if (data && *data) SendToPrinter({*data, size_t(GetHandleSize(data))});
            return;
        case kSetLineWidth: {
            const int numerator = NumberAt<int16_t>(data, 0), denominator = NumberAt<int16_t>(data, 2);
            if (!denominator) return;
            record.lineWidth = Fixed(int64_t(numerator) * 65536 / denominator);
            record.lineWidthSet = record.lineWidth != 0x10000;
            return;
        }
        case kRotateBegin: {
            const PortMapping& mapping = record.mapping;
            record.mapping.rotationCentre = {int16_t(printingState.rotationCentre.v - mapping.sourceOrigin.v),
                                             int16_t(printingState.rotationCentre.h - mapping.sourceOrigin.h)};
            record.mapping.flips = NumberAt<uint16_t>(data, 0);
            record.mapping.rotation = NumberAt<int16_t>(data, 2);
            TellPrinterToTurn(record.mapping);
            record.textDirty = true;
            return;
        }
        case kRotateEnd:
            if (record.mapping.flips & kMirrorsItself) SendToPrinter("\r\ngrestore\r\n");
            record.mapping.rotationCentre = {};
            record.mapping.flips = 0, record.mapping.rotation = 0;
            record.textDirty = true;
            return;
        case kRotateCenter: {
            const auto whole = [data](int place) { return (NumberAt<Fixed>(data, place) + 0x8000) >> 16; };
            const Point pen = current.port->pnLoc;
            printingState.rotationCentre = {int16_t(pen.v + whole(0)), int16_t(pen.h + whole(4))};
            return;
        }
    }
}

}  // namespace

int TextRotation() {
    return textRotation;
}

void SwapCommentData(int16_t kind, Handle data) {
    const Size size = GetHandleSize(data);
    for (const Number& number : kNumbers) {
        if (number.kind != kind || size < number.place + number.width) continue;
        std::reverse(*data + number.place, *data + number.place + number.width);
    }
}

void PicComment(int16_t kind, int16_t size, Handle data) {
    const QDProcsPtr procs = current.port->grafProcs;
    (procs && procs->commentProc ? procs->commentProc : StdComment)(kind, size, data);
}

void StdComment(int16_t kind, int16_t size, Handle data) {
    if (picture::IsRecording()) {
        const auto bytes = data ? size_t(std::clamp<Size>(uint16_t(size), 0, GetHandleSize(data))) : 0;
        if (bytes) {
            Handle swapped = data;
            if (HandToHand(&swapped) != noErr) return;
            SwapCommentData(kind, swapped);
            picture::OpcodeWriter opcode(picture::kLongComment);
            opcode << kind << uint16_t(bytes);
            opcode.Bytes(*swapped, bytes);
            DisposeHandle(swapped);
        } else {
            picture::OpcodeWriter(picture::kShortComment) << kind;
        }
    }
    if (kind == kTextRotation) textRotation = NumberAt<int16_t>(data, 0), current.record->textDirty = true;
    if (kind == kWideLines) SetWideLineOption(NumberAt<int16_t>(data, 0));
    if (IsPrinter(current.dc)) Print(kind, data);
}
