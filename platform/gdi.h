// Drawing: device contexts over the screen, windows and bitmaps; pens, brushes, regions, fonts, pixel transfers.
// The screen is one picture of 32-bit pixels (0x00RRGGBB). A window's context is that picture, moved to the window's
// client area and cut to what can be seen of it, looked up anew at every call.
//
// Rectangles hold their left and top edge, not their right and bottom one. Text is Windows-1252.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "platform/basics.h"

namespace host {

// ---- Handles -------------------------------------------------------------------------------------------------------

enum class ObjectKind : uint8_t { Pen, Brush, Font, Bitmap, Region, Palette };

// What a context draws with. Objects are counted: one that is deleted while a context still uses it goes with its
// last use.
struct GdiObject {
    const ObjectKind kind;
    bool stock = false;    // lives for ever
    bool deleted = false;  // by its owner; only contexts hold it
    int32_t uses = 1;

  protected:
    explicit GdiObject(ObjectKind kind) : kind(kind) {}
    virtual ~GdiObject() = default;
    friend void ReleaseObject(GdiObject* object);
};

template <ObjectKind objectKind>
struct ObjectOf : GdiObject {
    static constexpr ObjectKind kKind = objectKind;

  protected:
    ObjectOf() : GdiObject(objectKind) {}
};

using HGDIOBJ = GdiObject*;
using HPEN = ObjectOf<ObjectKind::Pen>*;
using HBRUSH = ObjectOf<ObjectKind::Brush>*;
using HFONT = ObjectOf<ObjectKind::Font>*;
using HBITMAP = ObjectOf<ObjectKind::Bitmap>*;
using HRGN = ObjectOf<ObjectKind::Region>*;
using HPALETTE = ObjectOf<ObjectKind::Palette>*;
using HDC = struct DeviceContext*;

// A cursor or an icon: pixels 0xAARRGGBB, top row first, colours not multiplied by their opacity.
struct IconImage {
    int width = 0, height = 0;
    POINT hotSpot;
    std::vector<uint32_t> pixels;
};
using HCURSOR = IconImage*;
using HICON = IconImage*;

// ---- Colours -------------------------------------------------------------------------------------------------------

using COLORREF = uint32_t;  // 0x00BBGGRR; top byte 2 means the same colour, top byte 1 an index of a palette: black
constexpr COLORREF CLR_INVALID = 0xFFFFFFFF;

constexpr COLORREF RGB(int red, int green, int blue) {
    return COLORREF((red & 255) | (green & 255) << 8 | (blue & 255) << 16);
}
constexpr uint8_t GetRValue(COLORREF colour) {
    return uint8_t(colour);
}
constexpr uint8_t GetGValue(COLORREF colour) {
    return uint8_t(colour >> 8);
}
constexpr uint8_t GetBValue(COLORREF colour) {
    return uint8_t(colour >> 16);
}

enum SystemColour {
    COLOR_ACTIVECAPTION = 2,
    COLOR_INACTIVECAPTION = 3,
    COLOR_WINDOW = 5,
    COLOR_WINDOWTEXT = 8,
    COLOR_APPWORKSPACE = 12,
    COLOR_HIGHLIGHT = 13,
    COLOR_HIGHLIGHTTEXT = 14,
    COLOR_BTNFACE = 15,
    COLOR_BTNTEXT = 18,
};
COLORREF GetSysColor(int index);
BOOL SetSysColors(int count, const int* indices, const COLORREF* colours);
COLORREF GetNearestColor(HDC dc, COLORREF colour);

// ---- Raster operations ---------------------------------------------------------------------------------------------

// Bits 16 to 23 are the truth table: bit 4P + 2S + D is the result for brush P, source S and destination D.
enum TernaryOperation : DWORD {
    SRCCOPY = 0xCC0020,
    NOTSRCCOPY = 0x330008,
    SRCAND = 0x8800C6,
    SRCPAINT = 0xEE0086,
    SRCINVERT = 0x660046,
    MERGEPAINT = 0xBB0226,
    NOTSRCERASE = 0x1100A6,
    PATCOPY = 0xF00021,
    PATINVERT = 0x5A0049,
    DSTINVERT = 0x550009,
    BLACKNESS = 0x000042,
    WHITENESS = 0xFF0062,
};

// For lines, shapes and regions; the pen or brush against what is there.
enum BinaryOperation {
    R2_BLACK = 1,
    R2_NOTMERGEPEN,
    R2_MASKNOTPEN,
    R2_NOTCOPYPEN,
    R2_MASKPENNOT,
    R2_NOT,
    R2_XORPEN,
    R2_NOTMASKPEN,
    R2_MASKPEN,
    R2_NOTXORPEN,
    R2_NOP,
    R2_MERGENOTPEN,
    R2_COPYPEN,
    R2_MERGEPENNOT,
    R2_MERGEPEN,
    R2_WHITE,
};

// ---- Device contexts -----------------------------------------------------------------------------------------------

HDC GetDC(HWND window);        // null: the whole screen
HDC GetWindowDC(HWND window);  // the window with its frame
int ReleaseDC(HWND window, HDC dc);
HDC CreateCompatibleDC(HDC dc);  // draws nowhere until a bitmap is selected
// "DIB": a context over the caller's packed DIB, which has to outlive it.
HDC CreateDCA(const char* driver, const char* device, const char* output, const void* packedDIB);
// Pixels anywhere in memory, drawn on like a bitmap. They have to outlive the context.
struct PixelBlock {
    void* topRow = nullptr;
    ptrdiff_t rowBytes = 0;  // to the row below
    int width = 0, height = 0;
    int depth = 32;                 // 1, 2, 4, 8, 16 (5-5-5), 24, 32
    std::vector<uint32_t> colours;  // 0x00RRGGBB, for depths up to 8
};
HDC CreatePixelDC(PixelBlock pixels);
BOOL DeleteDC(HDC dc);
int SaveDC(HDC dc);
BOOL RestoreDC(HDC dc, int saved);  // -1: the one saved last
HWND WindowFromDC(HDC dc);

// Answers the displaced object of the same kind, never null on success.
HGDIOBJ SelectObject(HDC dc, HGDIOBJ object);
template <ObjectKind kind>
ObjectOf<kind>* SelectObject(HDC dc, ObjectOf<kind>* object) {
    return static_cast<ObjectOf<kind>*>(SelectObject(dc, static_cast<HGDIOBJ>(object)));
}
HGDIOBJ GetCurrentObject(HDC dc, ObjectKind kind);
BOOL DeleteObject(HGDIOBJ object);

enum DeviceCapability {
    HORZSIZE = 4,
    VERTSIZE = 6,
    HORZRES = 8,
    VERTRES = 10,
    BITSPIXEL = 12,
    PLANES = 14,
    NUMCOLORS = 24,
    RASTERCAPS = 38,
    LOGPIXELSX = 88,
    LOGPIXELSY = 90,
    SIZEPALETTE = 104,
};
enum RasterCapability {
    RC_BITBLT = 1,
    RC_BITMAP64 = 8,
    RC_DI_BITMAP = 0x80,
    RC_PALETTE = 0x100,
    RC_DIBTODEV = 0x200,
    RC_STRETCHBLT = 0x800,
    RC_STRETCHDIB = 0x2000,
};
int GetDeviceCaps(HDC dc, int index);

enum { TRANSPARENT = 1, OPAQUE = 2 };
enum { ALTERNATE = 1, WINDING = 2 };

// Setters answer the value before.
COLORREF SetTextColor(HDC dc, COLORREF colour);
COLORREF GetTextColor(HDC dc);
COLORREF SetBkColor(HDC dc, COLORREF colour);
COLORREF GetBkColor(HDC dc);
int SetBkMode(HDC dc, int mode);
int GetBkMode(HDC dc);
int SetROP2(HDC dc, int operation);
int GetROP2(HDC dc);
int SetPolyFillMode(HDC dc, int mode);
int SetStretchBltMode(HDC dc, int mode);  // stored only: scaling always takes the nearest pixel
int GetStretchBltMode(HDC dc);

// Device = logical - window origin + viewport origin.
BOOL SetWindowOrgEx(HDC dc, int x, int y, POINT* before = nullptr);
BOOL GetWindowOrgEx(HDC dc, POINT* origin);
BOOL SetViewportOrgEx(HDC dc, int x, int y, POINT* before = nullptr);
BOOL GetViewportOrgEx(HDC dc, POINT* origin);
BOOL SetBrushOrgEx(HDC dc, int x, int y, POINT* before = nullptr);  // device units
BOOL LPtoDP(HDC dc, POINT* points, int count);
BOOL DPtoLP(HDC dc, POINT* points, int count);

// ---- Pens and brushes ----------------------------------------------------------------------------------------------

enum StockObject {
    WHITE_BRUSH = 0,
    LTGRAY_BRUSH,
    GRAY_BRUSH,
    DKGRAY_BRUSH,
    BLACK_BRUSH,
    NULL_BRUSH,
    WHITE_PEN,
    BLACK_PEN,
    NULL_PEN,
    SYSTEM_FONT = 13,
    DEVICE_DEFAULT_FONT,
    DEFAULT_PALETTE,
    DEFAULT_GUI_FONT = 17,
};
HGDIOBJ GetStockObject(int index);

enum { PS_SOLID, PS_DASH, PS_DOT, PS_NULL = 5 };
HPEN CreatePen(int style, int width, COLORREF colour);

HBRUSH CreateSolidBrush(COLORREF colour);
// From a one-bit bitmap: 0 bits draw the context's text colour, 1 bits its background colour of that moment.
HBRUSH CreatePatternBrush(HBITMAP bitmap);
HBRUSH CreateDIBPatternBrush(const void* packedDIB, UINT usage);
HBRUSH DuplicateBrush(HBRUSH brush);
BOOL UnrealizeObject(HGDIOBJ object);

// ---- Bitmaps -------------------------------------------------------------------------------------------------------

struct BITMAP {
    LONG bmType = 0, bmWidth = 0, bmHeight = 0, bmWidthBytes = 0;
    WORD bmPlanes = 1, bmBitsPixel = 0;
    void* bmBits = nullptr;
};

struct BITMAPINFOHEADER {  // the published layout: packed DIBs are files and clipboard data
    DWORD biSize = 40;
    LONG biWidth = 0, biHeight = 0;  // height > 0: the bottom row comes first
    WORD biPlanes = 1, biBitCount = 0;
    DWORD biCompression = 0, biSizeImage = 0;
    LONG biXPelsPerMeter = 0, biYPelsPerMeter = 0;
    DWORD biClrUsed = 0, biClrImportant = 0;
};
static_assert(sizeof(BITMAPINFOHEADER) == 40);

struct RGBQUAD {
    BYTE rgbBlue = 0, rgbGreen = 0, rgbRed = 0, rgbReserved = 0;
};

struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
    RGBQUAD bmiColors[1];  // as many as the depth or biClrUsed says
};

