// The keys of one animated value along the time line, and its value at any time between them.
//
// Every segment between two keys has the kind of the key it starts at: a smooth curve through its neighbours, a
// straight line, or a step. Channels that share a track share its keys.
#pragma once

#include <cstdint>
#include <cstdio>
#include <map>
#include <span>
#include <vector>

#include "tavex/base/curves/spline_curves.h"

enum KeyFlag : int32_t {
    kSplineKey = 1,
    kLinearKey = 2,
    kConstantKey = 4,
    kBreakKey = 8,  // a corner: the curve before the key ends here, another begins
    kInterpolationFlags = kSplineKey | kLinearKey | kConstantKey,
};

struct KeyRecord {
    int32_t frame = 0;
    int32_t flags = kSplineKey;
    float sl = 1;  // tension of the curve, used where whole frame arrays are filled
    float value = 0;

    bool operator==(const KeyRecord&) const = default;
};

enum KeyTrackFlag : int32_t {
    kStaticTrack = 1,        // the channel shows its static value
    kInterpStyleLocked = 2,  // range operations leave the kinds of the segments alone
    kRetimedTrack = 4,       // already taken by the running retime pass
    kQuaternionTrack = 8,    // rotations are interpolated by the actor
    kLockedTrack = 16,       // no operation changes the keys
};

class CKeyTrack {
  public:
    float ValueAt(float time) const;

    // Keys. Indices count from 0; a track always has at least one key.
    int KeyCount() const { return int(keys.size()); }
    KeyRecord* KeyAt(int index) { return &keys[index]; }  // whoever changes it calls MarkSplineDirty
    const KeyRecord* KeyAt(int index) const { return &keys[index]; }
    std::span<const KeyRecord> Keys() const { return keys; }
    int FindKey(int frame) const;             // the key exactly there, or -1
    int KeyIndexAtOrBefore(int frame) const;  // -1 when every key lies later
    int NextKeyFrame(int frame);              // the given frame when no key follows
    int PrevKeyFrame(int frame);

    // Sets the value at a frame, with a new key where there is none; the answer is its index. Static and locked tracks
    // keep their keys.
    int SetKey(int frame, float value, bool* inserted = nullptr);
    int AddKeyAtFrame(int frame);  // keeps the shape of the curve
    void DeleteKeyAtFrame(int frame);
    void AddKeysInRange(int fromFrame, int toFrame);
    void DeleteKeysInRange(int fromFrame, int toFrame);
    void KeepFirstKey();
    void TrimToFrameCount(int frameCount);
    int CopyKeyToCurrentFrame(int frame);  // -1 when either key is missing

    // Kinds of the segments. Ranges include both ends.
    int KeyFlags(int index) const;
    int KeyFlagsAtFrame(int frame) const;
    void SetKeyFlags(int index, int newFlags) { ChangeKeyFlags(index, kInterpolationFlags, newFlags); }
    void SetKeyFlagsAtFrame(int frame, int newFlags) { SetKeyFlags(FindKey(frame), newFlags); }
    void ClearKeyFlags(int index) { ChangeKeyFlags(index, ~0, 0); }
    void ClearInterpolation(int index) { ChangeKeyFlags(index, kInterpolationFlags, 0); }
    bool IsSplineAt(int frame) const { return HasFlagAt(frame, kSplineKey); }
    bool IsLinearAt(int frame) const { return HasFlagAt(frame, kLinearKey); }
    bool IsConstantAt(int frame) const;  // also behind the last key
    void SetSplineRange(int fromFrame, int toFrame) { SetInterpolationRange(fromFrame, toFrame, kSplineKey); }
    void SetLinearRange(int fromFrame, int toFrame) { SetInterpolationRange(fromFrame, toFrame, kLinearKey); }
    void SetConstantRange(int fromFrame, int toFrame) { SetInterpolationRange(fromFrame, toFrame, kConstantKey); }
    void SetInterpolationRange(int fromFrame, int toFrame, int kind);

