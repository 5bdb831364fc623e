#include "tavex/ui/animation/parameter_graph_view.h"

#include "classlib/application.h"
#include "macshim/quickdraw/cursors.h"
#include "macshim/toolbox.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/base/dual_strings.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/keys_on_the_move.h"
#include "tavex/scene/actor/turn_keys.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/channels/given_values.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/key_clipboard.h"
#include "tavex/ui/animation/parameter_graph_window.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/port_colours.h"

namespace {

using host::look::Colour;

constexpr host::COLORREF kSpline = Colour(0x63B56B), kLinear = Colour(0xD9A441), kConstant = Colour(0xB4B4B4),
                         kSound = Colour(0x4A2A28), kFrameLine = Colour(0x4FC3D0), kKeyMark = Colour(0xFFFFFF);

// Of the piece from a frame to the next one.
host::COLORREF ColourOf(const CKeyTrack& track, int frame) {
    return track.IsConstantAt(frame) || frame >= track.Keys().back().frame ? kConstant
           : track.IsLinearAt(frame)                                       ? kLinear
                                                                           : kSpline;
}

}  // namespace

TUIDoc* CParmGraphView::Document() const {
    return channel && channel->owner ? dynamic_cast<TUIDoc*>(channel->owner->scene) : nullptr;
}

TUIAnimController* CParmGraphView::Time() const {
    return Document() ? static_cast<TUIAnimController*>(Document()->animController.get()) : nullptr;
}

void CParmGraphView::SetChannel(CChannel* shown) {
    channel = shown;
    band.reset();
    curve = {};
    ReadValues();
    if (!shown) return;
    curve = [this](float time) {
        if (values.empty()) return 0.0f;
        const float frame = std::clamp(time - 1, 0.0f, float(values.size() - 1));
        const size_t before = size_t(frame), after = std::min(before + 1, values.size() - 1);
        return values[before] + (values[after] - values[before]) * (frame - float(before));
    };
}

void CParmGraphView::ReadValues() {
    values.clear();
    Refresh();
    if (!Time()) return;
    const Restoring raw(Document()->rawValues, true);
    for (int frame = 0; frame < Time()->FrameCount(); ++frame) values.push_back(channel->ValueAtFrame(float(frame)));
}

GraphRange CParmGraphView::ValueRange() const {
    if (values.empty()) return {-1, 1};
    const auto [least, greatest] = std::ranges::minmax(values);
    // What hardly changes stays a flat line, and does not fill the view with its last digits.
    constexpr float kLeastSteps = 40, kMargin = 0.1f;
    const float widest = std::max(greatest - least, kLeastSteps * channel->GetTrackingScale());
    const float middle = (least + greatest) / 2, half = widest * (0.5f + kMargin);
    return {middle - half, middle + half};
}

void CParmGraphView::ShowSound(bool on) {
    showsSound = on;
    Refresh();
}

void CParmGraphView::FollowSound() {
    if (!Time()) return;
    const SoundTrack& place = Time()->sound;
    const auto now = std::tuple<const void*, int32_t, int32_t>(Time()->Clip(), place.startFrame, place.endFrame);
    if (now == std::tie(soundClip, soundStart, soundEnd)) return;
    std::tie(soundClip, soundStart, soundEnd) = now;
    soundTimes = {};
    Refresh();
}

// Each frame has a tick.
int CParmGraphView::NextTickColumn(int column) const {
    const float frame = std::ceil(ColumnToPosition(column + 1) - 0.001f);
    const int next = std::max(ToInt(PositionToColumn(frame) + 0.01f), column + 1);
    return seenTimes.Length() > 0 && next < width ? next : -1;
}

// ---- Drawing ----

void CParmGraphView::DrawTimeGrid() {
    for (int column = NextTickColumn(0); column >= 0; column = NextTickColumn(column)) DrawColumn(column, Rule::Grid);
}

void CParmGraphView::DrawAxes() {
    DrawRow(int(ValueToRow(0)), Rule::Axis);
}

