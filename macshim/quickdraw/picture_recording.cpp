#include "macshim/quickdraw/picture_recording.h"

#include <variant>

#include "macshim/quickdraw/dib_pictures.h"
#include "macshim/quickdraw/fonts.h"
#include "macshim/quickdraw/lines.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/picture_comments.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/regions.h"
#include "macshim/session.h"

namespace picture {
namespace {

using PatternOrColour = std::variant<std::monostate, Pattern, RGBColor>;

// What the picture knows already.
struct Recording {
    Rect clip;
    std::vector<uint8_t> clipShape;  // none: a rectangle
    Point origin, penSize = {1, 1}, ovalSize, lineEnd;
    int16_t penMode = patCopy;
    PatternOrColour pen = kBlackPattern, background = kWhitePattern, fill = kBlackPattern;
    Rect shape;
    int16_t font = -1, textMode = srcOr, textSize = 0;
    int textFace = -1;
    Fixed spaceExtra = 0;
    Point numer = {1, 1}, denom = {1, 1};
    RGBColor foreground, backdrop = {0xFFFF, 0xFFFF, 0xFFFF};
    FontNumbers fonts;
    PicHandle handle = nullptr;
    bool isScrap = false;
};

std::vector<Recording> recordings;  // the innermost last
bool paused = false;

void Begin(PicHandle handle, bool isScrap) {
    Recording recording;
    recording.handle = handle, recording.isScrap = isScrap;
    recording.origin = {current.port->portRect.top, current.port->portRect.left};
    // A plain port plays with the patterns it has: the picture's own stand in it from their first use on.
    if (!IsColorPort(current.port)) recording.pen = recording.background = {};
    recordings.push_back(recording);
    current.port->picSave = AsHandle(handle);
}

template <typename Value>
bool Changes(Value& known, const Value& now) {
    if (known == now) return false;
    known = now;
    return true;
}

std::vector<uint8_t> ClipShape(RgnHandle clip) {
    if (MSH_IsRectRgn(clip)) return {};
    const HostRegion region(HostRegionOf(clip));
    std::vector<uint8_t> data(host::GetRegionData(region.get(), 0, nullptr));
    host::GetRegionData(region.get(), host::DWORD(data.size()), reinterpret_cast<host::RGNDATA*>(data.data()));
    return data;
}

// The colour of a pattern that is one colour, else the eight bytes.
void RecordPattern(PatternSelector selector, int opcode, int pixelOpcode, PatternOrColour& known) {
    const GrafPort& port = *current.port;
    const PixPatHandle pixels = !IsColorPort(&port)                 ? nullptr
                                : selector == PatternSelector::Pen  ? port.pnPixPat
                                : selector == PatternSelector::Fill ? port.fillPixPat
                                                                    : port.bkPixPat;
    const Pattern& plain = selector == PatternSelector::Pen    ? port.pnPat
                           : selector == PatternSelector::Fill ? port.fillPat
                                                               : port.bkPat;
    constexpr int16_t kOneColour = 2;
    if (HasRecord(pixels) && (*pixels)->patType == kOneColour) {
        const RGBColor colour = (*pixels)->patForeColor;
        if (Changes(known, PatternOrColour(colour)))
            OpcodeWriter(pixelOpcode) << kOneColour << (*pixels)->pat1Data << colour;
        return;
    }
    const Pattern bits = HasRecord(pixels) ? (*pixels)->pat1Data : plain;
    if (Changes(known, PatternOrColour(bits))) OpcodeWriter(opcode) << bits;
}

void RecordStateFor(GrafVerb verb) {
    Recording& known = recordings.back();
    if (verb == kFrame && Changes(known.penSize, current.port->pnSize)) OpcodeWriter(kPnSize) << known.penSize;
    if (verb == kFrame || verb == kPaint) {
        if (Changes(known.penMode, current.port->pnMode)) OpcodeWriter(kPnMode) << known.penMode;
        RecordPattern(PatternSelector::Pen, kPnPat, kPnPixPat, known.pen);
    }
    if (verb == kErase) {
        RecordPattern(PatternSelector::Background, kBkPat, kBkPixPat, known.background);
    }
    if (verb == kFill) RecordPattern(PatternSelector::Fill, kFillPat, kFillPixPat, known.fill);
}

bool BeginShape(GrafVerb verb) {
    if (!IsRecording() || current.port->rgnSave) return false;
    RecordStateFor(verb);
    return true;
}

}  // namespace

// ---- Opcodes -------------------------------------------------------------------------------------------------------

OpcodeWriter& OpcodeWriter::operator<<(uint8_t byte) {
    data.push_back(byte);
    return *this;
}
OpcodeWriter& OpcodeWriter::operator<<(uint16_t word) {
    return *this << uint8_t(word >> 8) << uint8_t(word);
}
OpcodeWriter& OpcodeWriter::Bytes(const void* bytes, size_t count) {
    const auto* first = static_cast<const uint8_t*>(bytes);
    data.insert(data.end(), first, first + count);
    return *this;
}

OpcodeWriter::~OpcodeWriter() {
    if (paused) return;
    if (data.size() % 2) data.push_back(0);
    const QDProcsPtr procs = current.port->grafProcs;
    const auto put = procs && procs->putPicProc ? procs->putPicProc : StdPutPic;
    constexpr size_t kMostAtOnce = 0xFFFE;
    for (size_t sent = 0; sent < data.size(); sent += kMostAtOnce) {
        put(&data[sent], uint16_t(std::min(kMostAtOnce, data.size() - sent)));
    }
}

Pause::Pause() : before(std::exchange(paused, true)) {}
Pause::~Pause() {
    paused = before;
}

bool IsRecording() {
    const GrafPort* port = current.port;
    if (!port || !port->picSave || recordings.empty() || recordings.back().isScrap || paused) return false;
    Recording& known = recordings.back();
    if (IsColorPort(port) && librarySettings[kSettingRGBColours]) {
        if (Changes(known.foreground, port->rgbFgColor)) OpcodeWriter(kRGBFgCol) << known.foreground;
        if (Changes(known.backdrop, port->rgbBkColor)) OpcodeWriter(kRGBBkCol) << known.backdrop;
    }
    const Point origin = {port->portRect.top, port->portRect.left};
    if (origin != known.origin) {
        const int16_t dh = int16_t(origin.h - known.origin.h), dv = int16_t(origin.v - known.origin.v);
        OpcodeWriter(kOrigin) << dh << dv;
        OffsetRect(&known.clip, dh, dv);  // who plays the picture moves the clipping along
        known.origin = origin;
    }
    if (!port->clipRgn) return true;
    const std::vector<uint8_t> shape = ClipShape(port->clipRgn);
    if (Changes(known.clip, (*port->clipRgn)->rgnBBox) | Changes(known.clipShape, shape)) {
        // A shape too rich for a comment leaves its box.
        if (!shape.empty() && shape.size() <= UINT16_MAX) {
            OpcodeWriter comment(kLongComment);
            comment << kClipShapeComment << uint16_t(shape.size());
            comment.Bytes(shape.data(), shape.size());
        }
        OpcodeWriter(kClip) << int16_t(10) << known.clip;
    }
    return true;
}

// ---- What drawing calls record -------------------------------------------------------------------------------------

void RecordLine(Point from, Point to) {
    if (!BeginShape(kFrame)) return;
    Recording& known = recordings.back();
    const int dh = to.h - from.h, dv = to.v - from.v;
    const bool continues = from == known.lineEnd;
    const bool isShort = int8_t(dh) == dh && int8_t(dv) == dv;
    OpcodeWriter opcode(kLine + continues + 2 * isShort);
    if (!continues) opcode << from;
    if (isShort) {
        opcode << uint8_t(dh) << uint8_t(dv);
    } else {
        opcode << to;
    }
    known.lineEnd = to;
}

void RecordRect(int opcode, GrafVerb verb, const Rect& r) {
    if (!BeginShape(verb)) return;
    constexpr int kSameRect = 8;
    if (Changes(recordings.back().shape, r)) {
        OpcodeWriter(opcode + verb) << r;
    } else {
        OpcodeWriter{opcode + verb + kSameRect};
    }
}

void RecordRoundRect(GrafVerb verb, const Rect& r, Point oval) {
    if (!BeginShape(verb)) return;
    if (Changes(recordings.back().ovalSize, oval)) OpcodeWriter(kOvSize) << oval;
    RecordRect(kRoundRect, verb, r);
}

void RecordArc(GrafVerb verb, const Rect& r, int16_t startAngle, int16_t arcAngle) {
    if (BeginShape(verb)) OpcodeWriter(kArc + int(verb)) << r << startAngle << arcAngle;
}

void RecordPolygon(GrafVerb verb, PolyHandle poly) {
    if (!BeginShape(verb)) return;
    OpcodeWriter opcode(kPoly + int(verb));
    opcode << (*poly)->polySize << (*poly)->polyBBox;
    for (int i = 0; i < PointCount(**poly); ++i) opcode << (*poly)->polyPoints[i];
}

void RecordText(int count, const void* text, Point numer, Point denom) {
    if (!IsRecording() || current.port->rgnSave) return;
    Recording& known = recordings.back();
    const GrafPort& port = *current.port;
    if (port.txMode != srcOr) RecordStateFor(kErase);  // text on a ground of its own
    if (known.font < 1 || known.font != port.txFont) {
        known.font = port.txFont;
        if (known.fonts.Add(port.txFont, port.txFont)) {
            Str255 name;
            GetFontName(port.txFont, name);
            OpcodeWriter opcode(kFontName);
            opcode << int16_t(name[0] + 3) << port.txFont;
            opcode.Bytes(name, size_t(name[0]) + 1);
        }
        OpcodeWriter(kTxFont) << port.txFont;
    }
    if (known.textFace <= 0 || known.textFace != port.txFace) {
        known.textFace = port.txFace;
        OpcodeWriter(kTxFace) << port.txFace << uint8_t(0);
    }
    if (Changes(known.textMode, port.txMode)) OpcodeWriter(kTxMode) << port.txMode;
    if (Changes(known.textSize, port.txSize)) OpcodeWriter(kTxSize) << port.txSize;
    if (Changes(known.spaceExtra, port.spExtra)) OpcodeWriter(kSpExtra) << port.spExtra;
    if (Changes(known.numer, numer) | Changes(known.denom, denom)) OpcodeWriter(kTxRatio) << numer << denom;
    OpcodeWriter opcode(kLongText);
    count = std::min(count, 255);
    opcode << port.pnLoc << uint8_t(count);
    opcode.Bytes(text, size_t(count));
}

void RecordColor(int opcode, const RGBColor& colour) {
    if (!IsRecording()) return;
    Recording& known = recordings.back();
    if (Changes(opcode == kRGBFgCol ? known.foreground : known.backdrop, colour)) OpcodeWriter(opcode) << colour;
}

void RecordClassicColor(int opcode, int32_t code) {
    if (IsRecording()) OpcodeWriter(opcode) << code;
}

bool FontNumbers::Add(int16_t number, int16_t localNumber) {
    for (auto& known : numbers) {
        if (known.first != number) continue;
        known.second = localNumber;
        return false;
    }
    numbers.push_back({number, localNumber});
    return true;
}

int16_t FontNumbers::LocalNumber(int16_t number) const {
    for (const auto& known : numbers) {
        if (known.first == number) return known.second;
    }
    return number;
}

}  // namespace picture

