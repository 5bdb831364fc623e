// A gesture's way from its slot into the editor and back. In a slot it also has the tracks that follow from the others
// (blend parts, crotch, ground contact), because an exported avatar has nobody to work them out.
#include <algorithm>

#include "kelidra/avatar/keyframer/key_editing.h"

namespace kelidra {
namespace {

constexpr float kNewGestureSpeed = 6;  // keys a second
constexpr float kRotationTolerance = 0.99999f, kCrotchTolerance = 0.9999f;
constexpr float kPositionTolerance = 0.5f, kGroundTolerance = 1;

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
    currentTime = currentKey + Gesture().start;
}

void CKeyEditor::CommitToSlot(CAnimPlayback& slot) {
    if (!HasModel()) return;
    StorePendingKeys();
    if (!dirty) return;
    AddGroundTrack();

    const AnimationPtr gesture = PosedTracksOf(Gesture(), skeleton);
    if (slot.animation) {
        gesture->michuStamp = slot.animation->michuStamp;
        gesture->michuCurves = slot.animation->michuCurves;
    }
    AddBlendTracks(*gesture);
    AddCrotchTrack(*gesture);

    slot.player->ReplaceAnimation(slot.animation, gesture);
    slot.Bind(gesture);
    slot.object = editedPlayback.object;
    CopySettings(slot, editedPlayback);
    dirty = false;
}

void CKeyEditor::AddGroundTrack() {
    if (editedPlayback.end == 0) return;
    editedPlayback.Stop();
    std::vector<CVector> above;
    bool dips = false;
    for (int key = 0; key <= lastKey; ++key) {
        PoseAt(static_cast<float>(key));
        const float depth = std::min(0.0f, skeleton.LowestPoint());
        dips |= depth < 0;
        above.push_back(KeyPosition(skeleton.RootNode()).Minus({0, depth, 0}));
    }
    if (dips) {
        // All keys, not only those that dip: the last of these would hold the figure up until the end.
        CAnimTrack& track = Gesture().FindOrAddTrack(skeleton.RootNode().index);
        for (int key = 0; key <= lastKey; ++key) track.SetPositionKey(above[key], static_cast<float>(key));
        track.ReducePositionKeys(kGroundTolerance);
    }
    ShowPose();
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
    ShowPose();
}

}  // namespace kelidra
