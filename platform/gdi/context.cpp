#include "platform/gdi/context.h"

#include "platform/gdi/print.h"

namespace host {
namespace {

template <typename Value>
Value Replace(HDC dc, Value DrawingState::*member, Value value) {
    return dc ? std::exchange(dc->state.*member, value) : Value{};
}

COLORREF ReplaceColour(HDC dc, uint32_t DrawingState::*member, COLORREF colour) {
    return dc ? ColourOf(std::exchange(dc->state.*member, PixelOf(colour))) : CLR_INVALID;
}

BOOL ReplaceOrigin(HDC dc, POINT DrawingState::*member, int x, int y, POINT* before) {
    if (!dc) return 0;
    const POINT old = std::exchange(dc->state.*member, {x, y});
    if (before) *before = old;
    return 1;
}

BOOL Answer(HDC dc, POINT DrawingState::*member, POINT* value) {
    if (!dc) return 0;
    *value = dc->state.*member;
    return 1;
}

template <typename Object>
HGDIOBJ Select(Use<Object>& current, HGDIOBJ object) {
    HGDIOBJ before = current.get();
    current = Use<Object>(static_cast<Object*>(object));
    return before;
}

HDC MakeScreenDC(HWND window, WindowPart part) {
    auto* dc = new DeviceContext;
    dc->kind = DeviceContext::Screen, dc->window = window, dc->part = part;
    dc->state.smoothText = true;
    return dc;
}

}  // namespace

DrawingState::DrawingState()
    : pen(static_cast<Pen*>(GetStockObject(BLACK_PEN))),
      brush(static_cast<Brush*>(GetStockObject(WHITE_BRUSH))),
      font(static_cast<Font*>(GetStockObject(SYSTEM_FONT))),
      palette(static_cast<Palette*>(GetStockObject(DEFAULT_PALETTE))) {}

// ---- What can be drawn on ------------------------------------------------------------------------------------------

const Canvas& DeviceContext::Place() {
    if (kind == Memory) {
        canvas.surface = state.bitmap->surface;
    } else {
        canvas.surface = TheScreen().surface;
        canvas.isScreen = true;
    }
    if (areaVersion != TheScreen().placesVersion) UpdateArea();
    const POINT logical = Offset();
    canvas.area = &area;
    canvas.offset = {canvas.origin.x + logical.x, canvas.origin.y + logical.y};
    return canvas;
}

void DeviceContext::UpdateArea() {
    ScreenPicture& screen = TheScreen();
    areaVersion = screen.placesVersion;
    canvas.origin = {};
    area = Area(Box{0, 0, canvas.surface.width, canvas.surface.height});
    if (window) {
        Region visible;
        if (!screen.findPlace || !screen.findPlace(window, part, &canvas.origin, &visible)) visible.area = Area();
        area &= visible.area;
    }
    if (update) area &= *update;
    if (state.clip) area &= Area(*state.clip).Move(canvas.origin.x, canvas.origin.y);
}

// ---- Contexts ------------------------------------------------------------------------------------------------------

HDC GetDC(HWND window) {
    return MakeScreenDC(window, WindowPart::Client);
}
HDC GetWindowDC(HWND window) {
    return MakeScreenDC(window, WindowPart::Whole);
}

HDC GetUpdateDC(HWND window, HRGN update) {
    HDC dc = GetDC(window);
    if (update) dc->update = AreaOf(update);
    return dc;
}

int ReleaseDC(HWND, HDC dc) {
    return DeleteDC(dc);
}

HDC CreateCompatibleDC(HDC) {
    // A fresh context holds a bitmap, so that selecting one always answers the one before.
    static Bitmap* const placeholder = [] {
        Bitmap* bitmap = MakeBitmap(1, 1, 1, 16, false);
        bitmap->stock = true;
        return bitmap;
    }();
    auto* dc = new DeviceContext;
    dc->state.bitmap = Use<Bitmap>(placeholder);
    return dc;
}

HDC CreateDCA(const char* driver, const char*, const char*, const void* packedDIB) {
    if (!driver || std::string_view(driver) != "DIB" || !packedDIB) return nullptr;
    DIBDescription dib;
    if (!DescribeDIB(static_cast<const BITMAPINFO*>(packedDIB), dib)) return nullptr;

    auto* pixels = const_cast<uint8_t*>(static_cast<const uint8_t*>(packedDIB)) + dib.headerBytes;
    const Surface surface = MakeSurface(pixels, dib.width, dib.height, dib.depth, dib.RowLength(), dib.bottomUp);
    return CreatePixelDC({surface.top, surface.rowBytes, dib.width, dib.height, dib.depth, std::move(dib.colours)});
}

HDC CreatePixelDC(PixelBlock pixels) {
    if (!pixels.topRow || pixels.width <= 0 || pixels.height <= 0) return nullptr;
    Bitmap* bitmap = new Bitmap;
    bitmap->colours = std::move(pixels.colours);
    bitmap->hasOwnColours = true;
    bitmap->surface = {static_cast<uint8_t*>(pixels.topRow),
                       pixels.rowBytes,
                       pixels.width,
                       pixels.height,
                       pixels.depth,
                       bitmap->colours};
    HDC dc = CreateCompatibleDC(nullptr);
    dc->state.bitmap = Use<Bitmap>(bitmap);
    dc->ownDepth = pixels.depth;
    ReleaseObject(bitmap);
    return dc;
}

BOOL DeleteDC(HDC dc) {
    if (!dc) return 0;
    delete dc;
    return 1;
}

int SaveDC(HDC dc) {
    if (!dc) return 0;
    dc->saved.push_back(dc->state);
    return int(dc->saved.size());
}

BOOL RestoreDC(HDC dc, int saved) {
    if (!dc) return 0;
    if (saved < 0) saved += int(dc->saved.size()) + 1;
    if (saved < 1 || size_t(saved) > dc->saved.size()) return 0;
    dc->state = std::move(dc->saved[size_t(saved) - 1]);
    dc->saved.resize(size_t(saved) - 1);
    dc->ClipChanged();
    return 1;
}

HWND WindowFromDC(HDC dc) {
    return dc ? dc->window : nullptr;
}

HGDIOBJ SelectObject(HDC dc, HGDIOBJ object) {
    if (!dc || !object) return nullptr;
    switch (object->kind) {
        case ObjectKind::Pen: return Select(dc->state.pen, object);
        case ObjectKind::Brush: return Select(dc->state.brush, object);
        case ObjectKind::Font: return Select(dc->state.font, object);
        case ObjectKind::Bitmap:
            if (dc->kind != DeviceContext::Memory || dc->printer) return nullptr;
            dc->ClipChanged();
            return Select(dc->state.bitmap, object);
        default: return nullptr;
    }
}

HGDIOBJ GetCurrentObject(HDC dc, ObjectKind kind) {
    if (!dc) return nullptr;
    switch (kind) {
        case ObjectKind::Pen: return dc->state.pen.get();
        case ObjectKind::Brush: return dc->state.brush.get();
        case ObjectKind::Font: return dc->state.font.get();
        case ObjectKind::Bitmap: return dc->state.bitmap.get();
        case ObjectKind::Palette: return dc->state.palette.get();
        default: return nullptr;
    }
}

int GetDeviceCaps(HDC dc, int index) {
    if (dc && dc->printer) return dc->printer->Capability(index);
    const Surface& screen = TheScreen().surface;
    const auto millimetres = [](int pixels) { return int(std::lround(pixels * 25.4 / 96)); };
    switch (index) {
        case HORZSIZE: return millimetres(screen.width);
        case VERTSIZE: return millimetres(screen.height);
        case HORZRES: return screen.width;
        case VERTRES: return screen.height;
        case BITSPIXEL: return dc && dc->ownDepth ? dc->ownDepth : TheScreen().depth;
        case PLANES: return 1;
        case NUMCOLORS: return -1;
        case RASTERCAPS:
            return RC_BITBLT | RC_BITMAP64 | RC_DI_BITMAP | RC_DIBTODEV | RC_STRETCHBLT | RC_STRETCHDIB |
                   (TheScreen().palette.empty() ? 0 : RC_PALETTE);
        case SIZEPALETTE: return int(TheScreen().palette.size());
        case LOGPIXELSX:
        case LOGPIXELSY: return 96;
        default: return 0;
    }
}

// ---- State ---------------------------------------------------------------------------------------------------------

COLORREF SetTextColor(HDC dc, COLORREF colour) {
    return ReplaceColour(dc, &DrawingState::textColour, colour);
}
COLORREF GetTextColor(HDC dc) {
    return dc ? ColourOf(dc->state.textColour) : CLR_INVALID;
}
COLORREF SetBkColor(HDC dc, COLORREF colour) {
    return ReplaceColour(dc, &DrawingState::backColour, colour);
}
COLORREF GetBkColor(HDC dc) {
    return dc ? ColourOf(dc->state.backColour) : CLR_INVALID;
}
int SetBkMode(HDC dc, int mode) {
    return Replace(dc, &DrawingState::backMode, mode);
}
int GetBkMode(HDC dc) {
    return dc ? dc->state.backMode : 0;
}
int SetROP2(HDC dc, int operation) {
    return Replace(dc, &DrawingState::binaryOperation, operation);
}
int GetROP2(HDC dc) {
    return dc ? dc->state.binaryOperation : 0;
}
int SetPolyFillMode(HDC dc, int mode) {
    return Replace(dc, &DrawingState::fillMode, mode);
}
int SetStretchBltMode(HDC dc, int mode) {
    return Replace(dc, &DrawingState::stretchMode, mode);
}
int GetStretchBltMode(HDC dc) {
    return dc ? dc->state.stretchMode : 0;
}
UINT SetTextAlign(HDC dc, UINT align) {
    return Replace(dc, &DrawingState::textAlign, align);
}
UINT GetTextAlign(HDC dc) {
    return dc ? dc->state.textAlign : ~0u;
}
BOOL SetTextSmoothing(HDC dc, BOOL smooth) {
    return Replace(dc, &DrawingState::smoothText, smooth != 0);
}

BOOL SetTextJustification(HDC dc, int extra, int breaks) {
    if (!dc) return 0;
    dc->state.extraSpace = breaks > 0 ? extra : 0;
    dc->state.breaks = breaks > 0 ? breaks : 0;
    return 1;
}

BOOL SetWindowOrgEx(HDC dc, int x, int y, POINT* before) {
    return ReplaceOrigin(dc, &DrawingState::windowOrigin, x, y, before);
}
BOOL GetWindowOrgEx(HDC dc, POINT* origin) {
    return Answer(dc, &DrawingState::windowOrigin, origin);
}
BOOL SetViewportOrgEx(HDC dc, int x, int y, POINT* before) {
    return ReplaceOrigin(dc, &DrawingState::viewportOrigin, x, y, before);
}
BOOL GetViewportOrgEx(HDC dc, POINT* origin) {
    return Answer(dc, &DrawingState::viewportOrigin, origin);
}
BOOL SetBrushOrgEx(HDC dc, int x, int y, POINT* before) {
    return ReplaceOrigin(dc, &DrawingState::brushOrigin, x, y, before);
}
BOOL MoveToEx(HDC dc, int x, int y, POINT* before) {
    return ReplaceOrigin(dc, &DrawingState::position, x, y, before);
}
BOOL GetCurrentPositionEx(HDC dc, POINT* position) {
    return Answer(dc, &DrawingState::position, position);
}

BOOL LPtoDP(HDC dc, POINT* points, int count) {
    if (!dc) return 0;
    const POINT offset = dc->Offset();
    for (int i = 0; i < count; ++i) points[i].x += offset.x, points[i].y += offset.y;
    return 1;
}

BOOL DPtoLP(HDC dc, POINT* points, int count) {
    if (!dc) return 0;
    const POINT offset = dc->Offset();
    for (int i = 0; i < count; ++i) points[i].x -= offset.x, points[i].y -= offset.y;
    return 1;
}

// ---- Clipping ------------------------------------------------------------------------------------------------------

int SelectClipRgn(HDC dc, HRGN region) {
    if (!dc) return ERROR_REGION;
    dc->ClipChanged();
    if (!region) {
        dc->state.clip.reset();
        return SIMPLEREGION;
    }
    dc->state.clip = AreaOf(region);
    return TypeOf(*dc->state.clip);
}

int GetClipRgn(HDC dc, HRGN region) {
    if (!dc || !region) return -1;
    if (!dc->state.clip) return 0;
    AreaOf(region) = *dc->state.clip;
    return 1;
}

int GetClipBox(HDC dc, RECT* box) {
    if (!dc) return ERROR_REGION;
    const Canvas* canvas = dc->Target();
    if (!canvas) {
        *box = {};
        return NULLREGION;
    }
    const Box bounds = canvas->area->Bounds();
    *box = {bounds.x1 - canvas->offset.x, bounds.y1 - canvas->offset.y, bounds.x2 - canvas->offset.x,
            bounds.y2 - canvas->offset.y};
    return TypeOf(*canvas->area);
}

int IntersectClipRect(HDC dc, int left, int top, int right, int bottom) {
    if (!dc) return ERROR_REGION;
    const POINT offset = dc->Offset();
    const Area rect(Box{left + offset.x, top + offset.y, right + offset.x, bottom + offset.y});
    if (dc->state.clip) {
        *dc->state.clip &= rect;
    } else {
        dc->state.clip = rect;
    }
    dc->ClipChanged();
    return TypeOf(*dc->state.clip);
}

}  // namespace host
