// Hangs objects on others in passing, while something is written. They keep their places, and hang where they did at
// the end of the block.
#pragma once

#include <optional>

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/universe/scene_state.h"

class PassingParents {
  public:
    PassingParents() = default;
    PassingParents(const PassingParents&) = delete;
    ~PassingParents() {
        if (before) before->PutBack();
    }
    void Hang(actor& object, actor* parent) {
        if (!before) before.emplace(*object.scene);
        object.KeyMotionChannelsAtCurrentFrame();
        object.SetParent(parent, {.keepsPlace = true});
    }

  private:
    std::optional<SceneState> before;
};
