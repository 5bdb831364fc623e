// Plays animations on scene objects. Several playbacks may run on one object; a node follows the first that takes it
// until that one stops.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "kelidra/avatar/motion/gestures.h"
#include "kelidra/engine/scene/scene_object.h"

namespace kelidra {

class CAnimPlayer;
class CDPFile;
class CScene;

// One animation bound to one object.
class CAnimPlayback {
  public:
    static constexpr float kDefaultRate = 0.02f;
    static constexpr float kAfterAllKeys = 999;

    bool playing = false, loop = false;
    bool rootMotion = false;  // the root's track moves the whole object
    uint32_t clock = 0;       // of the last step, in milliseconds
    float current = 0, end = 0;
    float rate = 0;  // keys a millisecond
    ObjectRef object;
    AnimationPtr animation;              // none: the playback is free
    std::function<void()> notifyTarget;  // called whenever it is stopped
    CAnimPlayer* player = nullptr;
    CScene* scene = nullptr;
    int id = 0;  // what the nodes that it holds know it by

    void SetLoop(bool on) { loop = on; }
    bool IsLooping() const { return loop; }
    bool IsPlaying() const { return playing; }
    void SetSpeed(float keysPerSecond) { rate = keysPerSecond * 0.001f; }
    float GetSpeed() const { return rate * 1000; }
    float GetLength() const;  // in seconds
    bool HasGesture() const { return animation && end > 0; }

    void Bind(AnimationPtr newAnimation);  // stopped at its start, at the default rate
    void Start();
    void StartAt(uint32_t now);
    void Advance(uint32_t now);
    void Stop();
    void SetTime(float time);      // poses the object, whoever holds its nodes
    void FitToLength(float keys);  // plays as long as before

    // gesture_file.cpp. The extension of the path is replaced. A failure leaves the playback, or an old file, as it
    // was.
    bool WriteGestureFile(const std::string& path, bool rename);
    CDPFile GestureFile(const std::string& path, const std::string& name) const;  // of its animation; not yet written
    AnimationPtr ReadGestureFile(const std::string& path);
    AnimationPtr Import3DS(const std::string& path);

    // For exports: the keys of one track from the animation's start on, with times counted from there.
    bool SelectTrack(int member);
    int CountPositionKeys() const { return static_cast<int>(usedPositions.size()); }
    int CountRotationKeys() const { return static_cast<int>(usedRotations.size()); }
    float PositionKeyTime(int index) const;
    float RotationKeyTime(int index) const;
    CVector PositionKeyValue(int index) const;
    CAxisAngle RotationKeyAxisAngle(int index) const;

  private:
    CTransformNode* NodeOf(const CAnimTrack& track) const;
    bool MayTake(const CTransformNode& node) const { return node.owner == id || node.owner == -1; }
    void Rewind(bool takeFromOthers);
    void Restart(uint32_t now);
    void Seek(float time);
    void SeekRoot(const CAnimTrack& track, CTransformNode& node, float time);
    void ClaimNode(const CAnimTrack& track, CTransformNode& node, float time);
    void StepNode(const CAnimTrack& track, CTransformNode& node, float time) const;
    void StepRootPosition(const CAnimTrack& track, CTransformNode& node, float time) const;
    void StepRootMotion(const CAnimTrack& track, CTransformNode& node, float time);
    void AdvancePosition(const CAnimTrack& track, CTransformNode& node, float time) const;
    void AdvanceRotation(const CAnimTrack& track, CTransformNode& node, float time) const;
    void AdvanceScale(const CAnimTrack& track, CTransformNode& node, float time) const;
    static void ReadMichus(CDPFile& file, CAnimation& into);

    CVector rootPosition;
    std::vector<CVectorKey> usedPositions;
    std::vector<CRotationKey> usedRotations;
};

class CAnimPlayer {
  public:
    // Sets the weights of the deformation presets from an animation's curves.
    std::function<void(CAnimation&, float previousTime, float time)> michuTarget;

    CAnimPlayer() = default;
    CAnimPlayer(const CAnimPlayer&) = delete;
    void Init(int animationCapacity, int playbackCount, CScene* newScene);
    std::span<CAnimPlayback> Playbacks() { return playbacks; }
    std::span<const CAnimPlayback> Playbacks() const { return playbacks; }
    static int NewGeneration();  // an id that no playback has

    // By the extension, "3DS" or "GSQ". Null when the file cannot be read or a table is full.
    CAnimPlayback* Add(CSceneObject* object, const std::string& path);
    AnimationPtr LoadAnimation3DS(CSceneObject* object, const std::string& path);
    CAnimPlayback* Attach(CSceneObject* object, AnimationPtr animation);

    void Step();
    int StepTo(uint32_t now);  // the number of playbacks
    void StopAll();
    bool IsAnyPlaying() const;

    void ClearPlayer(int index);
    void Remove(CAnimPlayback* playback);
    void RemoveObject(const CSceneObject* object);
    void ReplaceAnimation(AnimationPtr old, AnimationPtr replacement);  // without an old one: enters it in the table
    bool FreeAnimation(AnimationPtr animation);
    void Clear();  // tells nobody
    void FreeAll();

  private:
    AnimationPtr* EmptyPlace();
    CAnimPlayback* FreePlayback();

    CScene* scene = nullptr;
    std::vector<AnimationPtr> animations;
    std::vector<CAnimPlayback> playbacks;
};

}  // namespace kelidra
