// Edits one gesture on the model. Posing marks members as changed; the changes become keys at the current time when
// that time is left. The edited gesture is a copy that has the user's keys alone. What follows from them is made anew
// whenever the gesture is wanted as a slot holds it.
#pragma once

#include <cstdint>

#include "kelidra/avatar/keyframer/posing.h"
#include "kelidra/avatar/motion/animation_player.h"

namespace kelidra {

// All but NewEditedGesture need a model; without one they do nothing.
class CKeyEditor {
  public:
    CSkeleton skeleton;
    CAnimPlayback editedPlayback;              // its animation is the edited gesture
    CAnimPlayback* standUpPlayback = nullptr;  // its end is the pose that every gesture starts from
    int selected = kBack;
    BallControls controls;
    int lastKey = 7, currentKey = 0;
    float currentTime = 0;  // between two keys while the marker is dragged
    uint32_t keyMask = 0;   // bit k: the selected member has a key at k
    bool dirty = false;     // the edited gesture differs from its slot's

    CKeyEditor();
    // The edited gesture stays from one model to the next.
    std::string AttachModel(CSceneObject& model);  // the name of a part that it lacks, else empty
    void DetachModel();
    bool HasModel() const { return editedPlayback.object; }

    void PoseStandUpRest();
    void ShowPose();
    bool HasPendingChanges() const;

    void SelectMember(int member);
    void ApplyBall(const CVector& pressRoot);  // after a change of `controls`
    void MoveRoot(const CVector& worldMovement);

    void GoToKey(int key) { GoToTime(static_cast<float>(key)); }
    void GoToTime(float keys);
    void StorePendingKeys();
    void ComputeKeyMask();
    void SetKeyAtCurrent();
    void ToggleKey();
    void CopyKeyTo(int key);

    // slot_transfer.cpp
    void NewEditedGesture();
    void LoadSlotIntoEditor(const CAnimPlayback& slot);
    CAnimPlayback CompletedFor(const CAnimPlayback& slot) const;  // the slot as CommitToSlot would leave it
    void CommitToSlot(CAnimPlayback& slot);
    // For programs that know no ground: feet stay out of it between the keys, too.
    CAnimPlayback KeptAboveGround(const CAnimPlayback& gesture) const;

  private:
    CAnimation& Gesture() const { return *editedPlayback.animation; }
    PoseMember& Selected() { return skeleton.members[selected]; }
    PoseMember* BaseOfSelected();  // belly for the back, neck for the head
    const CAnimTrack* StandingTrack(int part) const;
    static CVector KeyPosition(const CTransformNode& node) { return node.position.Minus(node.keyOffset); }
    void PoseAt(float time);
    void ExtendTo(float time);
    void ForgetPendingChanges();
    void EnsureMemberTracks();
    void EnsureTrack(int member);
    void DeleteCurrentKey(const PoseMember& member);
    void RemoveGroundKeys();
    AnimationPtr Completed() const;
    void OnCopyOfModel(const std::function<void(CKeyEditor&)>& work) const;
    void AddGroundTrack(float step);  // in keys
    void AddBlendTracks(CAnimation& gesture) const;
    void AddCrotchTrack(CAnimation& gesture);

    CVector restRoot;
};

}  // namespace kelidra