// ---- Opening and closing -------------------------------------------------------------------------------------------

using picture::OpcodeWriter;

namespace {

PicHandle NewPicture(const Rect& frame) {
    const PicHandle handle = NewRecord<Picture>(kPictureHeaderBytes);
    if (handle) (*handle)->picFrame = frame;
    return handle;
}

void BeginOpcodes(PicHandle handle) {
    picture::Begin(handle, false);
    OpcodeWriter(picture::kVersion) << uint16_t(0x02FF);
}

}  // namespace

PicHandle OpenPicture(const Rect* frame) {
    const PicHandle handle = NewPicture(*frame);
    if (!handle) return nullptr;
    BeginOpcodes(handle);
    const auto fixed = [](int16_t edge) { return int32_t(edge) * 65536; };
    OpcodeWriter(picture::kHeader) << int32_t(-1) << fixed(frame->left) << fixed(frame->top) << fixed(frame->right)
                                   << fixed(frame->bottom) << int32_t(0);
    picture::IsRecording();  // colours, origin and clipping at the start
    HidePen();
    return handle;
}

PicHandle OpenCPicture(const OpenCPicParams* params) {
    const PicHandle handle = NewPicture(params->srcRect);
    if (!handle) return nullptr;
    BeginOpcodes(handle);
    OpcodeWriter(picture::kHeader) << int16_t(-2) << int16_t(0) << params->hRes << params->vRes << params->srcRect
                                   << int32_t(0);
    picture::IsRecording();
    HidePen();
    return handle;
}

