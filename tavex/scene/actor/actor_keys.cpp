#include <numeric>

#include "tavex/base/quaternions.h"
#include "tavex/base/rotation_angles.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/prop.h"
#include "tavex/scene/actor/turn_keys.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

namespace {

int CurrentFrame() {
    return gCurrentAnimController ? int(gCurrentAnimController->CurrentFrame()) : 0;
}

int FrameCount() {
    return gCurrentAnimController ? gCurrentAnimController->FrameCount() : 1;
}

struct RotationKey {
    int frame = 0;
    int flags = 0;
    Vector3 angles;
    Quaternion rotation;
};

// What the curve runs towards beyond its first or last key: the mirror image of the neighbour's neighbour.
Quaternion Reflected(const Quaternion& end, const Quaternion& inner) {
    Quaternion twice, result;
    QuatScale(twice, 2 * QuatDot(end, inner), end);
    QuatSubtract(result, twice, inner);
    return result;
}

// All frames where one of the rotate channels has a key, with the rotation there.
std::vector<RotationKey> RotationKeys(const RotationChannels& rotations) {
    std::vector<RotationKey> keys;
    for (const CChannel* channel : rotations.channels)
        for (const KeyRecord& key : channel->track->Keys()) keys.push_back({key.frame, key.flags, {}, {}});
    std::stable_sort(keys.begin(), keys.end(), [](const auto& a, const auto& b) { return a.frame < b.frame; });
    keys.erase(std::unique(keys.begin(), keys.end(), [](const auto& a, const auto& b) { return a.frame == b.frame; }),
               keys.end());
    for (RotationKey& key : keys) {
        for (int axis = 0; axis < 3; ++axis)
            key.angles[axis] = rotations.channels[axis]->track->ValueAt(float(key.frame));
        key.rotation.FromMatrix(RotationOf(key.angles, rotations.order));
    }
    return keys;
}

}  // namespace

// ---- Keys of all channels at once ----

void actor::KeyChannelsAtCurrentFrame(bool refresh) {
    for (CChannel* channel : channels) channel->KeyAtCurrentFrame();
    if (refresh) RotationTrack();
    Invalidate();
}

void actor::KeyMotionChannelsAtCurrentFrame() {
    for (CChannel* channel : channels) {
        const bool rotates = channel->typeCode >= kRotateXChannel && channel->typeCode <= kRotateZChannel;
        const bool translates = channel->typeCode >= kTranslateXChannel && channel->typeCode <= kTranslateZChannel;
        if (rotates || translates) channel->KeyAtCurrentFrame();
    }
    Invalidate();
}

void actor::DeleteKeysAtCurrentFrame(bool refresh) {
    for (CChannel* channel : channels) channel->track->DeleteKeyAtFrame(CurrentFrame());
    if (refresh) RotationTrack();
    Invalidate();
}

void actor::SetInterpolation(int fromFrame, int toFrame, int kind) {
    for (CChannel* channel : channels) {
        KeyTurnAsShown(*channel, std::array{fromFrame, toFrame});
        channel->track->SetInterpolationRange(fromFrame, toFrame, kind);
    }
    RotationTrack();
    Invalidate();
}

void actor::SetLinearInterpolation(int fromFrame, int toFrame) {
    SetInterpolation(fromFrame, toFrame, kLinearKey);
}

void actor::SetSplineInterpolation(int fromFrame, int toFrame) {
    SetInterpolation(fromFrame, toFrame, kSplineKey);
}

void actor::SetConstantInterpolation(int fromFrame, int toFrame) {
    SetInterpolation(fromFrame, toFrame, kConstantKey);
}

void actor::ReduceKeys(int fromFrame, int toFrame) {
    for (CChannel* channel : channels) channel->ThinKeys(fromFrame, toFrame);
    RotationTrack();
    Invalidate();
}

void actor::ResampleKeys(int fromFrame, int toFrame, int step) {
    for (CChannel* channel : channels) channel->KeyEveryNth(fromFrame, toFrame, step);
    RotationTrack();
    Invalidate();
}