struct DIBSECTION {
    BITMAP dsBm;
    BITMAPINFOHEADER dsBmih;
};

enum { BI_RGB = 0 };
enum { DIB_RGB_COLORS = 0, DIB_PAL_COLORS = 1 };
enum { CBM_INIT = 4 };

HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height);
HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitsPerPixel, const void* rows);
HBITMAP CreateBitmapIndirect(const BITMAP* bitmap);
// The caller and the program's own drawing may write the bits directly, between drawing calls.
HBITMAP CreateDIBSection(HDC dc, const BITMAPINFO* info, UINT usage, void** bits, HANDLE = nullptr, DWORD = 0);
HBITMAP CreateDIBitmap(HDC dc, const BITMAPINFOHEADER* header, DWORD init, const void* bits, const BITMAPINFO* info,
                       UINT usage);
// Bytes written; 0 for null and for objects without a record. A DIB section answers sizeof(DIBSECTION).
int GetObject(HGDIOBJ object, int size, void* record);
bool GetBitmapPixels(HBITMAP bitmap, PixelBlock* pixels);  // where they lie; for as long as the bitmap lives
LONG GetBitmapBits(HBITMAP bitmap, LONG size, void* rows);
DWORD SetBitmapBits(HBITMAP bitmap, DWORD size, const void* rows);