void ClosePicture() {
    if (picture::recordings.empty() || !current.port->picSave) return;
    if (!picture::recordings.back().isScrap) OpcodeWriter{picture::kEnd};
    picture::recordings.pop_back();
    current.port->picSave = nullptr;
    ShowPen();
}

void KillPicture(PicHandle handle) {
    DisposeHandle(AsHandle(handle));
}

void StdPutPic(const void* data, uint16_t count) {
    const Handle handle = current.port->picSave;
    if (!handle || !*handle || picture::recordings.empty() || picture::recordings.back().isScrap) return;
    if (PtrAndHand(data, handle, count) != noErr) {
        EmptyHandle(handle);  // half a picture is none
        return;
    }
    const Size size = GetHandleSize(handle);
    const int16_t shortSize = int16_t(size);
    std::memcpy(*handle, &shortSize, sizeof shortSize);
    constexpr int kLongSizePlace = 16;
    if (size <= INT16_MAX) return;
    const uint8_t longSize[] = {uint8_t(size >> 24), uint8_t(size >> 16), uint8_t(size >> 8), uint8_t(size)};
    std::memcpy(*handle + kLongSizePlace, longSize, sizeof longSize);
}

PicHandle MSH_OpenScrapPict(const Rect* r) {
    const PicHandle handle = NewDIBPicture(*r);
    if (!handle) return nullptr;
    picture::Begin(handle, true);
    HidePen();
    return handle;
}
