#include "platform/ui/theme.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "platform/gdi/context.h"
#include "platform/host_names.h"
#include "platform/locale.h"
#include "platform/ui.h"

namespace host::look {

namespace {

// Leaves a context as it was: its owner may remember what it has set.
class Keep {
  public:
    explicit Keep(HDC dc) : dc(dc) { SaveDC(dc); }
    ~Keep() { RestoreDC(dc, -1); }
    Keep(const Keep&) = delete;

  private:
    HDC dc;
};

void SetColour(cairo_t* drawing, COLORREF colour, double opacity = 1) {
    cairo_set_source_rgba(drawing, GetRValue(colour) / 255.0, GetGValue(colour) / 255.0, GetBValue(colour) / 255.0,
                          opacity);
}

void RoundedPath(cairo_t* drawing, double x, double y, double width, double height, double corner) {
    corner = std::min({corner, width / 2, height / 2});
    cairo_new_sub_path(drawing);
    cairo_arc(drawing, x + width - corner, y + corner, corner, -M_PI / 2, 0);
    cairo_arc(drawing, x + width - corner, y + height - corner, corner, 0, M_PI / 2);
    cairo_arc(drawing, x + corner, y + height - corner, corner, M_PI / 2, M_PI);
    cairo_arc(drawing, x + corner, y + corner, corner, M_PI, 3 * M_PI / 2);
    cairo_close_path(drawing);
}

// ---- Small drawings -----------------------------------------------------------------------------------------------

constexpr COLORREF kOwnColour = 0xFF000000;  // the colour that the caller gives

struct Stroke {
    const char* path;  // M x y, L x y, C with three points, Z; O cx cy r: a disc
    COLORREF fill = CLR_INVALID, line = CLR_INVALID;
    double width = 1.5, opacity = 1;
};
struct Drawing {
    double size;
    std::vector<Stroke> strokes;
};

constexpr COLORREF kWhite = Colour(0xFFFFFF), kInk = Colour(0x262626);

const Drawing& DrawingOf(Glyph glyph) {
    static const std::map<Glyph, Drawing> drawings = {
        {Glyph::Tick, {12, {{.path = "M2.5 6.25L5 8.75L9.5 3.5", .line = kOwnColour}}}},
        {Glyph::Bullet, {12, {{.path = "O6 6 2.75", .fill = kOwnColour}}}},
        {Glyph::ArrowLeft, {12, {{.path = "M7.5 2.75L4.25 6L7.5 9.25", .line = kOwnColour}}}},
        {Glyph::ArrowRight, {12, {{.path = "M4.5 2.75L7.75 6L4.5 9.25", .line = kOwnColour}}}},
        {Glyph::ArrowDown, {12, {{.path = "M2.75 4.5L6 7.75L9.25 4.5", .line = kOwnColour}}}},
        {Glyph::ArrowUp, {12, {{.path = "M2.75 7.5L6 4.25L9.25 7.5", .line = kOwnColour}}}},
        {Glyph::Close, {12, {{.path = "M3 3L9 9M9 3L3 9", .line = kOwnColour}}}},
        {Glyph::Zoom,
         {12,
          {{.path = "M3.25 2.5L8.75 2.5L9.5 3.25L9.5 8.75L8.75 9.5L3.25 9.5L2.5 8.75L2.5 3.25Z", .line = kOwnColour}}}},
        {Glyph::Folder,
         {16,
          {{.path = "M1.75 3L6.25 3L7.75 4.75L14.25 4.75L14.25 13L1.75 13Z", .fill = kOwnColour, .opacity = 0.25},
           {.path = "M1.75 3L6.25 3L7.75 4.75L14.25 4.75L14.25 13L1.75 13Z", .line = kOwnColour}}}},
        {Glyph::File,
         {16,
          {{.path = "M3.25 1.75L9.25 1.75L12.75 5.25L12.75 14.25L3.25 14.25Z", .line = kOwnColour},
           {.path = "M9.25 1.75L9.25 5.25L12.75 5.25", .line = kOwnColour}}}},
        {Glyph::Stop,
         {32,
          {{.path = "M10.5 2.5L21.5 2.5L29.5 10.5L29.5 21.5L21.5 29.5L10.5 29.5L2.5 21.5L2.5 10.5Z", .fill = kError},
           {.path = "M11.25 11.25L20.75 20.75M20.75 11.25L11.25 20.75", .line = kWhite, .width = 2.5}}}},
        {Glyph::Caution,
         {32,
          {{.path = "M16 4.25L29 27L3 27Z", .fill = kCaution, .line = kCaution, .width = 2.5},
           {.path = "M16 12.5L16 19", .line = kInk, .width = 2.5},
           {.path = "O16 23.5 1.75", .fill = kInk}}}},
        {Glyph::Note,
         {32,
          {{.path = "O16 16 13.75", .fill = kAccentFill},
           {.path = "M16 14.75L16 22.5", .line = kWhite, .width = 2.5},
           {.path = "O16 9.75 1.75", .fill = kWhite}}}},
        {Glyph::Question,
         {32,
          {{.path = "O16 16 13.75", .fill = kAccentFill},
           {.path = "M12 12.5C12 10.3 13.8 8.5 16 8.5C18.2 8.5 20 10.3 20 12.5C20 13.9 19.3 15.2 18 16C16.6 16.9 16 "
                    "17.4 16 18.75",
            .line = kWhite,
            .width = 2.5},
           {.path = "O16 23 1.75", .fill = kWhite}}}},
    };
    return drawings.at(glyph);
}

void AddPath(cairo_t* drawing, const char* path) {
    cairo_new_path(drawing);
    for (const char* at = path; *at;) {
        const char command = *at++;
        double n[6] = {};
        const int numbers = command == 'C' ? 6 : command == 'O' ? 3 : command == 'Z' ? 0 : 2;
        for (int i = 0; i < numbers; ++i) {
            char* end;
            n[i] = std::strtod(at, &end);
            at = end;
        }
        switch (command) {
            case 'M': cairo_move_to(drawing, n[0], n[1]); break;
            case 'L': cairo_line_to(drawing, n[0], n[1]); break;
            case 'C': cairo_curve_to(drawing, n[0], n[1], n[2], n[3], n[4], n[5]); break;
            case 'O': cairo_arc(drawing, n[0], n[1], n[2], 0, 2 * M_PI); break;
            case 'Z': cairo_close_path(drawing); break;
            default: return;
        }
    }
}

RECT Inset(const RECT& rect, int by) {
    return {rect.left + by, rect.top + by, rect.right - by, rect.bottom - by};
}

}  // namespace

// ---- Shapes -------------------------------------------------------------------------------------------------------

void DrawSmooth(HDC dc, const RECT& rect, const std::function<void(cairo_t*)>& draw) {
    const int width = rect.right - rect.left, height = rect.bottom - rect.top;
    const Canvas* canvas = dc && width > 0 && height > 0 ? dc->Target() : nullptr;
    if (!canvas) return;
    cairo_surface_t* image = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height);
    cairo_t* drawing = cairo_create(image);
    draw(drawing);
    cairo_destroy(drawing);
    cairo_surface_flush(image);

