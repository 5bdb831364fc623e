#include "macshim/quickdraw/ports.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/copy_bits.h"
#include "macshim/quickdraw/lines.h"
#include "macshim/quickdraw/offscreen_drawing.h"
#include "macshim/quickdraw/palettes.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/picture_comments.h"
#include "macshim/quickdraw/picture_playback.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/regions.h"
#include "macshim/quickdraw/shapes.h"
#include "macshim/quickdraw/startup.h"
#include "macshim/quickdraw/text.h"
#include "macshim/session.h"
#include "macshim/toolbox_globals.h"
#include "macshim/utilities/trap_patches.h"

GrafPort ScreenPort;
int16_t DialogNestingCount = 0;
WindowHooks windowHooks;

namespace {

std::vector<GrafPtr> openPorts;
host::HDC nextContext = nullptr;  // for the next port to open
bool nextContextOwned = false, lastPortOpened = false;

const CQDProcs& StandardProcs() {
    static const CQDProcs procs = [] {
        CQDProcs standard;
        standard.textProc = StdText, standard.lineProc = StdLine;
        standard.rectProc = StdRect, standard.rRectProc = StdRRect;
        standard.ovalProc = StdOval, standard.arcProc = StdArc;
        standard.polyProc = StdPoly, standard.rgnProc = StdRgn;
        standard.bitsProc = StdBits, standard.commentProc = StdComment;
        standard.txMeasProc = StdTxMeas, standard.getPicProc = StdGetPic, standard.putPicProc = StdPutPic;
        return standard;
    }();
    return procs;
}

void MakeCurrent(GrafPtr port) {
    PortRecord* record = RecordOf(port);
    current = {port, record, record ? record->dc : nullptr};
    *toolboxGlobals.thePort = port;
}

void ChoosePortDC(PortRecord& record) {
    if (nextContext) {
        record.dc = std::exchange(nextContext, nullptr);
        record.ownsContext = std::exchange(nextContextOwned, false);
    } else {
        const GDHandle device = *toolboxGlobals.TheGDevice;
        record.dc = HasRecord(device) && (*device)->gdRefNum && (*device)->gdReserved ? (*device)->gdReserved
                                                                                      : SharedMemoryDC();
    }
    host::SetTextAlign(record.dc, host::TA_BASELINE);
    record.depth = uint8_t(DeviceDepth(record.dc));
}

// Windows of dialogs write in the colours of controls.
void SetDefaultColours() {
    RGBColor fore = {}, back = {0xFFFF, 0xFFFF, 0xFFFF};
    if (DialogNestingCount) {
        fore = ColorOf(host::GetSysColor(host::COLOR_BTNTEXT));
        back = ColorOf(host::GetSysColor(HasFlag(kFlagThreeD) ? host::COLOR_BTNFACE : host::COLOR_WINDOW));
    }
    RGBForeColor(&fore), RGBBackColor(&back);
}

void SetDefaults(GrafPtr port, bool isColor) {
    port->device = 0;
    port->picSave = nullptr, port->rgnSave = nullptr, port->polySave = nullptr, port->grafProcs = nullptr;
    port->fgColor = blackColor, port->bkColor = whiteColor;
    port->rgbFgColor = {}, port->rgbBkColor = {0xFFFF, 0xFFFF, 0xFFFF};
    const Rect screen = toolboxGlobals.screenBits->bounds;
    if (isColor) {
        port->portVersion = kColorPortVersion;
        if (HasRecord(port->grafVars)) {
            **port->grafVars = {};
            (*port->grafVars)->rgbHiliteColor = *toolboxGlobals.HiliteRGB;
        }
        port->chExtra = port->pnLocHFrac = 0;
        SetDefaultColours();
    } else {
        port->portBits.baseAddr = Ptr(kPortRecordBase | uintptr_t(port->patStretch));
        port->portBits.rowBytes = 0, port->portBits.bounds = screen;
    }
    port->portRect = screen;
    port->pnLoc = {}, port->pnSize = {1, 1}, port->pnMode = patCopy;
    BackPat(&kWhitePattern), SetFillPat(&kBlackPattern), PenPat(&kBlackPattern);
    port->pnVis = port->txFont = port->txFace = 0;
    port->txMode = srcOr, port->txSize = 12, port->spExtra = 0, port->colrBit = 0;
    for (const RgnHandle region : {port->visRgn, port->clipRgn}) {
        if (region) SetRectRgn(region, -16383, -16383, 16383, 16383);
    }
    PortRecord& record = *current.record;
    record.lineWidthSet = false, record.lineWidth = 0x10000, record.brushAlignment = 0;
    InitPortMapping(record);
    MSH_ClipRgnChange(port);
    host::SetTextAlign(current.dc, host::TA_BASELINE);
}

bool BeginOpening(GrafPtr port) {
    if (AllocPortRecord(port) < 0) return false;
    ChoosePortDC(*RecordOf(port));
    MakeCurrent(port);
    port->visRgn = NewRgn(), port->clipRgn = NewRgn();
    return true;
}

void FinishClosing(GrafPtr port, GrafPtr next) {
    std::erase(openPorts, port);
    if (next != port) SetPort(next);
}

GrafPtr PortAfterClosing(GrafPtr port) {
    return current.port && current.port != port ? current.port : &ScreenPort;
}

void DisposePortRegions(GrafPtr port) {
    for (RgnHandle* region : {&port->clipRgn, &port->visRgn}) DisposeRgn(std::exchange(*region, nullptr));
}

}  // namespace

