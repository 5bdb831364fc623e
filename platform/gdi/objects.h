// Pens, brushes, bitmaps and palettes behind their handles, and who uses them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/gdi.h"
#include "platform/gdi/surface.h"

namespace host {

void ReleaseObject(GdiObject* object);  // one use less; the last one frees it

// A use of an object by a context, a saved state or another object.
template <typename Object>
class Use {
  public:
    Use() = default;
    explicit Use(Object* object) : object(object) {
        if (object) ++object->uses;
    }
    Use(const Use& other) : Use(other.object) {}
    Use(Use&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    Use& operator=(Use other) noexcept {
        std::swap(object, other.object);
        return *this;
    }
    ~Use() {
        if (object) ReleaseObject(object);
    }
    Object* operator->() const { return object; }
    Object& operator*() const { return *object; }
    Object* get() const { return object; }

  private:
    Object* object = nullptr;
};

// The object behind a handle of the right kind, or null.
template <typename Object>
Object* ObjectBehind(GdiObject* handle) {
    return handle && handle->kind == Object::kKind ? static_cast<Object*>(handle) : nullptr;
}

constexpr uint32_t PixelOf(COLORREF colour) {
    if (colour >> 24 == 1) return 0;  // an index into a palette that this screen does not have
    return (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF);
}
constexpr COLORREF ColourOf(uint32_t pixel) {
    return (pixel & 0xFF) << 16 | (pixel & 0xFF00) | (pixel >> 16 & 0xFF);
}

struct Pen : ObjectOf<ObjectKind::Pen> {
    int style = PS_SOLID, width = 1;
    uint32_t colour = 0;
};

struct Brush : ObjectOf<ObjectKind::Brush> {
    bool hollow = false;
    uint32_t colour = 0;
    int width = 0, height = 0;      // 0: one colour
    std::vector<uint32_t> pattern;  // pixels, top row first

    // A one-bit pattern is coloured when it is drawn and kept for the next time.
    std::vector<uint8_t> bits;  // a byte for each pixel; empty: the pattern has its own colours
    uint32_t zeroColour = 0, oneColour = 0;
    const uint32_t* Pattern(uint32_t zeros, uint32_t ones);
};

struct Bitmap : ObjectOf<ObjectKind::Bitmap> {
    Surface surface;
    std::vector<uint32_t> colours;
    std::unique_ptr<uint8_t, decltype(&std::free)> memory{nullptr, std::free};  // none: the bits are a caller's
    bool isSection = false, hasOwnColours = false;  // without: 0 and 1 are text and background colour of a context
    BITMAPINFOHEADER header;
};
// Zero-filled; null when there is no memory for it. One-bit bitmaps are black and white until told otherwise.
Bitmap* MakeBitmap(int width, int height, int depth, int rowMultiple, bool bottomUp);

struct Palette : ObjectOf<ObjectKind::Palette> {
    std::vector<PALETTEENTRY> entries;
};

// A DIB in a caller's memory: header, colours, pixels.
struct DIBDescription {
    int width = 0, height = 0, depth = 0;
    bool bottomUp = true;
    std::vector<uint32_t> colours;
    size_t headerBytes = 0;  // with the colours
    ptrdiff_t RowLength() const { return RowBytes(width, depth); }
};
// False for what cannot be read: compressed pixels, impossible sizes or depths.
bool DescribeDIB(const BITMAPINFO* info, DIBDescription& description);

}  // namespace host
