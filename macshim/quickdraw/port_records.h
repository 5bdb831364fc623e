// What the library keeps for each open port: the device context it draws into and how local coordinates reach it.
// State of the port itself (pen, colours, text) is read from the port whenever something is drawn.
#pragma once

#include "macshim/quickdraw/port_types.h"

// From a port's local coordinates to those of its device context.
struct PortMapping {
    Point sourceOrigin, deviceOrigin;  // the one lies where the other does
    Point sourceExtent = {1, 1}, deviceExtent = {1, 1};
    bool scaled = false;
    int16_t rotation = 0;  // 0, 90, 180, 270
    uint16_t flips = 0;    // 1 mirrors horizontally, otherwise 2 vertically; 0x800 and up: how the printer was told
    Point rotationCentre;  // from sourceOrigin

    bool Turns() const { return rotation || (flips & 0x7FF); }
    bool IsNeeded() const { return scaled || Turns() || sourceOrigin != Point{} || deviceOrigin != Point{}; }
};

struct PortFont;

struct PortRecord {
    GrafPtr port = nullptr;
    host::HWND window = nullptr;
    host::HDC dc = nullptr;
    host::HDC pixelsDC = nullptr;  // in place of the port's own: pixels that a program has given to the port
    PortMapping mapping;
    Point devicePen;  // the pen in device coordinates

    bool ownsContext = false;  // closing the port deletes it
    bool isWindow = false;     // its window's visibility and update region follow
    bool visible = true;
    bool clipEmpty = false;  // nothing can be drawn
    bool prints = false;
    bool dialogFont = false;  // text set-up of dialogs and the screen port
    bool hairline = false;    // every pen is one pixel wide
    uint8_t depth = 32;       // bits of a pixel of the context

    host::HPEN pen = nullptr;  // the last one made
    int penWidth = 0, penStyle = 0;
    RGBColor penColour;
    host::HBRUSH solidBrush = nullptr, patternBrush = nullptr;  // the last ones made
    RGBColor solidColour;
    Pattern brushPattern;
    int16_t brushAlignment = 0;  // nesting
    Point brushOrigin;
    PixPatHandle ownPnPixPat = nullptr, ownBkPixPat = nullptr, ownFillPixPat = nullptr;
    PaletteHandle palette = nullptr;  // of a port that has no room for it

    bool lineWidthSet = false;  // a line-width picture comment holds
    Fixed lineWidth = 0x10000;
    int16_t ovalWidth = 1, ovalHeight = 1;  // of the round rectangles of a picture being played

    bool textDirty = true;  // the font has to be made again
    host::HFONT font = nullptr;
    int16_t fontNumber = 0, fontSize = 0;  // what it was made for
    Style fontFace = 0;
    bool ownsFont = false, isTrueType = false;
    double textStretch = 1;  // of letters across, while a picture of other proportions is played
    bool deviceIndependentText = false, measureOnDevice = false;
    host::TEXTMETRICA textMetrics;

    bool offscreen = false;  // drawing goes into a bitmap until MSH_EndOffScreen
    Point offscreenShift;    // viewport offset of that drawing
    Point offscreenOrigin;   // of the port when it began
};

constexpr int kPortRecords = 256;
extern PortRecord* PortRecordTable[kPortRecords];  // by patStretch; 0 is the screen port's

// The port that is drawn into. Changed by SetPort; who works on another record for a moment puts it back.
struct CurrentDrawing {
    GrafPtr port = nullptr;
    PortRecord* record = nullptr;
    host::HDC dc = nullptr;
};
extern CurrentDrawing current;

// Takes a procedure out of the current port's grafProcs for as long as this lives, so that it is not called again by
// the standard one that it calls.
template <typename Procedure>
class StandardProcedure {
  public:
    explicit StandardProcedure(Procedure QDProcs::*slot) : procs(current.port->grafProcs), slot(slot) {
        if (procs) saved = std::exchange(procs->*slot, nullptr);
    }
    ~StandardProcedure() {
        if (procs) procs->*slot = saved;
    }
    StandardProcedure(const StandardProcedure&) = delete;

  private:
    QDProcsPtr procs;
    Procedure QDProcs::*slot;
    Procedure saved = nullptr;
};

// What the Printing Manager tells about an open print job. The context is null outside of one.
struct PrintingState {
    host::HDC dc = nullptr;
    Rect page;             // in the print port's coordinates
    host::RECT printable;  // in dots
    int32_t scalePercent = 100;
    bool takesPostScript = false;
    bool hasOneInk = false;  // colours come out as dots of black
    int drawingDot = 1;      // drawings are made of squares with this side; text is finer
    Point rotationCentre;    // set by picture comments
};
extern PrintingState printingState;
bool IsPrinter(host::HDC dc);
bool HasOneInk(host::HDC dc);

int AllocPortRecord(GrafPtr port);  // the slot, also in patStretch; -1: all are taken
void FreePortRecord(GrafPtr port);
PortRecord* RecordOf(const GrafPort* port);  // null when it has none
void FreeRecordOfDC(host::HDC dc);
void InitPortMapping(PortRecord& record);
void SetCurrentRecordDC(host::HDC dc);
void SetPortVisible(GrafPtr window, bool visible);
void ReleasePortObjects(PortRecord& record);  // takes pens, brushes and font out of its context

// The context that the current port draws into.
host::HDC MSH_GetCurrentDC();
// Redirects the current port into another context and answers the one before; null only asks. Mode 1: every object
// selected there is selected into the former context, too.
host::HDC MSH_SwaphDC(host::HDC dc, int16_t mode);
void MSH_ChangeThePortAttr();  // after fields of the current port were written directly

// ---- Transfer modes ------------------------------------------------------------------------------------------------

int Rop2ForMode(int mode);
int BkModeForMode(int mode);
bool ModeNeedsPixelEngine(int mode);  // the host has no operation for it
host::COLORREF RGBToColorRef(const RGBColor& colour);
host::HPEN RealizePen();  // selected into the current context

// ---- Coordinates ---------------------------------------------------------------------------------------------------

void SetMappingOrigin(int16_t h, int16_t v);
void UpdateDevicePen();
Point DevicePenSize();  // of the current port

Point MapPointToDevice(Point local);
Point MapPointToLocal(Point device);
Rect MapMacRectToDevice(const Rect& local);  // never empty when it was not and is scaled
host::RECT MapRectToDevice(const host::RECT& local);
host::RECT MapRectForPort(PortRecord* record, const host::RECT& local);
host::RECT MapRectToLocal(const host::RECT& device);
Point MapSizeToDevice(Point size);
Point MapSizeToLocal(Point size);
int ScaleRoundH(Fixed length);  // to whole device pixels
int ScaleRoundV(Fixed length);

void MapRgnToDevice(RgnHandle region);
void MapRgnToLocal(RgnHandle region);
void MapRgnForPort(PortRecord* record, RgnHandle region);
void MapRgnToLocalForPort(PortRecord* record, RgnHandle region);
void OffsetRgnToScreen(host::HWND window, RgnHandle region);
void OffsetRgnToClient(host::HWND window, PortRecord* record, RgnHandle region);

host::RECT ToRECT(const Rect& r);
Rect ToRect(const host::RECT& r);
