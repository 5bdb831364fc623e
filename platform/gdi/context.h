// A device context: what it draws on, with what, and where that is at the moment.
#pragma once

#include <optional>

#include "platform/gdi/area.h"
#include "platform/gdi/font.h"
#include "platform/gdi/objects.h"
#include "platform/gdi/rop.h"

namespace host {

struct DrawingState {
    Use<Pen> pen;
    Use<Brush> brush;
    Use<Font> font;
    Use<Bitmap> bitmap;
    Use<Palette> palette;

    uint32_t textColour = 0x000000, backColour = 0xFFFFFF;  // pixels
    int backMode = OPAQUE, binaryOperation = R2_COPYPEN, fillMode = ALTERNATE, stretchMode = 1;
    UINT textAlign = TA_LEFT;
    int extraSpace = 0, breaks = 0;
    bool smoothText = false;
    POINT position, brushOrigin, windowOrigin, viewportOrigin;
    std::optional<Area> clip;  // device units

    DrawingState();
};

// Where drawing lands right now.
struct Canvas {
    Surface surface;
    const Area* area = nullptr;  // what may be written, in the surface's coordinates
    POINT origin;                // the device's (0, 0) on the surface
    POINT offset;                // from logical to surface coordinates
    bool isScreen = false;
};

struct DeviceContext {
    enum Kind { Screen, Memory } kind = Memory;
    HWND window = nullptr;
    WindowPart part = WindowPart::Client;
    std::optional<Area> update;  // screen coordinates
    DrawingState state;
    std::vector<DrawingState> saved;
    int ownDepth = 0;                        // 0: that of the screen
    std::shared_ptr<class Printer> printer;  // its page is the bitmap

    const Canvas& Place();  // also when all of it is hidden: to read from
    const Canvas* Target() { return Place().area->IsEmpty() ? nullptr : &canvas; }
    void ClipChanged() { areaVersion = 0; }
    POINT Offset() const {  // from logical to device units
        return {state.viewportOrigin.x - state.windowOrigin.x, state.viewportOrigin.y - state.windowOrigin.y};
    }

  private:
    void UpdateArea();

    Canvas canvas;
    Area area;
    uint32_t areaVersion = 0;  // of the window places for which the area holds; 0: ask again
};

// ---- The screen ----------------------------------------------------------------------------------------------------

struct ScreenPicture {
    std::vector<uint32_t> pixels;
    Surface surface;
    Box damage = {0, 0, 0, 0};
    uint32_t placesVersion = 1;
    WindowPlaceFinder findPlace = nullptr;

    int depth = 32;                     // what programs are told; the picture has 32 bits in any case
    uint32_t keptBits = 0xFFFFFF;       // of a colour that they read back
    std::vector<PALETTEENTRY> palette;  // only when they are told that there is one
    bool keepsStaticColours = true;
};
ScreenPicture& TheScreen();

// ---- Writing -------------------------------------------------------------------------------------------------------

// What a brush or pen puts on a canvas: one colour, or a pattern laid from an origin.
struct Paint {
    uint32_t colour = 0;
    const uint32_t* pattern = nullptr;
    int width = 0, height = 0;
    POINT origin;  // on the surface
};
void PatternRow(const Paint& paint, int x, int y, int count, uint32_t* row);
Paint PaintOf(DeviceContext& context, const Canvas& canvas, Brush& brush);

void PaintBoxes(const Canvas& canvas, std::span<const Box> boxes, const Paint& paint, const RasterOperation& operation);
void Damage(const Canvas& canvas, const Box& box);  // the box has been written on

// Calls write(piece) for what of the box may be written on.
template <typename Write>
void ForVisible(const Canvas& canvas, const Box& box, Write&& write) {
    const auto boxes = canvas.area->Boxes();
    auto visible = boxes.begin();
    if (boxes.size() > 8) {
        visible = std::partition_point(boxes.begin(), boxes.end(), [&](const Box& b) { return b.y2 <= box.y1; });
    }
    for (; visible != boxes.end() && visible->y1 < box.y2; ++visible) {
        const Box piece = Intersection(*visible, box);
        if (!IsEmpty(piece)) write(piece);
    }
}

}  // namespace host
