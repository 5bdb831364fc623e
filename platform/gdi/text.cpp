#include "platform/gdi/context.h"
#include "platform/gdi/scan.h"
#include "platform/locale.h"

namespace host {
namespace {

// How far the pen moves for each character: the font's own width, and the context's extra pixels spread over blanks.
class Advances {
  public:
    explicit Advances(DeviceContext& context)
        : widths(context.state.font->Glyphs().advances),
          extra(context.state.extraSpace),
          breaks(context.state.breaks) {}

    int Next(char character) {
        const int width = widths[uint8_t(character)];
        if (character != ' ' || breaks == 0) return width;
        const int before = extra * blanks / breaks;
        return width + extra * ++blanks / breaks - before;
    }

  private:
    const std::array<int16_t, 256>& widths;
    int extra, breaks, blanks = 0;
};

int Width(DeviceContext& context, const char* text, int count) {
    Advances advances(context);
    int width = 0;
    for (int i = 0; i < count; ++i) width += advances.Next(text[i]);
    return width;
}

void DrawSmooth(const Canvas& canvas, const SmoothGlyph& glyph, int x, int y, uint32_t colour) {
    const Box box = {x + glyph.left, y + glyph.top, x + glyph.left + glyph.width, y + glyph.top + glyph.height};
    ForVisible(canvas, box, [&](const Box& piece) {
        for (int row = piece.y1; row < piece.y2; ++row) {
            const uint8_t* coverage = &glyph.coverage[size_t((row - box.y1) * glyph.width - box.x1)];
            uint32_t* pixels = canvas.surface.Row(row);
            for (int i = piece.x1; i < piece.x2; ++i) pixels[i] = Blend(pixels[i], colour, coverage[i]);
        }
        Damage(canvas, piece);
    });
}

// Text along a line, the pen starting on the base line.
void DrawGlyphs(DeviceContext& context, const Canvas& canvas, POINT start, const char* text, int count, const int* dx) {
    const Font& font = *context.state.font;
    GlyphSet& glyphs = context.state.font->Glyphs();
    const uint32_t colour = context.state.textColour;
    const bool smooth = context.state.smoothText && canvas.surface.depth == 32;
    const double right = std::cos(glyphs.angle), up = std::sin(glyphs.angle);

    static thread_local Boxes runs;
    runs.clear();
    Advances advances(context);
    int along = 0;
    for (int i = 0; i < count; ++i) {
        const int x = glyphs.angle ? start.x + int(std::lround(along * right)) : start.x + along;
        const int y = glyphs.angle ? start.y - int(std::lround(along * up)) : start.y;
        const uint8_t character = uint8_t(text[i]);
        if (smooth) {
            DrawSmooth(canvas, glyphs.Smooth(character), x, y, colour);
        } else {
            for (const Box& run : glyphs.OneBit(character).runs) {
                runs.push_back({run.x1 + x, run.y1 + y, run.x2 + x, run.y2 + y});
            }
        }
        const int advance = advances.Next(text[i]);
        along += dx ? dx[i] : advance;
    }
    const auto rule = [&](int top) {
        runs.push_back({start.x, start.y + top, start.x + along, start.y + top + glyphs.lineThickness});
    };
    if (font.request.lfUnderline) rule(glyphs.underlineTop);
    if (font.request.lfStrikeOut) rule(glyphs.strikeOutTop);
    PaintBoxes(canvas, runs, Paint{.colour = colour}, RasterOperation(kCopyBrush));
}

}  // namespace

BOOL ExtTextOutA(HDC dc, int x, int y, UINT options, const RECT* rect, const char* text, UINT length, const int* dx) {
    if (!dc || (!text && length)) return 0;
    DrawingState& state = dc->state;
    const TEXTMETRICA& metrics = state.font->Glyphs().metrics;
    const int count = int(length);
    int width = 0;
    if (dx) {
        for (int i = 0; i < count; ++i) width += dx[i];
    } else {
        width = Width(*dc, text, count);
    }

    if (state.textAlign & TA_UPDATECP) x = state.position.x, y = state.position.y;
    const UINT across = state.textAlign & TA_CENTER, down = state.textAlign & TA_BASELINE;
    if (state.textAlign & TA_UPDATECP)
        state.position.x += across == TA_RIGHT ? -width : across == TA_CENTER ? 0 : width;
    if (across == TA_CENTER) x -= width / 2;
    if (across == TA_RIGHT) x -= width;
    const int baseLine = down == TA_BASELINE ? y : down == TA_BOTTOM ? y - metrics.tmDescent : y + metrics.tmAscent;

    const Canvas* canvas = dc->Target();
    if (!canvas) return 1;
    Canvas target = *canvas;
    const POINT offset = canvas->offset;
    const auto placed = [offset](const RECT& box) {
        return Box{box.left + offset.x, box.top + offset.y, box.right + offset.x, box.bottom + offset.y};
    };
    const Paint background{.colour = state.backColour};
    if (rect && (options & ETO_OPAQUE)) {
        const Box box = placed(*rect);
        PaintBoxes(target, {&box, 1}, background, RasterOperation(kCopyBrush));
    }
    Area clipped;
    if (rect && (options & ETO_CLIPPED)) {
        clipped = *canvas->area;
        clipped &= placed(*rect);
        target.area = &clipped;
    }
    if (state.backMode == OPAQUE && count > 0) {
        const Box box = placed({x, baseLine - metrics.tmAscent, x + width, baseLine + metrics.tmDescent});
        PaintBoxes(target, {&box, 1}, background, RasterOperation(kCopyBrush));
    }
    DrawGlyphs(*dc, target, {x + offset.x, baseLine + offset.y}, text, count, dx);
    return 1;
}

BOOL TextOutA(HDC dc, int x, int y, const char* text, int count) {
    return count >= 0 && ExtTextOutA(dc, x, y, 0, nullptr, text, UINT(count), nullptr);
}

BOOL GetTextExtentPoint32A(HDC dc, const char* text, int count, SIZE* size) {
    if (!dc || !size || (!text && count)) return 0;
    *size = {Width(*dc, text, count), dc->state.font->Glyphs().metrics.tmHeight};
    return 1;
}

BOOL GetTextExtentPointA(HDC dc, const char* text, int count, SIZE* size) {
    return GetTextExtentPoint32A(dc, text, count, size);
}

BOOL GetTextExtentExPointA(HDC dc, const char* text, int count, int maxWidth, int* fit, int* dx, SIZE* size) {
    if (!GetTextExtentPoint32A(dc, text, count, size)) return 0;
    Advances advances(*dc);
    int width = 0, fitting = 0;
    for (int i = 0; i < count; ++i) {
        width += advances.Next(text[i]);
        if (width <= maxWidth) fitting = i + 1;
        if (dx) dx[i] = width;
    }
    if (fit) *fit = fitting;
    return 1;
}

BOOL GetTextMetricsA(HDC dc, TEXTMETRICA* metrics) {
    if (!dc || !metrics) return 0;
    *metrics = dc->state.font->Glyphs().metrics;
    return 1;
}

BOOL GetCharABCWidthsA(HDC dc, UINT first, UINT last, ABC* widths) {
    if (!dc || !widths || first > last || last > 255) return 0;
    GlyphSet& glyphs = dc->state.font->Glyphs();
    for (UINT character = first; character <= last; ++character, ++widths) {
        int left = INT32_MAX, right = INT32_MIN;
        for (const Box& run : glyphs.OneBit(uint8_t(character)).runs) {
            left = std::min(left, run.x1), right = std::max(right, run.x2);
        }
        const int advance = glyphs.advances[character];
        *widths = left < right ? ABC{left, UINT(right - left), advance - right} : ABC{0, UINT(advance), 0};
    }
    return 1;
}

BOOL GetCharABCWidthsFloatA(HDC dc, UINT first, UINT last, ABCFLOAT* widths) {
    for (UINT character = first; character <= last; ++character, ++widths) {
        ABC whole;
        if (!widths || !GetCharABCWidthsA(dc, character, character, &whole)) return 0;
        *widths = {float(whole.abcA), float(whole.abcB), float(whole.abcC)};
    }
    return 1;
}

// ---- Any script ----------------------------------------------------------------------------------------------------

int UnicodeTextWidth(HDC dc, std::u32string_view text) {
    GlyphSet& glyphs = dc->state.font->Glyphs();
    int width = 0;
    for (const char32_t character : text) {
        const auto code = WindowsCharacter(character);
        width += code ? glyphs.advances[uint8_t(*code)] : glyphs.Foreign(character).advance;
    }
    return width;
}

void UnicodeTextOut(HDC dc, int x, int baseLine, std::u32string_view text) {
    const Canvas* canvas = dc ? dc->Target() : nullptr;
    if (!canvas) return;
    POINT pen{x + canvas->offset.x, baseLine + canvas->offset.y};
    for (const char32_t character : text) {
        const auto code = WindowsCharacter(character);
        if (code || canvas->surface.depth != 32) {
            const char plain = code.value_or('?');
            DrawGlyphs(*dc, *canvas, pen, &plain, 1, nullptr);
        } else {
            DrawSmooth(*canvas, dc->state.font->Glyphs().Foreign(character).shape, pen.x, pen.y, dc->state.textColour);
        }
        pen.x += UnicodeTextWidth(dc, {&character, 1});
    }
}

// ---- Text in a box -------------------------------------------------------------------------------------------------

namespace {

std::string WithoutPrefixes(std::string_view text) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '&' && i + 1 < text.size()) ++i;
        result += text[i];
    }
    return result;
}

