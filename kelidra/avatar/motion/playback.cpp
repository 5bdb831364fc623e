#include <algorithm>

#include "kelidra/avatar/motion/animation_player.h"
#include "kelidra/engine/scene/scene.h"

namespace kelidra {
namespace {

constexpr int kNone = -1;  // no owner, no next key

// Moves a value from `from` to `to` in time. `next` is the first key that has not been passed.
template <typename Value>
void Walk(const std::vector<TimedKey<Value>>& keys, int& next, Value& value, float from, float to) {
    if (next == kNone) return;
    for (; next < std::ssize(keys); ++next) {
        const TimedKey<Value>& key = keys[next];
        if (key.time > to) {
            value = Interpolate(value, key.value, (to - from) / (key.time - from));
            return;
        }
        value = key.value;
        from = key.time;
        if (key.time == to) return;
    }
    next = kNone;
}

void WalkPosition(const CAnimTrack& track, int& next, CTransformNode& node, float from, float to) {
    if (next == kNone || track.positions.empty()) return;
    node.position.Sub(node.keyOffset);
    Walk(track.positions, next, node.position, from, to);
    node.position.Add(node.keyOffset);
}

template <typename Value>
int FirstKeyFrom(const std::vector<TimedKey<Value>>& keys, float time) {
    const auto found = std::ranges::lower_bound(keys, time, {}, &TimedKey<Value>::time);
    return found == keys.end() ? kNone : static_cast<int>(found - keys.begin());
}

template <typename Value>
std::vector<TimedKey<Value>> KeysFrom(const std::vector<TimedKey<Value>>& keys, float start) {
    std::vector<TimedKey<Value>> used;
    for (const auto& key : keys)
        if (key.time >= start) used.push_back({key.time - start, key.value});
    return used;
}

template <typename Value>
TimedKey<Value> KeyAt(const std::vector<TimedKey<Value>>& keys, int index) {
    return index >= 0 && index < std::ssize(keys) ? keys[index] : TimedKey<Value>{};
}

bool IsRootTrack(const CAnimation& animation, const CAnimTrack& track) {
    return track.member == 0 && &track == animation.tracks.data();
}

}  // namespace

CTransformNode* CAnimPlayback::NodeOf(const CAnimTrack& track) const {
    return object && track.member >= 0 && track.member < std::ssize(object->nodes) ? &object->nodes[track.member]
                                                                                   : nullptr;
}

float CAnimPlayback::GetLength() const {
    if (!animation) return 0;
    return rate == 0 ? 1 : (animation->end - animation->start) / GetSpeed();
}

void CAnimPlayback::Bind(AnimationPtr newAnimation) {
    if (playing) Stop();
    animation = std::move(newAnimation);
    clock = 0;
    current = animation->start;
    end = animation->end;
    rate = kDefaultRate;
}

void CAnimPlayback::Start() {
    StartAt(scene->clock);
}

void CAnimPlayback::StartAt(uint32_t now) {
    if (!animation || !object) return;
    playing = true;
    if (animation->start > 1) {
        end = animation->end;
        clock = now;
        Seek(animation->start);
    } else {
        end = animation->length;
        clock = now - 1;  // so that a step in this very frame already moves
        Rewind(true);
    }
}

void CAnimPlayback::Restart(uint32_t now) {
    clock = now;
    animation->start > 1 ? Seek(animation->start) : Rewind(false);
}

void CAnimPlayback::Rewind(bool takeFromOthers) {
    current = 0;
    for (const CAnimTrack& track : animation->tracks) {
        if (rootMotion && IsRootTrack(*animation, track) && !track.positions.empty())
            rootPosition = track.positions[0].value;
        CTransformNode* node = NodeOf(track);
        if (!node || !(takeFromOthers || MayTake(*node))) continue;
        node->owner = id;
        node->positionKey = track.positions.empty() ? kNone : 0;
        node->rotationKey = track.rotations.empty() ? kNone : 0;
        node->scaleKey = track.scales.empty() ? kNone : 0;
    }
}

void CAnimPlayback::Seek(float time) {
    current = time;
    for (const CAnimTrack& track : animation->tracks)
        if (CTransformNode* node = NodeOf(track); node && MayTake(*node)) ClaimNode(track, *node, time);
}

void CAnimPlayback::SeekRoot(const CAnimTrack& track, CTransformNode& node, float time) {
    node.positionKey = kNone;
    if (track.positions.empty()) return;
    const CVectorKey& first = track.positions[0];
    rootPosition = first.value;
    node.positionKey = 1;
    Walk(track.positions, node.positionKey, rootPosition, first.time, std::max(time, first.time));
}

void CAnimPlayback::ClaimNode(const CAnimTrack& track, CTransformNode& node, float time) {
    node.owner = id;
    if (rootMotion && track.member == 0) return SeekRoot(track, node, time);
    node.positionKey = FirstKeyFrom(track.positions, time);
    node.rotationKey = FirstKeyFrom(track.rotations, time);
    node.scaleKey = FirstKeyFrom(track.scales, time);
}

void CAnimPlayback::Advance(uint32_t now) {
    const auto elapsed = static_cast<int32_t>(now - clock);
    if (!playing || !animation || !object || animation->tracks.empty() || elapsed <= 0) return;

    const float time = elapsed * rate + current;
    for (const CAnimTrack& track : animation->tracks) {
        CTransformNode* node = NodeOf(track);
        if (!node) continue;
        if (IsRootTrack(*animation, track)) {
            if (node->owner == id)
                rootMotion ? StepRootMotion(track, *node, time) : StepRootPosition(track, *node, time);
        } else if (node->owner == id) {
            StepNode(track, *node, time);
        } else if (node->owner == kNone) {
            ClaimNode(track, *node, time);
        }
    }
    if (player && player->michuTarget && !animation->michuCurves.empty())
        player->michuTarget(*animation, current, time);

    current = time;
    clock = now;
    if (time >= end) loop ? Restart(now) : Stop();
}

void CAnimPlayback::StepNode(const CAnimTrack& track, CTransformNode& node, float time) const {
    const bool changesMatrix = node.rotationKey != kNone || node.scaleKey != kNone;
    AdvancePosition(track, node, time);
    AdvanceRotation(track, node, time);
    AdvanceScale(track, node, time);
    if (!changesMatrix) return;
    node.local.FromQuaternion(node.rotation);
    node.local.ScaleRotationRows(node.scale);
}

void CAnimPlayback::StepRootPosition(const CAnimTrack& track, CTransformNode& node, float time) const {
    AdvancePosition(track, node, time);
}

void CAnimPlayback::StepRootMotion(const CAnimTrack& track, CTransformNode& node, float time) {
    const CVector before = rootPosition;
    Walk(track.positions, node.positionKey, rootPosition, current, time);
    const CVector step = before.To(rootPosition);
    object->rootDisplacement.Add(step);
    if (object->followsRootMotion) node.position.Add(node.local.Rotate(step));
}

void CAnimPlayback::AdvancePosition(const CAnimTrack& track, CTransformNode& node, float time) const {
    WalkPosition(track, node.positionKey, node, current, time);
}

void CAnimPlayback::AdvanceRotation(const CAnimTrack& track, CTransformNode& node, float time) const {
    Walk(track.rotations, node.rotationKey, node.rotation, current, time);
}

void CAnimPlayback::AdvanceScale(const CAnimTrack& track, CTransformNode& node, float time) const {
    Walk(track.scales, node.scaleKey, node.scale, current, time);
}

void CAnimPlayback::Stop() {
    playing = false;
    // Its tracks may have changed since it took the nodes.
    if (object) {
        for (CTransformNode& node : object->nodes)
            if (node.owner == id) node.owner = kNone;
    }
    if (notifyTarget) notifyTarget();
}

void CAnimPlayback::SetTime(float time) {
    if (time < 0 || !animation || animation->tracks.empty()) return;
    for (const CAnimTrack& track : animation->tracks) {
        CTransformNode* node = NodeOf(track);
        if (!node || IsRootTrack(*animation, track)) continue;
        int nextRotation = 0, nextPosition = 0;
        Walk(track.rotations, nextRotation, node->rotation, 0, time);
        if (!track.rotations.empty()) node->local.FromQuaternion(node->rotation);
        WalkPosition(track, nextPosition, *node, 0, time);
    }
    current = time;
}

void CAnimPlayback::FitToLength(float keys) {
    if (!animation) return;
    const float factor = keys / (animation->end - animation->start);
    if (!(factor > 0) || std::isinf(factor)) return;

    for (float* time : {&animation->length, &animation->start, &animation->end, &current, &rate, &end}) *time *= factor;
    const auto stretch = [=](auto& list) {
        for (auto& key : list) key.time *= factor;
    };
    for (CAnimTrack& track : animation->tracks) {
        stretch(track.rotations);
        stretch(track.positions);
        stretch(track.scales);
    }
    for (CMichuCurve& curve : animation->michuCurves) stretch(curve.points);
}

bool CAnimPlayback::SelectTrack(int member) {
    const CAnimTrack* track = animation ? animation->FindTrack(member) : nullptr;
    usedPositions.clear();
    usedRotations.clear();
    if (!track) return false;
    usedPositions = KeysFrom(track->positions, animation->start);
    usedRotations = KeysFrom(track->rotations, animation->start);
    return true;
}

float CAnimPlayback::PositionKeyTime(int index) const {
    return KeyAt(usedPositions, index).time;
}
float CAnimPlayback::RotationKeyTime(int index) const {
    return KeyAt(usedRotations, index).time;
}
CVector CAnimPlayback::PositionKeyValue(int index) const {
    return KeyAt(usedPositions, index).value;
}

CAxisAngle CAnimPlayback::RotationKeyAxisAngle(int index) const {
    CAxisAngle turn;
    turn.FromQuaternion(KeyAt(usedRotations, index).value);
    return turn;
}

}  // namespace kelidra