// ---- The key summary ----

bool actor::RebuildKeySummary() {
    if (!(flags & kActorInvalid)) return false;
    RebuildKeySummaryNow();
    if (scene) scene->MarkNeedsRedraw();
    if (figure) figure->MarkKeySummaryStale();
    return true;
}

void actor::RebuildKeySummaryNow() {
    if (!keySummary) return;
    const bool wasLocked = keySummary->IsLocked();
    keySummary->SetFlag(kLockedTrack, false);
    keySummary->AddKeyAtFrame(0);
    keySummary->KeepFirstKey();
    for (const CChannel* channel : channels) {
        if (channel->IsHidden() || channel->IsRelative()) continue;
        const bool showsStyle = !(channel->track->flags & kInterpStyleLocked);
        for (const KeyRecord& key : channel->track->Keys()) {
            const int index = keySummary->FindKey(key.frame);
            KeyRecord* summary = keySummary->KeyAt(index >= 0 ? index : keySummary->SetKey(key.frame, key.value));
            if (!showsStyle) continue;
            summary->flags = key.flags;
            summary->value = key.value;
        }
    }
    keySummary->SetFlag(kLockedTrack, wasLocked);
}

// ---- Rotations along the shortest way ----

void actor::RotationTrack() {
    PrepareQuaternionTracks();
    for (CChannel* channel : channels)
        if (channel->RotationTrack()) channel->InvalidateSpline();
}

void actor::InvalidateSplines() {
    PrepareQuaternionTracks();
    for (CChannel* channel : channels) channel->InvalidateSpline();
}

void actor::SetQuaternionRotation(bool on) {
    const RotationChannels rotations = RotationOrder();
    if (!rotations.AreComplete()) return SetFlag(kActorQuaternions, false);
    SetFlag(kActorQuaternions, on);
    for (CChannel* channel : rotations.channels) {
        channel->track->SetFlag(kQuaternionTrack, on);
        channel->cacheFirstFrame = -1;
        channel->frameCache.clear();
    }
}

void figure::SetQuaternionRotation(bool on) {
    for (actor* part : actors) part->SetQuaternionRotation(on);
}

void actor::PrepareQuaternionTracks() {
    if (!(flags & kActorQuaternions) || FrameCount() <= 1) return;
    for (CChannel* channel : channels) channel->track->TrimToFrameCount(FrameCount());
    const RotationChannels rotations = RotationOrder();
    if (rotations.AreComplete() && !(rotations.channels[0]->track->flags & kQuaternionTrack))
        SetQuaternionRotation(true);
}

bool actor::BuildRotationCache(int startFrame, int frameCount) {
    const RotationChannels rotations = RotationOrder();
    if (!rotations.AreComplete()) return false;
    const std::vector<RotationKey> keys = RotationKeys(rotations);
    const int first = startFrame == 1 ? 0 : startFrame;
    const int last = std::min(first + frameCount, FrameCount()) - 1;
    if (keys.empty() || last < first) return false;

    for (CChannel* channel : rotations.channels) {
        channel->frameCache.assign(last - first + 1, 0);
        channel->cacheFirstFrame = first;
    }
    const auto store = [&](int frame, const Vector3& angles) {
        for (int axis = 0; axis < 3; ++axis) rotations.channels[axis]->frameCache[frame - first] = angles[axis];
    };

    const int lastKey = int(keys.size()) - 1;
    const bool loops = gLoopInterpolation && lastKey > 0;
    int k = -1;  // the key at or before the frame
    for (int frame = first; frame <= last; ++frame) {
        while (k < lastKey && keys[k + 1].frame <= frame) ++k;
        const RotationKey& from = keys[std::max(k, 0)];
        const bool isTail = k == lastKey;
        if (frame <= from.frame || from.flags & kConstantKey || (isTail && !loops)) {
            store(frame, from.angles);
            continue;
        }

        const RotationKey& to = isTail ? keys[0] : keys[k + 1];
        const int length = (isTail ? FrameCount() : to.frame) - from.frame;
        const double t = double(frame - from.frame) / length;
        const Vector3 difference = to.angles - from.angles;
        const float widest = std::max({std::abs(difference.x), std::abs(difference.y), std::abs(difference.z)});
        const int turns = int(widest / 360);

        Quaternion rotation;
        if (from.flags & kLinearKey) {
            rotation.Slerp(from.rotation, to.rotation, t, turns);
        } else {
            const Quaternion before = k > 0 ? keys[k - 1].rotation : Reflected(from.rotation, to.rotation);
            const Quaternion after = isTail             ? keys[1].rotation
                                     : k + 2 <= lastKey ? keys[k + 2].rotation
                                                        : Reflected(to.rotation, from.rotation);
            rotation.CatmullRom(before, from.rotation, to.rotation, after, t, turns);
        }
        Matrix4 matrix;
        Vector3 angles;
        rotation.ToMatrix(matrix);
        MatrixToAngles(matrix, angles, rotations.order, from.angles + difference * float(t));
        store(frame, angles);
    }
    return true;
}

