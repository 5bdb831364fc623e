// Editable text in one font and size.
#include "macshim/toolboxui/internal.h"
#include "platform/clipboard.h"
#include "platform/memory.h"
#include "platform/trimmed.h"
#include "platform/ui/theme.h"

namespace {

constexpr int kMostText = 32767;

std::string_view TextOf(const TERec& te) {
    return te.hText && *te.hText ? std::string_view(*te.hText, size_t(te.teLength)) : std::string_view();
}
const int16_t* Lines(const TERec& te) {
    return reinterpret_cast<const int16_t*>(*te.lineStarts);
}

// The record's font in its port, for as long as this lives.
class InText {
  public:
    explicit InText(const TERec& te) : port(te.inPort) {
        const GrafPtr current = te.inPort;
        font = current->txFont, size = current->txSize, face = current->txFace, mode = current->txMode;
        TextFont(te.txFont);
        TextSize(te.txSize);
        TextFace(te.txFace);
        TextMode(srcOr);
    }
    ~InText() {
        TextFont(font);
        TextSize(size);
        TextFace(face);
        TextMode(mode);
    }
    InText(const InText&) = delete;

  private:
    InPort port;
    int16_t font, size, mode;
    Style face;
};

int WidthOf(std::string_view text) {
    return TextWidth(text.data(), 0, int16_t(text.size()));
}

int LineOf(const TERec& te, int offset) {
    int line = te.nLines - 1;
    while (line > 0 && Lines(te)[line] > offset) --line;
    return std::max(0, line);
}

std::string_view LineText(const TERec& te, int line) {
    const int from = Lines(te)[line], to = Lines(te)[line + 1];
    std::string_view text = TextOf(te).substr(size_t(from), size_t(to - from));
    if (text.ends_with('\r')) text.remove_suffix(1);
    return text;
}

int LineLeft(const TERec& te, int line) {
    const int room = Width(te.destRect),
              width = te.just == teCenter || te.just == teFlushRight ? WidthOf(LineText(te, line)) : 0;
    return te.destRect.left + (te.just == teCenter ? (room - width) / 2 : te.just == teFlushRight ? room - width : 0);
}

Point PlaceOf(const TERec& te, int offset) {
    const int line = LineOf(te, offset), from = Lines(te)[line];
    const int h = LineLeft(te, line) + WidthOf(TextOf(te).substr(size_t(from), size_t(offset - from)));
    return {int16_t(te.destRect.top + line * te.lineHeight), int16_t(h)};
}

int OffsetAt(const TERec& te, Point local) {
    if (!te.nLines) return 0;
    const int line = std::clamp((local.v - te.destRect.top) / std::max<int>(1, te.lineHeight), 0, te.nLines - 1);
    const std::string_view text = LineText(te, line);
    int h = LineLeft(te, line), offset = 0;
    while (offset < int(text.size())) {
        const int width = WidthOf(text.substr(size_t(offset), 1));
        if (h + width / 2 >= local.h) break;
        h += width;
        ++offset;
    }
    return Lines(te)[line] + offset;
}

void BreakLines(TERec& te) {
    std::vector<int16_t> starts = {0};
    const std::string_view text = TextOf(te);
    const int room = Width(te.destRect);
    int width = 0, lastBlank = -1;
    for (int i = 0; i < int(text.size()); ++i) {
        if (text[size_t(i)] == '\r') {
            starts.push_back(int16_t(i + 1));
            width = 0, lastBlank = -1;
            continue;
        }
        if (te.crOnly < 0) continue;
        width += WidthOf(text.substr(size_t(i), 1));
        if (text[size_t(i)] == ' ') {
            lastBlank = i;
        } else if (width > room && i > starts.back()) {
            const int start = lastBlank >= starts.back() ? lastBlank + 1 : i;
            starts.push_back(int16_t(start));
            width = WidthOf(text.substr(size_t(start), size_t(i + 1 - start)));
            lastBlank = -1;
        }
    }
    te.nLines = int16_t(starts.size());
    starts.push_back(int16_t(text.size()));
    SetHandleSize(te.lineStarts, Size(starts.size() * sizeof(int16_t)));
    std::memcpy(*te.lineStarts, starts.data(), starts.size() * sizeof(int16_t));
}

// ---- Drawing ------------------------------------------------------------------------------------------------------

Rect CaretOf(const TERec& te) {
    const Point place = PlaceOf(te, te.selEnd);
    return {place.v, place.h, int16_t(place.v + te.lineHeight), int16_t(place.h + 1)};
}

void ShowCaret(TERec& te, bool show) {
    if (bool(te.caretState) == show || te.selStart != te.selEnd) return;
    te.caretState = show;
    Rect caret = CaretOf(te);
    if (SectRect(&caret, &te.viewRect, &caret)) InvertRect(&caret);
}

void DrawLine(const TERec& te, int line) {
    const std::string_view text = LineText(te, line);
    const int from = Lines(te)[line], left = LineLeft(te, line), top = te.destRect.top + line * te.lineHeight;
    const int first = std::clamp(te.selStart - from, 0, int(text.size())),
              last = std::clamp(te.selEnd - from, 0, int(text.size()));
    const bool isChosen = te.active && first < last;
    const auto draw = [&](int start, int end) {
        if (start >= end) return;
        MoveTo(int16_t(left + WidthOf(text.substr(0, size_t(start)))), int16_t(top + te.fontAscent));
        DrawText(text.data(), int16_t(start), int16_t(end - start));
    };
    if (!isChosen) return draw(0, int(text.size()));

    const Rect ground{int16_t(top), int16_t(left + WidthOf(text.substr(0, size_t(first)))),
                      int16_t(top + te.lineHeight), int16_t(left + WidthOf(text.substr(0, size_t(last))))};
    host::look::FillSolid(PortContext(), OnDevice(ground), host::look::kAccentFill);
    draw(0, first);
    draw(last, int(text.size()));
    RGBColor before;
    GetForeColor(&before);
    const RGBColor onAccent = ColorOf(host::look::kTextOnAccent);
    RGBForeColor(&onAccent);
    draw(first, last);
    RGBForeColor(&before);
}

void Redraw(TERec& te) {
    const InText text(te);
    RgnHandle clip = NewRgn(), inside = NewRgn();
    GetClip(clip);
    RectRgn(inside, &te.viewRect);
    SectRgn(clip, inside, inside);
    SetClip(inside);
    EraseRect(&te.viewRect);
    te.caretState = 0;
    for (int line = 0; line < te.nLines; ++line) {
        const int top = te.destRect.top + line * te.lineHeight;
        if (top < te.viewRect.bottom && top + te.lineHeight > te.viewRect.top) DrawLine(te, line);
    }
    if (te.active) {
        te.caretTime = TickCount();
        ShowCaret(te, true);
    }
    SetClip(clip);
    DisposeRgn(clip);
    DisposeRgn(inside);
}

// ---- Changing -----------------------------------------------------------------------------------------------------

void Select(TERec& te, int start, int end) {
    te.selStart = int16_t(std::clamp(start, 0, int(te.teLength)));
    te.selEnd = int16_t(std::clamp(end, int(te.selStart), int(te.teLength)));
}

void Replace(TEHandle handle, std::string_view with) {
    TERec& te = **handle;
    std::string text(TextOf(te));
    with = with.substr(0, size_t(std::max(0, kMostText - (te.teLength - (te.selEnd - te.selStart)))));
    text.replace(size_t(te.selStart), size_t(te.selEnd - te.selStart), with);
    SetHandleSize(te.hText, Size(text.size()));
    std::memcpy(*te.hText, text.data(), text.size());
    te.teLength = int16_t(text.size());
    const int caret = te.selStart + int(with.size());
    Select(te, caret, caret);
    te.anchor = te.selStart;
    {
        const InText font(te);
        BreakLines(te);
    }
    TESelView(handle);
}

// Numbers are words with their sign and point.
bool IsInWord(std::string_view text, size_t at) {
    const auto isDigit = [text](size_t i) { return i < text.size() && std::isdigit(uint8_t(text[i])); };
    const char c = text[at];
    if (c == '.' || c == ',') return isDigit(at - 1) && isDigit(at + 1);
    if (c == '-') return at == 0 && isDigit(1);
    return std::isalnum(uint8_t(c)) || uint8_t(c) >= 0x80 || c == '\'' || c == '_';
}

void SelectWord(TERec& te, int offset) {
    const std::string_view text = TextOf(te);
    int start = offset, end = offset;
    while (start > 0 && IsInWord(text, size_t(start) - 1)) --start;
    while (end < int(text.size()) && IsInWord(text, size_t(end))) ++end;
    Select(te, start, std::max(end, std::min(start + 1, int(te.teLength))));
}

}  // namespace

