#include "macshim/quickdraw/copy_bits.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/highlighting.h"
#include "macshim/quickdraw/lines.h"
#include "macshim/quickdraw/offscreen_drawing.h"
#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/palette_screens.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/picture_recording.h"
#include "macshim/quickdraw/pixel_pipeline.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/regions.h"
#include "macshim/quickdraw/wing_pixmaps.h"
#include "macshim/session.h"
#include "macshim/toolbox_globals.h"

namespace {

host::RECT PlaceOf(const PixelOperand& operand, const Rect& r) {
    return operand.record ? MapRectForPort(operand.record, ToRECT(r)) : ToRECT(r);
}

HostRegion MaskOf(const PixelOperand& destination, RgnHandle mask) {
    if (!HasRecord(mask)) return nullptr;
    if (!destination.record) return HostRegion(HostRegionOf(mask));
    const RgnHandle device = NewRgn();
    CopyRgn(mask, device);
    MapRgnForPort(destination.record, device);
    HostRegion shape(HostRegionOf(device));
    DisposeRgn(device);
    return shape;
}

// Clips to a region for as long as this lives.
class ClippedTo {
  public:
    ClippedTo(host::HDC dc, host::HRGN mask) : dc(mask ? dc : nullptr) {
        if (!mask) return;
        host::SaveDC(dc);
        const HostRegion before(host::CreateRectRgn(0, 0, 0, 0)), both(host::CreateRectRgn(0, 0, 0, 0));
        host::CombineRgn(both.get(), mask, nullptr, host::RGN_COPY);
        host::POINT origin;  // clip regions are in device units
        host::LPtoDP(dc, &origin, 1);
        host::OffsetRgn(both.get(), origin.x, origin.y);
        if (host::GetClipRgn(dc, before.get()) == 1) {
            host::CombineRgn(both.get(), both.get(), before.get(), host::RGN_AND);
        }
        host::SelectClipRgn(dc, both.get());
    }
    ~ClippedTo() {
        if (dc) host::RestoreDC(dc, -1);
    }

  private:
    host::HDC dc;
};

bool IsDirect(const PixelOperand& operand) {
    return operand.device || operand.pixels.depth >= 24;
}

// The host's raster operations do what the mode asks for.
bool HostCanTransfer(const PixelOperand& destination, int mode) {
    if (!IsDirect(destination)) return false;
    const int plain = mode & ~ditherCopy;
    return plain < 16 || plain == grayishTextOr || plain == hilite;
}

void TransferByHost(const PixelOperand& source, const PixelOperand& destination, const Rect& from, const Rect& to,
                    int mode, RgnHandle mask) {
    const ContextOf in(source), out(destination);
    if (!in.dc || !out.dc) return;
    const HostRegion shape = MaskOf(destination, mask);
    const ClippedTo clip(out.dc, shape.get());
    const host::RECT f = PlaceOf(source, from), t = PlaceOf(destination, to);
    const int plain = mode & ~ditherCopy;
    const host::DWORD operation = RopForMode(plain);
    if (const ScreenForm form = FormForDevice(destination.device, source, f, t);
        form != ScreenForm::AsItIs && destination.device) {
        const bool scales = f.right - f.left != t.right - t.left || f.bottom - f.top != t.bottom - t.top;
        const ScreenImage image(source, f, t, form, (mode & ditherCopy) || (scales && source.kind == OperandKind::DIB));
        const host::HDC ready = host::CreatePixelDC(image.pixels);
        host::BitBlt(out.dc, t.left, t.top, image.pixels.width, image.pixels.height, ready, 0, 0, operation);
        host::DeleteDC(ready);
        return;
    }
    host::StretchBlt(out.dc, t.left, t.top, t.right - t.left, t.bottom - t.top, in.dc, f.left, f.top, f.right - f.left,
                     f.bottom - f.top, operation);
}

// A device's pixels as a bitmap of their own, for as long as this lives; written back when asked to.
struct CopyOfDevice {
    CopyOfDevice(host::HDC device, const host::RECT& r) : device(device), r(r) {
        bitmap = host::CreateCompatibleBitmap(device, r.right - r.left, r.bottom - r.top);
        if (!bitmap) return;
        host::SelectObject(dc, bitmap);
        host::BitBlt(dc, 0, 0, r.right - r.left, r.bottom - r.top, device, r.left, r.top, host::SRCCOPY);
        host::GetBitmapPixels(bitmap, &pixels);
    }
    ~CopyOfDevice() { host::DeleteDC(dc), host::DeleteObject(bitmap); }
    void WriteBack() {
        host::BitBlt(device, r.left, r.top, r.right - r.left, r.bottom - r.top, dc, 0, 0, host::SRCCOPY);
    }