// The angles at the other keys stand on curves that the new ones bend: they are kept, too.
void KeyTurnAsShown(const CChannel& channel, std::span<const int> frames) {
    actor* const part = channel.owner;
    if (!part || !(channel.track->flags & kQuaternionTrack)) return;
    const RotationChannels rotations = part->RotationOrder();
    if (!rotations.AreComplete()) return;
    const auto needsKey = [&](int frame) {
        return frame >= 0 && frame < FrameCount() &&
               std::ranges::none_of(rotations.channels, [&](auto* each) { return each->track->FindKey(frame) >= 0; });
    };
    std::vector<int> moving;  // an angle with a single key stays the same on the way, too
    for (int axis = 0; axis < 3; ++axis)
        if (rotations.channels[axis]->track->KeyCount() > 1) moving.push_back(axis);
    if (moving.empty() || std::ranges::none_of(frames, needsKey)) return;

    std::vector<RotationKey> keys = RotationKeys(rotations);
    const auto [first, last] = std::ranges::minmax(frames);
    if (!part->BuildRotationCache(std::max(first, 0), last - std::max(first, 0) + 2)) return;
    const size_t keyCount = keys.size();
    for (const int frame : frames) {
        if (!needsKey(frame)) continue;
        RotationKey shown = {.frame = frame, .flags = kSplineKey, .angles = {}, .rotation = {}};
        for (size_t k = 0; k < keyCount && keys[k].frame < frame; ++k) shown.flags = keys[k].flags & ~kBreakKey;
        for (const int axis : moving) {
            const CChannel& turn = *rotations.channels[axis];
            shown.angles[axis] = turn.frameCache[size_t(frame - turn.cacheFirstFrame)];
        }
        keys.push_back(shown);
    }
    for (const RotationKey& key : keys) {
        for (const int axis : moving) {
            CKeyTrack& track = *rotations.channels[axis]->track;
            bool isNew = false;
            const int index = track.SetKey(key.frame, key.angles[axis], &isNew);
            if (isNew) track.KeyAt(index)->flags = key.flags;
        }
    }
    for (CChannel* each : rotations.channels) each->InvalidateSpline();
    part->Invalidate();
}

void KeyTurnAsShown(const CChannel& channel, int fromFrame, int toFrame) {
    if (!(channel.track->flags & kQuaternionTrack) || toFrame < fromFrame) return;
    std::vector<int> frames(size_t(toFrame - fromFrame) + 1);
    std::iota(frames.begin(), frames.end(), fromFrame);
    KeyTurnAsShown(channel, frames);
}

