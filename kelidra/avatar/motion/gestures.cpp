#include "kelidra/avatar/motion/gestures.h"

#include <algorithm>
#include <utility>

#include "kelidra/engine/scene/node_math.h"

namespace kelidra {
namespace {

template <typename Value>
void SetKey(std::vector<TimedKey<Value>>& keys, const Value& value, float time) {
    const auto place = std::ranges::lower_bound(keys, time, {}, &TimedKey<Value>::time);
    if (place != keys.end() && place->time == time) {
        place->value = value;
    } else {
        keys.insert(place, {time, value});
    }
}

template <typename Value>
void ReduceKeys(std::vector<TimedKey<Value>>& keys, auto isCloseEnough) {
    if (keys.size() < 3) return;
    size_t kept = 0;
    for (size_t i = 1; i + 1 < keys.size(); ++i) {
        const auto &before = keys[kept], &candidate = keys[i], &after = keys[i + 1];
        const float share = (candidate.time - before.time) / (after.time - before.time);
        if (share > 0 && !isCloseEnough(Interpolate(before.value, after.value, share), candidate.value))
            keys[++kept] = candidate;
    }
    keys.erase(keys.begin() + kept + 1, keys.end() - 1);
}

}  // namespace

CVector Interpolate(const CVector& from, const CVector& to, float t) {
    return LerpVector(from, to, t);
}
CQuaternion Interpolate(const CQuaternion& from, const CQuaternion& to, float t) {
    return QuaternionSlerp(from, to, t);
}

CQuaternion Normalized(const CQuaternion& q) {
    const float length = std::sqrt(q.Dot(q));
    return length > 0 ? CQuaternion{q.x / length, q.y / length, q.z / length, q.w / length} : CQuaternion{};
}

void CAnimTrack::SetRotationKey(const CQuaternion& rotation, float time) {
    SetKey(rotations, rotation, time);
}
void CAnimTrack::SetPositionKey(const CVector& position, float time) {
    SetKey(positions, position, time);
}
void CAnimTrack::SetScaleKey(const CVector& scale, float time) {
    SetKey(scales, scale, time);
}

void CAnimTrack::ReduceRotationKeys(float tolerance) {
    ReduceKeys(rotations, [=](const CQuaternion& a, const CQuaternion& b) { return a.Dot(b) >= tolerance; });
}

void CAnimTrack::ReducePositionKeys(float tolerance) {
    ReduceKeys(positions, [=](const CVector& a, const CVector& b) { return a.IsWithin(b, tolerance); });
}

const CAnimTrack* CAnimation::FindTrack(int member) const {
    const auto found = std::ranges::find(tracks, member, &CAnimTrack::member);
    return found == tracks.end() ? nullptr : &*found;
}

CAnimTrack* CAnimation::FindTrack(int member) {
    return const_cast<CAnimTrack*>(std::as_const(*this).FindTrack(member));
}

CAnimTrack& CAnimation::FindOrAddTrack(int member) {
    CAnimTrack* track = FindTrack(member);
    return track ? *track : tracks.emplace_back(member);
}

}  // namespace kelidra