// A lane for each channel of the sound.
void CParmGraphView::ReadSound() {
    CSoundClip* clip = Time()->Clip();
    const int lanes = clip->Channels();
    if (soundTimes == seenTimes && int(sound.size()) == width * lanes) return;
    soundTimes = seenTimes;
    sound.assign(size_t(width) * size_t(lanes), {});
    const SoundTrack& place = Time()->sound;
    const int first = std::max(int(seenTimes.min) - 1, int(place.startFrame)) - place.startFrame;
    const int last = std::min(int(seenTimes.max), int(place.endFrame)) - place.startFrame;
    const int count = last < first ? 0 : clip->LoadSamples(first, last);
    const float perFrame = clip->SamplesPerSecond() / float(std::max(clip->FramesPerSecond(), 1));
    const auto sampleAt = [&](int column) {
        return ToInt((ColumnToPosition(column) - 1 - float(place.startFrame + first)) * perFrame);
    };
    const int silence = clip->HasSignedSamples() ? 0 : 128;
    const float toShort = clip->HasSignedSamples() ? 1 : 256;
    for (int column = 0; column < width; ++column) {
        const int from = std::max(sampleAt(column), 0), to = std::min(sampleAt(column + 1) + 1, count);
        for (int lane = 0; lane < lanes; ++lane) {
            Loudness& all = sound[size_t(column) * size_t(lanes) + size_t(lane)];
            for (int sample = from; sample < to; ++sample) {
                const auto level = int16_t(float(clip->GetSample(sample, lane) - silence) * toShort);
                all = {std::min(all.least, level), std::max(all.greatest, level)};
            }
        }
    }
}

void CParmGraphView::DrawUnderlay() {
    if (!showsSound || !Time() || !Time()->Clip() || Time()->Clip()->Channels() < 1) return;
    ReadSound();
    const int lanes = Time()->Clip()->Channels(), half = height / (2 * lanes);
    SetPenColour(kSound);
    for (int column = 0; column < width; ++column) {
        for (int lane = 0; lane < lanes; ++lane) {
            const Loudness& level = sound[size_t(column) * size_t(lanes) + size_t(lane)];
            if (level.least == level.greatest) continue;
            const int middle = half * (2 * lane + 1);
            const Rect line{ToShort(middle - level.greatest * half / 0x8000), ToShort(column),
                            ToShort(middle - level.least * half / 0x8000 + 1), ToShort(column + 1)};
            PaintRect(&line);
        }
    }
}

// In the colours of the time line, a piece for each kind of interpolation.
void CParmGraphView::DrawCurve() {
    if (!channel || values.size() < 2) return;
    const int first = std::max(int(seenTimes.min) - 2, 0),
              last = std::min(int(seenTimes.max) + 1, int(values.size()) - 1);
    std::vector<FinePoint> points;
    for (int frame = first; frame <= last; ++frame) {
        points.push_back({PositionToColumn(float(frame + 1)), ValueToRow(values[size_t(frame)])});
        const host::COLORREF colour = ColourOf(*channel->track, std::max(frame - 1, 0));
        if (frame < last && (frame == first || colour == ColourOf(*channel->track, frame))) continue;
        DrawLine(points, FromTheme(colour));
        points.erase(points.begin(), points.end() - 1);
    }
}

int CParmGraphView::ColumnOfCurrentFrame() const {
    return int(PositionToColumn(float(int(Time()->CurrentFrame()) + 1)));
}

void CParmGraphView::DrawFrameLine() {
    frameLineColumn = ColumnOfCurrentFrame();
    const int16_t left = ToShort(frameLineColumn);
    Fill({0, left, ToShort(height), int16_t(left + 1)}, kFrameLine);
}

void CParmGraphView::UpdateFrameLine() {
    if (!Time()) return;
    for (const int32_t column : {frameLineColumn, ColumnOfCurrentFrame()}) InvalRect({0, column, height, column + 1});
}

void CParmGraphView::DrawMarks() {
    if (!channel || values.size() < 2 || !Time()) return;
    DrawFrameLine();
    constexpr int kHalf = 3;
    for (const KeyRecord& key : channel->track->Keys()) {
        if (!seenTimes.Contains(float(key.frame + 1)) || key.frame >= int(values.size())) continue;
        const int h = int(PositionToColumn(float(key.frame + 1))), v = int(ValueToRow(values[size_t(key.frame)]));
        Fill({ToShort(v - kHalf), ToShort(h - kHalf), ToShort(v + kHalf), ToShort(h + kHalf)}, kKeyMark);
    }
}

// ---- Keys ----

CParmGraphView::Frames CParmGraphView::ChosenFrames() const {
    const int current = Time() ? int(Time()->CurrentFrame()) : 0;
    if (!band) return {current, current};
    constexpr float kSlack = 0.001f;
    return {int(std::ceil(band->min - 1 - kSlack)), int(std::floor(band->max - 1 + kSlack))};
}

int CParmGraphView::FrameAt(int column) const {
    return std::clamp(int(std::lround(ColumnToPosition(column))) - 1, 0, std::max(int(values.size()) - 1, 0));
}