    const unsigned char* pixels = cairo_image_surface_get_data(image);
    if (!pixels) return cairo_surface_destroy(image);  // memory is short
    const int rowBytes = cairo_image_surface_get_stride(image);
    const int left = rect.left + canvas->offset.x, top = rect.top + canvas->offset.y;
    ForVisible(*canvas, {left, top, left + width, top + height}, [&](const Box& piece) {
        std::vector<uint32_t> row(size_t(piece.x2 - piece.x1));
        for (int y = piece.y1; y < piece.y2; ++y) {
            const auto* source =
                reinterpret_cast<const uint32_t*>(pixels + ptrdiff_t(y - top) * rowBytes) + (piece.x1 - left);
            ReadPixels(canvas->surface, piece.x1, y, int(row.size()), row.data());
            for (size_t x = 0; x < row.size(); ++x) {
                const uint32_t above = source[x], rest = 255 - (above >> 24);
                if (rest == 255) continue;
                uint32_t mixed = 0;
                for (int shift = 0; shift < 24; shift += 8) {
                    mixed |= std::min(255u, (above >> shift & 255) + ((row[x] >> shift & 255) * rest + 127) / 255)
                             << shift;
                }
                row[x] = mixed;
            }
            WritePixels(canvas->surface, piece.x1, y, int(row.size()), row.data());
        }
        Damage(*canvas, piece);
    });
    cairo_surface_destroy(image);
}