// ---- Records ------------------------------------------------------------------------------------------------------

void TEInit() {}

TEHandle TENew(const Rect* destRect, const Rect* viewRect) {
    const auto handle = reinterpret_cast<TEHandle>(NewHandleClear(sizeof(TERec)));
    if (!handle) return nullptr;
    TERec& te = *new (*handle) TERec;
    te.destRect = *destRect;
    te.viewRect = *viewRect;
    GetPort(&te.inPort);
    te.txFont = te.inPort->txFont;
    te.txFace = te.inPort->txFace;
    te.txSize = te.inPort->txSize;
    FontInfo font;
    GetFontInfo(&font);
    te.lineHeight = int16_t(font.ascent + font.descent + font.leading);
    te.fontAscent = font.ascent;
    te.hText = NewHandle(0);
    te.lineStarts = NewHandle(0);
    BreakLines(te);
    return handle;
}

void TEDispose(TEHandle te) {
    if (!IsHandle(te)) return;
    DisposeHandle((*te)->hText);
    DisposeHandle((*te)->lineStarts);
    DisposeHandle(reinterpret_cast<Handle>(te));
}

void TESetText(const void* text, int32_t length, TEHandle te) {
    Select(**te, 0, (*te)->teLength);
    Replace(te, {static_cast<const char*>(text), size_t(std::clamp(length, 0, kMostText))});
}

