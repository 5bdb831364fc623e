#include "macshim/quickdraw/picture_playback.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/dib_pictures.h"
#include "macshim/quickdraw/fonts.h"
#include "macshim/quickdraw/lines.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/picture_comments.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/ports.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/regions.h"
#include "macshim/quickdraw/shapes.h"
#include "macshim/quickdraw/text.h"
#include "macshim/session.h"
#include "macshim/toolbox_globals.h"

namespace picture {
namespace {

Reader* playing = nullptr;
int32_t pushesState = 0;

// The port's procedure for a shape, else the standard one.
template <typename Procedure>
Procedure ProcedureFor(Procedure QDProcs::*slot, std::type_identity_t<Procedure> standard) {
    const QDProcsPtr procs = current.port->grafProcs;
    return procs && procs->*slot ? procs->*slot : standard;
}

// ---- The port while a picture is played ----------------------------------------------------------------------------

// Puts back the port's clip, pen place and pixel patterns, and with the state push all else that a picture may change.
// A colour port plays with patterns of the picture's own.
class PortState {
  public:
    PortState() : port(current.port), record(current.record), saved(*port), clip(NewRgn()) {
        GetClip(clip);
        if (!IsColorPort(port)) return;
        for (PixPatHandle GrafPort::*field : kPatterns) port->*field = Keep(NewPixPat());
        for (size_t i = 0; i < ownPatterns.size(); ++i)
            ownPatterns[i] = std::exchange(record->*kOwnPatterns[i], nullptr);
    }
    ~PortState() {
        if (IsColorPort(port)) {
            for (PixPatHandle GrafPort::*field : kPatterns) port->*field = saved.*field;
            for (size_t i = 0; i < ownPatterns.size(); ++i)
                Keep(std::exchange(record->*kOwnPatterns[i], ownPatterns[i]));
        }
        if (isPushed) RestoreDrawingState();
        port->pnLoc = saved.pnLoc;
        SetClip(clip);
        DisposeRgn(clip);
        for (const PixPatHandle pattern : patterns) DisposePixPat(pattern);
        UpdateDevicePen();
    }
    PortState(const PortState&) = delete;

    PixPatHandle Keep(PixPatHandle pattern) {
        if (pattern) patterns.push_back(pattern);
        return pattern;
    }
    RgnHandle Clip() const { return clip; }

    const bool isPushed = pushesState;

  private:
    void RestoreDrawingState() {
        port->pnSize = saved.pnSize, port->pnMode = saved.pnMode;
        port->bkPat = saved.bkPat, port->fillPat = saved.fillPat, port->pnPat = saved.pnPat;
        port->txFont = saved.txFont, port->txFace = saved.txFace, port->txMode = saved.txMode;
        port->txSize = saved.txSize, port->spExtra = saved.spExtra;
        port->fgColor = saved.fgColor, port->bkColor = saved.bkColor;
        port->rgbFgColor = saved.rgbFgColor, port->rgbBkColor = saved.rgbBkColor;
    }

    static constexpr PixPatHandle PortRecord::*kOwnPatterns[] = {&PortRecord::ownBkPixPat, &PortRecord::ownPnPixPat,
                                                                 &PortRecord::ownFillPixPat};
    static constexpr PixPatHandle GrafPort::*kPatterns[] = {&GrafPort::bkPixPat, &GrafPort::pnPixPat,
                                                            &GrafPort::fillPixPat};
    GrafPtr port;
    PortRecord* record;
    GrafPort saved;
    std::array<PixPatHandle, std::size(kOwnPatterns)> ownPatterns = {};
    RgnHandle clip;
    std::vector<PixPatHandle> patterns;
};

constexpr std::string_view kEndOfSentence = "needed to see this picture";

// ---- Playing -------------------------------------------------------------------------------------------------------

class Player {
  public:
    Player(PicHandle picture, const Rect& to) : reader(picture) {
        frame = {(*picture)->picFrame, to};
        ReadHeader();
        PenSize(1, 1), PenMode(patCopy), SetFillPat(&kBlackPattern);
        if (state.isPushed || IsColorPort(current.port)) PenPat(&kBlackPattern), BackPat(&kWhitePattern);
        if (state.isPushed) TextFont(0), TextFace(0), TextMode(srcOr), TextSize(12), SpaceExtra(0);
        // Letters keep their proportions unless they are to be stretched with the picture.
        if (librarySettings[kSettingPictureTextScaling] && !EmptyRect(&frame.from)) {
            current.record->textStretch =
                double(Width(to)) * Height(frame.from) / (double(Height(to)) * Width(frame.from));
        }
    }

