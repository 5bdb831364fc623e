// A gesture's way from its slot into the editor and back. In a slot it also has the tracks that follow from the others
// (blend parts, crotch, ground contact), because an exported avatar has nobody to work them out.
#include <algorithm>

#include "kelidra/avatar/keyframer/key_editing.h"

namespace kelidra {
namespace {

constexpr float kNewGestureSpeed = 6;  // keys a second
constexpr float kRotationTolerance = 0.99999f, kCrotchTolerance = 0.9999f;
constexpr float kPositionTolerance = 0.5f, kGroundTolerance = 1;
constexpr float kFineStep = 0.25f;  // keys

void Reduce(CAnimTrack& track) {
    track.ReduceRotationKeys(kRotationTolerance);
    track.ReducePositionKeys(kPositionTolerance);
}

// A copy with the tracks of the model's own parts that the user poses.
AnimationPtr PosedTracksOf(const CAnimation& gesture, const CSkeleton& skeleton) {
    auto copy = std::make_shared<CAnimation>(gesture);
    std::erase_if(copy->tracks, [&](const CAnimTrack& track) {
        return track.member >= std::ssize(skeleton.Model().nodes) || skeleton.IsDerivedPart(track.member);
    });
    std::ranges::for_each(copy->tracks, Reduce);
    return copy;
}

void CopySettings(CAnimPlayback& to, const CAnimPlayback& from) {
    to.loop = from.loop;
    to.rate = from.rate;
    to.end = from.end;
    to.current = 0;
}

}  // namespace

void CKeyEditor::NewEditedGesture() {
    ForgetPendingChanges();
    currentKey = 0;
    currentTime = 0;
    editedPlayback.Bind(std::make_shared<CAnimation>());
    editedPlayback.SetLoop(false);
    editedPlayback.SetSpeed(kNewGestureSpeed);
}

void CKeyEditor::LoadSlotIntoEditor(const CAnimPlayback& slot) {
    ForgetPendingChanges();
    dirty = false;
    if (!slot.animation || !HasModel()) return NewEditedGesture();
    editedPlayback.Bind(PosedTracksOf(*slot.animation, skeleton));
    CopySettings(editedPlayback, slot);
    RemoveGroundKeys();
    currentTime = currentKey + Gesture().start;
}

// Takes out what AddGroundTrack has put in, or who bends a leg back later would stay in the air.
void CKeyEditor::RemoveGroundKeys() {
    CAnimTrack* track = Gesture().FindTrack(skeleton.RootNode().index);
    if (!track || track->positions.empty()) return;

    struct Step {
        CVectorKey key;
        bool onGround;  // which made keys are, at whole times; a lower key would give the same pose
        float height;   // as the slot has it
    };
    const auto stepOf = [&](const CVectorKey& key) {
        PoseAt(key.time);
        Step step{key, key.time == std::floor(key.time) && !skeleton.IsInTheAir(), key.value.y};
        if (step.onGround) step.key.value.y = std::min(step.height, restRoot.y);
        return step;
    };
    const auto leadsThrough = [](const Step& step, const Step& from, const Step& to) {
        const float share = (step.key.time - from.key.time) / (to.key.time - from.key.time);
        CVector way = Interpolate(from.key.value, to.key.value, share);
        if (step.onGround && way.y <= step.height) way.y = step.key.value.y;
        return way.IsWithin(step.key.value, kPositionTolerance);
    };
    std::vector<Step> steps;
    for (const CVectorKey& key : track->positions) {
        const Step next = stepOf(key);
        while (steps.size() > 1 && leadsThrough(steps.back(), steps.end()[-2], next)) steps.pop_back();
        steps.push_back(next);
    }
    const auto isAtRest = [&](const Step& step) { return step.key.value.IsWithin(restRoot, kPositionTolerance); };
    if (std::ranges::all_of(steps, isAtRest)) steps.clear();

    track->positions.clear();
    for (const Step& step : steps) track->positions.push_back(step.key);
    std::erase_if(Gesture().tracks, [](const CAnimTrack& each) {
        return each.positions.empty() && each.rotations.empty() && each.scales.empty();
    });
}

void CKeyEditor::CommitToSlot(CAnimPlayback& slot) {
    if (!HasModel()) return;
    StorePendingKeys();
    const CAnimPlayback completed = CompletedFor(slot);
    if (completed.animation != slot.animation) slot.player->ReplaceAnimation(slot.animation, completed.animation);
    slot = completed;
    dirty = false;
}

CAnimPlayback CKeyEditor::CompletedFor(const CAnimPlayback& slot) const {
    CAnimPlayback completed = slot;
    if (!dirty || !HasModel()) return completed;
    completed.animation = Completed();
    completed.object = editedPlayback.object;
    completed.playing = false;
    CopySettings(completed, editedPlayback);
    return completed;
}

// Another editor does the work on a copy of the model: whoever asks changes neither the gesture nor the avatar.
void CKeyEditor::OnCopyOfModel(const std::function<void(CKeyEditor&)>& work) const {
    const std::unique_ptr<CSceneObject> figure = skeleton.Model().Clone();
    CAnimPlayback standing;
    CKeyEditor other = *this;
    other.skeleton = skeleton.On(*figure);
    other.editedPlayback.object = figure.get();
    other.editedPlayback.animation = std::make_shared<CAnimation>(Gesture());
    if (standUpPlayback) {
        standing.animation = standUpPlayback->animation;
        standing.object = figure.get();
        other.standUpPlayback = &standing;
    }
    work(other);
}

AnimationPtr CKeyEditor::Completed() const {
    AnimationPtr gesture;
    OnCopyOfModel([&](CKeyEditor& other) {
        other.StorePendingKeys();
        other.AddGroundTrack(1);
        gesture = PosedTracksOf(other.Gesture(), other.skeleton);
        other.AddBlendTracks(*gesture);
        other.AddCrotchTrack(*gesture);
    });
    return gesture;
}

CAnimPlayback CKeyEditor::KeptAboveGround(const CAnimPlayback& gesture) const {
    CAnimPlayback kept = gesture;
    if (!HasModel() || !gesture.HasGesture()) return kept;
    kept.animation = std::make_shared<CAnimation>(*gesture.animation);
    OnCopyOfModel([&](CKeyEditor& other) {
        other.editedPlayback.animation = kept.animation;
        other.editedPlayback.end = kept.end;
        other.AddGroundTrack(kFineStep);
    });
    return kept;
}

void CKeyEditor::AddGroundTrack(float step) {
    if (editedPlayback.end == 0) return;
    std::vector<CVectorKey> above;
    bool dips = false;
    for (float time = 0; time <= static_cast<float>(lastKey); time += step) {
        PoseAt(time);
        const float depth = std::min(0.0f, skeleton.LowestPoint());
        dips |= depth < 0;
        above.push_back({time, KeyPosition(skeleton.RootNode()).Minus({0, depth, 0})});
    }
    if (!dips) return;
    // All keys, not only those that dip: the last of these would hold the figure up until the end.
    CAnimTrack& track = Gesture().FindOrAddTrack(skeleton.RootNode().index);
    for (const CVectorKey& key : above) track.SetPositionKey(key.value, key.time);
    track.ReducePositionKeys(kGroundTolerance * step);
}

void CKeyEditor::AddBlendTracks(CAnimation& gesture) const {
    for (const BlendNode& blend : skeleton.blendNodes) {
        const CAnimTrack* joint = gesture.FindTrack(blend.parent->index);
        if (!joint) continue;
        CAnimTrack track{.member = blend.node->index, .rotations = joint->rotations};
        for (CRotationKey& key : track.rotations) key.value = HalfRotation(key.value.Conjugate());
        Reduce(track);
        gesture.tracks.push_back(std::move(track));
    }
}

void CKeyEditor::AddCrotchTrack(CAnimation& gesture) {
    const auto moves = [&](int member) { return gesture.FindTrack(skeleton.members[member].node->index); };
    if (!skeleton.crotch || !(moves(kLeftHip) || moves(kRightHip))) return;
    CAnimTrack& track = gesture.FindOrAddTrack(skeleton.crotch->index);
    for (int key = 0; key <= lastKey; ++key) {
        PoseAt(static_cast<float>(key));
        track.SetRotationKey(skeleton.crotch->rotation, static_cast<float>(key));
    }
    track.ReduceRotationKeys(kCrotchTolerance);
}

}  // namespace kelidra