// ---- Pixel transfers -----------------------------------------------------------------------------------------------

BOOL BitBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, DWORD operation);
BOOL StretchBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, int fromWidth,
                int fromHeight, DWORD operation);
BOOL PatBlt(HDC dc, int x, int y, int width, int height, DWORD operation);
BOOL ScrollDC(HDC dc, int dx, int dy, const RECT* scroll, const RECT* clip, HRGN uncovered, RECT* uncoveredBox);
COLORREF GetPixel(HDC dc, int x, int y);

// The source rectangle of a bottom-up DIB counts from its bottom edge. Results: rows of the source, 0 = failed.
int SetDIBitsToDevice(HDC dc, int x, int y, DWORD width, DWORD height, int fromX, int fromY, UINT firstRow, UINT rows,
                      const void* bits, const BITMAPINFO* info, UINT usage);
int StretchDIBits(HDC dc, int x, int y, int width, int height, int fromX, int fromY, int fromWidth, int fromHeight,
                  const void* bits, const BITMAPINFO* info, UINT usage, DWORD operation);
int GetDIBits(HDC dc, HBITMAP bitmap, UINT firstRow, UINT rows, void* bits, BITMAPINFO* info, UINT usage);
int SetDIBits(HDC dc, HBITMAP bitmap, UINT firstRow, UINT rows, const void* bits, const BITMAPINFO* info, UINT usage);

