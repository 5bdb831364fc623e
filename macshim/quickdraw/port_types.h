// The records of QuickDraw as callers read and write them. Handles are as wide as pointers here; the forms that files
// and resources hold are read field by field where they are loaded.
#pragma once

#include "macshim/toolbox_types.h"
#include "platform/gdi.h"

struct GrafPort;
struct GDevice;
struct PixMap;
struct PixPat;
struct ColorTable;
struct Region;
struct Polygon;
struct Picture;
struct CIcon;
struct CCrsr;
struct ITab;
struct Palette;
struct GrafVars;

using GrafPtr = GrafPort*;
using CGrafPort = GrafPort;  // one record for both kinds, told apart by IsColorPort
using CGrafPtr = GrafPort*;
using GWorldPtr = GrafPort*;
using GDHandle = GDevice**;
using PixMapPtr = PixMap*;
using PixMapHandle = PixMap**;
using PixPatHandle = PixPat**;
using CTabHandle = ColorTable**;
using RgnHandle = Region**;
using PolyHandle = Polygon**;
using PicHandle = Picture**;
using CIconHandle = CIcon**;
using CCrsrHandle = CCrsr**;
using ITabHandle = ITab**;
using PaletteHandle = Palette**;

// ---- Pixels --------------------------------------------------------------------------------------------------------

// What baseAddr may hold besides the address of pixels.
constexpr uintptr_t kScreenBase = 0x7FFF;       // the screen
constexpr uintptr_t kPortRecordBase = 0x8000;   // | the port's record: its device context
constexpr uintptr_t kLowestRealBase = 0x10000;  // below it, and without the bits above: a slot of SetPortBits

// One bit a pixel, 1 is black, the leftmost in the highest bit. Also the head of a PixMap, told apart by rowBytes.
struct BitMap {
    Ptr baseAddr = nullptr;
    int16_t rowBytes = 0;  // a PixMap's has bit 15 set
    Rect bounds;
};
constexpr int kRowBytesMask = 0x3FFF;

enum PixMapFlag : uint16_t {
    pmRowsAtBase = 0x0010,        // the rows lie at baseAddr, top row first
    pmHasDIB = 0x0020,            // pmDIBHeader and pmDIBBits hold the pixels; pmDeviceDC belongs to the PixMap
    pmBitmapSelected = 0x0040,    // pmBitmap stands in pmMemoryDC
    pmDIBTableReversed = 0x0080,  // how the DIB's colour table was written last
    pmIndicesReversed = 0x0100,   // DIB values run in the reverse of the colour table's order
    pmFromPackedDIB = 0x0200,     // DIB values are palette indices
    pmWinGBacked = 0x0400,
};

struct PixMap : BitMap {
    int16_t pmVersion = 0;  // kLibraryPixMap in those that the library makes
    int16_t packType = 0;
    int32_t packSize = 0;
    Fixed hRes = 72 << 16, vRes = 72 << 16;
    int16_t pixelType = 0;  // 0 indexed, 16 direct
    int16_t pixelSize = 1;  // bits: 1, 2, 4, 8, 16 (5-5-5), 32 (blue, green, red, fourth byte)
    int16_t cmpCount = 1;
    int16_t cmpSize = 1;
    int32_t planeBytes = 0;
    CTabHandle pmTable = nullptr;
    PixMapHandle pmReserved = nullptr;  // the port's own PixMap while a folded world draws

    // How the pixels are known to the host.
    uint16_t pmExtFlags = 0;
    host::HDC pmDeviceDC = nullptr;  // to draw through, of a DIB; or what a port had before
    host::HDC pmMemoryDC = nullptr;  // holds pmBitmap
    host::HBITMAP pmBitmap = nullptr;
    host::HGDIOBJ pmSavedObject = nullptr;  // what pmBitmap displaced there; null: not selected
    int32_t pmDIBTableSeed = 0;             // ctSeed when the DIB's colours were written
    Handle pmDIBHeader = nullptr;           // BITMAPINFOHEADER, colours, perhaps the bits
    uint8_t* pmDIBBits = nullptr;
    int32_t pmDeviceTableSeed = 0;
};
constexpr int16_t kLibraryPixMap = int16_t(0xC000);

inline bool IsPixMap(const BitMap* bits) {
    return bits->rowBytes < 0;
}
inline int RowBytesOf(const BitMap& bits) {
    return bits.rowBytes & kRowBytesMask;
}

struct ColorSpec {
    int16_t value = 0;
    RGBColor rgb;
};
struct ColorTable {
    int32_t ctSeed = 0;
    int16_t ctFlags = 0;  // bit 15: of a device
    int16_t ctSize = 0;   // entries - 1
    ColorSpec ctTable[1];
};