std::vector<std::string> SplitLines(DeviceContext& context, const std::string& text, int width, bool breakWords) {
    std::vector<std::string> lines(1);
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\n' || text[i] == '\r') {
            if (text[i] == '\r' && i + 1 < text.size() && text[i + 1] == '\n') ++i;
            lines.emplace_back();
            continue;
        }
        std::string& line = lines.back();
        line += text[i];
        if (!breakWords || text[i] == ' ' || Width(context, line.data(), int(line.size())) <= width) continue;
        const size_t blank = line.rfind(' ');
        if (blank == std::string::npos) continue;
        std::string word = line.substr(blank + 1);
        line.resize(blank);
        lines.push_back(std::move(word));
    }
    return lines;
}

}  // namespace

int DrawTextA(HDC dc, const char* text, int count, RECT* rect, UINT flags) {
    if (!dc || !text || !rect) return 0;
    std::string content(text, count < 0 ? std::strlen(text) : strnlen(text, size_t(count)));
    if (!(flags & DT_NOPREFIX)) content = WithoutPrefixes(content);
    const TEXTMETRICA& metrics = dc->state.font->Glyphs().metrics;
    const int room = rect->right - rect->left;
    const bool single = flags & DT_SINGLELINE;
    std::vector<std::string> lines{content};
    if (!single) lines = SplitLines(*dc, content, room, flags & DT_WORDBREAK);

    const auto width = [&](const std::string& line) { return Width(*dc, line.data(), int(line.size())); };
    if (flags & DT_END_ELLIPSIS) {
        for (std::string& line : lines) {
            if (width(line) <= room) continue;
            while (!line.empty() && width(line + "...") > room) line.pop_back();
            line += "...";
        }
    }

    const int height = int(lines.size()) * metrics.tmHeight;
    if (flags & DT_CALCRECT) {
        int widest = 0;
        for (const std::string& line : lines) widest = std::max(widest, width(line));
        rect->right = rect->left + widest, rect->bottom = rect->top + height;
        return height;
    }
    int y = rect->top;
    if (single && (flags & DT_VCENTER)) y += (rect->bottom - rect->top - height) / 2;
    if (single && (flags & DT_BOTTOM)) y = rect->bottom - height;

    const UINT align = SetTextAlign(dc, TA_LEFT | TA_TOP);
    for (const std::string& line : lines) {
        const int spare = room - width(line);
        const int x = rect->left + (flags & DT_CENTER ? spare / 2 : flags & DT_RIGHT ? spare : 0);
        ExtTextOutA(dc, x, y, flags & DT_NOCLIP ? 0 : ETO_CLIPPED, rect, line.data(), UINT(line.size()), nullptr);
        y += metrics.tmHeight;
    }
    SetTextAlign(dc, align);
    return height;
}

}  // namespace host
