#include "tavex/scene/channels/key_track.h"

#include "tavex/base/safe_numbers.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"

namespace {

constexpr int kEndless = 1'000'000'000;  // frames of an animation whose length nobody knows

int AnimationFrameCount() {
    return gCurrentAnimController ? gCurrentAnimController->FrameCount() : kEndless;
}

bool IsSpline(const KeyRecord& key) {
    return key.flags & kSplineKey;
}

}  // namespace

float NormalizeAngle360(float angle) {
    if (angle >= 0 && angle <= 360) return angle;
    const float rest = std::fmod(angle, 360.0f);
    if (angle > 360) return rest == 0 ? 360 : rest;
    return rest < 0 ? rest + 360 : 0;
}

void CKeyTrack::MarkSplineDirty() const {
    static uint32_t newest = 0;
    splineDirty = true;
    version = ++newest;
}

float CKeyTrack::ValueAt(float time) const {
    const int index = KeyIndexAtOrBefore(ToInt(std::floor(time)));
    if (index < 0) return keys.front().value;
    const KeyRecord& key = keys[index];
    if (float(key.frame) == time || keys.size() == 1 || key.flags & kConstantKey) return key.value;

    // Behind the last key the animation holds still, or runs on to the first key.
    const bool isLast = index == KeyCount() - 1;
    if (isLast && (!gLoopInterpolation || AnimationFrameCount() - 1 <= key.frame)) return key.value;
    if (IsSpline(key)) return SplineValueAt(time);
    if (!(key.flags & kLinearKey)) return key.value;
    const int nextFrame = isLast ? AnimationFrameCount() - 1 : keys[index + 1].frame;
    const float nextValue = keys[isLast ? 0 : index + 1].value;
    return key.value + (nextValue - key.value) * (time - float(key.frame)) / float(nextFrame - key.frame);
}

float CKeyTrack::SplineValueAt(float time) const {
    if (splineDirty || splineFrameCount != AnimationFrameCount() || splineLoops != gLoopInterpolation)
        RebuildSplineCache();
    auto run = std::ranges::upper_bound(splineCache, time, {}, &CBSplineCurve::Start);
    if (run != splineCache.begin()) --run;
    return run->EvaluateAt(std::min(time, run->End()));
}

// One curve through each run of smooth keys. Where a run meets straight segments, or the next turn of a loop, the point
// beyond its end gives the slope.
void CKeyTrack::RebuildSplineCache() const {
    using Point = CBSplineCurve::Point;
    splineCache.clear();
    splineDirty = false;
    splineFrameCount = AnimationFrameCount();
    splineLoops = gLoopInterpolation;

    const int last = KeyCount() - 1, lastFrame = splineFrameCount - 1;
    auto pointAt = [this](int index) { return Point{float(keys[index].frame), keys[index].value}; };
    for (int first = 0; first <= last;) {
        if (!IsSpline(keys[first])) {
            ++first;
            continue;
        }
        int end = std::min(first + 1, last);
        while (end < last && IsSpline(keys[end]) && !(keys[end].flags & kBreakKey)) ++end;

        std::vector<Point> points;
        for (int i = first; i <= end; ++i) points.push_back(pointAt(i));
        std::optional<Point> before, after;
        if (first > 0 && !IsSpline(keys[first - 1])) before = pointAt(first - 1);
        if (end < last) {
            if (!IsSpline(keys[end]) && keys[end + 1].frame - keys[end].frame >= 3) after = pointAt(end + 1);
        } else if (keys[last].frame < lastFrame) {
            if (splineLoops) {
                const bool lastAlone = first == last;
                points.push_back({float(lastAlone ? lastFrame : splineFrameCount), keys[0].value});
                if (!lastAlone) after = Point{float(splineFrameCount + keys[1].frame), keys[1].value};
            } else if (!(keys[end].flags & kBreakKey)) {
                after = Point{float(lastFrame), keys[end].value};
            }
        }
        if (points.size() >= 2) splineCache.emplace_back(points, before, after);
        first = end > first ? end : last + 1;
        if (end == last && splineLoops && points.back().param > float(keys[last].frame)) break;
    }
}

