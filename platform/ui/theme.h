// How everything on the screen looks: colours, sizes and type, and the faces of controls made of them.
// Grey carries structure, one accent says "this one".
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/gdi.h"

typedef struct _cairo cairo_t;

namespace host::look {

constexpr COLORREF Colour(uint32_t rgb) {
    return (rgb & 0xFF) << 16 | (rgb & 0xFF00) | (rgb >> 16 & 0xFF);
}
constexpr uint32_t Pixel(COLORREF colour) {
    return Colour(colour);
}  // 0x00RRGGBB

// Surfaces
constexpr COLORREF kGround = Colour(0x222222), kMenuBar = Colour(0x2B2B2B), kPanel = Colour(0x333333),
                   kMenu = Colour(0x2F2F2F), kInactiveTitle = Colour(0x3D3D3D), kActiveTitle = Colour(0x4A4A4A);
constexpr COLORREF kRaised = Colour(0x474747), kRaisedHover = Colour(0x575757), kPressed = Colour(0x282828),
                   kRaisedDisabled = Colour(0x3A3A3A);
constexpr COLORREF kSunken = Colour(0x1C1C1C), kSunkenDisabled = Colour(0x2B2B2B), kFieldLine = Colour(0x4A4A4A),
                   kFieldLineHover = Colour(0x7A7A7A), kNumberLineHover = Colour(0x5E5E5E);
// Text
constexpr COLORREF kText = Colour(0xE2E2E2), kTextSecondary = Colour(0xA9A9A9), kTextDisabled = Colour(0x707070),
                   kTextOnAccent = Colour(0xFFFFFF);
// The accent: what is chosen or on; where the keyboard is
constexpr COLORREF kAccentFill = Colour(0x1F7A87), kAccentLine = Colour(0x4FC3D0), kRowWithIcons = Colour(0x2A5A62);
// Meanings
constexpr COLORREF kAxisX = Colour(0xE0605A), kAxisY = Colour(0x6DBB5A), kAxisZ = Colour(0x5B8DEF),
                   kError = Colour(0xD2554F), kCaution = Colour(0xE0A83C);
// Lines
constexpr COLORREF kOutline = Colour(0x191919), kSeparator = Colour(0x191919), kPanelLine = Colour(0x464646);
constexpr COLORREF kScrollTrack = Colour(0x242424), kScrollThumb = Colour(0x7A7A7A),
                   kScrollThumbHover = Colour(0x8E8E8E), kScrollThumbDragged = Colour(0xA8A8A8);
constexpr COLORREF kSliderThumb = Colour(0xD0D0D0), kToolTip = Colour(0x161616), kToolTipLine = Colour(0x5E5E5E);

// Pixels
constexpr int kWindowCorner = 5, kButtonCorner = 4, kFieldCorner = 3;
constexpr int kMenuBarHeight = 32, kTitleHeight = 18;
constexpr int kMenuItemHeight = 22, kMenuSeparatorHeight = 9, kRowHeight = 22;
constexpr int kButtonHeight = 24, kButtonWidth = 84, kButtonGap = 12, kFieldHeight = 24, kNumberHeight = 20;
constexpr int kCheckSize = 13, kDialogMargin = 16, kDialogRowGap = 8, kScrollBarWidth = 16;

enum class TextSize { Small, Normal, Large };  // 11, 12 and 15 pixels
HFONT Font(TextSize size, bool bold = false);

enum class Align { Left, Centre, Right };
// One line, centred between the rectangle's top and bottom, cut with "..." when it is too long.
void DrawLabel(HDC dc, const RECT& rect, std::string_view text, COLORREF colour, Align align = Align::Left,
               TextSize size = TextSize::Normal, bool bold = false);
int LabelWidth(std::string_view text, TextSize size = TextSize::Normal, bool bold = false);

// Those two show the paths in a text as the host's. These show a text in any script, as it is.
int LabelWidth(std::u32string_view text, TextSize size = TextSize::Normal, bool bold = false);
void DrawLabel(HDC dc, const RECT& rect, std::u32string_view text, COLORREF colour, Align align = Align::Left,
               TextSize size = TextSize::Normal, bool bold = false);
// Lines of at most this width, broken at blanks and line ends.
std::vector<std::string> WrapLabel(std::string_view text, int width, bool bold = false);
// Messages say in their first sentence what has happened, in bold, and explain in the rest: where that begins.
size_t FirstSentence(std::string_view text);
constexpr int kTextLine = 18;  // from line to line

// Shapes with soft edges, laid over what is there. Coordinates of the drawing start at the rectangle's corner.
void DrawSmooth(HDC dc, const RECT& rect, const std::function<void(cairo_t*)>& draw);
void FillRounded(HDC dc, const RECT& rect, int corner, COLORREF colour);
void FrameRounded(HDC dc, const RECT& rect, int corner, COLORREF colour, int width = 1);  // inside the rectangle
void FillSolid(HDC dc, const RECT& rect, COLORREF colour);

struct ControlState {
    bool hover = false, pressed = false, on = false, disabled = false;
    bool focused = false;  // has the keyboard, or is the default button
};

void DrawButtonFace(HDC dc, const RECT& rect, std::string_view text, ControlState state);
void DrawCheck(HDC dc, const RECT& rect, std::string_view text, ControlState state);
void DrawRadio(HDC dc, const RECT& rect, std::string_view text, ControlState state);
void DrawPopupField(HDC dc, const RECT& rect, std::string_view text, ControlState state);
void DrawFieldFrame(HDC dc, const RECT& rect, ControlState state);  // text starts 6 from the left
// The thumb lies between `from` and `to` along the track; from = to: nothing to scroll.
void DrawScrollBar(HDC dc, const RECT& rect, int from, int to, ControlState state);
// A groove that is filled up to the thumb, whose middle stands at `thumb`.
void DrawSlider(HDC dc, const RECT& rect, int thumb, ControlState state);

struct TitleBar {
    std::string_view text;
    bool active = true, centred = false, closeBox = false, zoomBox = false;
    int pressedBox = 0;  // HTCLOSE or HTMAXBUTTON while the mouse holds it down
};
void DrawTitleBar(HDC dc, const RECT& rect, const TitleBar& title);
RECT CloseBoxIn(const RECT& titleBar);
RECT ZoomBoxIn(const RECT& titleBar, bool closeBox);
int TitleHeight(uint32_t style);  // 0 without one

enum class Glyph {
    Tick,
    Bullet,
    ArrowLeft,
    ArrowRight,
    ArrowDown,
    ArrowUp,
    Close,
    Zoom,
    Folder,
    File,
    Stop,
    Caution,
    Note,
    Question
};
void DrawGlyph(HDC dc, Glyph glyph, int x, int y, int size, COLORREF colour = kText);  // x, y: upper left corner

HCURSOR SizingPointer(int direction);  // 0 left and right, 1 downwards to the right, 2 up and down, 3 upwards

struct MenuItemLook {
    std::string_view text, key;  // without "&"
    bool separator = false, chosen = false, disabled = false, tick = false, bullet = false, subMenu = false;
};
void DrawMenuItem(HDC dc, const RECT& rect, const MenuItemLook& item);

}  // namespace host::look
