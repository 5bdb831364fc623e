// How the time line looks. Only what can be seen is drawn: a long animation costs no more than a short one.

#include "classlib/application.h"
#include "classlib/pictures.h"
#include "macshim/toolbox.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/prop.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/timeline_pane.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/port_colours.h"

namespace {

using host::COLORREF;
using host::look::Colour;

constexpr COLORREF kBackground = Colour(0x2B2B2B), kDash = Colour(0x4A4A4A), kFrameMark = Colour(0xFFFFFF),
                   kFrameWithoutKey = Colour(0x8A8A8A), kCopyOutline = Colour(0xFFFFFF),
                   kMoveOutline = Colour(0x4FC3D0), kLoop = Colour(0x63B56B), kSound = Colour(0xE0605A);

struct KeyColours {
    COLORREF key, between;
};
constexpr KeyColours kSpline = {Colour(0x63B56B), Colour(0x36503A)}, kLinear = {Colour(0xD9A441), Colour(0x564728)},
                     kConstant = {Colour(0xB4B4B4), Colour(0x4A4A4A)};

KeyColours ColoursOf(int keyFlags) {
    return keyFlags & kSplineKey ? kSpline : keyFlags & kLinearKey ? kLinear : kConstant;
}

Rect Inset(Rect rect, int16_t by) {
    InsetRect(&rect, by, by);
    return rect;
}

void FillThumb(const Rect& thumb) {
    constexpr int16_t kRound = 7;
    SetPenColour(host::look::kScrollThumb);
    PaintRoundRect(&thumb, kRound, kRound);
}

// Where the thumb lies for what can be seen of a whole.
std::pair<int16_t, int16_t> ThumbAlong(int from, int to, float first, float visible, float whole) {
    constexpr int kShortest = 12;
    const float scale = float(to - from) / std::max(whole, 1.0f);
    const int begin = std::clamp(from + int(first * scale), from, std::max(from, to - kShortest));
    return {ToShort(begin), ToShort(std::clamp(begin + int(visible * scale), begin + kShortest, std::max(to, begin)))};
}

void Print(const std::string& text, int h, int v, COLORREF colour) {
    SetPenColour(colour);
    MoveTo(ToShort(h), ToShort(v));
    DrawString(ToolboxText(text));
}

}  // namespace

RGBColor TUITimePane::GroundColor() const {
    return FromTheme(kBackground);
}

// While something is dragged only the parts that it changes.
void TUITimePane::Redraw(uint32_t parts) {
    const Restoring chosen(drawParts, parts);
    DrawNow();
    if (!(parts & kFrameBar)) return;
    // The boxes of the palette that lie over the ends of the loop and of the bar below it.
    constexpr int16_t kSizeBox = 232, kBoxSize = 15;
    for (const int left : {int(GetPlaces().zoomBox.left), width - kBoxSize})
        DrawPictureAt(kSizeBox, ToShort(left), ToShort(height - kBoxSize));
}

void TUITimePane::Draw(const Rect&) {
    PenNormal();
    if (!Time()) return Fill(ToRect(GetFrame()), kBackground);
    const auto [first, last] = Time()->PlayRange();
    Time()->SetLoopStart(first);
    Time()->SetLoopEnd(last);
    ListRows();
    KeepInRange();
    DrawParts(drawParts);
    SetPenColour(host::look::kText);
}

