// Whole animations at once: filling arrays of values, one for each frame, and moving ranges of keys in time.
#include <cmath>

#include "tavex/base/safe_numbers.h"
#include "tavex/scene/channels/key_track.h"
#include "tavex/scene/globals.h"

namespace {

constexpr int kEveryFrame = -1;

// Where a frame of one range comes to lie when the range is stretched or squeezed onto another.
class FrameMapping {
  public:
    FrameMapping(int fromStart, int fromEnd, int toStart, int toEnd)
        : fromStart(fromStart), fromLength(fromEnd - fromStart), toStart(toStart), toLength(toEnd - toStart) {}

    int operator()(int frame) const {
        const double share = fromLength != 0 ? double(frame - fromStart) / fromLength : 0;
        return std::max(0, toStart + ToInt(std::floor(share * toLength + 0.49)));
    }

  private:
    int fromStart, fromLength, toStart, toLength;
};

}  // namespace

void CKeyTrack::FillFrameValues(float* values, int newFrameCount, float min, float max, bool clampMin, bool clampMax) {
    frameCount = newFrameCount;
    FillAllFrames(values);
    for (float& value : std::span(values, size_t(frameCount))) {
        if (clampMin) value = std::max(value, min);
        if (clampMax) value = std::min(value, max);
    }
}

void CKeyTrack::FillAllFrames(float* values) {
    if (frameCount <= 1) return;
    TrimToFrameCount(frameCount);

    // In a loop the animation is laid out three times, and the middle one has the right neighbours on both sides.
    const bool loops = gLoopInterpolation && keys.size() > 1;
    CKeyTrack track = *this;
    std::vector<float> work(values, values + frameCount);
    for (int turn = 1; loops && turn < 3; ++turn) {
        work.insert(work.end(), values, values + frameCount);
        for (KeyRecord key : keys) {
            key.frame += turn * frameCount;
            track.keys.push_back(key);
        }
    }
    track.frameCount = int(work.size());

    const int lastFrame = track.keys.back().frame;
    std::fill(work.begin() + lastFrame, work.end(), work[lastFrame]);
    for (const Run& run : track.Runs()) track.FillRun(run, work.data(), kEveryFrame);
    std::copy_n(work.begin() + (loops ? frameCount : 0), frameCount, values);
}

void CKeyTrack::FillFrameValue(float* values, int frame) {
    if (frameCount <= 1 || keys.size() <= 1 || FindKey(frame) >= 0) return;
    if (frame > keys.back().frame) {
        values[frame] = values[keys.back().frame];
        return;
    }
    for (const Run& run : Runs())
        if (frame > keys[run.firstKey].frame && frame < keys[run.lastKey].frame) FillRun(run, values, frame);
}

// Neighbouring segments of one kind. The key behind the last segment belongs to the run, and begins the next one.
std::vector<CKeyTrack::Run> CKeyTrack::Runs() const {
    std::vector<Run> runs;
    for (int first = 0; first < KeyCount() - 1;) {
        const int kind = keys[first].flags & kInterpolationFlags;
        int last = first + 1;
        while (last < KeyCount() - 1 && keys[last].flags & kind &&
               !(kind == kSplineKey && keys[last].flags & kBreakKey))
            ++last;
        runs.push_back({kind, first, last});
        first = last;
    }
    return runs;
}

// Fills one frame of the run, or every frame between its keys.
void CKeyTrack::FillRun(const Run& run, float* values, int frame) {
    if (run.kind == kSplineKey) return FillSplineRun(run, values, frame);
    for (int i = run.firstKey; i < run.lastKey; ++i) {
        const int start = keys[i].frame, end = keys[i + 1].frame;
        const double step = run.kind == kLinearKey ? (double(values[end]) - values[start]) / (end - start) : 0;
        for (int at = start + 1; at < end; ++at)
            if (frame == kEveryFrame || frame == at) values[at] = float(values[start] + step * (at - start));
    }
}

void CKeyTrack::FillSplineRun(const Run& run, float* values, int frame) {
    // One frame beyond each end gives the slope there, except at corners and at the ends of the animation.
    const int start = keys[run.firstKey].frame, end = keys[run.lastKey].frame;
    const int before = start > 0 && !(keys[run.firstKey].flags & kBreakKey) ? start - 1 : start;
    const int after = end < frameCount - 1 && !(keys[run.lastKey].flags & kBreakKey) ? end + 1 : end;
    if (before != start) FillFrameValue(values, before);
    if (after != end) FillFrameValue(values, after);

    CTensionSpline spline;
    if (before != start) spline.AddKey(float(before), values[before], false);
    for (int i = run.firstKey; i <= run.lastKey; ++i) spline.AddKey(float(keys[i].frame), values[keys[i].frame], false);
    if (after != end) spline.AddKey(float(after), values[after], false);
    spline.Solve();
    for (int at = start + 1; at < end; ++at)
        if ((frame == kEveryFrame && FindKey(at) < 0) || frame == at)
            values[at] = spline.EvaluateWithTension(at, SlAtFrame(at));
}