struct PixPat {
    int16_t patType = 0;  // 0 two colours, 1 colours of its own, 2 one RGB colour
    PixMapHandle patMap = nullptr;
    Handle patData = nullptr, patXData = nullptr;
    int16_t patXValid = -1;  // -1: patBrush has to be made again
    Handle patXMap = nullptr;
    Pattern pat1Data;
    host::HBRUSH patBrush = nullptr;
    RGBColor patForeColor;
};

// ---- Ports ---------------------------------------------------------------------------------------------------------

struct GrafVars {
    RGBColor rgbOpColor, rgbHiliteColor;
    PaletteHandle pmFgColor = nullptr;  // the window's palette
    int16_t pmFgIndex = 0;
    Handle pmBkColor = nullptr;
    int16_t pmBkIndex = 0;
    uint16_t pmFlags = 0xC000;
};

struct FontInfo {
    int16_t ascent = 0, descent = 0, widMax = 0, leading = 0;
};

struct QDProcs {
    void (*textProc)(int16_t count, const void* text, Point numer, Point denom) = nullptr;
    void (*lineProc)(Point newPt) = nullptr;
    void (*rectProc)(int16_t verb, const Rect* r) = nullptr;
    void (*rRectProc)(int16_t verb, const Rect* r, int16_t ovalWidth, int16_t ovalHeight) = nullptr;
    void (*ovalProc)(int16_t verb, const Rect* r) = nullptr;
    void (*arcProc)(int16_t verb, const Rect* r, int16_t startAngle, int16_t arcAngle) = nullptr;
    void (*polyProc)(int16_t verb, PolyHandle poly) = nullptr;
    void (*rgnProc)(int16_t verb, RgnHandle rgn) = nullptr;
    void (*bitsProc)(const BitMap* bits, const Rect* from, const Rect* to, int16_t mode, RgnHandle mask) = nullptr;
    void (*commentProc)(int16_t kind, int16_t size, Handle data) = nullptr;
    int16_t (*txMeasProc)(int16_t count, const void* text, Point* numer, Point* denom, FontInfo* info) = nullptr;
    void (*getPicProc)(void* data, uint16_t count) = nullptr;
    void (*putPicProc)(const void* data, uint16_t count) = nullptr;
};
using QDProcsPtr = QDProcs*;
struct CQDProcs : QDProcs {
    ProcPtr opcodeProc = nullptr, newProc1 = nullptr, newProc2 = nullptr, newProc3 = nullptr, newProc4 = nullptr,
            newProc5 = nullptr, newProc6 = nullptr;
};
using CQDProcsPtr = CQDProcs*;

// Where drawing goes and how. Coordinates are the port's own.
struct GrafPort {
    int16_t device = 0;
    union {
        BitMap portBits = {};  // plain ports
        struct {               // colour ports
            PixMapHandle portPixMap;
            int16_t portVersion;  // with bit 15, like the rowBytes of a PixMap
        };
    };
    Rect portRect;
    RgnHandle visRgn = nullptr, clipRgn = nullptr;

    Point pnLoc;
    Point pnSize = {1, 1};
    int16_t pnMode = 8;
    int16_t pnVis = 0;  // below 0: nothing is drawn
    int16_t txFont = 0;
    Style txFace = 0;
    int16_t txMode = 1;
    int16_t txSize = 12;
    Fixed spExtra = 0;
    int32_t fgColor = 33, bkColor = 30;  // of the eight classic colours
    int16_t colrBit = 0;
    int16_t patStretch = -1;  // the port's record in the library; -1: it has none

    Handle picSave = nullptr;  // a picture, region or polygon being recorded
    RgnHandle rgnSave = nullptr;
    PolyHandle polySave = nullptr;
    QDProcsPtr grafProcs = nullptr;

    // Plain ports
    Pattern bkPat, fillPat, pnPat;

    // Colour ports
    GrafVars** grafVars = nullptr;
    int16_t chExtra = 0, pnLocHFrac = 0;
    PixPatHandle bkPixPat = nullptr, pnPixPat = nullptr, fillPixPat = nullptr;
    RGBColor rgbFgColor, rgbBkColor;
};
constexpr int16_t kColorPortVersion = int16_t(0xC000), kWorldVersion = int16_t(0xE000);

inline bool IsColorPort(const GrafPort* port) {
    return port->portVersion < 0;
}

// ---- Shapes --------------------------------------------------------------------------------------------------------

// The shape is the box (winRgn is the rectangle marker), a region of the host, or a one-bit mask over the box.
struct Region {
    int16_t rgnSize = 10;  // 14 with a mask
    Rect rgnBBox;
    host::HRGN winRgn = nullptr;
    Handle maskBits = nullptr;  // a packed one-bit DIB: 0 bits are inside
};

struct Polygon {
    int16_t polySize = 10;  // 10 + 4 for each point
    Rect polyBBox;
    Point polyPoints[1];
};
inline int PointCount(const Polygon& poly) {
    return (poly.polySize - 10) / 4;
}