void CParmGraphView::KeysChanged() {
    actor& owner = *channel->owner;
    channel->InvalidateSpline();
    owner.RotationTrack();
    owner.Invalidate();
    owner.MarkChanged();
    ReadValues();
}

// While something is dragged.
void CParmGraphView::ShowChange() {
    const Restoring quick(gAnimationPlaying, true);
    actor& owner = *channel->owner;
    owner.RefreshAfterPose();
    if (owner.figure) owner.figure->SolveChains();
    owner.scene->Notify(cmdRedraw);
    if (gModes) gModes->RefreshDialValues();
}

template <typename Edit>
void CParmGraphView::EditTrack(Edit edit) {
    if (!Document() || Time()->IsPlaying()) return;
    Document()->BeginUndoStep();
    edit(*channel->track, ChosenFrames());
    KeysChanged();
    FinishChange(*Document());
}

void CParmGraphView::SetInterpolation(int kind) {
    EditTrack([&](CKeyTrack& track, Frames frames) {
        KeyTurnAsShown(*channel, std::array{frames.first, frames.last});
        track.SetInterpolationRange(frames.first, frames.last, kind);
    });
}

void CParmGraphView::ToggleBreaks() {
    EditTrack([](CKeyTrack& track, Frames frames) {
        for (int frame = frames.first; frame <= frames.last; ++frame)
            if (track.FindKey(frame) >= 0) track.ToggleBreak(frame);
    });
}

void CParmGraphView::AddKeys() {
    EditTrack([&](CKeyTrack& track, Frames frames) {
        KeyTurnAsShown(*channel, frames.first, frames.last);
        track.AddKeysInRange(frames.first, frames.last);
    });
}

void CParmGraphView::DeleteKeys() {
    EditTrack([](CKeyTrack& track, Frames frames) { track.DeleteKeysInRange(frames.first, frames.last); });
}

void CParmGraphView::Copy() {
    const Frames frames = ChosenFrames();
    std::string text;
    if (channel) gKeyClipboard.CopyChannelKeys(channel, frames.first, frames.last, text);
    if (!text.empty()) CKeyClipboard::PutText(text);
}

void CParmGraphView::Paste() {
    CStringScanner text;
    if (!Document() || Time()->IsPlaying() || !CKeyClipboard::GetText(text)) return;
    Document()->BeginUndoStep();
    gKeyClipboard.pasteStartFrame = int(Time()->CurrentFrame());
    gKeyClipboard.PasteIntoChannel(channel, text);
    KeysChanged();
    FinishChange(*Document());
}

void CParmGraphView::DoCommand(int32_t command, intptr_t extra) {
    switch (command) {
        case cmdCopy: return Copy();
        case cmdPaste: return Paste();
        case cmdClear: return DeleteKeys();
    }
    CGraphView::DoCommand(command, extra);
}

void CParmGraphView::UpdateMenus() {
    CGraphView::UpdateMenus();
    if (!Time() || Time()->IsPlaying()) return;
    gBartender->Enable(cmdCopy);
    gBartender->Enable(cmdClear);
    if (CKeyClipboard::HasText()) gBartender->Enable(cmdPaste);
}

// ---- The mouse ----

void CParmGraphView::DoClick(Point where, int16_t modifiers, uint32_t) {
    if (!Time() || Time()->IsPlaying() || values.size() < 2) return;
    {
        const Restoring dragging(isDragging, true);
        Press(where, modifiers);
    }
    UpdateGraphWindows();  // a key may have left what is seen: now the bar beside it leads there
}

void CParmGraphView::Press(Point where, int16_t modifiers) {
    const int frame = FrameAt(where.h);
    if (IsOnCurve(where)) {
        band.reset();
        if (!(modifiers & (cmdKey | optionKey))) return DragValue(where);
        EditTrack([&](CKeyTrack& track, Frames) {
            KeyTurnAsShown(*channel, frame, frame);
            track.AddKeyAtFrame(frame);
        });
        DragKeysInTime(where, {frame, frame}, KeyDrag::MoveNewKey);
        return;
    }
    if (!(modifiers & shiftKey) && frame == int(Time()->CurrentFrame())) return Scrub(where);
    const bool isInside = band && band->Contains(ColumnToPosition(where.h));
    ClickBand(where, modifiers);
    if (!band && !isInside && !(modifiers & shiftKey)) Time()->GoToFrame(frame);
}