// Each covers its own place.
void TUITimePane::DrawParts(uint32_t parts) {
    const Rect seen = ToRect(VisibleFrame());
    const auto draw = [&](Part part, const Rect& place, auto drawInside) {
        Rect clip;
        if (!(parts & part) || !SectRect(&place, &seen, &clip)) return;
        ClipRect(&clip);
        Fill(place, kBackground);
        drawInside();
        ClipRect(&seen);
    };
    constexpr int16_t kTextSize = 12, kSoundText = 20, kLoopText = 21;
    TextFont(0);
    TextSize(kTextSize);
    TextFace(0);
    const Places places = GetPlaces();
    const TUIAnimController& time = *Time();
    const Rect ruler = {places.ruler.top, 0, places.ruler.bottom, places.ruler.right};
    const Rect bars = {places.frameBar.top, 0, places.frameBar.bottom, places.ruler.right};
    draw(kNames, places.names, [&] { DrawNames(places); });
    draw(kKeyArea, places.keys, [&] {
        DrawKeys(places);
        DrawSelection();
    });
    draw(kRuler, ruler, [&] { DrawRuler(places); });
    if (HasSound())
        draw(kSoundBand, places.sound,
             [&] { DrawBand(places.sound, places, kSoundText, time.sound.startFrame, time.sound.endFrame, true); });
    draw(kLoopBar, places.loop, [&] { DrawBand(places.loop, places, kLoopText, time.loopStart, time.loopEnd, false); });
    draw(kFrameBar, bars, [&] { DrawFrameBar(places.frameBar); });
    draw(kNames, places.rowBar, [&] { DrawRowBar(places.rowBar); });
}

// ---- Rows ----

void TUITimePane::DrawNames(const Places& places) {
    constexpr int kIndent = 10, kFirstName = 20;
    const int current = CurrentRow(), end = std::min(int(rows.size()), firstRow + VisibleRows() + 1);
    for (int i = firstRow; i < end; ++i) {
        const Row& row = rows[i];
        const int top = TopOf(i), bottom = TopOf(i + 1);
        const bool isCurrent =
            i == current || (current >= 0 && row.object && !row.channel && row.object == rows[current].object);
        if (i == current)
            Fill({ToShort(top), places.names.left, ToShort(bottom), places.names.right}, host::look::kRowWithIcons);

        const int depth = (row.person && !row.IsFigure() ? 1 : 0) + (row.channel ? 1 : 0);
        const int left = kFirstName + depth * kIndent;
        const std::string& name = row.channel  ? row.channel->displayName
                                  : row.object ? row.object->displayName
                                               : row.person->displayName;
        Print(name, left, bottom - 4,
              isCurrent     ? host::look::kTextOnAccent
              : row.channel ? host::look::kTextSecondary
                            : host::look::kText);
        if (row.channel) continue;

        constexpr int16_t kClosedArrow = 1322, kOpenArrow = 1323;
        const InterfacePicture &closed = LoadInterfacePicture(kClosedArrow), &open = LoadInterfacePicture(kOpenArrow);
        const InterfacePicture& arrow = row.isOpen ? open : closed;
        DrawInterfacePicture(arrow, left - 2 - arrow.width, (top + bottom - arrow.height) / 2);
    }
}

CKeyTrack* TUITimePane::TrackOf(const Row& row) const {
    if (row.channel) return row.channel->track.get();
    if (row.object) {
        row.object->RebuildKeySummary();
        return row.object->keySummary.get();
    }
    for (actor* part : row.person->actors) part->RebuildKeySummary();
    if (row.person->IsKeySummaryStale()) row.person->RebuildKeySummary();
    return row.person->baseProp ? row.person->baseProp->keySummary.get() : nullptr;
}

void TUITimePane::DrawKeys(const Places& places) {
    const int frame = int(Time()->CurrentFrame());
    const int first = int(firstFrame), end = std::min(Time()->FrameCount(), int(firstFrame + VisibleFrames()) + 1);
    const int lastRow = std::min(int(rows.size()), firstRow + VisibleRows() + 1);
    for (int i = firstRow; i < lastRow; ++i) DrawTrack(rows[i], TopOf(i), first, end);

    // The rows are painted in one piece from key to key: these are the gaps between their cells.
    const int16_t gap = cellWidth >= 6 ? 2 : 1;
    const int16_t bottom = ToShort(std::min<int>(TopOf(lastRow), places.keys.bottom));
    SetPenColour(kBackground);
    for (int f = first; f <= end; ++f) {
        const int16_t left = ToShort(LeftOf(f) - 1);
        const Rect line{places.keys.top, left, bottom, int16_t(left + gap)};
        PaintRect(&line);
    }

    if (frame < first || frame >= end) return;
    for (int i = firstRow; i < lastRow; ++i) {
        const CKeyTrack* track = rows[i].isOpen ? nullptr : TrackOf(rows[i]);
        const bool isKey = track && track->FindKey(frame) >= 0;
        const Rect cell =
            Inset({ToShort(TopOf(i)), ToShort(LeftOf(frame)), ToShort(TopOf(i + 1)), ToShort(LeftOf(frame + 1))}, 1);
        if (rows[i].isOpen) Fill(cell, kBackground);
        SetPenColour(isKey ? kFrameMark : kFrameWithoutKey);
        FrameRect(&cell);
    }
}