int CKeyTrack::FindKey(int frame) const {
    const int index = KeyIndexAtOrBefore(frame);
    return index >= 0 && keys[index].frame == frame ? index : -1;
}

int CKeyTrack::KeyIndexAtOrBefore(int frame) const {
    return int(std::ranges::upper_bound(keys, frame, {}, &KeyRecord::frame) - keys.begin()) - 1;
}

int CKeyTrack::NextKeyFrame(int frame) {
    TrimToFrameCount(AnimationFrameCount());
    const int index = KeyIndexAtOrBefore(frame) + 1;
    return index < KeyCount() ? keys[index].frame : frame;
}

int CKeyTrack::PrevKeyFrame(int frame) {
    TrimToFrameCount(AnimationFrameCount());
    const int index = KeyIndexAtOrBefore(frame - 1);
    return index >= 0 ? keys[index].frame : frame;
}

int CKeyTrack::InsertKey(int frame, float value) {
    const int index = KeyIndexAtOrBefore(frame) + 1;
    KeyRecord key;
    if (index > 0) key = keys[index - 1];
    key.flags &= ~kBreakKey;
    key.frame = frame;
    key.value = Bounded(value, kLargestValue);
    keys.insert(keys.begin() + index, key);
    MarkSplineDirty();
    return index;
}

int CKeyTrack::SetKey(int frame, float value, bool* inserted) {
    if (inserted) *inserted = false;
    if (IsLocked() || IsStatic()) return 0;
    const int index = FindKey(frame);
    if (index < 0) {
        if (inserted) *inserted = true;
        return InsertKey(frame, value);
    }
    keys[index].value = Bounded(value, kLargestValue);
    MarkSplineDirty();
    return index;
}

int CKeyTrack::AddKeyAtFrame(int frame) {
    if (IsLocked() || IsStatic()) return 0;
    const int index = FindKey(frame);
    return index >= 0 ? index : InsertKey(frame, ValueAt(float(frame)));
}

// The key at frame 0 and the last one left stay.
void CKeyTrack::DeleteKeyAtFrame(int frame) {
    const int index = FindKey(frame);
    if (IsLocked() || index < 0 || frame == 0 || keys.size() == 1) return;
    keys.erase(keys.begin() + index);
    MarkSplineDirty();
}

void CKeyTrack::AddKeysInRange(int fromFrame, int toFrame) {
    if (IsLocked() || IsStatic()) return;
    // All values come from the curve as it is: after each new key it would be computed again.
    std::vector<float> values;
    for (int frame = fromFrame; frame <= toFrame; ++frame) values.push_back(ValueAt(float(frame)));
    for (int frame = fromFrame; frame <= toFrame; ++frame) SetKey(frame, values[size_t(frame - fromFrame)]);
}

void CKeyTrack::DeleteKeysInRange(int fromFrame, int toFrame) {
    for (int index = KeyIndexAtOrBefore(toFrame); index >= 0 && keys[index].frame >= fromFrame; --index)
        DeleteKeyAtFrame(keys[index].frame);
}

void CKeyTrack::KeepFirstKey() {
    if (IsLocked()) return;
    keys.resize(1);
    MarkSplineDirty();
}

// Of the keys beyond the end the first one moves to the last frame, unless a key is there already.
void CKeyTrack::TrimToFrameCount(int newFrameCount) {
    newFrameCount = std::max(newFrameCount, 1);
    while (!IsLocked() && keys.size() > 1 && keys.back().frame >= newFrameCount) {
        MarkSplineDirty();
        if (keys[keys.size() - 2].frame < newFrameCount - 1) {
            keys.back().frame = newFrameCount - 1;
        } else {
            keys.pop_back();
        }
    }
}

int CKeyTrack::CopyKeyToCurrentFrame(int frame) {
    const int source = FindKey(frame);
    const int target = gCurrentAnimController ? FindKey(int(gCurrentAnimController->CurrentFrame())) : -1;
    if (IsLocked() || source < 0 || target < 0) return -1;
    const int targetFrame = keys[target].frame;
    keys[target] = keys[source];
    keys[target].frame = targetFrame;
    MarkSplineDirty();
    return target;
}

