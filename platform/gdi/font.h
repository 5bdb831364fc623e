// A font as it is drawn: outlines from the host's font files, turned into pixels once for each size and character.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/gdi/area.h"
#include "platform/printers.h"

namespace host {

struct OneBitGlyph {
    bool made = false;
    std::vector<Box> runs;  // from the pen position on the base line
};

struct SmoothGlyph {
    bool made = false;
    int left = 0, top = 0, width = 0, height = 0;  // from the pen position on the base line
    std::vector<uint8_t> coverage;
};

// A character that Windows-1252 lacks, from whichever of the host's fonts has it.
struct ForeignGlyph {
    SmoothGlyph shape;
    int advance = 0;
};

// All that is known of a face at one size. Shared by all fonts that ask for the same.
class GlyphSet {
  public:
    virtual ~GlyphSet() = default;

    TEXTMETRICA metrics;
    std::array<int16_t, 256> advances{};                        // whole pixels, the same for one-bit and smooth glyphs
    int underlineTop = 1, lineThickness = 1, strikeOutTop = 0;  // downwards from the base line
    double angle = 0;                                           // counter-clockwise

    virtual const OneBitGlyph& OneBit(uint8_t character) = 0;
    virtual const SmoothGlyph& Smooth(uint8_t character) = 0;
    virtual const ForeignGlyph& Foreign(char32_t character) = 0;
};

struct Font : ObjectOf<ObjectKind::Font> {
    LOGFONTA request;
    GlyphSet& Glyphs();

  private:
    std::shared_ptr<GlyphSet> glyphs;
};

// Text in any script, in the context's font and colour: one character after the other, from left to right.
int UnicodeTextWidth(HDC dc, std::u32string_view text);
void UnicodeTextOut(HDC dc, int x, int baseLine, std::u32string_view text);

// A face of fixed sizes, or one that only the printer has. No machine of today has such; tests plug them in.
struct DeviceFace {
    std::string name;
    DWORD type = RASTER_FONTTYPE;
    std::vector<int> sizes;  // in pixels of the em
    bool isPrinters = false;
};
extern std::vector<DeviceFace> deviceFaces;

}  // namespace host