void FillSolid(HDC dc, const RECT& rect, COLORREF colour) {
    const HBRUSH brush = CreateSolidBrush(colour);
    FillRect(dc, &rect, brush);
    DeleteObject(brush);
}

void FillRounded(HDC dc, const RECT& rect, int corner, COLORREF colour) {
    DrawSmooth(dc, rect, [&](cairo_t* drawing) {
        SetColour(drawing, colour);
        RoundedPath(drawing, 0, 0, rect.right - rect.left, rect.bottom - rect.top, corner);
        cairo_fill(drawing);
    });
}

void FrameRounded(HDC dc, const RECT& rect, int corner, COLORREF colour, int lineWidth) {
    DrawSmooth(dc, rect, [&](cairo_t* drawing) {
        const double half = lineWidth / 2.0;
        SetColour(drawing, colour);
        cairo_set_line_width(drawing, lineWidth);
        RoundedPath(drawing, half, half, rect.right - rect.left - lineWidth, rect.bottom - rect.top - lineWidth,
                    corner - half);
        cairo_stroke(drawing);
    });
}

void DrawGlyph(HDC dc, Glyph glyph, int x, int y, int size, COLORREF colour) {
    const Drawing& shape = DrawingOf(glyph);
    DrawSmooth(dc, {x, y, x + size, y + size}, [&](cairo_t* drawing) {
        cairo_scale(drawing, size / shape.size, size / shape.size);
        cairo_set_line_cap(drawing, CAIRO_LINE_CAP_ROUND);
        cairo_set_line_join(drawing, CAIRO_LINE_JOIN_ROUND);
        for (const Stroke& stroke : shape.strokes) {
            AddPath(drawing, stroke.path);
            if (stroke.fill != CLR_INVALID) {
                SetColour(drawing, stroke.fill == kOwnColour ? colour : stroke.fill, stroke.opacity);
                cairo_fill_preserve(drawing);
            }
            if (stroke.line != CLR_INVALID) {
                SetColour(drawing, stroke.line == kOwnColour ? colour : stroke.line, stroke.opacity);
                cairo_set_line_width(drawing, stroke.width);
                cairo_stroke(drawing);
            }
        }
    });
}

// ---- Text ---------------------------------------------------------------------------------------------------------

HFONT Font(TextSize size, bool bold) {
    static HFONT fonts[3][2] = {};
    constexpr int kPixels[] = {11, 12, 15};
    HFONT& font = fonts[int(size)][bold];
    if (!font)
        font = CreateFontA(-kPixels[int(size)], 0, 0, 0, bold ? FW_BOLD : FW_NORMAL, 0, 0, 0, 0, 0, 0, 0, FF_SWISS,
                           "Arial");
    return font;
}

static HDC MeasuringContext() {
    static const HDC dc = CreateCompatibleDC(nullptr);
    return dc;
}

int LabelWidth(std::u32string_view text, TextSize size, bool bold) {
    const HDC dc = MeasuringContext();
    SelectObject(dc, Font(size, bold));
    return UnicodeTextWidth(dc, text);
}

int LabelWidth(std::string_view text, TextSize size, bool bold) {
    return LabelWidth(UnicodeFromUtf8(ShownText(text)), size, bold);
}

void DrawLabel(HDC dc, const RECT& rect, std::string_view text, COLORREF colour, Align align, TextSize size,
               bool bold) {
    DrawLabel(dc, rect, UnicodeFromUtf8(ShownText(text)), colour, align, size, bold);
}

void DrawLabel(HDC dc, const RECT& rect, std::u32string_view text, COLORREF colour, Align align, TextSize size,
               bool bold) {
    if (text.empty() || rect.left >= rect.right) return;
    const int room = rect.right - rect.left;
    std::u32string cut;
    int width = LabelWidth(text, size, bold);
    if (width > room) {
        cut = text;
        while (!cut.empty() && LabelWidth(cut + U"...", size, bold) > room) cut.pop_back();
        text = cut += U"...";
        width = LabelWidth(text, size, bold);
    }
    const Keep keep(dc);
    SelectObject(dc, Font(size, bold));
    SetTextColor(dc, colour);
    SetTextJustification(dc, 0, 0);
    const int x = align == Align::Left    ? rect.left
                  : align == Align::Right ? rect.right - width
                                          : rect.left + (room - width) / 2;
    // Capitals stand in the middle of the line.
    constexpr int kCapitalHeight[] = {8, 9, 11};
    const int baseline = (rect.top + rect.bottom + kCapitalHeight[int(size)]) / 2;
    UnicodeTextOut(dc, x, baseline, text);
}

