// What is written as if it hung elsewhere, pointed at nothing or had been stored as it stands. In the frames that are
// written it keeps its place and direction, and at the end of the block everything is as before.
#pragma once

#include <optional>
#include <ranges>
#include <tuple>
#include <utility>
#include <vector>

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/actor/pointing.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/figure/restoring.h"
#include "tavex/scene/universe/scene_state.h"

class PassingChanges {
  public:
    PassingChanges(int firstFrame, int lastFrame) : firstFrame(firstFrame), lastFrame(lastFrame) {}
    PassingChanges(const PassingChanges&) = delete;
    ~PassingChanges() {
        for (const auto& [object, zone, place] : std::views::reverse(joints)) object->channels.InsertAt(zone, place);
        if (before) before->PutBack();
        for (auto& [channel, operations] : followers) channel->valueOps = std::move(operations);
        for (const auto& [object, target] : aims) object->SetPointAtTarget(target);
    }

    void Hang(actor& object, actor* parent) {
        Begin(object);
        TakeJoints(object);
        object.SetParent(parent, {.keepsPlace = true});
    }
    void KeepAim(actor& object) {
        actor* const target = object.pointAtChannel ? object.pointAtChannel->target.Get() : nullptr;
        if (!target) return;
        Begin(object);
        ActorKeepAim(&object);
        object.SetPointAtTarget(nullptr);
        aims.emplace_back(&object, target);
    }

    // It follows no other channel. For what is written at one frame.
    void KeepValue(CChannel& channel) {
        Remember(*channel.owner);
        const float value = channel.GetValue();
        followers.emplace_back(&channel, std::exchange(channel.valueOps, {}));
        channel.KeyAllWithValue(value);
    }

    void StoreAsItStands(actor& object) {  // as what restoring brings back
        Remember(object);
        ActorRefreshFromKeys(&object);
    }

  private:
    void Remember(const actor& object) {
        if (!before) before.emplace(*object.scene);
    }
    void Begin(actor& object) {
        Remember(object);
        ActorKeyRange(&object, firstFrame, lastFrame);
    }
    // A prop that bends with its parent would lose them with that.
    void TakeJoints(actor& object) {
        if (!object.IsKindOf(kAnyProp)) return;
        while (CChannel* const zone = object.FindChannelOfKind(kAnyZoneChannel)) {
            joints.emplace_back(&object, zone, object.channels.IndexOf(zone));
            object.channels.Remove(zone);
        }
    }

    const int firstFrame, lastFrame;
    std::optional<SceneState> before;
    std::vector<std::tuple<actor*, CChannel*, int32_t>> joints;
    std::vector<std::pair<actor*, actor*>> aims;
    std::vector<std::pair<CChannel*, decltype(CChannel::valueOps)>> followers;
};