// ---- Lines and shapes ----------------------------------------------------------------------------------------------

BOOL MoveToEx(HDC dc, int x, int y, POINT* before = nullptr);
BOOL GetCurrentPositionEx(HDC dc, POINT* position);
BOOL LineTo(HDC dc, int x, int y);  // without the end pixel
BOOL Polyline(HDC dc, const POINT* points, int count);
BOOL Arc(HDC dc, int left, int top, int right, int bottom, int startX, int startY, int endX, int endY);

// Filled with the brush, outlined with the pen. Without a pen a Rectangle ends one row and column earlier.
BOOL Rectangle(HDC dc, int left, int top, int right, int bottom);
BOOL Ellipse(HDC dc, int left, int top, int right, int bottom);
BOOL RoundRect(HDC dc, int left, int top, int right, int bottom, int width, int height);
BOOL Polygon(HDC dc, const POINT* points, int count);
BOOL PolyPolygon(HDC dc, const POINT* points, const int* counts, int polygons);

int FillRect(HDC dc, const RECT* rect, HBRUSH brush);
BOOL FillRgn(HDC dc, HRGN region, HBRUSH brush);
BOOL FrameRgn(HDC dc, HRGN region, HBRUSH brush, int width, int height);
BOOL PaintRgn(HDC dc, HRGN region);
BOOL InvertRgn(HDC dc, HRGN region);

// ---- Regions and clipping ------------------------------------------------------------------------------------------

enum RegionType { ERROR_REGION = 0, NULLREGION, SIMPLEREGION, COMPLEXREGION };
enum RegionOperation { RGN_AND = 1, RGN_OR, RGN_XOR, RGN_DIFF, RGN_COPY };

struct RGNDATAHEADER {
    DWORD dwSize = 32, iType = 1, nCount = 0, nRgnSize = 0;
    RECT rcBound;
};
struct RGNDATA {
    RGNDATAHEADER rdh;
    // followed by the rectangles
};
struct XFORM {
    float eM11 = 1, eM12 = 0, eM21 = 0, eM22 = 1, eDx = 0, eDy = 0;
};

// An inverted box is an empty region.
HRGN CreateRectRgn(int left, int top, int right, int bottom);
HRGN CreateRectRgnIndirect(const RECT* rect);
HRGN CreateEllipticRgnIndirect(const RECT* rect);
HRGN CreateRoundRectRgn(int left, int top, int right, int bottom, int width, int height);
HRGN CreatePolygonRgn(const POINT* points, int count, int fillMode);
HRGN CreatePolyPolygonRgn(const POINT* points, const int* counts, int polygons, int fillMode);
HRGN ExtCreateRegion(const XFORM* transform, DWORD size, const RGNDATA* data);
BOOL SetRectRgn(HRGN region, int left, int top, int right, int bottom);
int CombineRgn(HRGN result, HRGN a, HRGN b, int operation);
int OffsetRgn(HRGN region, int dx, int dy);
int GetRgnBox(HRGN region, RECT* box);
BOOL EqualRgn(HRGN a, HRGN b);
BOOL PtInRegion(HRGN region, int x, int y);
BOOL RectInRegion(HRGN region, const RECT* rect);
DWORD GetRegionData(HRGN region, DWORD size, RGNDATA* data);  // data null: bytes needed

int SelectClipRgn(HDC dc, HRGN region);  // device units; copies the region
int GetClipRgn(HDC dc, HRGN region);     // 1 = copied, 0 = no clip region
int GetClipBox(HDC dc, RECT* box);       // of all that can be drawn on, logical units
int IntersectClipRect(HDC dc, int left, int top, int right, int bottom);

// ---- Text and fonts ------------------------------------------------------------------------------------------------

enum { FW_NORMAL = 400, FW_BOLD = 700 };
enum { DEFAULT_PITCH = 0, FIXED_PITCH = 1, VARIABLE_PITCH = 2 };
enum { TMPF_FIXED_PITCH = 1 /* set: variable pitch */, TMPF_VECTOR = 2, TMPF_TRUETYPE = 4, TMPF_DEVICE = 8 };
enum { FF_ROMAN = 0x10, FF_SWISS = 0x20, FF_MODERN = 0x30, FF_SCRIPT = 0x40, FF_DECORATIVE = 0x50 };
enum { TRUETYPE_FONTTYPE = 4 };
constexpr int LF_FACESIZE = 32;