void TUITimePane::DrawTrack(const Row& row, int top, int first, int end) {
    const int16_t cellTop = ToShort(top + 1), cellBottom = ToShort(top + int(cellHeight) - 1);
    if (row.isOpen) {  // the rows below show the keys
        SetPenColour(kDash);
        const int16_t middle = int16_t((cellTop + cellBottom) / 2);
        for (int frame = first; frame < end; ++frame) {
            const Rect dash{middle, ToShort(LeftOf(frame) + 2), int16_t(middle + 1), ToShort(LeftOf(frame + 1) - 2)};
            PaintRect(&dash);
        }
        return;
    }
    const CKeyTrack* track = TrackOf(row);
    if (!track) return;
    const auto fill = [&](int from, int to, COLORREF colour) {
        if (from < to) Fill({cellTop, ToShort(LeftOf(from)), cellBottom, ToShort(LeftOf(to))}, colour);
    };
    const int last = track->KeyCount() - 1;
    int frame = first;
    for (int key = std::max(track->KeyIndexAtOrBefore(first), 0); key <= last && frame < end; ++key) {
        const KeyRecord& record = *track->KeyAt(key);
        const KeyColours colours = ColoursOf(record.flags);
        const int next = key < last ? std::min(track->KeyAt(key + 1)->frame, end) : end;
        if (record.frame >= first) {
            fill(frame, std::min(record.frame, end), kConstant.between);  // before the first one
            if (record.frame >= end) return;
            fill(record.frame, record.frame + 1, colours.key);
            if (record.flags & kBreakKey) {
                SetPenColour(host::look::kOutline);
                MoveTo(ToShort(LeftOf(record.frame) + 1), int16_t(cellBottom - 1));
                LineTo(ToShort(LeftOf(record.frame + 1) - 2), cellTop);
            }
            frame = record.frame + 1;
        }
        fill(frame, next, (key < last ? colours : kConstant).between);
        frame = next;
    }
}

void TUITimePane::DrawSelection() {
    const ChosenKeys chosen = Selection();
    int row = 0, end = 0;
    const auto outline = [&](int offset, COLORREF colour) {
        Rect frame = {ToShort(TopOf(row)), ToShort(LeftOf(chosen.firstFrame + offset)), ToShort(TopOf(end)),
                      ToShort(LeftOf(chosen.lastFrame + 1 + offset))};
        frame.top = std::max(frame.top, int16_t(TopOf(firstRow) - 4));
        SetPenColour(colour);
        PenSize(2, 2);
        FrameRect(&frame);
        PenNormal();
    };
    const int16_t keysLeft = GetPlaces().keys.left;
    for (; row < int(rows.size()); row = end + 1) {
        end = row;
        while (end < int(rows.size()) && chosen.Includes(rows[end])) ++end;
        if (end == row) continue;
        if (LeftOf(chosen.lastFrame + 1) > keysLeft) outline(0, kFrameMark);
        if (dragOffset != 0) outline(dragOffset, IsKeyHeld(kKeyOption) ? kMoveOutline : kCopyOutline);
    }
}

// ---- Around the rows ----

