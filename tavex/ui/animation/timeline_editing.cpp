// Choosing and changing keys on the time line, and what the mouse does there.

#include <set>

#include "classlib/application.h"
#include "macshim/quickdraw/cursors.h"
#include "macshim/toolbox.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/base/dual_strings.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/animation/key_clipboard.h"
#include "tavex/ui/animation/timeline_pane.h"
#include "tavex/ui/support/mouse_follower.h"

// ---- Keys ----

// Each once, also when rows stand for the same ones.
std::vector<CChannel*> TUITimePane::ChannelsIn(const Cells& cells) {
    std::vector<CChannel*> found;
    std::set<const CChannel*> known;
    const auto take = [&](CChannel* channel) {
        if (known.insert(channel).second) found.push_back(channel);
    };
    ListRows();
    for (int i = std::max(cells.firstRow, 0); i <= cells.lastRow && i < int(rows.size()); ++i) {
        const Row& row = rows[i];
        if (row.channel) {
            take(row.channel);
        } else if (row.object) {
            for (CChannel* channel : row.object->channels) take(channel);
        } else {
            for (actor* part : row.person->actors)
                for (CChannel* channel : part->channels) take(channel);
        }
    }
    return found;
}

// The palette says whether the current frame is keyed for the current element, which may lie in a closed figure, or for
// its whole figure. Clothing takes its wearer along.
std::vector<CChannel*> TUITimePane::ChannelsToKey() {
    if (!Time()) return {};
    const int current = CurrentRow();
    const bool wholeFigure = Time()->keysOfAllElements || (current >= 0 && rows[current].IsFigure());
    if (block || (current >= 0 && rows[current].channel && !wholeFigure)) return ChannelsIn(Selection());
    std::vector<CChannel*> channels;
    for (const actor* object : ActorsToKey(*Document(), wholeFigure))
        std::ranges::copy(object->channels, std::back_inserter(channels));
    return channels;
}

// Channels may share a track, which changes once.
template <typename Edit>
void TUITimePane::EditTracks(const std::vector<CChannel*>& channels, Edit edit) {
    if (channels.empty() || Time()->IsPlaying()) return;
    TUIDoc& document = *Document();
    document.BeginUndoStep();
    std::set<const CKeyTrack*> edited;
    std::set<actor*> owners;
    for (CChannel* channel : channels) {
        if (edited.insert(channel->track.get()).second) edit(*channel);
        channel->InvalidateSpline();
        if (channel->owner) owners.insert(channel->owner);
    }
    for (actor* owner : owners) {
        owner->RotationTrack();
        owner->Invalidate();
        owner->MarkChanged();
    }
    FinishChange(document);
    Refresh();
}

void TUITimePane::EditKeys(int32_t command) {
    const Cells cells = Selection();
    EditTracks(ChannelsToKey(), [&](CChannel& channel) {
        if (command == cmdAddKeys) channel.track->AddKeysInRange(cells.firstFrame, cells.lastFrame);
        if (command == cmdDeleteKeys) channel.track->DeleteKeysInRange(cells.firstFrame, cells.lastFrame);
    });
}

void TUITimePane::DeleteKeysInSelection() {
    const Cells cells = Selection();
    EditTracks(ChannelsIn(cells),
               [&](CChannel& channel) { channel.track->DeleteKeysInRange(cells.firstFrame, cells.lastFrame); });
}

void TUITimePane::SetInterpolation(int kind) {
    const Cells cells = Selection();
    EditTracks(ChannelsIn(cells), [&](CChannel& channel) {
        channel.track->SetInterpolationRange(cells.firstFrame, cells.lastFrame, kind);
    });
}

void TUITimePane::ToggleBreaks() {
    const Cells cells = Selection();
    EditTracks(ChannelsIn(cells), [&](CChannel& channel) {
        CKeyTrack& track = *channel.track;
        for (int frame = cells.firstFrame; frame <= cells.lastFrame; ++frame)
            if (track.FindKey(frame) >= 0) track.ToggleBreak(frame);
    });
}

void TUITimePane::MoveKeys(const Cells& cells, int offset, bool keep) {
    if (offset == 0) return;
    EditTracks(ChannelsIn(cells),
               [&](CChannel& channel) { channel.MoveKeys(cells.firstFrame, cells.lastFrame, offset, keep); });
}

// ---- The clipboard ----

void TUITimePane::Copy() {
    const Cells cells = Selection();
    copied = cells;
    std::string text;
    for (const CChannel* channel : ChannelsIn(cells))
        gKeyClipboard.CopyChannelKeys(channel, cells.firstFrame, cells.lastFrame, text);
    if (!text.empty()) CKeyClipboard::PutText(text);
}