// ---- Opening and closing -------------------------------------------------------------------------------------------

void OpenPort(GrafPtr port) {
    if (!BeginOpening(port)) return;
    port->portBits = {};
    SetDefaults(port, false);
    openPorts.push_back(port);
}

void OpenCPort(CGrafPtr port) {
    lastPortOpened = BeginOpening(port);
    if (!lastPortOpened) return;
    port->portVersion = kColorPortVersion;
    port->portPixMap = NewPixMap();
    port->grafVars = NewRecord<GrafVars>();
    if (HasRecord(port->portPixMap)) {
        PixMap& pixels = **port->portPixMap;
        pixels.baseAddr = Ptr(kPortRecordBase | uintptr_t(port->patStretch));
        DisposeCTable(std::exchange(pixels.pmTable, MainDeviceColors()));  // shared with the device
    }
    PortRecord& record = *current.record;
    port->bkPixPat = record.ownBkPixPat = NewPixPat();
    port->pnPixPat = record.ownPnPixPat = NewPixPat();
    port->fillPixPat = record.ownFillPixPat = NewPixPat();
    SetDefaults(port, true);
    openPorts.push_back(port);
}

bool LastPortOpened() {
    return lastPortOpened;
}

void InitCPort(CGrafPtr port) {
    SetPort(port);
    ReleasePortObjects(*current.record);
    SetDefaults(port, IsColorPort(port));
}

void ClosePort(GrafPtr port) {
    const GrafPtr next = PortAfterClosing(port);
    SetPort(port);
    if (current.port != port) return;
    DisposePortRegions(port);
    FreePortRecord(port);
    FinishClosing(port, next);
}

void CloseCPort(CGrafPtr port) {
    const GrafPtr next = PortAfterClosing(port);
    SetPort(port);
    if (current.port != port) return;
    DisposePortRegions(port);
    DisposeRecord(port->grafVars);
    for (PixPatHandle* pattern : {&port->bkPixPat, &port->pnPixPat, &port->fillPixPat}) {
        DisposePixPat(std::exchange(*pattern, nullptr));
    }
    if (HasRecord(port->portPixMap)) (*port->portPixMap)->pmTable = nullptr;  // the device's
    FreePortRecord(port);
    DisposePixMap(std::exchange(port->portPixMap, nullptr));
    FinishClosing(port, next);
}

void SetNextPortWindow(host::HDC dc) {
    nextContext = dc;
    nextContextOwned = false;
}

void OpenPortForHDC(CGrafPtr port, host::HDC dc) {
    SetNextPortWindow(dc);
    OpenCPort(port);
    DropPortBrushes();
}