    ~Player() {
        DisposeRgn(clipShape);
        current.record->textStretch = textStretch;
        current.record->textDirty = true;
    }
    Player(const Player&) = delete;

    void Run() {
        while (!reader.IsAtEnd()) {
            const int opcode = version == 1 ? reader.Byte() : reader.Word();
            if (opcode == kEnd || reader.IsAtEnd()) return;
            Play(opcode);
            if (version == 2) reader.AlignToWord();
        }
    }

  private:
    void ReadHeader();
    void Play(int opcode);
    void PlayState(int opcode);
    void PlayLine(int opcode);
    void PlayShape(int opcode);
    void PlayText(int opcode);
    void PlayComment(int opcode);
    void SkipUnknown(int opcode);

    void SetClipBox(const Rect& box) {
        clipBox = box;
        const RgnHandle region = NewRgn();
        RectRgn(region, &box);
        if (hasClipShape) SectRgn(region, clipShape, region);
        MapRgn(region, &frame.from, &frame.to);
        SectRgn(region, state.Clip(), region);
        SetClip(region);
        DisposeRgn(region);
    }

    PortState state;
    Reader reader;
    Frame frame;
    int version = 1;
    // For those who cannot read it, a compressed image is followed by pixels in its place, or by a sentence in it.
    Rect compressed;           // the image, until pixels have followed
    bool hasSentence = false;  // which has not ended yet
    Rect clipBox = {-16383, -16383, 16383, 16383}, shape;
    RgnHandle clipShape = NewRgn();
    bool clipShapeFollows = false, hasClipShape = false;  // the shape belongs to the next box, to this one
    Point lineEnd, textPlace, ovalSize = {1, 1};
    FontNumbers fonts;
    const double textStretch = current.record->textStretch;  // of a picture around this one
    struct {
        Point start, end;
        int width = 0;
    } lastText;
};

void Player::ReadHeader() {
    const uint16_t first = reader.Word();
    if (first != kVersion) {
        clipBox = frame.from;
        return;  // 0x11 0x01: one-byte opcodes follow
    }
    version = 2;
    reader.Word();  // 0x02FF
    if (reader.Word() != kHeader) return;
    const int16_t kind = reader.Short();
    reader.Word();
    const Fixed hRes = reader.Long(), vRes = reader.Long();
    const Rect source = reader.ReadRect();
    reader.Long();
    constexpr int16_t kExtended = -2;
    if (kind == kExtended && hRes && vRes && !EmptyRect(&source)) frame.from = source;
}

void Player::Play(int opcode) {
    if (opcode >= kLine && opcode <= kShortLineFrom) return PlayLine(opcode);
    if (opcode >= kLongText && opcode <= kDHDVText) return PlayText(opcode);
    if (opcode >= kRect && opcode < kRgn) {
        PlayShape(opcode);
        const int verb = opcode & 7;
        if (verb == kFrame || verb == kPaint || verb == kInvert) MarkDrawn();
        return;
    }
    switch (opcode) {
        case kBitsRect:
        case kBitsRgn:
        case kPackBitsRect:
        case kPackBitsRgn:
        case kDirectBitsRect:
        case kDirectBitsRgn:
            librarySettings[kSettingPixelDataSeen] = 1;
            return PlayPixels(reader, frame, opcode, std::exchange(compressed, {}));
        case kCompressedImage:
            compressed = PlayCompressedImage(reader, frame);
            hasSentence = !EmptyRect(&compressed) && reader.IsSoon(kEndOfSentence);
            return;
        case kShortComment:
        case kLongComment: return PlayComment(opcode);
        default: return PlayState(opcode);
    }
}

void Player::PlayState(int opcode) {
    const auto atLeastOne = [](int length) { return int16_t(std::max(length, 1)); };
    switch (opcode) {
        case kClip: {
            const int size = reader.Word();
            const Rect box = reader.ReadRect();
            reader.Skip(size_t(std::max(size - 10, 0)));
            hasClipShape = std::exchange(clipShapeFollows, false) && (*clipShape)->rgnBBox == box;
            return SetClipBox(box);
        }
        case kBkPat: {
            const Pattern pattern = reader.ReadPattern();
            return BackPat(&pattern);
        }
        case kPnPat: {
            const Pattern pattern = reader.ReadPattern();
            return PenPat(&pattern);
        }
        case kFillPat: {
            const Pattern pattern = reader.ReadPattern();
            return SetFillPat(&pattern);
        }
        case kTxFont: return TextFont(fonts.LocalNumber(reader.Short()));
        case kTxFace: return TextFace(reader.Byte());
        case kTxMode: return TextMode(reader.Short());
        case kSpExtra: return SpaceExtra(reader.Long());
        case kPnMode: return PenMode(reader.Short());
        case kTxSize: {
            return TextSize(atLeastOne(frame.ScaleV(reader.Short())));
        }
        case kPnSize: {
            const Point size = reader.ReadPoint();
            if (!size.h || !size.v) return PenSize(size.h, size.v);
            return PenSize(atLeastOne(frame.ScaleH(size.h)), atLeastOne(frame.ScaleV(size.v)));
        }
        case kOvSize: {
            const Point size = reader.ReadPoint();
            ovalSize = {atLeastOne(frame.ScaleV(size.v)), atLeastOne(frame.ScaleH(size.h))};
            return;
        }
        case kOrigin: {
            const int16_t dh = reader.Short(), dv = reader.Short();
            OffsetRect(&frame.from, dh, dv);
            OffsetRect(&clipBox, dh, dv);
            OffsetRgn(clipShape, dh, dv);
            return SetClipBox(clipBox);
        }
        case kFgColor: return ForeColor(reader.Long());
        case kBkColor: return BackColor(reader.Long());
        case kRGBFgCol: {
            const RGBColor colour = reader.ReadColor();
            return RGBForeColor(&colour);
        }
        case kRGBBkCol: {
            const RGBColor colour = reader.ReadColor();
            return RGBBackColor(&colour);
        }
        case kHiliteMode: *toolboxGlobals.HiliteMode &= 0x7F; return;
        case kHiliteColor: {
            const RGBColor colour = reader.ReadColor();
            return HiliteColor(&colour);
        }
        case kDefHilite: return HiliteColor(toolboxGlobals.HiliteRGB);
        case kBkPixPat:
        case kPnPixPat:
        case kFillPixPat: {
            const PixPatHandle pattern = state.Keep(ReadPixelPattern(reader));
            if (!pattern) return;
            return opcode == kBkPixPat   ? BackPixPat(pattern)
                   : opcode == kPnPixPat ? PenPixPat(pattern)
                                         : SetFillPixPat(pattern);
        }
        case kFontName: {
            const int size = reader.Word();
            const int16_t number = reader.Short();
            Str255 name = {reader.Byte()};
            reader.Read(name + 1, name[0]);
            reader.Skip(size_t(std::max(size - 3 - name[0], 0)));
            int16_t local;
            GetFNum(name, &local);
            fonts.Add(number, local);
            return;
        }
        default: return SkipUnknown(opcode);
    }
}

void Player::PlayLine(int opcode) {
    const bool continues = opcode & 1, isShort = opcode >= kShortLine;
    const Point from = continues ? lineEnd : reader.ReadPoint();
    if (isShort) {
        const int8_t dh = int8_t(reader.Byte()), dv = int8_t(reader.Byte());
        lineEnd = {int16_t(from.v + dv), int16_t(from.h + dh)};
    } else {
        lineEnd = reader.ReadPoint();
    }
    if (reader.IsAtEnd()) return;
    const Point start = frame.Map(from), end = frame.Map(lineEnd);
    MoveTo(start.h, start.v);
    LineTo(end.h, end.v);
}

// The low three bits are the verb, the next one says that the rectangle is the one before.
void Player::PlayShape(int opcode) {
    const int verb = opcode & 7, kind = opcode & 0xF0;
    const bool sameRect = opcode & 8;
    if (kind == kPoly) {
        if (sameRect) return;
        const int size = reader.Word(), count = (size - 10) / 4;
        reader.ReadRect();
        std::vector<Point> points;
        for (int i = 0; i < count && !reader.IsAtEnd(); ++i) points.push_back(frame.Map(reader.ReadPoint()));
        if (verb > kFill || points.empty() || reader.IsAtEnd()) return;
        const PolyHandle poly = OpenPoly();
        MoveTo(points[0].h, points[0].v);
        for (size_t i = 1; i < points.size(); ++i) LineTo(points[i].h, points[i].v);
        ClosePoly();
        ProcedureFor(&QDProcs::polyProc, StdPoly)(int16_t(verb), poly);
        KillPoly(poly);
        return;
    }
    const Rect stored = sameRect ? shape : reader.ReadRect(), r = frame.Map(stored);
    const int16_t start = kind == kArc ? reader.Short() : int16_t(0), arc = kind == kArc ? reader.Short() : int16_t(0);
    if (verb > kFill || reader.IsAtEnd()) return;
    if (kind != kArc) shape = stored;  // the next one may stand in the same rectangle
    switch (kind) {
        case kRect: return ProcedureFor(&QDProcs::rectProc, StdRect)(int16_t(verb), &r);
        case kRoundRect: return ProcedureFor(&QDProcs::rRectProc, StdRRect)(int16_t(verb), &r, ovalSize.h, ovalSize.v);
        case kOval: return ProcedureFor(&QDProcs::ovalProc, StdOval)(int16_t(verb), &r);
        case kArc: return ProcedureFor(&QDProcs::arcProc, StdArc)(int16_t(verb), &r, start, arc);
    }
}

void Player::PlayText(int opcode) {
    int dh = 0, dv = 0;
    if (opcode == kLongText) {
        textPlace = reader.ReadPoint();
    } else {
        if (opcode != kDVText) dh = reader.Byte();
        if (opcode != kDHText) dv = reader.Byte();
        textPlace = {int16_t(textPlace.v + dv), int16_t(textPlace.h + dh)};
    }
    uint8_t text[255];
    const int count = reader.Byte();
    if (!reader.Read(text, size_t(count))) return;
    if (hasSentence) {
        const std::string_view words(reinterpret_cast<const char*>(text), size_t(count));
        hasSentence = words.find(kEndOfSentence) == words.npos;
        return;
    }

    // Text that went on where the text before had ended does so here, too, whatever the widths of this system's font.
    const int gap = frame.ScaleH(dh) - lastText.width;
    const bool goesOn = dh > 0 && dv == 0 && gap >= -20 && gap <= 2 && current.port->pnLoc == lastText.start;
    const Point start = goesOn ? lastText.end : frame.Map(textPlace);
    MoveTo(start.h, start.v);
    DrawText(text, 0, int16_t(count));
    lastText = {start, current.port->pnLoc, current.port->pnLoc.h - start.h};
    MoveTo(start.h, start.v);
}

void Player::PlayComment(int opcode) {
    const int16_t kind = reader.Short();
    const int size = opcode == kLongComment ? reader.Word() : 0;
    if (!size) return PicComment(kind, 0, nullptr);
    std::vector<uint8_t> bytes(static_cast<size_t>(size));
    if (!reader.Read(bytes.data(), bytes.size())) return;
    Handle data = nullptr;
    PtrToHand(bytes.data(), &data, size);
    if (data) SwapCommentData(kind, data);
    PicComment(kind, int16_t(size), data);
    DisposeHandle(data);
    if (kind != kClipShapeComment) return;
    const auto* boxes = reinterpret_cast<const host::RGNDATA*>(bytes.data());
    const host::HRGN region = host::ExtCreateRegion(nullptr, host::DWORD(size), boxes);
    clipShapeFollows = region != nullptr;
    if (region) SetHostRegion(clipShape, region);
}

// Opcodes that nothing is drawn for: how much data each one brings.
void Player::SkipUnknown(int opcode) {
    const auto isIn = [opcode](int low, int high) { return opcode >= low && opcode <= high; };
    if (opcode == kTxRatio) return reader.Skip(8);
    if (opcode == kVersion) return reader.Skip(version == 1 ? 1 : 2);
    if (isIn(0x15, 0x16)) return reader.Skip(2);
    if (opcode == 0x1F) return reader.Skip(6);
    if (opcode == 0x2D) return reader.Skip(10);
    if (isIn(0x24, 0x27) || isIn(0x2E, 0x2F) || isIn(0x92, 0x97) || isIn(0x9C, 0x9F) || isIn(0xA2, 0xAF)) {
        return reader.Skip(reader.Word());
    }
    if (isIn(0x80, 0x87)) {
        const int size = reader.Word();  // a region counts its own size word
        return reader.Skip(size_t(std::max(size - 2, 0)));
    }
    if (isIn(0xD0, 0xFE) || isIn(0x8100, 0xFFFF)) return reader.Skip(size_t(std::max(reader.Long(), 0)));
    if (isIn(0x0100, 0x7FFF)) return reader.Skip(size_t(opcode >> 7 & 0x1FE));
}

}  // namespace

// ---- Reading -------------------------------------------------------------------------------------------------------

Reader::Reader(PicHandle picture) : picture(picture), outer(std::exchange(playing, this)) {}
Reader::~Reader() {
    playing = outer;
}

bool Reader::Read(void* data, size_t count) {
    const QDProcsPtr procs = current.port->grafProcs;
    const auto get = procs && procs->getPicProc ? procs->getPicProc : StdGetPic;
    auto* bytes = static_cast<uint8_t*>(data);
    for (size_t done = 0; done < count && !atEnd;) {
        const auto piece = uint16_t(std::min<size_t>(count - done, 0xFFFF));
        get(bytes + done, piece);
        done += piece;
    }
    consumed += count;
    if (atEnd) std::fill_n(bytes, count, uint8_t(0));
    return !atEnd;
}

uint8_t Reader::Byte() {
    uint8_t byte = 0;
    Read(&byte, 1);
    return byte;
}
uint16_t Reader::Word() {
    uint8_t bytes[2] = {};
    Read(bytes, 2);
    return uint16_t(bytes[0] << 8 | bytes[1]);
}
int32_t Reader::Long() {
    const uint32_t high = Word(), low = Word();
    return int32_t(high << 16 | low);
}
Point Reader::ReadPoint() {
    const int16_t v = Short(), h = Short();
    return {v, h};
}
Rect Reader::ReadRect() {
    const Point first = ReadPoint(), last = ReadPoint();
    return {first.v, first.h, last.v, last.h};
}
RGBColor Reader::ReadColor() {
    const uint16_t red = Word(), green = Word(), blue = Word();
    return {red, green, blue};
}
Pattern Reader::ReadPattern() {
    Pattern pattern;
    Read(pattern.pat, 8);
    return pattern;
}
void Reader::Skip(size_t count) {
    uint8_t scratch[256];
    for (; count && !atEnd; count -= std::min(count, sizeof scratch)) Read(scratch, std::min(count, sizeof scratch));
}

bool Reader::IsSoon(std::string_view text) const {
    constexpr size_t kSoon = 512;
    const std::string_view data(reinterpret_cast<const char*>(*picture), size_t(GetHandleSize(AsHandle(picture))));
    return data.substr(std::min(place, data.size()), kSoon).find(text) != data.npos;
}

void Reader::AlignToWord() {
    if (consumed % 2) Skip(1);
}

Rect Frame::Map(Rect r) const {
    MapRect(&r, &from, &to);
    return r;
}
Point Frame::Map(Point pt) const {
    MapPt(&pt, &from, &to);
    return pt;
}
int Frame::ScaleH(int length) const {
    return Width(from) ? host::MulDiv(length, Width(to), Width(from)) : length;
}
int Frame::ScaleV(int length) const {
    return Height(from) ? host::MulDiv(length, Height(to), Height(from)) : length;
}

}  // namespace picture