// Only into the chosen rows. Figures and elements find their keys by name; an open one leaves that to the rows below.
void TUITimePane::Paste() {
    TUIDoc* document = Document();
    CStringScanner text;
    const Cells cells = Selection();
    if (!document || Time()->IsPlaying() || cells.firstRow < 0 || !CKeyClipboard::GetText(text)) return;
    document->BeginUndoStep();
    gKeyClipboard.pasteStartFrame = cells.firstFrame;
    std::vector<CChannel*> channels;
    PointerListOf<actor> elements;
    ListRows();
    for (int i = cells.firstRow; i <= cells.lastRow && i < int(rows.size()); ++i) {
        const Row row = rows[i];
        if (row.isOpen && i < cells.lastRow) continue;
        if (row.channel) {
            channels.push_back(row.channel);
        } else if (row.object) {
            elements.Append(row.object);
        } else {
            for (actor* part : row.person->actors) elements.Append(part);
        }
    }
    gKeyClipboard.PasteIntoChannels(channels, text);
    text.SetPosition(0);
    gKeyClipboard.PasteIntoActors(elements, text);
    FinishChange(*document);
    Refresh();
}

void TUITimePane::MoveCopied() {
    const int first = Selection().firstFrame;
    if (!copied || !Time() || first + copied->lastFrame - copied->firstFrame >= Time()->FrameCount()) return SysBeep(3);
    const Cells from = *copied;
    copied->firstFrame = first;
    copied->lastFrame += first - from.firstFrame;
    MoveKeys(from, first - from.firstFrame, false);
}

// ---- The mouse ----

namespace {

void ShowDragCursor() {
    constexpr int16_t kDrag = 161;
    if (Cursor** cursor = GetCursor(kDrag)) SetCursor(*cursor);
}

}  // namespace

// Scrolling and zooming change all parts.
void TUITimePane::FollowMouse(Point start, uint32_t changedParts, const std::function<void(Point)>& step) {
    MouseFollower follower([&](Point now) {
        const auto before = std::tuple(firstFrame, firstRow, cellWidth);
        step(now);
        const bool isSame = before == std::tuple(firstFrame, firstRow, cellWidth);
        Redraw(isSame ? changedParts : uint32_t{kAllParts});
        if (!isSame) follower.GoOn();
    });
    follower.Run(*this, start);
}

void TUITimePane::DoClick(Point where, int16_t modifiers, uint32_t) {
    if (!Time() || Time()->IsPlaying()) return;
    ListRows();
    const Places places = GetPlaces();
    const auto isIn = [where](const Rect& part) { return PtInRect(where, &part); };
    if (isIn(places.names)) return ClickNames(where, modifiers);
    if (isIn(places.keys)) return ClickKeys(where, modifiers);
    if (isIn(places.ruler)) return ScrubRuler(where);
    if (isIn(places.rowBar)) return DragRowBar(where);
    if (isIn(places.zoomBox)) return DragZoomBox(where, modifiers);
    if (isIn(places.frameBar)) return DragFrameBar(where);
    if (where.h < places.keys.left) return;
    if (isIn(places.sound)) return DragBand(where, true);
    if (isIn(places.loop)) return DragBand(where, false);
}

void TUITimePane::ClickNames(Point where, int16_t modifiers) {
    const int row = RowAt(where.v);
    if (row >= int(rows.size())) return;
    constexpr int kArrows = 30;
    if (!rows[row].channel && where.h < (rows[row].person && !rows[row].IsFigure() ? kArrows : kArrows - 10)) {
        gLastViewHit = nullptr;  // two quick clicks are two
        return ToggleRow(row);
    }
    if (gClicks > 1) return supervisor->DoCommand(cmdGraph, modifiers & optionKey);
    SelectRow(row);
    FollowCurrent();
}

void TUITimePane::ClickKeys(Point where, int16_t modifiers) {
    const int row = RowAt(where.v), frame = FrameAt(where.h);
    if (row >= int(rows.size())) return;
    Cells before = Selection();
    const bool extends = modifiers & shiftKey;
    if (!extends && before.Contains(row, frame)) return DragKeys(where, before, modifiers);

    const int fromRow = extends && before.firstRow >= 0 ? before.firstRow : row;
    const int fromFrame = extends ? before.firstFrame : frame;
    bool isDragged = extends;
    const auto chooseTo = [&](int toRow, int toFrame) {
        toRow = std::clamp(toRow, 0, int(rows.size()) - 1);
        block = {std::min(fromRow, toRow), std::max(fromRow, toRow), std::min(fromFrame, toFrame),
                 std::max(fromFrame, toFrame)};
        Refresh();
    };
    if (extends) chooseTo(row, frame);
    FollowMouse(where, kKeyArea, [&](Point now) {
        const int toRow = RowAt(now.v), toFrame = FrameAt(now.h);
        if (!isDragged && toRow == row && toFrame == frame) return;
        isDragged = true;
        chooseTo(toRow, toFrame);
        ScrollToFrame(toFrame);
        ScrollToRow(std::clamp(toRow, 0, int(rows.size()) - 1));
    });
    if (!isDragged) return SetSelection(frame, row);
    ExtendSelectionOverChildren();
    Refresh();
}

