// Pictures: drawing recorded as opcodes (PICT, version 2). While a picture is open in a port, every drawing call adds
// its opcode; the calls below are what they use.
#pragma once

#include "macshim/quickdraw/port_types.h"

struct PixelOperand;

PicHandle OpenPicture(const Rect* frame);
PicHandle OpenCPicture(const OpenCPicParams* params);
void ClosePicture();
void KillPicture(PicHandle picture);
void StdPutPic(const void* data, uint16_t count);
// A picture for the clipboard: no opcodes, but a device-independent bitmap that CopyBits fills.
PicHandle MSH_OpenScrapPict(const Rect* r);

namespace picture {

enum Opcode : uint16_t {
    kClip = 0x0001,
    kBkPat = 0x0002,
    kTxFont = 0x0003,
    kTxFace = 0x0004,
    kTxMode = 0x0005,
    kSpExtra = 0x0006,
    kPnSize = 0x0007,
    kPnMode = 0x0008,
    kPnPat = 0x0009,
    kFillPat = 0x000A,
    kOvSize = 0x000B,
    kOrigin = 0x000C,
    kTxSize = 0x000D,
    kFgColor = 0x000E,
    kBkColor = 0x000F,
    kTxRatio = 0x0010,
    kVersion = 0x0011,
    kBkPixPat = 0x0012,
    kPnPixPat = 0x0013,
    kFillPixPat = 0x0014,
    kRGBFgCol = 0x001A,
    kRGBBkCol = 0x001B,
    kHiliteMode = 0x001C,
    kHiliteColor = 0x001D,
    kDefHilite = 0x001E,
    kLine = 0x0020,
    kLineFrom = 0x0021,
    kShortLine = 0x0022,
    kShortLineFrom = 0x0023,
    kLongText = 0x0028,
    kDHText = 0x0029,
    kDVText = 0x002A,
    kDHDVText = 0x002B,
    kFontName = 0x002C,
    kRect = 0x0030,  // + verb; + 8: the rectangle before
    kRoundRect = 0x0040,
    kOval = 0x0050,
    kArc = 0x0060,
    kPoly = 0x0070,
    kRgn = 0x0080,
    kBitsRect = 0x0090,
    kBitsRgn = 0x0091,
    kPackBitsRect = 0x0098,
    kPackBitsRgn = 0x0099,
    kDirectBitsRect = 0x009A,
    kDirectBitsRgn = 0x009B,
    kShortComment = 0x00A0,
    kLongComment = 0x00A1,
    kEnd = 0x00FF,
    kHeader = 0x0C00,
    kCompressedImage = 0x8200,
};

// An opcode with its data, big-endian. It goes into the port's picture when it is complete.
class OpcodeWriter {
  public:
    explicit OpcodeWriter(int opcode) { *this << uint16_t(opcode); }
    ~OpcodeWriter();
    OpcodeWriter(const OpcodeWriter&) = delete;

    OpcodeWriter& operator<<(uint8_t byte);
    OpcodeWriter& operator<<(uint16_t word);
    OpcodeWriter& operator<<(int16_t word) { return *this << uint16_t(word); }
    OpcodeWriter& operator<<(int32_t number) { return *this << uint16_t(number >> 16) << uint16_t(number); }
    OpcodeWriter& operator<<(Point pt) { return *this << pt.v << pt.h; }
    OpcodeWriter& operator<<(const Rect& r) { return *this << r.top << r.left << r.bottom << r.right; }
    OpcodeWriter& operator<<(const RGBColor& c) { return *this << c.red << c.green << c.blue; }
    OpcodeWriter& operator<<(const Pattern& pattern) { return Bytes(pattern.pat, 8); }
    OpcodeWriter& Bytes(const void* data, size_t count);

  private:
    std::vector<uint8_t> data;
};

// Writes what has changed since the last opcode: colours, origin, clipping. False: no picture is being recorded.
bool IsRecording();
// Nothing is written for as long as this lives.
struct Pause {
    Pause();
    ~Pause();

  private:
    bool before;
};

void RecordLine(Point from, Point to);
void RecordRect(int opcode, GrafVerb verb, const Rect& r);
void RecordRoundRect(GrafVerb verb, const Rect& r, Point oval);
void RecordArc(GrafVerb verb, const Rect& r, int16_t startAngle, int16_t arcAngle);
void RecordPolygon(GrafVerb verb, PolyHandle poly);
void RecordText(int count, const void* text, Point numer, Point denom);
void RecordColor(int opcode, const RGBColor& colour);
void RecordClassicColor(int opcode, int32_t code);
void RecordPixels(const PixelOperand& source, const Rect& from, const Rect& to, int16_t mode);

// Which font numbers of a picture stand for which of this system.
class FontNumbers {
  public:
    bool Add(int16_t number, int16_t localNumber);  // true when it is new
    int16_t LocalNumber(int16_t number) const;

  private:
    std::vector<std::pair<int16_t, int16_t>> numbers;
};

}  // namespace picture