// A word that is longer than a line is broken after a slash, else anywhere but in a name that has a stand-in.
std::vector<std::string> WrapLabel(std::string_view text, int width, bool bold) {
    const std::string whole = WithHostSeparators(text);
    std::vector<std::string> lines(1);
    for (size_t at = 0, end; at < whole.size(); at = end) {
        end = std::min(whole.find_first_of(" /\r\n", at), whole.size() - 1) + 1;
        std::string word = whole.substr(at, end - at);
        const bool endsLine = word.ends_with('\n');
        std::erase_if(word, [](char c) { return c == '\r' || c == '\n'; });
        const auto fits = [&](std::string_view line) {
            return LabelWidth(line.substr(0, line.size() - line.ends_with(' ')), TextSize::Normal, bold) <= width;
        };
        if (!lines.back().empty() && !fits(lines.back() + word)) lines.emplace_back();
        const bool staysWhole = fits(word) || HostSpelling(word) != Utf8FromWindows(word);
        for (const char c : word) {
            if (!staysWhole && !lines.back().empty() && !fits(lines.back() + c)) lines.emplace_back();
            lines.back() += c;
        }
        if (endsLine) lines.emplace_back();
    }
    for (std::string& line : lines) line.erase(line.find_last_not_of(' ') + 1);  // which would have no room
    return lines;
}

size_t FirstSentence(std::string_view text) {
    for (size_t i = 0; i < text.size(); ++i) {
        const char next = i + 1 < text.size() ? text[i + 1] : 0;
        if (text[i] == '\n' || text[i] == '\r') return i + 1;
        const bool ends = text[i] == '.' || text[i] == '?' || text[i] == '!';
        if (ends && (next == ' ' || next == '\n' || next == '\r')) return i + 2;
    }
    return text.size();
}

// ---- Controls -----------------------------------------------------------------------------------------------------

static COLORREF RaisedColour(ControlState state) {
    return state.disabled  ? kRaisedDisabled
           : state.pressed ? kPressed
           : state.on      ? kAccentFill
           : state.hover   ? kRaisedHover
                           : kRaised;
}

void DrawButtonFace(HDC dc, const RECT& rect, std::string_view text, ControlState state) {
    FillRounded(dc, rect, kButtonCorner, RaisedColour(state));
    if (state.focused) FrameRounded(dc, Inset(rect, -3), kButtonCorner + 3, kAccentLine, 2);
    DrawLabel(dc, Inset(rect, 4), text,
              state.disabled ? kTextDisabled
              : state.on     ? kTextOnAccent
                             : kText,
              Align::Centre);
}

static void DrawToggle(HDC dc, const RECT& rect, std::string_view text, ControlState state, bool round) {
    const int top = (rect.top + rect.bottom - kCheckSize) / 2;
    const RECT box{rect.left, top, rect.left + kCheckSize, top + kCheckSize};
    const double corner = round ? 6 : 2.5, faded = state.disabled ? 0.35 : 1;
    DrawSmooth(dc, box, [&](cairo_t* drawing) {
        SetColour(drawing, state.on ? kAccentFill : state.pressed ? Colour(0x101010) : kSunken, faded);
        RoundedPath(drawing, 0.5, 0.5, 12, 12, corner);
        cairo_fill(drawing);
        if (!state.on) {
            SetColour(drawing, state.hover ? kText : kFieldLineHover, faded);
            cairo_set_line_width(drawing, 1);
            RoundedPath(drawing, 1, 1, 11, 11, corner - 0.5);
            cairo_stroke(drawing);
        } else if (round) {
            SetColour(drawing, kTextOnAccent, faded);
            AddPath(drawing, "O6.5 6.5 2.5");
            cairo_fill(drawing);
        } else {
            SetColour(drawing, kTextOnAccent, faded);
            cairo_set_line_width(drawing, 1.5);
            cairo_set_line_cap(drawing, CAIRO_LINE_CAP_ROUND);
            cairo_set_line_join(drawing, CAIRO_LINE_JOIN_ROUND);
            AddPath(drawing, "M3.52 6.77L5.69 8.94L9.48 4.33");
            cairo_stroke(drawing);
        }
    });
    if (state.focused) FrameRounded(dc, Inset(box, -2), round ? 8 : 4, kAccentLine);
    DrawLabel(dc, {rect.left + kCheckSize + 7, rect.top, rect.right, rect.bottom}, text,
              state.disabled ? kTextDisabled : kText);
}