// A press on the curve makes a key, whose value follows the mouse up and down.
void CParmGraphView::DragValue(Point where) {
    const int frame = FrameAt(where.h);
    const float start = values[size_t(frame)], perPixel = ValuePerPixel();
    Time()->GoToFrame(frame);
    Document()->BeginUndoStep();
    KeyTurnAsShown(*channel, frame, frame);
    channel->track->AddKeyAtFrame(frame);
    KeysChanged();
    channel->BeginTracking();
    FollowMouse(where, [&](Point now) {
        GiveValue(*channel, start - float(now.v - where.v) * perPixel);
        KeysChanged();
        ShowChange();
    });
    channel->EndTracking();
    FinishChange(*Document());
}

// Each step begins with the keys as they were: they end so many frames from there.
bool CParmGraphView::DragKeysInTime(Point where, Frames frames, KeyDrag kind) {
    const std::optional<GraphRange> bandBefore = band;
    const float start = ColumnToPosition(where.h);
    bool hasBegun = kind == KeyDrag::MoveNewKey;
    int shown = 0;
    CChannel* const moved[] = {channel};
    KeysOnTheMove keys(moved, frames.first, frames.last);
    const bool hasMoved = FollowMouse(where, [&](Point now) {
        ScrollToMouse(now);
        const int offset = int(std::lround(ColumnToPosition(now.h) - start));
        if (offset == shown) return;
        if (!hasBegun) Document()->BeginUndoStep();
        hasBegun = true;
        shown = offset;
        keys.MoveBy(offset, kind == KeyDrag::Copy);
        if (bandBefore)
            band = GraphRange{bandBefore->min + float(offset), bandBefore->max + float(offset)}.MovedInto(times);
        KeysChanged();
        ShowChange();
    });
    if (hasBegun) FinishChange(*Document());
    return hasMoved;
}

void CParmGraphView::DragKeyValues(Point where, Frames frames) {
    const std::vector<KeyRecord> before(channel->track->Keys().begin(), channel->track->Keys().end());
    const float perPixel = ValuePerPixel();
    bool hasBegun = false;
    FollowMouse(where, [&](Point now) {
        if (!hasBegun) Document()->BeginUndoStep();
        hasBegun = true;
        const float change = float(where.v - now.v) * perPixel;
        for (const KeyRecord& key : before) {
            if (key.frame >= frames.first && key.frame <= frames.last)
                GiveValueAt(*channel, key.value + change, key.frame);
        }
        KeysChanged();
        ShowChange();
    });
    if (hasBegun) FinishChange(*Document());
}

bool CParmGraphView::DragSelection(Point where) {
    if (!IsKeyHeld(kKeyCommand))
        return DragKeysInTime(where, ChosenFrames(), IsKeyHeld(kKeyOption) ? KeyDrag::Copy : KeyDrag::Move);
    DragKeyValues(where, ChosenFrames());
    return true;
}

void CParmGraphView::Scrub(Point where) {
    TUIAnimController& time = *Time();
    int shown = int(time.CurrentFrame());
    const bool hasMoved = FollowMouse(where, [&](Point now) {
        const int frame = FrameAt(now.h);
        if (frame == shown) return;
        shown = frame;
        if (IsKeyHeld(kKeyOption)) {
            time.SetCurrentFrame(float(frame), false, false);
        } else {
            const Restoring quick(gAnimationPlaying, true);
            time.GoToFrame(frame);
        }
        time.PlayFrame();
    });
    if (hasMoved) time.GoToFrame(shown);
}

void CParmGraphView::AdjustCursor(Point where, Region** region) {
    enum : int16_t {
        kArrow = 0,
        kExtend = 1,
        kFrame = 161,
        kKeyValue,
        kBandValues,
        kBand,
        kBandCopy,
        kCurveKey = 10000,
        kCurve
    };
    int16_t id = kArrow;
    const bool isShift = IsKeyHeld(kKeyShift), isOption = IsKeyHeld(kKeyOption), isCommand = IsKeyHeld(kKeyCommand);
    if (!channel || values.size() < 2) return CGraphView::AdjustCursor(where, region);
    if (IsOnCurve(where)) {
        id = isOption ? kKeyValue : isCommand ? kCurveKey : kCurve;
    } else if (!isShift && Time() && FrameAt(where.h) == int(Time()->CurrentFrame())) {
        id = kFrame;
    } else if (isShift) {
        id = kExtend;
    } else if (band && band->Contains(ColumnToPosition(where.h))) {
        id = isOption ? kBandCopy : isCommand ? kBandValues : kBand;
    }
    Cursor** cursor = id ? GetCursor(id) : nullptr;
    cursor ? SetCursor(*cursor) : InitCursor();
}
