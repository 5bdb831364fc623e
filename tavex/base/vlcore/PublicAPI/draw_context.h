// Draws text and rectangles on a device context in one colour and font. What it selects there it takes back at its end.
#pragma once

#include <string_view>

#include "platform/gdi.h"
#include "tavex/base/vlcore/PublicAPI/geometry.h"

struct TVLFontDescription {
    std::string_view face = "Arial";
    int32_t points = 9;
    float weight = 0.5f;  // 0 = thin, 0.5 = regular, 0.8 = bold, 1 = as heavy as can be.
    int32_t width = 0;    // 0 = the font's own.
    int32_t angle = 0;    // In degrees.
    bool italic = false, underline = false, strikeOut = false, fixedPitch = false;
};

class TVLDrawContext {
  public:
    enum HorizontalAlign { kLeft, kMiddle, kRight };
    enum VerticalAlign { kTop, kCentre, kBottom };
    enum TextMode {
        kWrap,          // On as many lines as the rectangle holds, each as long as fits.
        kOneLine,       // Cut with an ellipsis.
        kOneLineWords,  // The same, at a word.
    };
    enum Combination { kReplace, kRectWithoutClip, kClipWithoutRect, kNoClip };
    enum PenStyle { kSolid, kDashed, kDotted };

    // The context stays the caller's.
    explicit TVLDrawContext(host::HDC dc);
    ~TVLDrawContext();
    TVLDrawContext(const TVLDrawContext&) = delete;
    TVLDrawContext& operator=(const TVLDrawContext&) = delete;

    bool IsValid() const { return dc; }
    host::HDC DC() const { return dc; }

    // Of text, pen and brush; black at first.
    bool SetColor(uint8_t red, uint8_t green, uint8_t blue);
    void SetPen(int32_t width, PenStyle style);  // For the next colour.
    bool SetFont(const TVLFontDescription& font);
    void SetHorizontalAlign(HorizontalAlign align) { horizontalAlign = align; }
    void SetVerticalAlign(VerticalAlign align) { verticalAlign = align; }
    void SetTextMode(TextMode mode) { textMode = mode; }

    // The rectangle together with the clip region that the context had at first. Without one it is the rectangle.
    bool SetClip(const TVLRect& rect, Combination combination);

    bool FillRect(const TVLRect& rect);
    int32_t TextWidth(std::string_view text) const;
    int32_t DrawTextInRect(TVLRect rect, std::string_view text);  // Answers the height of a line.

  private:
    host::HDC dc;
    host::HGDIOBJ savedPen = nullptr, savedBrush = nullptr, savedFont = nullptr;
    host::HPEN pen = nullptr;
    host::HBRUSH brush = nullptr;
    host::HFONT font = nullptr;
    host::HRGN savedClip = nullptr;
    bool clipChanged = false;
    int32_t penWidth = 1;
    PenStyle penStyle = kSolid;
    HorizontalAlign horizontalAlign = kLeft;
    VerticalAlign verticalAlign = kTop;
    TextMode textMode = kWrap;
};
