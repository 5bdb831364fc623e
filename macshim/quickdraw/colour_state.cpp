#include "macshim/quickdraw/colour_state.h"

#include "macshim/quickdraw/colour_matching.h"
#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/lines.h"
#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/picture_recording.h"
#include "macshim/quickdraw/pixmap_forms.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/seed_fill.h"
#include "macshim/session.h"
#include "macshim/toolbox_globals.h"
#include "platform/ui.h"

namespace {

constexpr RGBColor kBlack = {}, kWhite = {0xFFFF, 0xFFFF, 0xFFFF};

struct ClassicColor {
    int32_t code;
    RGBColor rgb;
};
constexpr ClassicColor kClassicColors[] = {
    {blackColor, kBlack},
    {whiteColor, kWhite},
    {redColor, {0xDD6B, 0x08C2, 0x06A2}},
    {greenColor, {0x0000, 0x8000, 0x11B0}},
    {blueColor, {0x0000, 0x0000, 0xD400}},
    {cyanColor, {0x0241, 0xAB54, 0xEAFF}},
    {magentaColor, {0xF2D7, 0x0856, 0x84EC}},
    {yellowColor, {0xFC00, 0xF37D, 0x052F}},
};

// The colour itself, or the first that agrees in the planes that matter most.
const ClassicColor* FindClassicColor(int32_t code) {
    for (const int32_t mask : {~0, 0x1E0, 0x1C0}) {
        for (const ClassicColor& colour : kClassicColors) {
            if ((colour.code & mask) == (code & mask)) return &colour;
        }
    }
    return nullptr;
}

int32_t NearestClassicColor(const RGBColor& rgb) {
    constexpr int32_t kByTopBits[8] = {blackColor, blueColor,    greenColor,  cyanColor,
                                       redColor,   magentaColor, yellowColor, whiteColor};
    return kByTopBits[(rgb.red >> 15) * 4 + (rgb.green >> 15) * 2 + (rgb.blue >> 15)];
}

bool TakesRGB() {
    return IsColorPort(current.port) && librarySettings[kSettingRGBColours];
}

void SetClassic(int32_t code, int32_t GrafPort::*field, RGBColor GrafPort::*rgbField, int opcode) {
    if (!current.port) return;
    picture::RecordClassicColor(opcode, code);
    const ClassicColor* colour = FindClassicColor(code);
    if (!colour) return;
    current.port->*field = code;
    current.port->*rgbField = colour->rgb;
}

RGBColor Drawn(const RGBColor& colour) {
    return current.record && current.record->depth == 1 ? MonoReduce(colour) : colour;
}

// ---- Search and complement procedures of a device ------------------------------------------------------------------

void AddProcedure(DeviceProcNode** GDevice::*list, ProcPtr procedure) {
    GDevice& device = **GetGDevice();
    DeviceProcNode** node = NewRecord<DeviceProcNode>();
    if (!node) return;
    **node = {device.*list, procedure};
    device.*list = node;
}

void RemoveProcedure(DeviceProcNode** GDevice::*list, ProcPtr procedure) {
    for (DeviceProcNode*** link = &((*GetGDevice())->*list); *link; link = &(**link)->next) {
        if ((**link)->procedure != procedure) continue;
        DeviceProcNode** found = *link;
        *link = (*found)->next;
        DisposeHandle(AsHandle(found));
        return;
    }
}

}  // namespace

RGBColor MonoReduce(const RGBColor& colour) {
    const uint32_t luminance = (5u * colour.red + 9u * colour.green + 2u * colour.blue) & ~15u;
    return luminance > 0x80000 ? kWhite : kBlack;
}

RGBColor ColorOf(host::COLORREF colour) {
    return {uint16_t(host::GetRValue(colour) * 257), uint16_t(host::GetGValue(colour) * 257),
            uint16_t(host::GetBValue(colour) * 257)};
}

RGBColor DrawnForeground() {
    return Drawn(current.port->rgbFgColor);
}
RGBColor DrawnBackground() {
    return Drawn(current.port->rgbBkColor);
}

// ---- Foreground and background -------------------------------------------------------------------------------------

void ForeColor(int32_t code) {
    SetClassic(code, &GrafPort::fgColor, &GrafPort::rgbFgColor, picture::kFgColor);
}
void BackColor(int32_t code) {
    SetClassic(code, &GrafPort::bkColor, &GrafPort::rgbBkColor, picture::kBkColor);
}

void RGBForeColor(const RGBColor* colour) {
    if (!TakesRGB()) return ForeColor(NearestClassicColor(*colour));
    picture::RecordColor(picture::kRGBFgCol, *colour);
    current.port->rgbFgColor = *colour;
}

void RGBBackColor(const RGBColor* colour) {
    if (!TakesRGB()) return BackColor(NearestClassicColor(*colour));
    picture::RecordColor(picture::kRGBBkCol, *colour);
    current.port->rgbBkColor = *colour;
}

void GetForeColor(RGBColor* colour) {
    *colour = IsColorPort(current.port) ? current.port->rgbFgColor : DrawnForeground();
}
void GetBackColor(RGBColor* colour) {
    *colour = IsColorPort(current.port) ? current.port->rgbBkColor : DrawnBackground();
}

void OpColor(const RGBColor* colour) {
    if (IsColorPort(current.port) && current.port->grafVars) (*current.port->grafVars)->rgbOpColor = *colour;
}
void HiliteColor(const RGBColor* colour) {
    if (IsColorPort(current.port) && current.port->grafVars) (*current.port->grafVars)->rgbHiliteColor = *colour;
}

