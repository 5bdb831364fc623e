#include "platform/gdi/context.h"

namespace host {
namespace {

constexpr int kRowPiece = 512;  // pixels worked on at a time where a row cannot be changed in place

int Wrap(int value, int length) {
    const int rest = value % length;
    return rest < 0 ? rest + length : rest;
}

void PaintBox(const Surface& surface, const Box& box, const Paint& paint, const RasterOperation& operation,
              bool plainCopy) {
    if (!paint.pattern && plainCopy) {
        return FillPixels(surface, box.x1, box.y1, box.x2 - box.x1, box.y2 - box.y1, paint.colour);
    }
    uint32_t brushRow[kRowPiece], pixels[kRowPiece];
    for (int y = box.y1; y < box.y2; ++y) {
        for (int x = box.x1; x < box.x2; x += kRowPiece) {
            const int count = std::min(kRowPiece, box.x2 - x);
            if (paint.pattern) PatternRow(paint, x, y, count, brushRow);
            if (plainCopy) {
                WritePixels(surface, x, y, count, brushRow);
                continue;
            }
            const bool inPlace = surface.depth == 32;
            uint32_t* row = inPlace ? surface.Row(y) + x : pixels;
            if (!inPlace) ReadPixels(surface, x, y, count, pixels);
            CombineRow(operation, row, count, nullptr, paint.pattern ? brushRow : nullptr, paint.colour);
            if (!inPlace) WritePixels(surface, x, y, count, pixels);
        }
    }
}

}  // namespace

void PatternRow(const Paint& paint, int x, int y, int count, uint32_t* row) {
    const uint32_t* pattern = paint.pattern + ptrdiff_t(Wrap(y - paint.origin.y, paint.height)) * paint.width;
    int column = Wrap(x - paint.origin.x, paint.width);
    for (int i = 0; i < count; ++i) {
        row[i] = pattern[column];
        if (++column == paint.width) column = 0;
    }
}

Paint PaintOf(DeviceContext& context, const Canvas& canvas, Brush& brush) {
    if (brush.width == 0) return {.colour = brush.colour};
    const POINT origin = context.state.brushOrigin;
    return {.pattern = brush.Pattern(context.state.textColour, context.state.backColour),
            .width = brush.width,
            .height = brush.height,
            .origin = {canvas.origin.x + origin.x, canvas.origin.y + origin.y}};
}

void Damage(const Canvas& canvas, const Box& box) {
    if (canvas.isScreen) AddScreenDamage(RectOf(box));
}

void PaintBoxes(const Canvas& canvas, std::span<const Box> boxes, const Paint& paint,
                const RasterOperation& operation) {
    const bool plainCopy = operation(0, 0, 0) == 0 && operation(~0u, 0, 0) == ~0u && !operation.UsesDestination();
    Box touched = {INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    for (const Box& box : boxes) {
        ForVisible(canvas, box, [&](const Box& piece) {
            PaintBox(canvas.surface, piece, paint, operation, plainCopy);
            touched = {std::min(touched.x1, piece.x1), std::min(touched.y1, piece.y1), std::max(touched.x2, piece.x2),
                       std::max(touched.y2, piece.y2)};
        });
    }
    if (!IsEmpty(touched)) Damage(canvas, touched);
}

}  // namespace host