void DrawCheck(HDC dc, const RECT& rect, std::string_view text, ControlState state) {
    DrawToggle(dc, rect, text, state, false);
}
void DrawRadio(HDC dc, const RECT& rect, std::string_view text, ControlState state) {
    DrawToggle(dc, rect, text, state, true);
}

void DrawPopupField(HDC dc, const RECT& rect, std::string_view text, ControlState state) {
    FillRounded(dc, rect, kButtonCorner, RaisedColour(state));
    if (state.focused) FrameRounded(dc, rect, kButtonCorner, kAccentLine);
    const COLORREF colour = state.disabled ? kTextDisabled : kText;
    DrawLabel(dc, {rect.left + 8, rect.top, rect.right - 20, rect.bottom}, text, colour);
    DrawGlyph(dc, Glyph::ArrowDown, rect.right - 18, (rect.top + rect.bottom) / 2 - 6, 12, colour);
}

void DrawFieldFrame(HDC dc, const RECT& rect, ControlState state) {
    FillRounded(dc, rect, kFieldCorner, state.disabled ? kSunkenDisabled : kSunken);
    FrameRounded(dc, rect, kFieldCorner, state.focused ? kAccentLine : state.hover ? kFieldLineHover : kFieldLine);
}

void DrawScrollBar(HDC dc, const RECT& rect, int from, int to, ControlState state) {
    constexpr int kTrack = 11, kThumb = 7;
    const bool vertical = rect.bottom - rect.top >= rect.right - rect.left;
    const auto strip = [&](int width, int first, int last) {
        const int middle = vertical ? rect.left + rect.right : rect.top + rect.bottom, side = (middle - width) / 2;
        return vertical ? RECT{side, first, side + width, last} : RECT{first, side, last, side + width};
    };
    FillRounded(dc,
                vertical ? strip(kTrack, rect.top + 1, rect.bottom - 1) : strip(kTrack, rect.left + 1, rect.right - 1),
                4, state.disabled ? kSunkenDisabled : kScrollTrack);
    if (from >= to || state.disabled) return;
    FillRounded(dc, strip(kThumb, from, to), kThumb,
                state.pressed ? kScrollThumbDragged
                : state.hover ? kScrollThumbHover
                              : kScrollThumb);
}

void DrawSlider(HDC dc, const RECT& rect, int thumb, ControlState state) {
    constexpr int kGroove = 4, kThumbWidth = 10, kThumbHeight = 12;
    const int middle = (rect.top + rect.bottom) / 2, top = middle - kGroove / 2;
    FillRounded(dc, {rect.left, top, rect.right, top + kGroove}, kGroove / 2,
                state.disabled ? kSunkenDisabled : kSunken);
    if (!state.disabled && thumb > rect.left)
        FillRounded(dc, {rect.left, top, thumb, top + kGroove}, kGroove / 2, kAccentFill);
    FillRounded(
        dc, {thumb - kThumbWidth / 2, middle - kThumbHeight / 2, thumb + kThumbWidth / 2, middle + kThumbHeight / 2},
        kFieldCorner,
        state.disabled  ? kFieldLine
        : state.pressed ? kAccentLine
        : state.hover   ? kTextOnAccent
                        : kSliderThumb);
}

// ---- Title bars and menu items ------------------------------------------------------------------------------------

int TitleHeight(uint32_t style) {
    return (style & WS_CAPTION) == WS_CAPTION ? kTitleHeight : 0;
}

RECT CloseBoxIn(const RECT& titleBar) {
    const int top = (titleBar.top + titleBar.bottom) / 2 - 6;
    return {titleBar.right - 16, top, titleBar.right - 4, top + 12};
}

RECT ZoomBoxIn(const RECT& titleBar, bool closeBox) {
    RECT box = CloseBoxIn(titleBar);
    if (closeBox) box.left -= 18, box.right -= 18;
    return box;
}