struct LOGFONTA {
    LONG lfHeight = 0;  // < 0: em height, > 0: height of a line, 0: 12 pixels em
    LONG lfWidth = 0, lfEscapement = 0, lfOrientation = 0, lfWeight = 0;
    BYTE lfItalic = 0, lfUnderline = 0, lfStrikeOut = 0, lfCharSet = 0;
    BYTE lfOutPrecision = 0, lfClipPrecision = 0, lfQuality = 0, lfPitchAndFamily = 0;
    char lfFaceName[LF_FACESIZE] = {};
};
static_assert(sizeof(LOGFONTA) == 60);

struct ENUMLOGFONTA {
    LOGFONTA elfLogFont;
    char elfFullName[64] = {};
    char elfStyle[32] = {};
};

struct TEXTMETRICA {
    LONG tmHeight = 0, tmAscent = 0, tmDescent = 0, tmInternalLeading = 0, tmExternalLeading = 0;
    LONG tmAveCharWidth = 0, tmMaxCharWidth = 0, tmWeight = 0, tmOverhang = 0;
    BYTE tmFirstChar = 32, tmLastChar = 255, tmDefaultChar = 31, tmBreakChar = 32;
    BYTE tmItalic = 0, tmUnderlined = 0, tmStruckOut = 0, tmPitchAndFamily = 0, tmCharSet = 0;
};

struct ABC {
    int abcA = 0;
    UINT abcB = 0;
    int abcC = 0;
};
struct ABCFLOAT {
    float abcfA = 0, abcfB = 0, abcfC = 0;
};

HFONT CreateFontIndirectA(const LOGFONTA* font);
HFONT CreateFontA(int height, int width, int escapement, int orientation, int weight, DWORD italic, DWORD underline,
                  DWORD strikeOut, DWORD charSet, DWORD outPrecision, DWORD clipPrecision, DWORD quality,
                  DWORD pitchAndFamily, const char* face);
using FONTENUMPROCA = int (*)(const ENUMLOGFONTA* font, const TEXTMETRICA* metrics, DWORD type, intptr_t param);
// Face null: once for each family; else once for each style of it, the regular one first.
int EnumFontFamiliesA(HDC dc, const char* face, FONTENUMPROCA procedure, intptr_t param);
int AddFontResourceA(const char* path);
BOOL RemoveFontResourceA(const char* path);

enum { TA_LEFT = 0, TA_TOP = 0, TA_UPDATECP = 1, TA_RIGHT = 2, TA_CENTER = 6, TA_BOTTOM = 8, TA_BASELINE = 24 };
enum { ETO_OPAQUE = 2, ETO_CLIPPED = 4 };
enum DrawTextFlag {
    DT_LEFT = 0,
    DT_CENTER = 1,
    DT_RIGHT = 2,
    DT_VCENTER = 4,
    DT_BOTTOM = 8,
    DT_WORDBREAK = 0x10,
    DT_SINGLELINE = 0x20,
    DT_NOCLIP = 0x100,
    DT_CALCRECT = 0x400,
    DT_NOPREFIX = 0x800,
    DT_END_ELLIPSIS = 0x8000,
};
UINT SetTextAlign(HDC dc, UINT align);
UINT GetTextAlign(HDC dc);
BOOL SetTextJustification(HDC dc, int extra, int breaks);
// Soft edges instead of one-bit glyphs; on for the screen, off for bitmaps. Answers the setting before. Widths are the
// same either way.
BOOL SetTextSmoothing(HDC dc, BOOL smooth);

BOOL TextOutA(HDC dc, int x, int y, const char* text, int count);
BOOL ExtTextOutA(HDC dc, int x, int y, UINT options, const RECT* rect, const char* text, UINT count, const int* dx);
int DrawTextA(HDC dc, const char* text, int count, RECT* rect, UINT flags);  // height of the text
BOOL GetTextExtentPoint32A(HDC dc, const char* text, int count, SIZE* size);
BOOL GetTextExtentPointA(HDC dc, const char* text, int count, SIZE* size);
BOOL GetTextExtentExPointA(HDC dc, const char* text, int count, int maxWidth, int* fit, int* dx, SIZE* size);
BOOL GetTextMetricsA(HDC dc, TEXTMETRICA* metrics);
BOOL GetCharABCWidthsA(HDC dc, UINT first, UINT last, ABC* widths);
BOOL GetCharABCWidthsFloatA(HDC dc, UINT first, UINT last, ABCFLOAT* widths);