    bool IsBreakAt(int frame) const { return KeyFlagsAtFrame(frame) & kBreakKey; }
    void SetBreak(int index) { ChangeKeyFlags(index, 0, kBreakKey); }
    void ClearBreak(int index) { ChangeKeyFlags(index, kBreakKey, 0); }
    void SetBreakAtFrame(int frame) { SetBreak(FindKey(frame)); }
    void ClearBreakAtFrame(int frame) { ClearBreak(FindKey(frame)); }
    void ToggleBreak(int frame) { IsBreakAt(frame) ? ClearBreakAtFrame(frame) : SetBreakAtFrame(frame); }

    float SlAtFrame(int frame) const;
    void SetKeySl(int index, float sl);
    void SetKeySlAtFrame(int frame, float sl) { SetKeySl(FindKey(frame), sl); }

    bool IsStatic() const { return flags & kStaticTrack; }
    void SetStatic(bool on) { SetFlag(kStaticTrack, on); }
    bool IsLocked() const { return flags & kLockedTrack; }
    void SetFlag(KeyTrackFlag flag, bool on) { flags = on ? flags | flag : flags & ~flag; }
    void MarkSplineDirty() const;
    uint32_t Version() const { return version; }  // tracks of the same version have the same keys

    void SetKeys(const std::vector<KeyRecord>& newKeys);  // at least one, in the order of their frames

    // Values of whole animations, one for each frame. The array holds the values at the keys; the frames between and
    // behind them are filled. These operations live in track_retiming.cpp.
    void FillFrameValues(float* values, int newFrameCount, float min, float max, bool clampMin, bool clampMax);
    void FillAllFrames(float* values);
    void FillFrameValue(float* values, int frame);

    // Copies the keys of one range, stretched or squeezed, into another. Each track moves once in a retime pass, which
    // ClearFlag4 on every track begins.
    void RetimeRange(int fromStart, int fromEnd, int toStart, int toEnd);
    void CopyRange(float* values, int fromStart, int fromEnd, int toStart, int toEnd);
    void ClearFlag4() { SetFlag(kRetimedTrack, false); }

    // Moves or copies the keys of a range, over those that stand at their new place.
    void MoveKeys(int fromFrame, int toFrame, int offset, bool keepSource, int newFrameCount);
    // Removes keys of a range that lie near the straight line between those that stay: the square of their distance is
    // below the tolerance.
    void ThinKeys(int fromFrame, int toFrame, float tolerance);

    // The INTERPINFO block of old scene files. -1 when the file ends early or cannot be written.
    int WriteOld(std::FILE* file) const;
    int ReadOld(std::FILE* file);

    int32_t flags = 0;

  private:
    int InsertKey(int frame, float value);
    void ChangeKeyFlags(int index, int cleared, int set);
    bool HasFlagAt(int frame, KeyFlag flag) const;
    float SplineValueAt(float time) const;
    void RebuildSplineCache() const;

    struct Run {
        int kind = 0;  // of its segments
        int firstKey = 0, lastKey = 0;
    };
    void SetKeys(const std::map<int, KeyRecord>& newKeys);
    std::vector<Run> Runs() const;
    void FillRun(const Run& run, float* values, int frame);
    void FillSplineRun(const Run& run, float* values, int frame);

    std::vector<KeyRecord> keys = {KeyRecord()};
    int32_t frameCount = 0;  // length of the arrays that are being filled

    // The smooth segments, in the order of their frames, and what they were made for.
    mutable std::vector<CBSplineCurve> splineCache;
    mutable bool splineDirty = true;
    mutable int32_t splineFrameCount = 0;
    mutable bool splineLoops = false;
    mutable uint32_t version = 0;
};

// Brings an angle into 0 .. 360; 360 itself stays.
float NormalizeAngle360(float angle);
