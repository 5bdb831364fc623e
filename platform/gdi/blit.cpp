#include "platform/gdi/transfer.h"

namespace host {
namespace {

// Bits without colours of their own take those of the context they are drawn in, and a picture becomes bits by the
// background colour of the context it comes from.
void ConvertDepths(Transfer& transfer, DeviceContext& to, DeviceContext& from, std::array<uint32_t, 2>& colours) {
    const auto plainBits = [](const DeviceContext& context) {
        return context.kind == DeviceContext::Memory && context.state.bitmap->surface.depth == 1 &&
               !context.state.bitmap->hasOwnColours;
    };
    const bool toBits = plainBits(to), fromBits = plainBits(from);
    if (fromBits && !toBits) {
        colours = {to.state.textColour, to.state.backColour};
        transfer.source.colours = colours;
    } else if (toBits && !fromBits && transfer.source.depth > 1) {
        transfer.keyColour = from.state.backColour;
    }
}

TransferRect Moved(int x, int y, int width, int height, POINT by) {
    return {x + by.x, y + by.y, width, height};
}

// The brush is looked at only by operations that use it.
Paint BrushFor(const RasterOperation& operation, DeviceContext& context, const Canvas& canvas) {
    return operation.UsesBrush() ? PaintOf(context, canvas, *context.state.brush) : Paint{};
}

}  // namespace

BOOL StretchBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, int fromWidth,
                int fromHeight, DWORD code) {
    if (!to) return 0;
    const RasterOperation operation(TruthTable(code));
    if (!operation.UsesSource()) return PatBlt(to, x, y, width, height, code);
    if (!from) return 0;
    const Canvas* canvas = to->Target();
    if (!canvas) return 1;

    const Canvas& source = from->Place();
    Transfer transfer{.canvas = *canvas,
                      .to = Moved(x, y, width, height, canvas->offset),
                      .source = source.surface,
                      .from = Moved(fromX, fromY, fromWidth, fromHeight, source.offset),
                      .operation = operation,
                      .paint = BrushFor(operation, *to, *canvas)};
    std::array<uint32_t, 2> colours;
    ConvertDepths(transfer, *to, *from, colours);
    transfer.Run();
    return 1;
}

BOOL BitBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, DWORD operation) {
    return StretchBlt(to, x, y, width, height, from, fromX, fromY, width, height, operation);
}

BOOL PatBlt(HDC dc, int x, int y, int width, int height, DWORD code) {
    if (!dc) return 0;
    const Canvas* canvas = dc->Target();
    if (!canvas) return 1;
    if (width < 0) x += width, width = -width;
    if (height < 0) y += height, height = -height;
    const RasterOperation operation(TruthTable(code));
    const Box box = {x + canvas->offset.x, y + canvas->offset.y, x + canvas->offset.x + width,
                     y + canvas->offset.y + height};
    if (operation.UsesBrush() && dc->state.brush->hollow) return 1;
    PaintBoxes(*canvas, {&box, 1}, BrushFor(operation, *dc, *canvas), operation);
    return 1;
}

BOOL ScrollDC(HDC dc, int dx, int dy, const RECT* scroll, const RECT* clip, HRGN uncovered, RECT* uncoveredBox) {
    if (!dc) return 0;
    Area unknown;
    if (const Canvas* canvas = dc->Target()) {
        const auto onSurface = [&](const RECT& rect) {
            return Area(BoxOf(rect)).Move(canvas->offset.x, canvas->offset.y);
        };
        Area area = *canvas->area;
        if (scroll) area &= onSurface(*scroll);
        if (clip) area &= onSurface(*clip);

        Area moved = area;
        moved &= Area(area).Move(dx, dy);
        unknown = std::move(area);
        unknown -= moved;
        unknown.Move(-canvas->offset.x, -canvas->offset.y);

        const Box box = moved.Bounds();
        Canvas target = *canvas;
        target.area = &moved;
        Transfer{.canvas = target,
                 .to = {box.x1, box.y1, box.x2 - box.x1, box.y2 - box.y1},
                 .source = canvas->surface,
                 .from = {box.x1 - dx, box.y1 - dy, box.x2 - box.x1, box.y2 - box.y1},
                 .operation = RasterOperation(kCopySource)}
            .Run();
    }
    if (uncoveredBox) *uncoveredBox = RectOf(unknown.Bounds());
    if (uncovered) AreaOf(uncovered) = std::move(unknown);
    return 1;
}

COLORREF GetPixel(HDC dc, int x, int y) {
    const Canvas* canvas = dc ? dc->Target() : nullptr;
    if (!canvas) return CLR_INVALID;
    x += canvas->offset.x, y += canvas->offset.y;
    if (!canvas->area->Contains(x, y)) return CLR_INVALID;
    uint32_t pixel;
    ReadPixels(canvas->surface, x, y, 1, &pixel);
    return ColourOf(pixel & TheScreen().keptBits);
}

}  // namespace host