struct PenState {
    Point pnLoc, pnSize;
    int16_t pnMode = 8;  // with bit 15: pixelPattern holds
    Pattern pnPat;
    PixPatHandle pixelPattern = nullptr;
};

// What a drawing call does with its shape.
enum GrafVerb : int16_t { kFrame, kPaint, kErase, kInvert, kFill };

enum TransferMode : int16_t {
    srcCopy,
    srcOr,
    srcXor,
    srcBic,
    notSrcCopy,
    notSrcOr,
    notSrcXor,
    notSrcBic,
    patCopy,
    patOr,
    patXor,
    patBic,
    notPatCopy,
    notPatOr,
    notPatXor,
    notPatBic,
    blend = 32,
    addPin,
    addOver,
    subPin,
    transparent,
    addMax,
    subOver,
    adMin,
    grayishTextOr = 49,
    hilite = 50,
    ditherCopy = 64,
};

enum ClassicColour : int32_t {
    blackColor = 33,
    whiteColor = 30,
    redColor = 205,
    greenColor = 341,
    blueColor = 409,
    cyanColor = 273,
    magentaColor = 137,
    yellowColor = 69,
};

enum : Style { bold = 1, italic = 2, underline = 4, outline = 8, shadow = 0x10, condense = 0x20, extend = 0x40 };

// ---- Devices and colours -------------------------------------------------------------------------------------------

using ColorSearchProc = Boolean (*)(RGBColor* colour, int32_t* index);
using ColorComplementProc = Boolean (*)(RGBColor* colour);
struct DeviceProcNode {
    DeviceProcNode** next = nullptr;
    ProcPtr procedure = nullptr;
};

struct GDevice {
    int16_t gdRefNum = 0;  // below 0: off-screen
    int16_t gdID = 0;
    int16_t gdType = 0;  // 0 colour table, 1 fixed, 2 direct
    ITabHandle gdITable = nullptr;
    int16_t gdResPref = 0;
    DeviceProcNode** gdSearchProc = nullptr;
    DeviceProcNode** gdCompProc = nullptr;
    int16_t gdFlags = 0;
    PixMapHandle gdPMap = nullptr;
    intptr_t gdRefCon = 0;
    GDHandle gdNextGD = nullptr;
    Rect gdRect;
    int32_t gdMode = 0;
    int16_t gdCCBytes = 0, gdCCDepth = 0;
    Handle gdCCXData = nullptr, gdCCXMask = nullptr;
    host::HDC gdReserved = nullptr;  // the device's context
};

// Colours cut to five bits a component, red highest, lead to entries of a colour table.
struct ITab {
    int32_t iTabSeed = -1;  // ctSeed of that table
    int16_t iTabRes = 5;
    uint8_t iTTable[32768] = {};
};

struct ColorInfo {
    RGBColor ciRGB;
    int16_t ciUsage = 0, ciTolerance = 0;
    int16_t changes = 0;
    int32_t reserved = 0;
};
struct Palette {
    int16_t pmEntries = 0;
    GrafPtr pmWindow = nullptr;
    int16_t pmSlot = 0;  // among the palettes that the host knows, from 1
    int32_t pmSeed = 0;  // of the colour table it was made from
    ColorInfo pmInfo[1];
};
enum : int16_t { pmCourteous = 0, pmTolerant = 2, pmAnimated = 4, pmExplicit = 8 };

// ---- Images --------------------------------------------------------------------------------------------------------

struct Cursor {
    uint8_t data[32] = {}, mask[32] = {};  // two bytes for each of the 16 rows, the leftmost pixel in the highest bit
    Point hotSpot;                         // v 0xFFxx: h holds a slot of the cursor table in its high byte
};
struct CCrsr {
    int16_t crsrType = 0;
    PixMapHandle crsrMap = nullptr;
    Handle crsrData = nullptr, crsrXData = nullptr;
    int16_t crsrXValid = 0;
    Handle crsrXHandle = nullptr;
    uint8_t crsr1Data[32] = {}, crsrMask[32] = {};
    Point crsrHotSpot;
};

struct CIcon {
    PixMap iconPMap;
    BitMap iconMask, iconBMap;  // their rows follow this record
    Handle iconData = nullptr;
};

struct Picture {
    int16_t picSize = 10;  // modulo 65,536
    Rect picFrame;
};
constexpr int kPictureHeaderBytes = 10;  // as stored, before the opcodes

struct OpenCPicParams {
    Rect srcRect;
    Fixed hRes = 72 << 16, vRes = 72 << 16;
    int16_t version = -2;
    int16_t reserved1 = 0;
    int32_t reserved2 = 0;
};

struct FMetricRec {
    Fixed ascent = 0, descent = 0, leading = 0, widMax = 0;
    Handle wTabHandle = nullptr;
};

struct MatchRec {
    uint16_t red = 0, green = 0, blue = 0;
    intptr_t matchData = 0;
};