void DrawTitleBar(HDC dc, const RECT& rect, const TitleBar& title) {
    FillSolid(dc, rect, title.active ? kActiveTitle : kInactiveTitle);
    int right = rect.right - 6;
    const auto drawBox = [&](const RECT& box, Glyph glyph, int hit) {
        const COLORREF colour = title.pressedBox == hit ? kAccentLine : title.active ? kText : kTextSecondary;
        DrawGlyph(dc, glyph, box.left, box.top, 12, colour);
        right = box.left - 4;
    };
    if (title.closeBox) drawBox(CloseBoxIn(rect), Glyph::Close, HTCLOSE);
    if (title.zoomBox) drawBox(ZoomBoxIn(rect, title.closeBox), Glyph::Zoom, HTMAXBUTTON);
    const int inset = title.centred ? rect.right - right : 8;
    DrawLabel(dc, {rect.left + inset, rect.top, right, rect.bottom}, title.text,
              title.active ? kTextOnAccent : kTextSecondary, title.centred ? Align::Centre : Align::Left,
              TextSize::Small, true);
}

void DrawMenuItem(HDC dc, const RECT& rect, const MenuItemLook& item) {
    if (item.separator) {
        const int y = (rect.top + rect.bottom) / 2;
        return FillSolid(dc, {rect.left + 4, y, rect.right - 4, y + 1}, kPanelLine);
    }
    const bool chosen = item.chosen && !item.disabled;
    if (chosen) FillRounded(dc, rect, kButtonCorner, kAccentFill);
    const COLORREF colour = item.disabled ? kTextDisabled : chosen ? kTextOnAccent : kText;
    const int middle = (rect.top + rect.bottom) / 2;
    // Texts count from the menu's edge, 4 further out than its items.
    if (item.tick) DrawGlyph(dc, Glyph::Tick, rect.left + 6, middle - 6, 12, colour);
    if (item.bullet) DrawGlyph(dc, Glyph::Bullet, rect.left + 4, middle - 6, 12, colour);
    DrawLabel(dc, {rect.left + 24, rect.top, rect.right, rect.bottom}, item.text, colour);
    if (item.subMenu)
        DrawGlyph(dc, Glyph::ArrowRight, rect.right - 14, middle - 6, 12, chosen ? kTextOnAccent : kTextSecondary);
    if (!item.key.empty()) {
        DrawLabel(dc, {rect.left, rect.top, rect.right - 12, rect.bottom}, item.key,
                  chosen          ? kTextOnAccent
                  : item.disabled ? kTextDisabled
                                  : kTextSecondary,
                  Align::Right);
    }
}

HCURSOR SizingPointer(int direction) {
    static IconImage pointers[4];
    IconImage& pointer = pointers[direction & 3];
    if (!pointer.pixels.empty()) return &pointer;
    constexpr int kSize = 21;
    cairo_surface_t* image = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, kSize, kSize);
    cairo_t* drawing = cairo_create(image);
    cairo_translate(drawing, kSize / 2.0, kSize / 2.0);
    cairo_rotate(drawing, direction * M_PI / 4);
    cairo_set_line_join(drawing, CAIRO_LINE_JOIN_ROUND);
    AddPath(drawing, "M-8 0L-4 -4L-4 -1L4 -1L4 -4L8 0L4 4L4 1L-4 1L-4 4Z");
    SetColour(drawing, kWhite);
    cairo_set_line_width(drawing, 2.5);
    cairo_stroke_preserve(drawing);
    SetColour(drawing, 0);
    cairo_fill(drawing);
    cairo_destroy(drawing);
    cairo_surface_flush(image);
    pointer = {kSize, kSize, {kSize / 2, kSize / 2}, std::vector<uint32_t>(kSize * kSize)};
    const unsigned char* rows = cairo_image_surface_get_data(image);
    for (int y = 0; y < kSize; ++y) {
        const auto* row = reinterpret_cast<const uint32_t*>(rows + y * cairo_image_surface_get_stride(image));
        for (int x = 0; x < kSize; ++x) {
            const uint32_t opacity = row[x] >> 24, light = opacity ? (row[x] & 255) * 255 / opacity : 0;
            pointer.pixels[size_t(y * kSize + x)] = opacity << 24 | light * 0x010101;
        }
    }
    cairo_surface_destroy(image);
    return &pointer;
}

}  // namespace host::look