void TurnTheShorterWay(actor& part) {
    const RotationChannels rotations = part.RotationOrder();
    if (!rotations.AreComplete()) return;
    const std::vector<RotationKey> keys = RotationKeys(rotations);
    const auto present = std::ranges::find(keys, CurrentFrame(), &RotationKey::frame);
    if (present == keys.end()) return;
    std::vector<Vector3> neighbours;
    if (present != keys.begin()) neighbours.push_back(std::prev(present)->angles);
    if (std::next(present) != keys.end()) neighbours.push_back(std::next(present)->angles);
    const auto way = [&](const Vector3& angles) {
        float sum = 0;
        for (const Vector3& neighbour : neighbours) sum += Length(angles - neighbour);
        return sum;
    };

    constexpr float kWorthIt = 90;  // degrees saved
    Vector3 nearest = present->angles;
    float shortest = way(nearest) - kWorthIt;
    for (const Vector3& neighbour : neighbours) {
        Vector3 angles;
        MatrixToAngles(RotationOf(present->angles, rotations.order), angles, rotations.order, neighbour);
        if (way(angles) > shortest) continue;
        shortest = way(angles);
        nearest = angles;
    }
    if (nearest == present->angles) return;
    for (int axis = 0; axis < 3; ++axis) rotations.channels[axis]->SetValue(nearest[axis]);
}

// ---- Files from before the keyword format ----

namespace {

struct OldName {
    const char* name;
    int id;
};
constexpr OldName kOldChannelNames[] = {
    {"xrot", kRotateXId},      {"yrot", kRotateYId},     {"zrot", kRotateZId},      {"xtran", kTranslateXId},
    {"ytran", kTranslateYId},  {"ztran", kTranslateZId}, {"dollyX", kTranslateXId}, {"dollyY", kTranslateYId},
    {"dollyZ", kTranslateZId}, {"scale", kScaleId},
};

bool SkipNumbers(std::FILE* file, int count) {
    float number;
    while (count-- > 0)
        if (std::fscanf(file, " %f", &number) != 1) return false;
    return true;
}

CChannel* FindOldChannel(actor& object, std::string_view name) {
    if (CChannel* channel = object.FindChannelByName(name)) return channel;
    for (const OldName& old : kOldChannelNames)
        if (name == old.name || name == DisplayPartName(old.name)) return object.FindChannelById(old.id);
    return nullptr;
}

}  // namespace

int actor::ReadOldParameters(std::FILE* file) {
    int count = 0;
    if (std::fscanf(file, " %d", &count) != 1) return -1;

    std::vector<int> axes;  // in the order in which the file turned
    for (int i = 0; i < count; ++i) {
        char kind[64], name[64];
        if (std::fscanf(file, " %63s %63s", kind, name) != 2) return -1;
        if (std::strcmp(kind, "PARM") != 0) continue;
        if (CChannel* channel = FindOldChannel(*this, name)) {
            if (channel->ReadOldValues(file) != 0) return -1;
            if (channel->channelId >= kRotateXId && channel->channelId <= kRotateZId)
                axes.push_back(channel->channelId - kRotateXId);
        } else if (!SkipNumbers(file, FrameCount() + (gSceneFileVersion > 1.1f ? 3 : 2))) {
            return -1;
        }
    }

    // The same pose with the actor's own order of rotation.
    const RotationChannels rotations = RotationOrder();
    if (axes.size() == 3 && rotations.AreComplete()) {
        const AxisOrder fileOrder = {axes[0], axes[1], axes[2]};
        if (fileOrder != rotations.order) {
            Vector3 angles, converted;
            for (int axis = 0; axis < 3; ++axis) angles[axis] = rotations.channels[axis]->GetValue();
            MatrixToAngles(RotationOf(angles, fileOrder), converted, rotations.order, angles);
            for (int axis = 0; axis < 3; ++axis) rotations.channels[axis]->SetValue(converted[axis]);
        }
    }
    UpdateTransforms();
    return 0;
}

// Props have a word and one more on its line before the parameters.
int prop::ReadOldParameters(std::FILE* file) {
    if (std::fscanf(file, " %*s") == EOF) return -1;
    std::fscanf(file, "%*[ \t]");
    std::fscanf(file, "%*[^ \t\r\n]");
    return actor::ReadOldParameters(file);
}