void CKeyTrack::RetimeRange(int fromStart, int fromEnd, int toStart, int toEnd) {
    if (IsStatic() || IsLocked() || flags & kRetimedTrack) return;
    const FrameMapping newFrame(fromStart, fromEnd, toStart, toEnd);

    // The key at frame 0 stays; the others of the target range make place for those that come.
    std::map<int, KeyRecord> retimed;
    for (const KeyRecord& key : keys)
        if (key.frame == 0 || key.frame < toStart || key.frame > toEnd) retimed[key.frame] = key;
    for (KeyRecord key : keys) {
        if (key.frame < fromStart || key.frame > fromEnd) continue;
        key.frame = newFrame(key.frame);
        if (key.frame == 0) continue;
        KeyRecord& there = retimed[key.frame];
        key.flags |= there.flags & kBreakKey;  // where keys meet, the corner stays
        there = key;
    }

    SetKeys(retimed);
    SetFlag(kRetimedTrack, true);
}

void CKeyTrack::SetKeys(const std::map<int, KeyRecord>& newKeys) {
    keys.clear();
    for (const auto& [frame, key] : newKeys) keys.push_back(key);
    MarkSplineDirty();
}

void CKeyTrack::MoveKeys(int fromFrame, int toFrame, int offset, bool keepSource, int newFrameCount) {
    if (IsStatic() || IsLocked() || offset == 0) return;
    auto isInRange = [&](int frame) { return frame >= fromFrame && frame <= toFrame; };
    std::map<int, KeyRecord> moved;
    for (const KeyRecord& key : keys) {
        const bool goes = (!keepSource && isInRange(key.frame)) || isInRange(key.frame - offset);
        if (key.frame == 0 || !goes) moved[key.frame] = key;
    }
    for (KeyRecord key : keys) {
        if (!isInRange(key.frame)) continue;
        key.frame += offset;
        if (key.frame >= 0 && key.frame < newFrameCount) moved[key.frame] = key;
    }
    SetKeys(moved);
}

void CKeyTrack::ThinKeys(int fromFrame, int toFrame, float tolerance) {
    const int first = KeyIndexAtOrBefore(fromFrame - 1) + 1, last = KeyIndexAtOrBefore(toFrame);
    if (IsStatic() || IsLocked() || last - first < 2) return;

    // Ends and changes of kind stay. Between two keys that stay, so does the one farthest from their curve, as long as
    // that is too far.
    const std::vector<KeyRecord> all = keys;
    std::vector<bool> stays(all.size(), true);
    for (int i = first + 1; i < last; ++i) stays[i] = all[i].flags != all[i - 1].flags;
    for (bool isDone = false; !isDone;) {
        std::map<int, KeyRecord> kept;
        for (size_t i = 0; i < all.size(); ++i)
            if (stays[i]) kept[all[i].frame] = all[i];
        SetKeys(kept);
        isDone = true;
        double farthest = tolerance;
        int found = -1;
        for (int i = first + 1; i <= last; ++i) {
            if (stays[i]) {
                if (found >= 0) stays[found] = true, isDone = false;
                farthest = tolerance, found = -1;
                continue;
            }
            const double distance = double(ValueAt(float(all[i].frame))) - all[i].value;
            if (distance * distance >= farthest) farthest = distance * distance, found = i;
        }
    }
}

void CKeyTrack::CopyRange(float* values, int fromStart, int fromEnd, int toStart, int toEnd) {
    if (IsLocked()) return;
    if (keys.back().frame > fromStart) AddKeyAtFrame(fromStart);
    if (keys.back().frame > fromEnd) AddKeyAtFrame(fromEnd);

    const std::vector<float> source(values, values + std::max(fromEnd, toEnd) + 1);
    const FrameMapping newFrame(fromStart, fromEnd, toStart, toEnd);
    for (const KeyRecord& key : keys)
        if (key.frame >= fromStart && key.frame <= fromEnd) values[newFrame(key.frame)] = source[key.frame];
}