    host::HDC device, dc = host::CreateCompatibleDC(nullptr);
    host::RECT r;
    host::HBITMAP bitmap;
    host::PixelBlock pixels;
};

host::RECT Moved(host::RECT r, int dx, int dy) {
    return {r.left + dx, r.top + dy, r.right + dx, r.bottom + dy};
}

// Says that its pixels are colours and has no room for them.
bool LacksColours(const PixMap& map) {
    constexpr int16_t kDirectColour = 16;
    return map.pixelType == kDirectColour && map.pixelSize < 16 && !map.pmTable;
}

int32_t SeedOf(CTabHandle table) {
    return HasRecord(table) ? (*table)->ctSeed : 0;
}

void TakePortColours(PixelTransfer& transfer) {
    transfer.background = DrawnBackground();
    if (IsColorPort(current.port) && HasRecord(current.port->grafVars)) {
        transfer.opColor = (*current.port->grafVars)->rgbOpColor;
    }
}

// Into pixels with a colour table, black and white of the source become the port's colours.
bool NeedsColorize(const PixelOperand& destination, int mode) {
    const int depth = destination.map->pixelSize, plain = mode & ~ditherCopy;
    if (!current.port || depth < 2 || depth > 8 || plain < 0 || plain > notPatBic || (plain & 3) == srcXor)
        return false;
    return DrawnForeground() != RGBColor{} || DrawnBackground() != RGBColor{0xFFFF, 0xFFFF, 0xFFFF};
}

void PrepareColorize(PixelTransfer& transfer) {
    const int operation = transfer.mode & 3;
    transfer.forBlack = operation == srcBic ? DrawnBackground() : DrawnForeground();
    if (operation == srcCopy) transfer.forWhite = DrawnBackground();
    if (transfer.mode & notSrcCopy) std::swap(transfer.forBlack, transfer.forWhite);
}

host::RECT Intersection(const host::RECT& a, const host::RECT& b) {
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

// What a part of the destination shows of the source.
host::RECT SourceOf(const host::RECT& part, const host::RECT& from, const host::RECT& to) {
    const auto place = [](int at, int from, int fromLength, int to, int toLength) {
        return from + int(int64_t{at - to} * fromLength / toLength);
    };
    const auto across = [&](int x) { return place(x, from.left, from.right - from.left, to.left, to.right - to.left); };
    const auto down = [&](int y) { return place(y, from.top, from.bottom - from.top, to.top, to.bottom - to.top); };
    return {across(part.left), down(part.top), across(part.right - 1) + 1, down(part.bottom - 1) + 1};
}

void TransferByPipeline(const PixelOperand& source, const PixelOperand& destination, const Rect& from, const Rect& to,
                        int mode, RgnHandle mask, const std::optional<RGBColor>& clear, bool colorizes) {
    PixelTransfer transfer;
    transfer.mode = mode;
    transfer.source = source.pixels, transfer.destination = destination.pixels;
    transfer.from = PlaceOf(source, from), transfer.to = PlaceOf(destination, to);
    transfer.destinationTable = destination.map->pmTable;
    transfer.sameValues = source.pixels.depth == 1 || SeedOf(source.map->pmTable) == SeedOf(destination.map->pmTable);
    // Programs that work in greys keep them as they are.
    transfer.bluesAreValues =
        HasFlag(kFlagGrey) && source.pixels.depth == 32 && destination.pixels.depth == 8 && !(mode & ~ditherCopy);
    TakePortColours(transfer);
    if (clear) transfer.background = *clear;
    if (colorizes) PrepareColorize(transfer);

    // Of devices only what is needed is copied: rectangles may reach far beyond what can be drawn on.
    host::RECT visible = ToRECT(destination.map->bounds);
    if (destination.device) host::GetClipBox(destination.device, &visible);
    visible = Intersection(visible, transfer.to);
    if (visible.left >= visible.right || visible.top >= visible.bottom) return;

    std::optional<CopyOfDevice> in, out;
    const auto toPixels = [](const PixelOperand& operand, const host::RECT& needed, host::RECT& r,
                             std::optional<CopyOfDevice>& copy, host::PixelBlock& pixels) -> host::POINT {
        if (operand.device) {
            copy.emplace(operand.device, needed);
            pixels = copy->pixels;
        }
        const host::POINT origin = operand.device ? host::POINT{needed.left, needed.top}
                                                  : host::POINT{operand.map->bounds.left, operand.map->bounds.top};
        r = Moved(r, -origin.x, -origin.y);
        return origin;
    };
    toPixels(source, SourceOf(visible, transfer.from, transfer.to), transfer.from, in, transfer.source);
    const host::POINT origin = toPixels(destination, visible, transfer.to, out, transfer.destination);
    const HostRegion shape = MaskOf(destination, mask);
    if (shape) host::OffsetRgn(shape.get(), -origin.x, -origin.y);
    transfer.mask = shape.get();
    RunPixelPipeline(transfer);
    if (out) out->WriteBack();
}

// One-bit images without colours of their own are drawn in those of the port. Modes that leave one kind of pixels alone
// draw the other; the answer is then the colour in the source that stands for "as it was".
std::optional<RGBColor> ColourBits(PixelOperand& source, int& mode) {
    const bool isDefaultTable = source.map->pmTable == BlackAndWhiteTable();
    if (source.device || source.pixels.depth != 1 || !isDefaultTable || !current.port) return {};
    const RGBColor ink = DrawnForeground(), paper = DrawnBackground(), black = {}, white = {0xFFFF, 0xFFFF, 0xFFFF};
    if (ink == black && paper == white) return {};

    std::vector<uint32_t>& colours = source.pixels.colours;  // of 0 and of 1 bits
    const bool isSourceMode = mode >= 0 && mode < 16, inverted = isSourceMode && (mode & notSrcCopy);
    if (!isSourceMode || (mode & 3) == srcCopy) {
        colours = {PixelOf(inverted ? ink : paper), PixelOf(inverted ? paper : ink)};
        if (inverted) mode = srcCopy;
        return {};
    }
    if ((mode & 3) == srcXor) return {};
    const bool drawsInk = (mode & 3) == srcOr;
    const RGBColor drawn = drawsInk ? ink : paper, clear = drawn == white ? black : white;
    if (drawn == (drawsInk ? black : white)) return {};
    colours = {PixelOf(inverted ? drawn : clear), PixelOf(inverted ? clear : drawn)};
    mode = transparent;
    return clear;
}

// A plain copy of a WinG bitmap to the screen, when a program has asked for that road.
bool CopyByWinG(const PixelOperand& source, const PixelOperand& destination, const Rect& from, const Rect& to, int mode,
                RgnHandle mask) {
    if (!(source.map->pmExtFlags & pmWinGBacked) || !destination.device || !TakeNextWriteIsToScreen()) return false;
    if (mode != srcCopy || mask || Width(from) != Width(to) || Height(from) != Height(to)) return false;
    const host::RECT place = PlaceOf(destination, to);
    return WinGBlit(destination.device, place.left, place.top, place.right - place.left, place.bottom - place.top,
                    source.map->pmDeviceDC, from.left - source.map->bounds.left, from.top - source.map->bounds.top);
}

void Transfer(PixelOperand& source, const PixelOperand& destination, const Rect& from, const Rect& to, int mode,
              RgnHandle mask, bool colorizes = false) {
    if (EmptyRect(&from) || EmptyRect(&to) || !source.CanBeRead() || !destination.CanBeRead()) return;
    if (CopyByWinG(source, destination, from, to, mode, mask)) return;
    if (HasOneInk(destination.device)) mode = ModeForTwoColours(mode);
    std::optional<RGBColor> clear;
    if (destination.pixels.depth != 1 || destination.device) clear = ColourBits(source, mode);
    if (!colorizes && HostCanTransfer(destination, mode)) {
        TransferByHost(source, destination, from, to, mode, mask);
    } else {
        TransferByPipeline(source, destination, from, to, mode, mask, clear, colorizes);
    }
}

}  // namespace

void CopyBits(const BitMap* source, const BitMap* destination, const Rect* from, const Rect* to, int16_t mode,
              RgnHandle mask) {
    const struct Drawing {
        ~Drawing() { MarkDrawn(); }
    } drawing;
    const GrafPtr port = current.port;
    if (port && port->grafProcs && port->grafProcs->bitsProc && port->grafProcs->bitsProc != StdBits) {
        const auto procedure = port->grafProcs->bitsProc;
        const StandardProcedure scope(&QDProcs::bitsProc);
        return procedure(source, from, to, mode, mask);
    }
    PixelOperand in(*source);
    if (EmptyRect(&in.map->bounds) || LacksColours(*in.map)) return;
    if (port && port->picSave) return picture::RecordPixels(in, *from, *to, mode);

    const PixelOperand out(*destination);
    if (LacksColours(*out.map)) return;
    const bool highlights = mode == srcXor && !(*toolboxGlobals.HiliteMode & 0x80) && !in.device && out.device;
    const bool colorizes = in.map->pixelSize > 1 && NeedsColorize(out, mode);  // one-bit images are coloured anyway
    if (!highlights || !HiliteCopyBits(*in.map, *from, *to)) Transfer(in, out, *from, *to, mode, mask, colorizes);
}

void StdBits(const BitMap* source, const Rect* from, const Rect* to, int16_t mode, RgnHandle mask) {
    const StandardProcedure scope(&QDProcs::bitsProc);
    CopyBits(source, &current.port->portBits, from, to, mode, mask);
}

void MSH_CopyBitsMacToDIB(const PixMap* source, const PixMap* destination, const Rect* from, const Rect* to,
                          int16_t mode, CTabHandle, CTabHandle, RgnHandle mask) {
    PixelOperand in(*source);
    Transfer(in, PixelOperand(*destination), *from, *to, mode, mask);
}

int32_t MSH_DSSimple(const PixMap* source, const Rect* from, const Rect* to, CTabHandle) {
    PixelOperand in(*source);
    Transfer(in, PixelOperand(current.port->portBits), *from, *to, srcCopy, nullptr);
    return Height(*from);
}

void MSH_DSNotSimple(const PixMap* source, const PixMap* destination, const Rect* from, const Rect* to, int16_t mode,
                     CTabHandle, CTabHandle, RgnHandle mask) {
    PixelOperand in(*source);
    Transfer(in, PixelOperand(*destination), *from, *to, mode, mask);
}

bool IsMixingMode(int mode) {
    return mode > notPatBic && HasOption(kOptionFoldedWorlds);
}

void MixBrushIntoPort(host::HRGN area, host::HBRUSH brush, int mode) {
    host::RECT box, visible;
    host::GetRgnBox(area, &box);
    host::GetClipBox(current.dc, &visible);
    box = {std::max(box.left, visible.left), std::max(box.top, visible.top), std::min(box.right, visible.right),
           std::min(box.bottom, visible.bottom)};
    if (box.left >= box.right || box.top >= box.bottom) return;

    CopyOfDevice painted(current.dc, box), result(current.dc, box);
    if (!painted.bitmap || !result.bitmap) return;
    const host::RECT all = Moved(box, -box.left, -box.top);
    host::SetBrushOrgEx(painted.dc, -box.left, -box.top);
    host::SetTextColor(painted.dc, host::GetTextColor(current.dc));
    host::SetBkColor(painted.dc, host::GetBkColor(current.dc));
    host::FillRect(painted.dc, &all, brush);

    PixelTransfer transfer{.source = painted.pixels, .destination = result.pixels, .from = all, .to = all};
    transfer.mode = mode;
    TakePortColours(transfer);
    host::OffsetRgn(area, -box.left, -box.top);
    transfer.mask = area;
    RunPixelPipeline(transfer);
    result.WriteBack();
}
