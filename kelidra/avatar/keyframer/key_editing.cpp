#include "kelidra/avatar/keyframer/key_editing.h"

#include <algorithm>

namespace kelidra {
namespace {

constexpr float kSameRotation = 0.99999f;  // the dot product

int KeyIndex(float time) {
    return std::max(0, TruncateToInt(std::ceil(time - 0.5f)));
}
uint32_t KeyBit(int key) {
    return key >= 0 && key < 32 ? 1u << key : 0;
}

}  // namespace

CKeyEditor::CKeyEditor() {
    editedPlayback.id = CAnimPlayer::NewGeneration();
    NewEditedGesture();
}

std::string CKeyEditor::AttachModel(CSceneObject& model) {
    const std::string missing = skeleton.BuildSkeleton(model);
    editedPlayback.object = missing.empty() ? &model : nullptr;
    return missing;
}

void CKeyEditor::DetachModel() {
    StorePendingKeys();
    editedPlayback.Stop();
    editedPlayback.object = nullptr;
    standUpPlayback = nullptr;
    skeleton = {};
}

void CKeyEditor::PoseStandUpRest() {
    if (!HasModel() || !standUpPlayback) return;
    standUpPlayback->SetTime(CAnimPlayback::kAfterAllKeys);
    skeleton.SmoothJoints();
    skeleton.SetDown();

    // Keys are those of the body that the stand was made for, whose legs may be longer or shorter than these.
    CTransformNode& root = skeleton.RootNode();
    if (const CAnimTrack* standing = StandingTrack(root.index); standing && !standing->positions.empty())
        root.keyOffset = standing->positions.back().value.To(root.position);
    restRoot = KeyPosition(root);
}

const CAnimTrack* CKeyEditor::StandingTrack(int part) const {
    return standUpPlayback && standUpPlayback->animation ? standUpPlayback->animation->FindTrack(part) : nullptr;
}

void CKeyEditor::PoseAt(float time) {
    if (!HasModel()) return;
    PoseStandUpRest();
    editedPlayback.SetTime(time);
    skeleton.SmoothJoints();
    skeleton.DecomposeMembers();
}

bool CKeyEditor::HasPendingChanges() const {
    return std::ranges::any_of(skeleton.members, &PoseMember::IsPending);
}

void CKeyEditor::ForgetPendingChanges() {
    for (PoseMember& member : skeleton.members) member.turned = member.moved = false;
}

// Between two keys the legs may reach through the floor; in its slot the gesture has keys against that.
void CKeyEditor::ShowPose() {
    PoseAt(currentTime);
    if (HasModel()) skeleton.ApplyGroundContact();
}

PoseMember* CKeyEditor::BaseOfSelected() {
    return Selected().kind == MemberKind::Spine ? &skeleton.members[Selected().parent] : nullptr;
}

void CKeyEditor::SelectMember(int member) {
    if (!HasModel() || member < 0 || member >= kMemberCount) return;
    selected = member == kBelly ? kBack : member == kNeck ? kHead : member;
    StorePendingKeys();
    ComputeKeyMask();
    skeleton.DecomposeMembers();
}

void CKeyEditor::ApplyBall(const CVector& pressRoot) {
    if (!HasModel()) return;
    skeleton.ApplyControls(selected, controls);
    dirty = true;
    ComputeKeyMask();
    // Each step starts from where the drag did: a foot that sweeps through the floor leaves nobody in the air.
    skeleton.RootNode().position = pressRoot;
    skeleton.ApplyGroundContact();
}

void CKeyEditor::MoveRoot(const CVector& worldMovement) {
    if (!HasModel()) return;
    if (selected != kCenter) SelectMember(kCenter);
    EnsureMemberTracks();
    Selected().moved = dirty = true;
    ComputeKeyMask();

    CTransformNode& modelRoot = skeleton.Model().Root();
    modelRoot.UpdateWorld();
    CVector& position = skeleton.RootNode().position;
    position.Add(modelRoot.world.RotateInverse(worldMovement));
    position.y -= std::min(0.0f, skeleton.LowestPoint());
}

void CKeyEditor::GoToTime(float keys) {
    StorePendingKeys();
    currentKey = TruncateToInt(keys);
    currentTime = Gesture().start + keys;
    editedPlayback.Stop();
    ShowPose();
}

void CKeyEditor::ExtendTo(float time) {
    CAnimation& gesture = Gesture();
    if (time > gesture.end) gesture.length = gesture.end = editedPlayback.end = time;
    gesture.length = std::max(gesture.length, time);
}

void CKeyEditor::StorePendingKeys() {
    if (!HasModel()) return;
    for (int i = 0; i < kMemberCount; ++i) {
        const PoseMember& member = skeleton.members[i];
        if (!member.IsPending()) continue;
        // Hips turn their knees along, elbows and knees what is above them.
        if (!Gesture().FindTrack(member.node->index)) EnsureTrack(i);
        CAnimTrack& track = Gesture().FindOrAddTrack(member.node->index);
        if (member.moved) track.SetPositionKey(KeyPosition(*member.node), currentTime);
        if (member.turned) track.SetRotationKey(member.node->rotation, currentTime);
        ExtendTo(currentTime);
        dirty = true;
    }
    ForgetPendingChanges();
}

void CKeyEditor::ComputeKeyMask() {
    keyMask = 0;
    if (!HasModel()) return;
    const int part = Selected().node->index;
    if (Selected().IsPending()) {
        keyMask = KeyBit(currentKey);
        if (!Gesture().FindTrack(part)) EnsureMemberTracks();
    }
    const CAnimTrack* track = Gesture().FindTrack(part);
    if (!track) return;
    for (const CRotationKey& key : track->rotations) keyMask |= KeyBit(KeyIndex(key.time));
    if (selected != kCenter) return;
    for (const CVectorKey& key : track->positions) keyMask |= KeyBit(KeyIndex(key.time));
}

void CKeyEditor::EnsureMemberTracks() {
    if (BaseOfSelected()) EnsureTrack(Selected().parent);
    if (selected == kPelvis) {
        for (int member : {kBelly, kBack, kRightHip, kLeftHip}) EnsureTrack(member);
    }
    EnsureTrack(selected);
    if (Gesture().FindTrack(Selected().node->index)) ExtendTo(static_cast<float>(lastKey));
}

// Gives the member keys of the standing pose at both ends, where it has none.
void CKeyEditor::EnsureTrack(int member) {
    const int part = skeleton.members[member].node->index;
    const CAnimTrack* standing = StandingTrack(part);
    if (!standing) return;

    const auto closeEnds = [last = static_cast<float>(lastKey)](const auto& keys, auto setKey) {
        if (keys.empty() || keys.front().time != 0) setKey(0);
        if (keys.back().time < last) setKey(last);
    };
    CAnimTrack& track = Gesture().FindOrAddTrack(part);
    const CQuaternion rest = standing->rotations.empty() ? CQuaternion{} : standing->rotations.back().value;
    closeEnds(track.rotations, [&](float time) { track.SetRotationKey(rest, time); });
    if (member == kCenter) closeEnds(track.positions, [&](float time) { track.SetPositionKey(restRoot, time); });
}

void CKeyEditor::SetKeyAtCurrent() {
    if (!HasModel() || keyMask & KeyBit(currentKey)) return;
    dirty = Selected().turned = true;
    if (selected == kCenter) Selected().moved = true;
    if (PoseMember* base = BaseOfSelected()) base->turned = true;
    keyMask |= KeyBit(currentKey);
}

void CKeyEditor::ToggleKey() {
    if (!HasModel()) return;
    if (!(keyMask & KeyBit(currentKey))) return SetKeyAtCurrent();

    ForgetPendingChanges();
    ShowPose();
    const CQuaternion before = Selected().node->rotation;
    if (PoseMember* base = BaseOfSelected()) DeleteCurrentKey(*base);
    DeleteCurrentKey(Selected());
    dirty = true;
    keyMask &= ~KeyBit(currentKey);
    ShowPose();
    if (std::abs(before.Dot(Selected().node->rotation)) >= kSameRotation) return;
    skeleton.TurnAlong(selected, before);
    StorePendingKeys();
    ShowPose();
}

void CKeyEditor::DeleteCurrentKey(const PoseMember& member) {
    CAnimTrack* track = Gesture().FindTrack(member.node->index);
    if (!track) return;
    const auto isCurrent = [&](const auto& key) { return KeyIndex(key.time) == currentKey; };
    std::erase_if(track->rotations, isCurrent);
    std::erase_if(track->positions, isCurrent);
}

void CKeyEditor::CopyKeyTo(int key) {
    if (!HasModel() || key == currentKey) return;
    PoseMember& member = Selected();
    const CVector position = member.node->position;
    const CQuaternion rotation = member.node->rotation;
    GoToKey(key);

    if (selected == kCenter && !member.node->position.IsWithin(position, 0.0001f)) {
        member.node->position = position;
        member.moved = true;
    }
    if (selected == kPelvis) skeleton.CompensatePelvis(member.node->rotation, rotation);
    if (PoseMember* base = BaseOfSelected()) base->SetRotation(rotation);
    member.SetRotation(rotation);
    dirty = true;
    keyMask |= KeyBit(key);
    StorePendingKeys();
    ShowPose();
}

}  // namespace kelidra