void TUITimePane::DrawRuler(const Places& places) {
    constexpr int16_t kTextSize = 10;
    constexpr int kSteps[] = {5, 10, 25, 50, 100, 250, 500, 1000};
    const TUIAnimController& time = *Time();
    const auto label = [&](int number) {
        if (!showTimeCodes) return std::to_string(number);
        int hours, minutes, seconds, frames;
        FramesToTimecode(time.framesPerSecond, number, &hours, &minutes, &seconds, &frames);
        char code[32];
        std::snprintf(code, sizeof code, "%02d:%02d:%02d", minutes, seconds, frames);
        return std::string(code);
    };
    TextSize(kTextSize);
    const int widest = StringWidth(ToolboxText(label(time.FrameCount()))) + 6;
    const auto step =
        std::ranges::find_if(kSteps, [&](int frames) { return float(frames) * cellWidth >= float(widest); });
    const int every = step == std::end(kSteps) ? kSteps[std::size(kSteps) - 1] : *step;
    constexpr int kMarkerWidth = 12;
    const int nearest = showTimeCodes ? (widest + kMarkerWidth) / 2 : kMarkerWidth;
    const int frame = int(time.CurrentFrame()), current = (LeftOf(frame) + LeftOf(frame + 1)) / 2;
    for (int number = (int(firstFrame) / every + 1) * every; number <= time.FrameCount(); number += every) {
        const std::string text = label(number);
        const int middle = (LeftOf(number - 1) + LeftOf(number)) / 2;
        if (middle > places.ruler.right) break;
        if (std::abs(middle - current) < nearest) continue;
        Print(text, middle - StringWidth(ToolboxText(text)) / 2, places.ruler.bottom - 3, host::look::kTextSecondary);
    }
    constexpr int16_t kMarker = 1000;
    const InterfacePicture& marker = LoadInterfacePicture(kMarker);
    if (current >= places.ruler.left)
        DrawInterfacePicture(marker, current - marker.width / 2, places.ruler.bottom - 10);
}

void TUITimePane::DrawBand(const Rect& band, const Places& places, int16_t label, int first, int last, bool isSound) {
    constexpr int16_t kStart = 238, kEnd = 240, kLoopingEnd = 239, kTextSize = 12;
    const InterfacePicture &start = LoadInterfacePicture(kStart), &plainEnd = LoadInterfacePicture(kEnd),
                           &loopingEnd = LoadInterfacePicture(kLoopingEnd);
    const COLORREF colour = isSound ? kSound : kLoop;
    Fill({band.top, band.left, int16_t(band.top + 1), band.right}, host::look::kSeparator);
    const int middle = (band.top + band.bottom + 1) / 2;
    const int16_t keysLeft = places.keys.left;
    const int from = std::max<int>(LeftOf(first) + 3, keysLeft), to = std::min<int>(LeftOf(last + 1), band.right);
    if (from < to) Fill({int16_t(middle - 1), ToShort(from), int16_t(middle + 1), ToShort(to)}, colour);
    const InterfacePicture& end = !isSound && Time()->loops ? loopingEnd : plainEnd;
    const auto draw = [&](const InterfacePicture& picture, int left) {
        if (left + picture.width > keysLeft) DrawInterfacePicture(picture, left, middle - picture.height / 2);
    };
    draw(start, LeftOf(first) + 3);
    draw(end, LeftOf(last + 1) - end.width);
    Fill({int16_t(band.top + 1), band.left, band.bottom, keysLeft}, kBackground);  // what is cut off at its left
    TextSize(kTextSize);
    Print(GetIndexedString(kAnimationTexts, label), 20, band.bottom - 4, colour);
}

void TUITimePane::DrawRowBar(const Rect& bar) {
    Fill(bar, host::look::kScrollTrack);
    if (int(rows.size()) <= VisibleRows()) return;
    const auto [top, bottom] =
        ThumbAlong(bar.top + 1, bar.bottom - 1, float(firstRow), float(VisibleRows()), float(rows.size()));
    FillThumb({top, int16_t(bar.left + 2), bottom, int16_t(bar.right - 2)});
}

void TUITimePane::DrawFrameBar(const Rect& bar) {
    Fill(bar, host::look::kScrollTrack);
    if (float(Time()->FrameCount()) <= VisibleFrames()) return;
    const auto [left, right] =
        ThumbAlong(bar.left + 1, bar.right - 1, firstFrame, VisibleFrames(), float(Time()->FrameCount()));
    FillThumb({int16_t(bar.top + 2), left, int16_t(bar.bottom - 2), right});
}