void StdGetPic(void* data, uint16_t count) {
    picture::Reader* reader = picture::playing;
    if (!reader || !HasRecord(reader->picture)) return;
    const size_t size = size_t(GetHandleSize(AsHandle(reader->picture)));
    if (count > size || reader->place > size - count) {
        reader->atEnd = true;
        return;
    }
    std::memcpy(data, reinterpret_cast<const char*>(*reader->picture) + reader->place, count);
    reader->place += count;
}

void DrawPicture(PicHandle handle, const Rect* to) {
    if (!HasRecord(handle) || !current.port) return;
    if (IsDIBPicture(handle)) return DrawDIBPicture(handle, *to);
    if (GetHandleSize(AsHandle(handle)) < kPictureHeaderBytes + 2 || EmptyRect(to)) return;
    host::RECT visible;
    const bool isHidden = host::GetClipBox(current.dc, &visible) == host::NULLREGION;
    const host::RECT place = MapRectToDevice(ToRECT(*to));
    const bool misses = place.left > visible.right || place.right < visible.left || place.top > visible.bottom ||
                        place.bottom < visible.top;
    if (current.port->pnVis >= 0 && (isHidden || misses)) return;
    picture::Player(handle, *to).Run();
}

int32_t MSH_AllowPictStatePush(int32_t on) {
    return std::exchange(picture::pushesState, on);
}