Handle TEGetText(TEHandle te) {
    return (*te)->hText;
}

void TECalText(TEHandle te) {
    const InText font(**te);
    (*te)->teLength = int16_t(std::min<Size>(GetHandleSize((*te)->hText), kMostText));
    BreakLines(**te);
    Select(**te, (*te)->selStart, (*te)->selEnd);
}

void TEUpdate(const Rect*, TEHandle te) {
    Redraw(**te);
}

// ---- Keys and mouse -----------------------------------------------------------------------------------------------

void TEKey(int16_t character, TEHandle handle) {
    TERec& te = **handle;
    const int key = character & 0xFF;
    const bool extend = host::LastInput().IsDown(host::VK_SHIFT), chosen = te.selStart != te.selEnd;
    const auto go = [&](int place) {
        place = std::clamp(place, 0, int(te.teLength));
        if (!extend) te.anchor = int16_t(place);
        Select(te, std::min<int>(te.anchor, place), std::max<int>(te.anchor, place));
        TESelView(handle);
    };
    const int moving = te.selStart < te.anchor ? te.selStart : te.selEnd;  // the end that the arrows move
    const auto above = [&](int lines) {
        const InText font(te);
        Point place = PlaceOf(te, moving);
        place.v = int16_t(place.v + lines * te.lineHeight + te.lineHeight / 2);
        return OffsetAt(te, place);
    };
    switch (key) {
        case 1: return go(Lines(te)[LineOf(te, moving)]);
        case 4: {
            const int line = LineOf(te, moving);
            return go(Lines(te)[line] + int(LineText(te, line).size()));
        }
        case 8:
            if (!chosen) Select(te, te.selStart - 1, te.selEnd);
            return Replace(handle, "");
        case 127:
            if (!chosen) Select(te, te.selStart, te.selEnd + 1);
            return Replace(handle, "");
        case 28: return go(chosen && !extend ? te.selStart : moving - 1);
        case 29: return go(chosen && !extend ? te.selEnd : moving + 1);
        case 30: return go(above(-1));
        case 31: return go(above(1));
    }
    if (key >= 32 || key == '\r') Replace(handle, std::string(1, char(key)));
}

void TEClick(Point local, Boolean extend, TEHandle handle) {
    TERec& te = **handle;
    const auto offsetAt = [&](Point place) {
        const InText font(te);
        return OffsetAt(te, place);
    };
    const int place = offsetAt(local);
    const uint32_t now = TickCount();
    const bool again = now - te.clickTime <= GetDblTime() && te.clickPlace == place;
    te.clickTime = now;
    te.clickPlace = int16_t(place);
    if (again) {
        SelectWord(te, place);
        return Redraw(te);
    }
    if (!extend) te.anchor = int16_t(place);
    int last = -1;
    do {
        Point mouse = local;
        if (last >= 0) GetMouse(&mouse);
        const int end = offsetAt(mouse);
        if (end == last) continue;
        last = end;
        Select(te, std::min<int>(te.anchor, end), std::max<int>(te.anchor, end));
        TESelView(handle);
    } while (StillDown());
}

