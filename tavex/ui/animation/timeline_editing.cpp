// Choosing and changing keys on the time line, and what the mouse does there.

#include <set>

#include "classlib/application.h"
#include "macshim/quickdraw/cursors.h"
#include "macshim/toolbox.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/base/dual_strings.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/keys_on_the_move.h"
#include "tavex/scene/actor/turn_keys.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/same_thing.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/animation/key_clipboard.h"
#include "tavex/ui/animation/timeline_pane.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/mouse_follower.h"

// ---- Keys ----

namespace {

void ForEachOwner(const TUITimePane::ChosenKeys& keys, auto visitElement, auto visitChannel) {
    for (CSceneElement* owner : keys.owners) {
        if (auto* person = dynamic_cast<figure*>(owner)) std::ranges::for_each(person->actors, visitElement);
        if (auto* object = dynamic_cast<actor*>(owner)) visitElement(object);
        if (auto* channel = dynamic_cast<CChannel*>(owner)) visitChannel(channel);
    }
}

// Each once, also when it was chosen by itself and has come into a chosen figure since.
std::vector<CChannel*> ChannelsOf(const TUITimePane::ChosenKeys& keys) {
    std::vector<CChannel*> found;
    std::set<const CChannel*> known;
    const auto take = [&](CChannel* channel) {
        if (known.insert(channel).second) found.push_back(channel);
    };
    ForEachOwner(
        keys, [&](actor* object) { std::ranges::for_each(object->channels, take); }, take);
    return found;
}

}  // namespace

// The palette says whether the current frame is keyed for the current element, which may lie in a closed figure, or for
// its whole figure. Clothing takes its wearer along, unless it was chosen by its own row. Only then does the row of a
// closed garment stand for all of it.
std::vector<CChannel*> TUITimePane::ChannelsToKey() {
    if (!Time()) return {};
    if (HasBlock()) return ChannelsOf(block);
    const int current = CurrentRow();
    const Row row = current >= 0 ? rows[current] : Row{};
    const bool isOwnRow = row.person && chosenHere == gCurrentActor && row.person == gCurrentActor->figure;
    const bool isRowOfFigure = current >= 0 && row.IsFigure() && (isOwnRow || WearerOf(row.person) == row.person);
    const bool wholeFigure = Time()->keysOfAllElements || isRowOfFigure;
    if (row.channel && !wholeFigure) return {row.channel, isOwnRow ? row.channel : ChannelToSet(row.channel)};
    std::vector<CChannel*> channels;
    for (const actor* object : ActorsToKey(*Document(), wholeFigure))
        if (!isOwnRow || object->figure == row.person)
            std::ranges::copy(object->channels, std::back_inserter(channels));
    return channels;
}