void InvertColor(RGBColor* colour) {
    HSVColor hsv;
    RGB2HSV(colour, &hsv);
    hsv.hue = uint16_t(hsv.hue + (hsv.hue < 0x8000 ? 0x7FFF : 0x8001));
    HSV2RGB(&hsv, colour);
}

Boolean RealColor(const RGBColor*) {
    return false;
}

// ---- Single pixels -------------------------------------------------------------------------------------------------

void GetCPixel(int16_t h, int16_t v, RGBColor* colour) {
    const Point pt = MapPointToDevice({v, h});
    host::COLORREF pixel = host::GetPixel(current.dc, pt.h, pt.v);
    if (pixel == host::CLR_INVALID && current.record->window) {
        // Outside the window: what the screen shows there.
        host::POINT place = {pt.h, pt.v};
        host::ClientToScreen(current.record->window, &place);
        const host::HDC screen = host::GetDC(nullptr);
        pixel = host::GetPixel(screen, place.x, place.y);
        host::ReleaseDC(nullptr, screen);
    }
    *colour = pixel == host::CLR_INVALID ? kBlack : ColorOf(pixel);
}

void SetCPixel(int16_t h, int16_t v, const RGBColor* colour) {
    RGBColor before;
    GetForeColor(&before);
    RGBForeColor(colour);
    MoveTo(h, v), Line(0, 0);
    RGBForeColor(&before);
}

Boolean GetPixel(int16_t h, int16_t v) {
    const Point pt = MapPointToDevice({v, h});
    return host::GetPixel(current.dc, pt.h, pt.v) != host::RGB(255, 255, 255);
}

// ---- Devices -------------------------------------------------------------------------------------------------------

void SetDeviceAttribute(GDHandle device, int16_t attribute, Boolean value) {
    const int16_t bit = int16_t(1u << (attribute & 31));
    int16_t& flags = (*device)->gdFlags;
    flags = int16_t(value ? flags | bit : flags & ~bit);
}
Boolean TestDeviceAttribute(GDHandle device, int16_t attribute) {
    return uint16_t((*device)->gdFlags) >> (attribute & 31) & 1;
}

void AddSearch(ColorSearchProc procedure) {
    AddProcedure(&GDevice::gdSearchProc, ProcPtr(procedure));
}
void AddCompProc(ColorComplementProc procedure) {
    AddProcedure(&GDevice::gdCompProc, ProcPtr(procedure));
}
void DelSearch(ColorSearchProc procedure) {
    RemoveProcedure(&GDevice::gdSearchProc, ProcPtr(procedure));
}
void DelCompProc(ColorComplementProc procedure) {
    RemoveProcedure(&GDevice::gdCompProc, ProcPtr(procedure));
}

void DeviceLoop(RgnHandle, DeviceLoopProc procedure, intptr_t userData, uint32_t) {
    const GDHandle device = GetGDevice();
    if (procedure) procedure((*(*device)->gdPMap)->pixelSize, (*device)->gdFlags, device, userData);
}

// ---- Copies --------------------------------------------------------------------------------------------------------

void CopyPixMap(PixMapHandle source, PixMapHandle destination) {
    if (!HasRecord(source) || !HasRecord(destination)) return;
    const PixMap& from = **source;
    PixMap& to = **destination;
    const CTabHandle table = to.pmTable;
    // The published part; what ties a PixMap to the host stays each one's own.
    PixMap copy = from;
    copy.pmTable = table;
    copy.pmExtFlags = to.pmExtFlags;
    copy.pmDeviceDC = to.pmDeviceDC, copy.pmMemoryDC = to.pmMemoryDC;
    copy.pmBitmap = to.pmBitmap, copy.pmSavedObject = to.pmSavedObject;
    copy.pmDIBTableSeed = to.pmDIBTableSeed, copy.pmDIBHeader = to.pmDIBHeader, copy.pmDIBBits = to.pmDIBBits;
    to = copy;
    if (from.pmTable && table) {
        PtrToXHand(*from.pmTable, AsHandle(table), GetHandleSize(AsHandle(from.pmTable)));
    }
    if (host::HBITMAP bitmap = from.pmBitmap ? MSH_CopyBM(from.pmBitmap) : nullptr) {
        host::DeleteObject(std::exchange(to.pmBitmap, bitmap));
    }
}

int32_t CopyPixPat(PixPatHandle source, PixPatHandle destination) {
    if (!HasRecord(source) || !HasRecord(destination)) return 0;
    const PixPat& from = **source;
    PixPat& to = **destination;
    to.patType = from.patType, to.patXValid = -1, to.pat1Data = from.pat1Data, to.patForeColor = from.patForeColor;
    CopyPixMap(from.patMap, to.patMap);
    for (Handle PixPat::*data : {&PixPat::patData, &PixPat::patXData, &PixPat::patXMap}) {
        if (from.*data && to.*data) PtrToXHand(*(from.*data), to.*data, GetHandleSize(from.*data));
    }
    return 0;
}

void CopyDeepMask(const BitMap* source, const BitMap* mask, const BitMap* destination, const Rect* sourceRect,
                  const Rect* maskRect, const Rect* destinationRect, int16_t, RgnHandle) {
    CopyMask(source, mask, destination, sourceRect, maskRect, destinationRect);
}

int32_t GetCTSeed() {
    static int32_t seed = 65793;
    return seed++;
}

int16_t QDError() {
    return 0;
}
