// A key-frame animation of an object's parts: a gesture, or the motion of a 3D Studio file. Times are counted in keys.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kelidra/engine/math/vector_math.h"

namespace kelidra {

template <typename Value>
struct TimedKey {
    float time = 0;
    Value value{};
};
using CRotationKey = TimedKey<CQuaternion>;
using CVectorKey = TimedKey<CVector>;

// Between two keys: along the line, or along the shorter arc.
CVector Interpolate(const CVector& from, const CVector& to, float t);
CQuaternion Interpolate(const CQuaternion& from, const CQuaternion& to, float t);

CQuaternion Normalized(const CQuaternion& q);  // the identity for zero

// The keys of one part, each list in ascending time.
struct CAnimTrack {
    int member = 0;  // the index of the part and of its node; 0 is the root
    std::vector<CVectorKey> positions;
    std::vector<CRotationKey> rotations;
    std::vector<CVectorKey> scales;

    // A key at exactly that time gets the new value.
    void SetRotationKey(const CQuaternion& rotation, float time);
    void SetPositionKey(const CVector& position, float time);
    void SetScaleKey(const CVector& scale, float time);
    void CopyFrom(const CAnimTrack& track) { *this = track; }

    // Drop the inner keys that their neighbours give anyway: up to this dot product, within this distance.
    void ReduceRotationKeys(float tolerance);
    void ReducePositionKeys(float tolerance);
};

// The weight of a deformation preset over time.
struct CMichuCurve {
    std::string presetName, listName;
    int presetIndex = -1;  // found by the presets' owner
    std::vector<TimedKey<float>> points;
};

class CAnimation {
  public:
    uint32_t michuStamp = 0;  // of the list of presets in which the curves' indices were found
    std::vector<CMichuCurve> michuCurves;
    std::string name;
    std::vector<CAnimTrack> tracks;
    float length = 0;
    float start = 0, end = 0;  // the range that is played

    CAnimTrack* FindTrack(int member);
    const CAnimTrack* FindTrack(int member) const;
    CAnimTrack& FindOrAddTrack(int member);
    void Free() { *this = {}; }
};

using AnimationPtr = std::shared_ptr<CAnimation>;  // held by a player's table and by the playbacks of it

}  // namespace kelidra