void TUITimePane::SetSelection(int frame, int row) {
    const bool isOtherFrame = int(Time()->CurrentFrame()) != frame;
    Time()->SetCurrentFrame(float(frame), false, false);  // where another element then shows itself
    SelectRow(row);
    if (isOtherFrame) Time()->GoToFrame(frame);
    FollowCurrent();
    if (rows[row].isOpen) {
        block = {row, row, frame, frame};
        ExtendSelectionOverChildren();
    }
    Refresh();
}

// A copy of the keys goes along; with Option held they move.
void TUITimePane::DragKeys(Point where, const Cells& cells, int16_t modifiers) {
    const int start = FrameAt(where.h);
    const bool isDoubleClick = gClicks > 1;
    ShowDragCursor();
    FollowMouse(where, kKeyArea, [&](Point now) {
        const int frame = FrameAt(now.h);
        dragOffset = std::clamp(frame - start, -cells.lastFrame, Time()->FrameCount() - cells.firstFrame);
        ScrollToFrame(frame);
    });
    InitCursor();
    const int offset = std::exchange(dragOffset, 0);
    if (offset == 0 && isDoubleClick) return supervisor->DoCommand(cmdGraph, modifiers & optionKey);
    if (offset == 0) return SetSelection(start, RowAt(where.v));
    MoveKeys(cells, offset, !IsKeyHeld(kKeyOption));
    block = cells;
    block->firstFrame = std::max(cells.firstFrame + offset, 0);
    block->lastFrame = std::min(cells.lastFrame + offset, Time()->LastFrame());
    Refresh();
}

// The scene follows at once when the palette says so, else when the button is released.
void TUITimePane::ScrubRuler(Point where) {
    TUIAnimController& time = *Time();
    const bool updates = gAnimPalette && gAnimPalette->UpdatesWhileScrubbing();
    int shown = int(time.CurrentFrame());
    bool hasMoved = false;
    const auto goTo = [&](Point now) {
        const int frame = FrameAt(now.h);
        if (frame == shown) return;
        shown = frame;
        hasMoved = true;
        if (updates) {
            const Restoring quick(gAnimationPlaying, true);
            time.GoToFrame(frame);
        } else {
            time.SetCurrentFrame(float(frame), false, false);
        }
        gAnimPalette->ShowFrame();
        FollowCurrent();
    };
    goTo(where);
    Redraw();
    FollowMouse(where, kAllParts, goTo);
    if (hasMoved) time.GoToFrame(shown);  // also where it began: what was drawn on the way lacks the selection
}

void TUITimePane::DragBand(Point where, bool isSound) {
    TUIAnimController& time = *Time();
    const int frame = FrameAt(where.h);
    const int first = isSound ? time.sound.startFrame : time.loopStart;
    const int last = isSound ? time.sound.endFrame : time.loopEnd;
    const bool movesStart = frame <= (first + last) / 2;
    FollowMouse(where, isSound ? uint32_t{kSoundBand} : kLoopBar | kFrameBar, [&](Point now) {
        const int to = movesStart ? std::min(FrameAt(now.h), last) : std::max(FrameAt(now.h), first);
        if (isSound) {
            movesStart ? time.MoveSound(to, last) : time.MoveSound(first, to);
        } else {
            movesStart ? time.SetLoopStart(to) : time.SetLoopEnd(to);
        }
        ScrollToFrame(to);
    });
    Document()->DoCommand(cmdSceneChanged);
}

// A click beside the thumb brings its middle there.
void TUITimePane::DragFrameBar(Point where) {
    const Rect bar = GetPlaces().frameBar;
    const float perPixel = float(Time()->FrameCount()) / float(std::max(1, bar.right - bar.left));
    const float at = float(where.h - bar.left) * perPixel;
    if (at < firstFrame || at > firstFrame + VisibleFrames()) firstFrame = at - VisibleFrames() / 2;
    KeepInRange();
    Redraw();
    const float grip = at - firstFrame;
    FollowMouse(where, kLoopBar | kFrameBar,
                [&](Point now) { firstFrame = float(now.h - bar.left) * perPixel - grip; });
}

void TUITimePane::DragRowBar(Point where) {
    const Rect bar = GetPlaces().rowBar;
    const float perPixel = float(rows.size()) / float(std::max(1, bar.bottom - bar.top));
    const int at = int(float(where.v - bar.top) * perPixel);
    if (at < firstRow || at > firstRow + VisibleRows()) firstRow = at - VisibleRows() / 2;
    KeepInRange();
    Redraw();
    const int grip = at - firstRow;
    FollowMouse(where, kNames, [&](Point now) { firstRow = int(float(now.v - bar.top) * perPixel) - grip; });
}

// Wider or narrower cells; a click with Option brings back the usual width.
void TUITimePane::DragZoomBox(Point where, int16_t modifiers) {
    constexpr float kNarrowest = 3, kWidest = 40;
    if (modifiers & optionKey) cellWidth = usualCellWidth;
    const float before = cellWidth;
    FollowMouse(where, kNames, [&](Point now) {
        cellWidth = std::clamp(before + std::trunc(float(now.h - where.h) / 4), kNarrowest, kWidest);
    });
    Refresh();
}
