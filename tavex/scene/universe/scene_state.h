// What a step of undo brings back: keys, values and settings of all channels, how objects, joints and lights are set
// up, materials, heights of figures, the length of the animation, the camera that the view looks through, which objects
// stand in the scene, and where they hang.
//
// A step notes the SceneState before its change. What is different afterwards is a SceneChange, which goes back and
// forth. Objects that have died since then are passed over.
#pragma once

#include <memory>

class CUniverse;
class actor;

class SceneChange {
  public:
    ~SceneChange();
    void Exchange();  // with the present: undo, then redo

  private:
    friend class SceneState;
    struct Records;
    explicit SceneChange(std::unique_ptr<Records> records);
    std::unique_ptr<Records> records;
};

class SceneState {
  public:
    explicit SceneState(CUniverse& scene);
    explicit SceneState(actor& object);  // for a change of nothing else, which leaves it where it hangs
    ~SceneState();
    std::unique_ptr<SceneChange> WhatHasChanged();  // null: nothing. To be asked once
    void PutBack();                                 // in its place, after a change that was made in passing

  private:
    std::unique_ptr<SceneChange::Records> records;
};