// Channels may share a track, which changes once.
template <typename Edit>
void TUITimePane::EditTogether(const std::vector<CChannel*>& channels, Edit edit) {
    if (channels.empty() || Time()->IsPlaying()) return;
    TUIDoc& document = *Document();
    document.BeginUndoStep();
    std::set<const CKeyTrack*> tracks;
    std::vector<CChannel*> edited;
    for (CChannel* channel : channels)
        if (tracks.insert(channel->track.get()).second) edited.push_back(channel);
    edit(edited);
    std::set<actor*> owners;
    for (CChannel* channel : channels) {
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

template <typename Edit>
void TUITimePane::EditTracks(const std::vector<CChannel*>& channels, Edit edit) {
    EditTogether(channels, [&](const std::vector<CChannel*>& edited) {
        for (CChannel* channel : edited) edit(*channel);
    });
}

void TUITimePane::EditKeys(int32_t command) {
    const ChosenKeys keys = Selection();
    EditTracks(ChannelsToKey(), [&](CChannel& channel) {
        if (command == cmdAddKeys) {
            KeyTurnAsShown(channel, keys.firstFrame, keys.lastFrame);
            channel.track->AddKeysInRange(keys.firstFrame, keys.lastFrame);
        }
        if (command == cmdDeleteKeys) channel.track->DeleteKeysInRange(keys.firstFrame, keys.lastFrame);
    });
}

void TUITimePane::DeleteKeysInSelection() {
    const ChosenKeys keys = Selection();
    EditTracks(ChannelsOf(keys),
               [&](CChannel& channel) { channel.track->DeleteKeysInRange(keys.firstFrame, keys.lastFrame); });
}

void TUITimePane::SetInterpolation(int kind) {
    const ChosenKeys keys = Selection();
    EditTracks(ChannelsOf(keys), [&](CChannel& channel) {
        KeyTurnAsShown(channel, std::array{keys.firstFrame, keys.lastFrame});
        channel.track->SetInterpolationRange(keys.firstFrame, keys.lastFrame, kind);
    });
}

void TUITimePane::ToggleBreaks() {
    const ChosenKeys keys = Selection();
    EditTracks(ChannelsOf(keys), [&](CChannel& channel) {
        CKeyTrack& track = *channel.track;
        for (int frame = keys.firstFrame; frame <= keys.lastFrame; ++frame)
            if (track.FindKey(frame) >= 0) track.ToggleBreak(frame);
    });
}

void TUITimePane::MoveKeys(const ChosenKeys& keys, int offset, bool keep) {
    if (offset == 0) return;
    EditTogether(ChannelsOf(keys), [&](const std::vector<CChannel*>& channels) {
        KeysOnTheMove(channels, keys.firstFrame, keys.lastFrame).MoveBy(offset, keep);
    });
}

// ---- The clipboard ----

// The row of a figure has its animation, and not how hair and magnets have been fitted to it.
void TUITimePane::Copy() {
    const ChosenKeys keys = Selection();
    copied = keys;
    std::string text;
    for (const CChannel* channel : ChannelsOf(keys)) {
        const bool isOfFigure = std::ranges::count(keys.owners, channel->owner->figure.Get()) > 0;
        if (isOfFigure && !IsPosed(*channel->owner) && channel->track->KeyCount() < 2) continue;
        gKeyClipboard.CopyChannelKeys(channel, keys.firstFrame, keys.lastFrame, text);
    }
    if (!text.empty()) CKeyClipboard::PutText(text);
}

// Only into the chosen rows. Figures and elements find their keys by name.
void TUITimePane::Paste() {
    TUIDoc* document = Document();
    CStringScanner text;
    const ChosenKeys chosen = Selection();
    if (!document || Time()->IsPlaying() || chosen.IsEmpty() || !CKeyClipboard::GetText(text)) return;
    document->BeginUndoStep();
    gKeyClipboard.pasteStartFrame = chosen.firstFrame;
    std::vector<CChannel*> channels;
    PointerListOf<actor> elements;
    ForEachOwner(
        chosen, [&](actor* object) { elements.Append(object); },
        [&](CChannel* channel) { channels.push_back(channel); });
    gKeyClipboard.PasteIntoChannels(channels, text);
    text.SetPosition(0);
    gKeyClipboard.PasteIntoActors(elements, text);
    FinishChange(*document);
    Refresh();
}

void TUITimePane::MoveCopied() {
    const int first = Selection().firstFrame, offset = first - copied.firstFrame;
    if (copied.IsEmpty() || !Time() || copied.lastFrame + offset >= Time()->FrameCount()) return SysBeep(3);
    const ChosenKeys from = copied;
    copied.firstFrame += offset;
    copied.lastFrame += offset;
    MoveKeys(from, offset, false);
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
    const ChosenKeys before = Selection();
    const bool extends = modifiers & shiftKey;
    const bool isChosenFrame = frame >= before.firstFrame && frame <= before.lastFrame;
    if (!extends && isChosenFrame && before.Includes(rows[row])) return DragKeys(where, before, modifiers);

    const auto firstChosen = std::ranges::find_if(rows, [&](const Row& each) { return before.Includes(each); });
    const int fromRow = extends && firstChosen != rows.end() ? int(firstChosen - rows.begin()) : row;
    const int fromFrame = extends ? before.firstFrame : frame;
    bool isDragged = extends;
    const auto chooseTo = [&](int toRow, int toFrame) {
        toRow = std::clamp(toRow, 0, int(rows.size()) - 1);
        SelectCells({std::min(fromRow, toRow), std::max(fromRow, toRow), std::min(fromFrame, toFrame),
                     std::max(fromFrame, toFrame)});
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
    isDragged ? Refresh() : SetSelection(frame, row);
}

void TUITimePane::SetSelection(int frame, int row) {
    const bool isOtherFrame = int(Time()->CurrentFrame()) != frame;
    Time()->SetCurrentFrame(float(frame), false, false);  // where another element then shows itself
    SelectRow(row);
    if (isOtherFrame) Time()->GoToFrame(frame);
    FollowCurrent();
    if (rows[row].isOpen) SelectCells({row, row, frame, frame});
    Refresh();
}

// A copy of the keys goes along; with Option held they move.
void TUITimePane::DragKeys(Point where, const ChosenKeys& keys, int16_t modifiers) {
    const int start = FrameAt(where.h);
    const bool isDoubleClick = gClicks > 1;
    ShowDragCursor();
    FollowMouse(where, kKeyArea, [&](Point now) {
        const int frame = FrameAt(now.h);
        dragOffset = std::clamp(frame - start, -keys.lastFrame, Time()->FrameCount() - keys.firstFrame);
        ScrollToFrame(frame);
    });
    InitCursor();
    const int offset = std::exchange(dragOffset, 0);
    if (offset == 0 && isDoubleClick) return supervisor->DoCommand(cmdGraph, modifiers & optionKey);
    if (offset == 0) return SetSelection(start, RowAt(where.v));
    MoveKeys(keys, offset, !IsKeyHeld(kKeyOption));
    block = keys;
    block.firstFrame = std::max(keys.firstFrame + offset, 0);
    block.lastFrame = std::min(keys.lastFrame + offset, Time()->LastFrame());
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