void TEIdle(TEHandle handle) {
    TERec& te = **handle;
    if (!te.active || TickCount() - te.caretTime < GetCaretTime()) return;
    te.caretTime = TickCount();
    const InText font(te);
    ShowCaret(te, !te.caretState);
}

void TEActivate(TEHandle te) {
    if (std::exchange((*te)->active, int16_t(1))) return;
    Redraw(**te);
}
void TEDeactivate(TEHandle te) {
    if (!std::exchange((*te)->active, int16_t(0))) return;
    Redraw(**te);
}

// ---- Selection ----------------------------------------------------------------------------------------------------

void TESetSelect(int32_t start, int32_t end, TEHandle te) {
    Select(**te, start, end);
    (*te)->anchor = (*te)->selStart;
    Redraw(**te);
}

// Moves the text so that the caret can be seen.
void TESelView(TEHandle handle) {
    TERec& te = **handle;
    {
        const InText font(te);
        const int moving = te.selStart < te.anchor ? te.selStart : te.selEnd;
        const Point place = PlaceOf(te, moving);
        const Rect& view = te.viewRect;
        int dh = 0, dv = 0;
        if (te.crOnly < 0) {
            if (place.h >= view.right) dh = view.right - 2 - place.h;
            if (place.h < view.left) dh = std::min(view.left - te.destRect.left, view.left - place.h + Width(view) / 3);
        }
        if (Height(view) >= te.lineHeight) {
            if (place.v + te.lineHeight > view.bottom) dv = view.bottom - place.v - te.lineHeight;
            if (place.v < view.top) dv = view.top - place.v;
        }
        OffsetRect(&te.destRect, int16_t(dh), int16_t(dv));
    }
    Redraw(te);
}

void TEScroll(int16_t dh, int16_t dv, TEHandle te) {
    OffsetRect(&(*te)->destRect, dh, dv);
    Redraw(**te);
}

void TESetAlignment(int16_t alignment, TEHandle te) {
    (*te)->just = alignment;
    Redraw(**te);
}

int16_t TEGetOffset(Point local, TEHandle te) {
    const InText font(**te);
    return int16_t(OffsetAt(**te, local));
}
Point TEGetPoint(int16_t offset, TEHandle te) {
    const InText font(**te);
    Point place = PlaceOf(**te, std::clamp<int>(offset, 0, (*te)->teLength));
    place.v = int16_t(place.v + (*te)->lineHeight);
    return place;
}

// ---- Clipboard ----------------------------------------------------------------------------------------------------

void TEInsert(const void* text, int32_t length, TEHandle te) {
    Replace(te, {static_cast<const char*>(text), size_t(std::max(0, length))});
}
void TEDelete(TEHandle te) {
    Replace(te, "");
}

void TECopy(TEHandle te) {
    const std::string_view chosen =
        TextOf(**te).substr(size_t((*te)->selStart), size_t((*te)->selEnd - (*te)->selStart));
    if (chosen.empty()) return;
    std::string text;
    for (const char c : WindowsText(chosen)) text += c == '\r' ? "\r\n" : std::string(1, c);
    const host::HGLOBAL block = host::GlobalAlloc(0x42, text.size() + 1);
    if (!block || !host::OpenClipboard(session.frameWindow)) {
        host::GlobalFree(block);
        return;
    }
    std::memcpy(host::GlobalLock(block), text.data(), text.size());
    host::EmptyClipboard();
    host::SetClipboardData(host::CF_TEXT, block);
    host::CloseClipboard();
}

void TECut(TEHandle te) {
    TECopy(te);
    TEDelete(te);
}

void TEPaste(TEHandle te) {
    if (!host::OpenClipboard(session.frameWindow)) return;
    std::string text;
    if (const host::HGLOBAL block = host::GetClipboardData(host::CF_TEXT)) {
        const char* data = static_cast<const char*>(host::GlobalLock(block));
        text.assign(data, std::find(data, data + host::GlobalSize(block), '\0'));
    }
    host::CloseClipboard();
    if ((*te)->crOnly < 0) text = host::InOneLine(text);
    std::erase(text, '\n');
    text = MacText(text);
    TEInsert(text.data(), int32_t(text.size()), te);
}

void TETextBox(const void* text, int32_t length, const Rect* box, int16_t alignment) {
    TEHandle te = TENew(box, box);
    if (!te) return;
    (*te)->just = alignment;
    PtrToXHand(text, (*te)->hText, length);
    TECalText(te);
    Redraw(**te);
    TEDispose(te);
}