host::HDC MSH_OffScreenDC(PixMapHandle pixels, uint16_t mode) {
    constexpr uint16_t kShared = 1, kThroughDriver = 2;
    nextContextOwned = false;
    if (mode & kShared) return nextContext = SharedMemoryDC();
    if ((mode & kThroughDriver) && HasRecord(pixels)) {
        PixMap& map = **pixels;
        if (!map.pmDeviceDC && map.pmDIBHeader) {
            map.pmDeviceDC = host::CreateDCA("DIB", nullptr, nullptr, *map.pmDIBHeader);
        }
        return nextContext = map.pmDeviceDC;
    }
    nextContextOwned = true;
    return nextContext = host::CreateCompatibleDC(current.dc);
}

void MSH_DialogFontMode(GrafPtr port, int32_t on) {
    if (PortRecord* record = RecordOf(port)) record->dialogFont = on, record->textDirty = true;
}

// ---- The current port ----------------------------------------------------------------------------------------------

void SetPort(GrafPtr port) {
    const bool isOpen = std::find(openPorts.begin(), openPorts.end(), port) != openPorts.end();
    MakeCurrent(isOpen ? port : &ScreenPort);
}

void GetPort(GrafPtr* port) {
    *port = *toolboxGlobals.thePort;
}

void PortSize(int16_t width, int16_t height) {
    Rect& r = current.port->portRect;
    r.bottom = int16_t(r.top + height), r.right = int16_t(r.left + width);
}

void MovePortTo(int16_t left, int16_t top) {
    Rect& r = current.port->portRect;
    OffsetRect(&r, int16_t(left - r.left), int16_t(top - r.top));
}

static void MoveOrigin(int16_t h, int16_t v) {
    const GrafPtr port = current.port;
    const int16_t dh = int16_t(h - port->portRect.left), dv = int16_t(v - port->portRect.top);
    if (dh == 0 && dv == 0 && current.record->mapping.sourceOrigin == Point{v, h}) return;
    OffsetRect(&port->portRect, dh, dv);
    SetMappingOrigin(h, v);
    OffsetRgn(port->visRgn, dh, dv);
    if (current.record->isWindow && windowHooks.updateRgnOf) {
        if (const RgnHandle update = windowHooks.updateRgnOf(port)) OffsetRgn(update, dh, dv);
    }
    MSH_ClipRgnChange(port);
    if (current.record->brushAlignment) AlignBrushOrigin();
}

static ReplaceableCall setOrigin(0xA878, MoveOrigin);
void SetOrigin(int16_t h, int16_t v) {
    setOrigin(h, v);
}

void MSH_PortRectChange() {
    const Rect& r = current.port->portRect;
    SetMappingOrigin(r.left, r.top);
    MSH_ClipRgnChange(current.port);
}

void ClipRect(const Rect* r) {
    RectRgn(current.port->clipRgn, r);
    MSH_ClipRgnChange(current.port);
}

void SetClip(RgnHandle region) {
    CopyRgn(region, current.port->clipRgn);
    MSH_ClipRgnChange(current.port);
}

void GetClip(RgnHandle region) {
    CopyRgn(current.port->clipRgn, region);
}

// ---- Procedures ----------------------------------------------------------------------------------------------------

void SetStdProcs(QDProcsPtr procs) {
    *procs = StandardProcs();
}
void SetStdCProcs(CQDProcsPtr procs) {
    *procs = StandardProcs();
}

void MSH_StdProcFix(int32_t on) {
    if (!current.port->grafProcs || HasFlag(kFlagPlainCallbacks) || !session.makeCallback || !session.freeCallback)
        return;
    // The record is a row of procedures; those that are not the library's own go through the application's callbacks.
    const size_t count = (IsColorPort(current.port) ? sizeof(CQDProcs) : sizeof(QDProcs)) / sizeof(ProcPtr);
    const auto* standard = reinterpret_cast<const ProcPtr*>(&StandardProcs());
    auto* installed = reinterpret_cast<ProcPtr*>(current.port->grafProcs);
    for (size_t i = 0; i < count; ++i) {
        if (installed[i] == standard[i]) continue;
        if (on) {
            installed[i] = session.makeCallback(installed[i], session.instance);
        } else {
            session.freeCallback(installed[i]);
            installed[i] = standard[i];
        }
    }
}