// ---- Cursors and icons ---------------------------------------------------------------------------------------------

enum SystemCursor { IDC_ARROW = 32512, IDC_IBEAM = 32513, IDC_WAIT = 32514, IDC_CROSS = 32515 };
enum SystemIcon { IDI_HAND = 32513, IDI_EXCLAMATION = 32515, IDI_ASTERISK = 32516 };

// One-bit rows of four bytes; and 1 with xor 1 inverts the screen and is shown black.
HCURSOR CreateCursor(HINSTANCE instance, int hotX, int hotY, int width, int height, const void* andRows,
                     const void* xorRows);
BOOL DestroyCursor(HCURSOR cursor);
HCURSOR LoadSystemCursor(SystemCursor which);
HCURSOR LoadNamedCursor(const char* name);  // "PlusCursor", "DragSingleCursor", "DragMultipleCursor"
HICON LoadSystemIcon(SystemIcon which);
BOOL DrawIcon(HDC dc, int x, int y, HICON icon);  // blended by its opacity

// ---- Palettes: a 32-bit screen has none, the calls keep records ----------------------------------------------------

enum { PC_RESERVED = 1, PC_NOCOLLAPSE = 4 };
enum { SYSPAL_STATIC = 1, SYSPAL_NOSTATIC = 2 };
struct PALETTEENTRY {
    BYTE peRed = 0, peGreen = 0, peBlue = 0, peFlags = 0;
};
struct LOGPALETTE {
    WORD palVersion = 0x300, palNumEntries = 0;
    PALETTEENTRY palPalEntry[1];
};
HPALETTE CreatePalette(const LOGPALETTE* palette);
HPALETTE SelectPalette(HDC dc, HPALETTE palette, BOOL background);
UINT RealizePalette(HDC dc);
UINT GetPaletteEntries(HPALETTE palette, UINT first, UINT count, PALETTEENTRY* entries);
UINT SetPaletteEntries(HPALETTE palette, UINT first, UINT count, const PALETTEENTRY* entries);
BOOL AnimatePalette(HPALETTE palette, UINT first, UINT count, const PALETTEENTRY* entries);
BOOL ResizePalette(HPALETTE palette, UINT count);
UINT GetSystemPaletteEntries(HDC dc, UINT first, UINT count, PALETTEENTRY* entries);
UINT SetSystemPaletteUse(HDC dc, UINT use);

// ---- Printing to a PDF file ----------------------------------------------------------------------------------------

// Draws on pages of 300 dots an inch; (0, 0) is the corner of the printable area. Until a page starts the context can
// only be asked and measured with.
HDC CreatePrinterDC(SIZE paper, RECT printable);  // dots
bool StartDoc(HDC dc, const char* windowsPath);
bool StartPage(HDC dc);  // white
bool EndPage(HDC dc, int copies = 1);
bool EndDoc(HDC dc);  // false: the file could not be written, and there is none
void AbortDoc(HDC dc);

// ---- The screen, for the window layer ------------------------------------------------------------------------------

struct ScreenPixels {
    uint32_t* pixels = nullptr;  // 0x??RRGGBB, top row first
    ptrdiff_t rowPixels = 0;
    int width = 0, height = 0;
};
void SetScreenSize(int width, int height);  // keeps the picture as far as it fits
ScreenPixels GetScreenPixels();
bool TakeScreenDamage(RECT* damage);    // the box drawn on since the last call; false: nothing was
void AddScreenDamage(const RECT& box);  // for who writes the pixels directly

enum class WindowPart { Client, Whole };
// Where the part of the window stands on the screen and what can be seen of it (screen coordinates; the region is the
// context's own, to be filled). False: no such window, nothing is drawn.
using WindowPlaceFinder = bool (*)(HWND window, WindowPart part, POINT* origin, HRGN visible);
void SetWindowPlaceFinder(WindowPlaceFinder finder);
// To be called whenever a window moves, appears, disappears or changes its order: contexts then ask again.
void WindowPlacesChanged();

// A client context that shows only what lies in the update region (screen coordinates, copied).
HDC GetUpdateDC(HWND window, HRGN update);

}  // namespace host