int CKeyTrack::KeyFlags(int index) const {
    return index >= 0 && index < KeyCount() ? keys[index].flags : 0;
}
int CKeyTrack::KeyFlagsAtFrame(int frame) const {
    return KeyFlags(KeyIndexAtOrBefore(frame));
}

void CKeyTrack::ChangeKeyFlags(int index, int cleared, int set) {
    if (IsLocked() || index < 0 || index >= KeyCount()) return;
    keys[index].flags = (keys[index].flags & ~cleared) | set;
    MarkSplineDirty();
}

bool CKeyTrack::HasFlagAt(int frame, KeyFlag flag) const {
    return frame <= keys.back().frame && KeyFlagsAtFrame(frame) & flag;
}

bool CKeyTrack::IsConstantAt(int frame) const {
    return frame > keys.back().frame || HasFlagAt(frame, kConstantKey);
}

void CKeyTrack::SetInterpolationRange(int fromFrame, int toFrame, int kind) {
    if (kind != kSplineKey && kind != kLinearKey && kind != kConstantKey) return;
    AddKeyAtFrame(fromFrame);
    AddKeyAtFrame(toFrame);
    for (int i = KeyIndexAtOrBefore(fromFrame - 1) + 1; i <= KeyIndexAtOrBefore(toFrame); ++i) {
        if (!(flags & kInterpStyleLocked)) SetKeyFlags(i, kind);
        if (keys[i].frame > fromFrame) ClearBreak(i);
    }
}

float CKeyTrack::SlAtFrame(int frame) const {
    const int index = KeyIndexAtOrBefore(frame);
    if (index < 0 || frame > keys.back().frame) return 1;
    const KeyRecord& key = keys[index];
    if (key.frame == frame) return key.sl;
    const KeyRecord& next = keys[index + 1];
    return key.sl + (next.sl - key.sl) * float(frame - key.frame) / float(next.frame - key.frame);
}

void CKeyTrack::SetKeySl(int index, float sl) {
    if (IsLocked() || index < 0 || index >= KeyCount()) return;
    keys[index].sl = sl;
    MarkSplineDirty();
}

void CKeyTrack::SetKeys(const std::vector<KeyRecord>& newKeys) {
    keys = newKeys;
    MarkSplineDirty();
}

int CKeyTrack::WriteOld(std::FILE* file) const {
    std::fprintf(file, "INTERPINFO \nNUMKEYS %d\n", KeyCount());
    for (const KeyRecord& key : keys) std::fprintf(file, "%d \n", key.frame);
    for (const KeyRecord& key : keys) std::fprintf(file, "%d \n", key.flags);
    for (const KeyRecord& key : keys) std::fprintf(file, "%f \n", key.sl);
    return std::ferror(file) ? -1 : 0;
}

// The values follow elsewhere: old files keep one for every frame.
int CKeyTrack::ReadOld(std::FILE* file) {
    int count = 0;
    if (std::fscanf(file, "%*s %d", &count) != 1) return -1;
    std::vector<KeyRecord> read;
    for (int i = 0; i < count; ++i) {
        KeyRecord key;
        if (std::fscanf(file, "%d", &key.frame) != 1) return -1;
        read.push_back(key);
    }
    for (KeyRecord& key : read)
        if (std::fscanf(file, "%d", &key.flags) != 1) return -1;
    if (gSceneFileVersion > 1.3f) {
        for (KeyRecord& key : read)
            if (std::fscanf(file, "%f", &key.sl) != 1) return -1;
    }
    if (read.empty()) return 0;
    std::ranges::stable_sort(read, {}, &KeyRecord::frame);
    const auto doubles = std::ranges::unique(read, {}, &KeyRecord::frame);
    read.erase(doubles.begin(), doubles.end());
    keys = std::move(read);
    MarkSplineDirty();
    return 0;
}
